import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { BoundsLike } from '../../contracts';

/** How far a box may go towards a place without leaving an area; what is already outside comes back in. */
export function keepInArea(way: PointLike, box: BoundsLike, area: BoundsLike): PointLike {
  const along = (moved: number, low: number, high: number, areaLow: number, areaHigh: number) =>
    low + moved < areaLow ? areaLow - low : high + moved > areaHigh ? areaHigh - high : moved;
  return {
    x: along(way.x, box.minX, box.maxX, area.minX, area.maxX),
    y: along(way.y, box.minY, box.maxY, area.minY, area.maxY),
  };
}

export const translating = ({ x, y }: PointLike) => new Matrix(1, 0, 0, 1, x, y);
