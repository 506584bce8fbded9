import { PathData } from '@/geometry/path-data';
import type { PathCommand } from '@/geometry/path-command';

type Point = readonly [x: number, y: number];

function* pointsOf({ type, values }: PathCommand): Generator<Point> {
  for (let i = type === 'A' ? 5 : 0; i < values.length; i += 2) yield [values[i], values[i + 1]];
}

/** What encloses nothing is left behind where a whole contour was far away. */
const hasArea = (contour: readonly PathCommand[]) =>
  contour.filter(({ type }) => type !== 'Z').length > 2 || contour.some(({ type }) => /[QCA]/.test(type));

/** Where several commands in a row stay beyond a side, one straight line there leaves the same area on this side. */
function cutShort(path: PathData, isBeyond: (point: Point) => boolean): PathData {
  const result = new PathData();
  let wasBeyond = false;
  let skipped: Point | undefined;
  path.forEachCommand(command => {
    const points = [...pointsOf(command)];
    const isFar = points.every(isBeyond);
    if (wasBeyond && isFar && /[LQC]/.test(command.type)) skipped = points.at(-1);
    else {
      if (skipped) result.lineTo(...skipped);
      skipped = undefined;
      result.addCommand(command);
    }
    wasBeyond = isFar && command.type !== 'Z';
  });
  if (skipped) result.lineTo(...skipped);
  return PathData.fromCommands([...result.iterateContours()].filter(hasArea).flat());
}

/**
 * A large area, with short cuts wherever its outline runs far from a small one: together they show the same, but take a
 * small part of the work. Sides are measured along the small one, as a slanting line has much in its box.
 */
export function nearOf(large: PathData, small: PathData): PathData {
  const points: Point[] = [];
  for (const command of small.iterateCommands({ unArc: true })) points.push(...pointsOf(command));
  if (!points.length) return large;
  const [[x, y]] = points;
  let way: Point = [1, 0];
  let length = 0;
  for (const point of points) {
    const [dx, dy] = [point[0] - x, point[1] - y];
    const distance = Math.hypot(dx, dy);
    if (distance > length) [length, way] = [distance, [dx / distance, dy / distance]];
  }
  const [dx, dy] = way;
  // Most lies beside it.
  const sides: Point[] = [[-dy, dx], [dy, -dx], [dx, dy], [-dx, -dy]]; // prettier-ignore
  return sides.reduce((path, [nx, ny]) => {
    const along = ([px, py]: Point) => nx * px + ny * py;
    const end = points.reduce((most, point) => Math.max(most, along(point)), -Infinity) + length / 100;
    return cutShort(path, point => along(point) > end);
  }, large);
}
