/*
 * Sums up the fill and stroke of the selected elements. `updateSelectedStyle` reads each record
 * into a flat style with defaults, compares these attribute by attribute and writes the outcome to
 * the shared store. `summarizePaint` stores nothing: it orders the visible paints by height and
 * returns the end colours for an icon.
 */
import { isEqual } from 'lodash-es';
import { PaintType } from '@/canvas/enums';
import type { ElementRecord, PaintRecord } from '@/canvas/model/record';
import { colorDataToHex, toColorHexStr } from '@/project/colours';
import { useObjectStyleStore } from '@/project/stores/object-style-store';

/**
 * Defaults are filled in before comparing, so an element without an alpha equals one with alpha 1.
 * A stroke counts as visible only if it also has a width above 0.
 */
const readStyle = ({ fill = {}, stroke = {} }: ElementRecord) => ({
  fillColor: fill.color ?? 0,
  fillAlpha: fill.alpha ?? 1,
  fillVisible: fill.visible ?? false,
  lineColor: stroke.color ?? 0,
  lineAlpha: stroke.alpha ?? 1,
  strokeVisible: Boolean(stroke.visible && (stroke.width ?? 0) > 0),
  lineWidth: stroke.width ?? 0,
  strokeAlignment: stroke.alignment ?? 0.5,
  strokeJoin: stroke.join ?? 'miter',
  strokeMiterLimit: stroke.miterLimit ?? 4,
  fillGradient: fill.paintType === PaintType.GRADIENT ? fill.gradient : undefined,
  strokeGradient: stroke.paintType === PaintType.GRADIENT ? stroke.gradient : undefined,
  fillPaintType: fill.paintType,
  strokePaintType: stroke.paintType,
});
type Style = ReturnType<typeof readStyle>;
type Attribute = keyof Style;

/** Makes the shared style record that of the selected elements: what they have in common, and where they differ. */
export function updateSelectedStyle(data: readonly ElementRecord[]): void {
  const styles = data.map(readStyle);
  // Compares by content, because gradients are objects. With nothing selected no attribute
  // differs, and `common` gives undefined.
  const differs = (key: Attribute) => styles.some(style => !isEqual(style[key], styles[0][key]));
  const common = <Key extends Attribute>(key: Key): Style[Key] | undefined =>
    differs(key) ? undefined : styles[0]?.[key];

  const colour = (color: 'fillColor' | 'lineColor', alpha: 'fillAlpha' | 'lineAlpha') => {
    // Colour and opacity count as one: if either differs, no colour is given. An opacity that is
    // shared is still passed on.
    const multiple = differs(color) || differs(alpha);
    const value = multiple ? '' : toColorHexStr(common(color)) || '#000000';
    return { value, alpha: common(alpha) ?? 1, multiple, disabled: false };
  };
  const visibility = (key: 'fillVisible' | 'strokeVisible') => {
    const multiple = differs(key);
    // Mixed visibility reads as false; an empty selection reads as true.
    return { value: !multiple && (common(key) ?? true), multiple, disabled: false };
  };
  // `null` can mean that values differ or that there is none, such as no gradient; `multiple`
  // tells which.
  const plain = (key: Attribute) => ({ value: common(key) ?? null, multiple: differs(key), disabled: false });
  // Fills the existing object, so those who hold it see the change.
  Object.assign(useObjectStyleStore().selectedStyle, {
    fillColor: colour('fillColor', 'fillAlpha'),
    lineColor: colour('lineColor', 'lineAlpha'),
    fillVisible: visibility('fillVisible'),
    strokeVisible: visibility('strokeVisible'),
    lineWidth: plain('lineWidth'),
    strokeAlignment: plain('strokeAlignment'),
    strokeJoin: plain('strokeJoin'),
    strokeMiterLimit: plain('strokeMiterLimit'),
    fillGradient: plain('fillGradient'),
    strokeGradient: plain('strokeGradient'),
    fillPaintType: plain('fillPaintType'),
    strokePaintType: plain('strokePaintType'),
  });
}

export interface ColourSummary {
  /** Of the topmost and the bottommost paint. */
  colors: string[];
  /**
   * True only for a single element, whether or not its paint is visible.
   */
  isGradient: boolean;
}

/** The first or the last colour of a paint; nothing for one that isn't there. */
function colourAtEnd(paint: PaintRecord | undefined, end: 'first' | 'last'): string {
  if (!paint) return '';
  const gradient = paint.paintType === PaintType.GRADIENT ? paint.gradient : undefined;
  const stops = [...(gradient?.stops ?? [])].sort((one, other) => one.offset - other.offset);
  // A gradient without stops falls back to the paint's own colour.
  const { color, alpha = 1 } = stops.at(end === 'first' ? 0 : -1) ?? paint;
  return colorDataToHex({ color: toColorHexStr(color), alpha });
}

/** The colours that the icon of a paint shows. */
export function summarizePaint(data: readonly ElementRecord[], kind: 'fill' | 'stroke'): ColourSummary {
  // Copied first, since sorting works in place. The highest `zOrder` comes first, a missing one
  // counts as 0.
  const paints = [...data]
    .sort((one, other) => (other.zOrder ?? 0) - (one.zOrder ?? 0))
    .filter(({ stroke }) => kind === 'fill' || stroke?.width !== 0)
    .flatMap(record => record[kind] ?? [])
    .filter(({ visible }) => visible);
  // A single paint serves as both ends: a gradient gives its first and last stop, a plain colour
  // appears twice. With no visible paint the list is empty.
  return {
    colors: [colourAtEnd(paints[0], 'first'), colourAtEnd(paints.at(-1), 'last')].filter(Boolean),
    isGradient: data.length === 1 && data[0][kind]?.paintType === PaintType.GRADIENT,
  };
}
