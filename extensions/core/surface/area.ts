import type { SurfacePoint } from '@/protocol/job-manifest';

export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What a canvas keeps of the workpiece on the bed. */
export interface MeasuredSurface {
  /** A full grid, its edges included. */
  points: SurfacePoint[];
  area: Area;
}

/** Around the drawing, so that it can still be moved a little. */
const MARGIN = 5;
const HUNDREDTHS = 100;
const round = (value: number) => Math.round(value * HUNDREDTHS) / HUNDREDTHS;

export const areaAround = (drawing: Area, bed: { width: number; height: number }): Area => {
  const [x, y] = [drawing.x, drawing.y].map(start => round(Math.max(0, start - MARGIN))) as [number, number];
  const right = Math.min(bed.width, drawing.x + drawing.width + MARGIN);
  const bottom = Math.min(bed.height, drawing.y + drawing.height + MARGIN);
  return { x, y, width: round(right - x), height: round(bottom - y) };
};

/** What was aligned with the edge of the bed may lie beyond it by less than a number can tell. */
const ROUNDING = 0.01;

export const isWithin = (drawing: { left: number; top: number; width: number; height: number }, area: Area): boolean =>
  drawing.left >= area.x - ROUNDING &&
  drawing.top >= area.y - ROUNDING &&
  drawing.left + drawing.width <= area.x + area.width + ROUNDING &&
  drawing.top + drawing.height <= area.y + area.height + ROUNDING;

/** Where to measure, in the order in which the head comes by. */
export function gridOver({ x, y, width, height }: Area, distance: number): [x: number, y: number][] {
  const places = (start: number, length: number) => {
    const count = Math.max(1, Math.ceil(length / distance));
    return Array.from({ length: count + 1 }, (_, index) => round(start + (length * index) / count));
  };
  const columns = places(x, width);
  return places(y, height).flatMap((row, index) =>
    (index % 2 ? columns.toReversed() : columns).map((column): [number, number] => [column, row]),
  );
}
