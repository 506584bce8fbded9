import type { MoveBeside } from '@/canvas/q-canvas/drawing-order';
import { elementsOf, isGroupRow, type ListRow, type ObjectRows } from './object-rows';

export interface DropPlace {
  row: ListRow;
  where: 'above' | 'below' | 'inside';
  /** Where the line shows that tells the place: above the row of this number. */
  line: number;
}

/** What the canvas is told to do. */
type RowMove = Required<MoveBeside>;

/** The place under the pointer, whose height is counted in rows. */
export function placeAt(listed: readonly ListRow[], top: readonly ListRow[], height: number): DropPlace | undefined {
  const index = Math.max(0, Math.floor(height));
  const row = listed[index];
  if (!row) {
    const last = top.at(-1);
    return last && { row: last, where: 'below', line: listed.length };
  }
  const part = height - index;
  const isOpen = listed[index + 1]?.parent === row.key;
  if (isGroupRow(row) && part >= 0.25 && (isOpen || part < 0.75)) return { row, where: 'inside', line: index + 1 };
  if (part >= 0.5) return { row, where: 'below', line: index + 1 };
  // Just above a row is just below the one before it.
  const before = listed.slice(0, index).findLast(({ parent }) => parent === row.parent);
  return before ? { row: before, where: 'below', line: index } : { row, where: 'above', line: index };
}

const siblingsOf = (rows: ObjectRows, row: ListRow): readonly ListRow[] =>
  (row.parent === undefined ? rows.top : rows.byKey.get(row.parent)?.children) ?? [];

/** Whether a row that moves alone is there already. */
function isInPlace(rows: ObjectRows, dragged: ListRow, { row, where }: DropPlace): boolean {
  if (where === 'inside') return row.children?.[0]?.key === dragged.key;
  if (row.parent !== dragged.parent) return false;
  const siblings = siblingsOf(rows, row);
  return siblings.indexOf(row) === siblings.indexOf(dragged) + (where === 'below' ? -1 : 1);
}

/** The move that a drop asks for; nothing when it changes nothing. */
export function planMove(rows: ObjectRows, dragged: ListRow, place: DropPlace): RowMove | undefined {
  const { row, where } = place;
  if (row.key === dragged.key || row.parent === dragged.key) return undefined;
  const own = elementsOf(dragged);
  const selected = dragged.selected ? rows.selected.map(key => rows.byKey.get(key)!) : [];
  const elements = [...new Set([...own, ...selected.flatMap(elementsOf)])];
  if (elements.length === own.length && isInPlace(rows, dragged, place)) return undefined;

  const target = where === 'inside' ? row.children!.find(({ key }) => !own.includes(key))?.key : elementsOf(row)[0];
  if (target === undefined) return undefined;
  return {
    elements,
    target,
    inFront: where !== 'below',
    joins: where === 'inside' || row.parent !== undefined,
    isGroupMove: isGroupRow(dragged) && elements.length === own.length,
  };
}
