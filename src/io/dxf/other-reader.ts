/// <reference path="./dxf.d.ts" />
import { Helper } from 'dxf';
import { getUnitScaleByDxfUnit } from '@/protocol/units';
import type { DxfEntity } from './dxf-entity';
import { DxfSvgConverter, isUnseenText, MOST_COPIES, MOST_ENTITIES, type ConvertedDxf } from './dxf-to-svg';
import { readDxf, type DxfDrawing } from './read-dxf';

/** What the package draws; it says nothing of the rest. */
const KNOWN_TO_PACKAGE = new Set('LINE LWPOLYLINE POLYLINE CIRCLE ARC ELLIPSE SPLINE'.split(' '));

function passedOver({ entities, blocks, layers, clipped }: DxfDrawing): Record<string, number> {
  const omitted: Record<string, number> = {};
  const omit = (kind: string) => (omitted[kind] = (omitted[kind] ?? 0) + 1);
  let visits = 0;
  const visit = (entity: DxfEntity, open: readonly string[]) => {
    // A few lines can ask for millions of copies.
    if (++visits > MOST_ENTITIES) return;
    const isHidden = entity.number(67) === 1 || layers.get((entity.text(8) ?? '0').toUpperCase())?.isHidden;
    if (isHidden || KNOWN_TO_PACKAGE.has(entity.type) || isUnseenText(entity, open.length > 0)) return;
    if (entity.type !== 'INSERT') return void omit(entity.type);
    const name = (entity.text(2) ?? '').toUpperCase();
    const block = blocks.get(name);
    if (!block || open.includes(name)) return void omit('BLOCK');
    if (clipped.has(entity.text(5) ?? '')) omit('clip');
    for (const part of [...entity.parts, ...block.entities]) visit(part, [...open, name]);
  };
  for (const entity of entities) visit(entity, []);
  return omitted;
}

/** What that reader passes over; which points can be seen depends on the lines around them. */
function omittedByPackage(text: string, drawing: DxfDrawing): Record<string, number> {
  const { POINT, ...omitted } = passedOver(drawing);
  const seen = POINT && new DxfSvgConverter().parse(text).omitted.POINT;
  return seen ? { ...omitted, POINT: seen } : omitted;
}

/** Where arcs have their angles, and how much of those is a whole turn. */
const ANGLES: Record<string, readonly [from: number, to: number, turn: number]> = {
  ARC: [50, 51, 360],
  ELLIPSE: [41, 42, Math.PI * 2],
};
/** More than any program writes: that reader walks through them one by one. */
const MOST_TURNS = 300;
/** Of a turn. Where an arc's ends come closer, its middle can't be told from them. */
const SMALLEST_GAP = 1 / 360;

/** Whether that reader would be busy with an arc for ever, lose it or draw it in another place. */
function isBeyondIt(entity: DxfEntity): boolean {
  const { type } = entity;
  if (!Object.hasOwn(ANGLES, type)) return false;
  const [first, last, turn] = ANGLES[type];
  const [from, to] = [entity.number(first) / turn, entity.number(last, type === 'ARC' ? 0 : turn) / turn];
  if (Math.max(Math.abs(from), Math.abs(to)) > MOST_TURNS) return true;
  // As a whole circle it only knows these.
  if ([0, 1].some(whole => Math.abs(to - from - whole) < 1e-10)) return false;
  const sweep = to - from - Math.floor(to - from);
  return sweep < 1e-10 || sweep > 1 - SMALLEST_GAP;
}

/** Whether that reader can draw all of it. It knows no limits, and a few lines can ask for any number of copies. */
function isForPackage({ entities, blocks }: DxfDrawing): boolean {
  const sizes = new Map<string, number>();
  const sizeOf = (entity: DxfEntity): number => {
    if (entity.type !== 'INSERT') return isBeyondIt(entity) ? Infinity : 1;
    const name = (entity.text(2) ?? '').toUpperCase();
    if (!sizes.has(name)) {
      // So is one that holds itself.
      sizes.set(name, Infinity);
      const inside = blocks.get(name)?.entities ?? [];
      sizes.set(
        name,
        inside.reduce((sum, part) => sum + sizeOf(part), 1),
      );
    }
    return sizes.get(name)! * Math.max(1, entity.number(70, 1)) * Math.max(1, entity.number(71, 1));
  };
  const copies = entities.filter(entity => entity.type === 'INSERT').reduce((sum, entity) => sum + sizeOf(entity), 0);
  return copies <= MOST_COPIES && !entities.some(isBeyondIt);
}

/** What was miscalculated when the drawing was written. That reader would take the first digit for the place. */
const NO_NUMBER = /^[ \t]*[-+]?(?:1\.#\w+|nan(?:\(\w+\))?|inf(?:inity)?)[ \t]*\r?$/im;

/**
 * The other reader, for drawings that ours reads badly: it writes SVG in the drawing's own units. Nothing for those that
 * it can't read.
 */
export function convertByPackage(text: string): (ConvertedDxf & { unitScale: number }) | undefined {
  const drawing = readDxf(text);
  if (NO_NUMBER.test(text) || !isForPackage(drawing)) return undefined;
  const omitted = omittedByPackage(text, drawing);
  try {
    const helper = new Helper(text);
    const { insUnits = 0 } = helper.parsed.header;
    return { svg: helper.toSVG(), unitScale: getUnitScaleByDxfUnit(insUnits), omitted };
  } catch (error) {
    // It fails at slips that some programs write, such as the end of a section that never began.
    console.warn('The other reader failed:', error);
    return undefined;
  }
}
