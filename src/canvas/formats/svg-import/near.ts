import { pointsOf, type PathCommand } from '@/geometry/path-command';
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';

/** What encloses nothing is left behind where a whole contour was far away. */
const hasArea = (contour: readonly PathCommand[]) =>
  contour.filter(({ type }) => type !== 'Z').length > 2 || contour.some(({ type }) => /[QC]/.test(type));

/** Where several commands in a row stay beyond a side, one straight line there leaves the same area on this side. */
function cutShort(path: PathData, isBeyond: (point: PointLike) => boolean): PathData {
  const result = new PathData();
  let wasBeyond = false;
  let skipped: PointLike | undefined;
  path.forEachCommand(command => {
    const points = pointsOf(command);
    const isFar = points.every(isBeyond);
    if (wasBeyond && isFar && /[LQC]/.test(command.type)) skipped = points.at(-1);
    else {
      if (skipped) result.lineTo(skipped.x, skipped.y);
      skipped = undefined;
      result.addCommand(command);
    }
    wasBeyond = isFar && command.type !== 'Z';
  });
  if (skipped) result.lineTo(skipped.x, skipped.y);
  return PathData.fromCommands([...result.iterateContours()].filter(hasArea).flat());
}

/** From the first point to the one that lies farthest from it. */
function longestWay([start, ...others]: readonly PointLike[]): { dx: number; dy: number; length: number } {
  let way = { dx: 1, dy: 0, length: 0 };
  for (const { x, y } of others) {
    const [dx, dy] = [x - start.x, y - start.y];
    const length = Math.hypot(dx, dy);
    if (length > way.length) way = { dx: dx / length, dy: dy / length, length };
  }
  return way;
}

/**
 * A large area, with short cuts wherever its outline runs far from a small one: together they show the same, but take a
 * small part of the work. Sides are measured along the small one, as a slanting line has much in its box.
 */
export function nearOf(large: PathData, small: PathData): PathData {
  const points: PointLike[] = [];
  small.forEachCommand(command => void points.push(...pointsOf(command)));
  if (!points.length) return large;
  const { dx, dy, length } = longestWay(points);
  // Most lies beside it.
  const sides: PointLike[] = [{ x: -dy, y: dx }, { x: dy, y: -dx }, { x: dx, y: dy }, { x: -dx, y: -dy }]; // prettier-ignore
  return sides.reduce((path, side) => {
    const along = ({ x, y }: PointLike) => side.x * x + side.y * y;
    const end = points.reduce((most, point) => Math.max(most, along(point)), -Infinity) + length / 100;
    return cutShort(path, point => along(point) > end);
  }, large);
}
