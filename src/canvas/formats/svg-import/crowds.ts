import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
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

/** Edges, by the lines that they lie on and the points where they end. */
class Crowds {
  /** Stretches of one line, or equal curves. */
  readonly #lines = new Map<string, Stretch[]>();
  readonly #ends = new Map<string, number>();

  /** What lies closer together than `near` is in one place. */
  constructor(private readonly near: number) {}

  add(path: PathData): void {
    let [at, start]: PointLike[] = [
      { x: 0, y: 0 },
      { x: 0, y: 0 },
    ];
    path.forEachCommand(({ type, values }) => {
      const end = type === 'Z' ? start : { x: values.at(-2)!, y: values.at(-1)! };
      if (type === 'M') start = end;
      else if (type === 'L' || type === 'Z') this.#addLine(at, end);
      else this.#addStretch(this.#nameOf(at.x, at.y, ...values), { from: 0, to: 1 });
      const name = this.#nameOf(end.x, end.y);
      this.#ends.set(name, (this.#ends.get(name) ?? 0) + 1);
      at = end;
    });
  }

  #nameOf(...values: number[]): string {
    return values.map(value => Math.round(value / this.near)).join();
  }

  #addLine(start: PointLike, end: PointLike): void {
    const { near } = this;
    const [width, height] = [end.x - start.x, end.y - start.y];
    const length = Math.hypot(width, height);
    if (length <= near) return;
    // Whichever way it is drawn, it lies on the same line.
    const isForward = width > near || (width > -near && height > 0);
    const [dx, dy] = [width, height].map(part => (isForward ? part : -part) / length);
    const [from, to] = [start, end].map(({ x, y }) => x * dx + y * dy).sort((one, other) => one - other);
    const line = `${Math.round(dy * 1e4)} ${this.#nameOf(start.x * dy - start.y * dx)}`;
    this.#addStretch(line, { from: from + near, to });
  }

  #addStretch(line: string, stretch: Stretch): void {
    const others = this.#lines.get(line);
    if (others) others.push(stretch);
    else this.#lines.set(line, [stretch]);
  }

  /** Stops counting where it is more than `most`. */
  countWork(most: number): number {
    let work = 0;
    for (const count of this.#ends.values()) work += WORK_AT_POINT * count ** 3;
    for (const stretches of this.#lines.values()) {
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
}

/** What is added to the work on areas by edges that run along one another, and by those that meet in one point. */
export function workOnCrowds(paths: readonly PathData[], most: number): number {
  if (paths.reduce((count, { commandCount }) => count + commandCount, 0) < FEWEST_IN_CROWD) return 0;
  const sizes = paths.map(boxOf).flatMap(({ width, height }) => [width, height]);
  const crowds = new Crowds(NEAR * Math.max(...sizes) || 1);
  for (const path of paths) crowds.add(path);
  return crowds.countWork(most);
}
