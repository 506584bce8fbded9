import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import type { Size } from '../data/contents';
import type { ArrangeSettings } from '../names';

/** Between neighbours, and between the template and what stands beside it; millimetres. */
const GAP = 1;

export interface Layout {
  /** Where the top-left corner of each copy goes. */
  places: PointLike[];
  settings: ArrangeSettings;
}

/**
 * Fills rows up to the sheet's edge, beside the template when it stays there. Copies that don't fit there at all make
 * one row, however long.
 */
export function initDisplaysArrange(sizes: readonly Size[], sheetWidth: number, origin?: RectangleLike): Layout {
  const left = origin ? origin.x + origin.width + GAP : 0;
  const isSingleRow = left + (sizes[0]?.width ?? 0) > sheetWidth - (origin ? 0 : GAP);
  const places: PointLike[] = [];
  const counts: number[] = [];
  let [x, y] = [left, origin?.y ?? 0];
  let bottom = y;
  for (const { width, height } of sizes) {
    if (places.length && !isSingleRow && x + width > sheetWidth) {
      [x, y] = [left, bottom + GAP];
      counts.push(0);
    }
    if (!counts.length) counts.push(0);
    counts[counts.length - 1]++;
    places.push({ x, y });
    x += width + GAP;
    bottom = Math.max(bottom, y + height);
  }
  const settings = { rowsNumber: counts.length, columnsNumber: Math.max(0, ...counts) };
  return { places, settings: { ...settings, rowsSpacing: GAP, columnsSpacing: GAP } };
}

export const EArrangeChangeType = { row: 'row', column: 'column', spacing: 'spacing' } as const;
export type EArrangeChangeType = (typeof EArrangeChangeType)[keyof typeof EArrangeChangeType];

interface GridRequest {
  arrangeParams: ArrangeSettings;
  changeType: EArrangeChangeType;
  /** The number of rows was chosen last: columns fill up first. */
  isDownFirst: boolean;
}

/** Equal cells, as large as the largest copy. */
export function displaysArrange(
  sizes: readonly Size[],
  { arrangeParams, changeType, isDownFirst }: GridRequest,
  origin?: RectangleLike,
): Layout {
  const count = sizes.length;
  let { rowsNumber: rows, columnsNumber: columns } = arrangeParams;
  const { rowsSpacing, columnsSpacing } = arrangeParams;
  if (count && changeType === EArrangeChangeType.row) {
    rows = Math.max(1, Math.min(rows, count));
    columns = Math.ceil(count / rows);
  } else if (count && changeType === EArrangeChangeType.column) {
    columns = Math.max(1, Math.min(columns, count));
    rows = Math.ceil(count / columns);
  }
  [rows, columns] = [Math.max(1, rows), Math.max(1, columns)];
  const width = Math.max(0, ...sizes.map(size => size.width)) + columnsSpacing;
  const height = Math.max(0, ...sizes.map(size => size.height)) + rowsSpacing;
  const start = { x: origin ? origin.x + origin.width + columnsSpacing : 0, y: origin?.y ?? 0 };
  const places = sizes.map((_, i) => {
    const [row, column] = isDownFirst ? [i % rows, Math.floor(i / rows)] : [Math.floor(i / columns), i % columns];
    return { x: start.x + column * width, y: start.y + row * height };
  });
  return { places, settings: { ...arrangeParams, rowsNumber: rows, columnsNumber: columns } };
}

/** One form for several canvases: the largest of each value. */
export function settingAdaptorMap(list: readonly ArrangeSettings[]): ArrangeSettings {
  const most = (key: keyof ArrangeSettings) => Math.max(0, ...list.map(settings => settings[key]));
  return {
    rowsNumber: most('rowsNumber'),
    rowsSpacing: most('rowsSpacing'),
    columnsNumber: most('columnsNumber'),
    columnsSpacing: most('columnsSpacing'),
  };
}

/** Rows in order over so many canvases; the first ones get what is left over. */
export function distribute<Row>(rows: readonly Row[], canvases: number): Row[][] {
  const count = Math.max(1, Math.min(canvases, rows.length));
  const shares: Row[][] = [];
  for (let from = 0; shares.length < count;) {
    const share = Math.ceil((rows.length - from) / (count - shares.length));
    shares.push(rows.slice(from, from + share));
    from += share;
  }
  return shares;
}
