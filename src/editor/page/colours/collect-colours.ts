import { uniqBy } from 'lodash-es';
import { GradientType, PaintType } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';

/** Stands for all paints that are switched off. */
export const KNOCKOUT_COLOR = -1;
const BLACK = 0;
/** Stored values: the first one ends with a blank. */
export const CollectorType = { FillAndStroke: 'Fill & Stroke ', Fill: 'Fill', Stroke: 'Stroke' } as const;
export type CollectorKind = (typeof CollectorType)[keyof typeof CollectorType];
type PaintKind = 'fill' | 'stroke';
type Paint = NonNullable<ElementRecord['fill']>;
type Gradient = NonNullable<Paint['gradient']>;

/** A colour or a gradient in use. */
export interface ColourKey {
  color: number | Gradient;
  alpha: number;
  visible: boolean;
  /** Where it was found first. */
  colorType: CollectorKind;
}
/** A swatch: a colour, or all paints that are switched off. */
export type ColourPick = ColourKey | typeof KNOCKOUT_COLOR;

interface ColourUse {
  key: ColourKey;
  /** The order of each element that is painted with it, by its id. */
  displays: Map<string, number>;
}
/** By the colour's text. */
type Uses = Map<string, ColourUse>;
/** All colours of a canvas. */
export type ColourIndex = Record<PaintKind, Uses>;

const KINDS = [
  ['fill', CollectorType.Fill],
  ['stroke', CollectorType.Stroke],
] as const;

const textOf = ({ color, alpha, visible }: ColourKey) => JSON.stringify([color, alpha, visible]);
const isGradient = ({ color }: ColourKey) => typeof color !== 'number';

function keyOf(paint: Paint, colorType: CollectorKind): ColourKey {
  const gradient = paint.paintType === PaintType.GRADIENT ? paint.gradient : undefined;
  const { alpha = 1, visible } = paint;
  return { color: gradient ?? Number(paint.color ?? BLACK), alpha, visible: visible === true, colorType };
}

export function collectColours(records: readonly ElementRecord[]): ColourIndex {
  const index: ColourIndex = { fill: new Map(), stroke: new Map() };
  for (const { id, zOrder = 0, ...paints } of records)
    for (const [kind, colorType] of KINDS) {
      const paint = paints[kind];
      if (!paint || !id) continue;
      const key = keyOf(paint, colorType);
      const text = textOf(key);
      const use = index[kind].get(text) ?? { key, displays: new Map() };
      index[kind].set(text, use);
      use.displays.set(id, zOrder);
    }
  return index;
}

const kindsOf = (type: CollectorKind): PaintKind[] =>
  KINDS.flatMap(([kind, colorType]) => (type === colorType || type === CollectorType.FillAndStroke ? kind : []));

/** What is painted on a selected element, or everything when nothing is selected. */
const usesOn = (uses: Uses, selected: readonly string[]): ColourUse[] =>
  [...uses.values()].filter(({ displays }) => selected.length === 0 || selected.some(id => displays.has(id)));

/** Gradients first, then what is used most, then what lies in front. */
function byImportance(one: ColourUse, other: ColourUse): number {
  const front = ({ displays }: ColourUse) => [...displays.values()].reduce((top, order) => Math.max(top, order), 0);
  return (
    Number(isGradient(other.key)) - Number(isGradient(one.key)) ||
    other.displays.size - one.displays.size ||
    front(other) - front(one)
  );
}

/** The colours to show, each once, and whether some paint is switched off. */
export function listColours(index: ColourIndex, type: CollectorKind, selected: readonly string[]) {
  const uses = kindsOf(type).map(kind => usesOn(index[kind], selected));
  const shown = uses.flatMap(list => list.filter(({ key }) => key.visible).sort(byImportance));
  const colours = uniqBy(
    shown.map(({ key }) => key),
    textOf,
  );
  return {
    colours: [...colours.filter(isGradient), ...colours.filter(key => !isGradient(key))],
    hasKnockout: uses.flat().some(({ key }) => !key.visible),
  };
}

/** The elements that have a swatch's colour as their fill, or as their stroke. */
export function idsOfPick(index: ColourIndex, kind: PaintKind, pick: ColourPick | undefined): string[] {
  if (pick === undefined) return [];
  if (pick !== KNOCKOUT_COLOR) return [...(index[kind].get(textOf(pick))?.displays.keys() ?? [])];
  return [...index[kind].values()].flatMap(({ key, displays }) => (key.visible ? [] : [...displays.keys()]));
}

const paintOf = (index: ColourIndex, kind: PaintKind, id: string): ColourKey | undefined =>
  [...index[kind].values()].find(({ displays }) => displays.has(id))?.key;

/** After a change of colours, the swatch that was picked is that of the elements that had it. */
export function followPick(
  pick: ColourPick | undefined,
  before: ColourIndex,
  after: ColourIndex,
): ColourPick | undefined {
  if (pick === undefined) return undefined;
  const kinds: PaintKind[] =
    pick === KNOCKOUT_COLOR ? ['fill', 'stroke'] : [pick.colorType === CollectorType.Stroke ? 'stroke' : 'fill'];
  for (const kind of kinds)
    for (const id of idsOfPick(before, kind, pick)) {
      const [then, now] = [paintOf(before, kind, id), paintOf(after, kind, id)];
      if (now && then && textOf(now) !== textOf(then)) return now.visible ? now : KNOCKOUT_COLOR;
    }
  return pick;
}

/** The elements that are painted like one of them; nothing when it isn't painted that way. */
export function idsPaintedLike(index: ColourIndex, id: string, type: CollectorKind): string[] {
  const [fills = [], strokes = []] = (['fill', 'stroke'] as const).map(kind => {
    const key = paintOf(index, kind, id);
    return key ? idsOfPick(index, kind, key) : [];
  });
  if (type === CollectorType.Fill) return fills;
  if (type === CollectorType.Stroke) return strokes;
  if (fills.length === 0 || strokes.length === 0) return [...fills, ...strokes];
  const others = new Set(strokes);
  return fills.filter(other => others.has(other));
}

const cssColour = (color: number, alpha: number) =>
  `rgba(${[16, 8, 0].map(shift => (color >> shift) & 0xff).join(', ')}, ${alpha})`;

/** How a swatch is painted. */
export function cssOf({ color, alpha }: ColourKey): string {
  if (typeof color === 'number') return cssColour(color, alpha);
  const stops = [...(color.stops ?? [])].sort((one, other) => one.offset - other.offset);
  const list = stops.map(stop => `${cssColour(Number(stop.color), stop.alpha ?? 1)} ${stop.offset * 100}%`).join(', ');
  return color.type === GradientType.RADIAL ? `radial-gradient(${list})` : `linear-gradient(to right, ${list})`;
}
