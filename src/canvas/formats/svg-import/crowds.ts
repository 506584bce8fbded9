import type { PathData } from '@/geometry/path-data';
import { boxOf } from './areas';

/** Fewer edges cost little, however they lie. */
export const FEWEST_IN_CROWD = 40;
/** What the library takes for one place, as a part of the whole. */
const NEAR = 1e-5;
/** In units of `workOn`. The library holds each pair of a crowd against all others of it. */
const WORK_ALONG = 10_000;
const WORK_AT_POINT = 2;

interface Stretch {
  from: number;
  to: number;
}

/** What is added to the work on areas by edges that run along one another, and by those that meet in one point. */
export function workOnCrowds(paths: readonly PathData[], most: number): number {
  if (paths.reduce((count, { commandCount }) => count + commandCount, 0) < FEWEST_IN_CROWD) return 0;
  const near = NEAR * Math.max(...paths.map(boxOf).flatMap(({ width, height }) => [width, height])) || 1;
  /** Stretches of one line, or equal curves. */
  const lines = new Map<string, Stretch[]>();
  const ends = new Map<string, number>();
  const add = (line: string, stretch: Stretch) => {
    const others = lines.get(line);
    if (others) others.push(stretch);
    else lines.set(line, [stretch]);
  };
  const nameOf = (...values: number[]) => values.map(value => Math.round(value / near)).join();
  for (const path of paths) {
    let [x, y, startX, startY] = [0, 0, 0, 0];
    path.forEachCommand(({ type, values }) => {
      const [endX, endY] = type === 'Z' ? [startX, startY] : values.slice(-2);
      if (type === 'M') [startX, startY] = [endX, endY];
      else if (type === 'L' || type === 'Z') {
        const length = Math.hypot(endX - x, endY - y);
        if (length > near) {
          const sign = endX - x > near || (endX - x > -near && endY > y) ? 1 : -1;
          const [dx, dy] = [(sign * (endX - x)) / length, (sign * (endY - y)) / length];
          const along = [x * dx + y * dy, endX * dx + endY * dy].sort((one, other) => one - other);
          add(`${Math.round(dy * 1e4)} ${nameOf(x * dy - y * dx)}`, { from: along[0] + near, to: along[1] });
        }
      } else add([nameOf(x, y), nameOf(...values)].join(), { from: 0, to: 1 });
      const end = nameOf(endX, endY);
      ends.set(end, (ends.get(end) ?? 0) + 1);
      [x, y] = [endX, endY];
    });
  }
  let work = 0;
  for (const count of ends.values()) work += WORK_AT_POINT * count ** 3;
  for (const stretches of lines.values()) {
    stretches.sort((one, other) => one.from - other.from);
    for (const [index, { to }] of stretches.entries()) {
      let beside = 0;
      while (stretches[index + beside + 1]?.from < to) beside++;
      // Areas beside each other share an edge, and cost no more than others.
      work += WORK_ALONG * beside * Math.max(0, beside - 1);
      if (work > most) return work;
    }
  }
  return work;
}
