/** Of an open line, where it begins and where it ends. */
export type LineEnds = readonly [startX: number, startY: number, endX: number, endY: number];

/** Lines that follow each other, by their places in the list. */
export interface Chain {
  lines: { at: number; isReversed: boolean }[];
  /** It leads back to its beginning. */
  isClosed: boolean;
}

interface End {
  at: number;
  isStart: boolean;
  x: number;
  y: number;
}

/** Finds the ends that lie within a distance of a place, by the squares of a grid. */
class EndIndex {
  readonly #cells = new Map<string, End[]>();

  constructor(readonly distance: number) {}

  #cell(x: number, y: number): [number, number] {
    return [Math.floor(x / this.distance), Math.floor(y / this.distance)];
  }

  add(end: End): void {
    const key = this.#cell(end.x, end.y).join();
    const cell = this.#cells.get(key);
    if (cell) cell.push(end);
    else this.#cells.set(key, [end]);
  }

  near({ x, y }: End): End[] {
    const [column, row] = this.#cell(x, y);
    const found: End[] = [];
    // Far out, numbers are so coarse that one more is the same.
    for (const i of new Set([column - 1, column, column + 1]))
      for (const j of new Set([row - 1, row, row + 1]))
        for (const end of this.#cells.get(`${i},${j}`) ?? [])
          if (Math.hypot(end.x - x, end.y - y) <= this.distance) found.push(end);
    return found;
  }
}

/** Joins lines at every place where exactly two ends meet. Each line is in one chain; the first ones lead. */
export function joinEnds(lines: readonly LineEnds[], distance: number): Chain[] {
  const index = new EndIndex(distance);
  const ends = lines.map(([startX, startY, endX, endY], at): [End, End] => {
    const both: [End, End] = [
      { at, isStart: true, x: startX, y: startY },
      { at, isStart: false, x: endX, y: endY },
    ];
    both.forEach(end => index.add(end));
    return both;
  });
  const isNear = (one: End, other: End, reach: number) => Math.hypot(one.x - other.x, one.y - other.y) <= reach;
  const isShort = ({ at }: End) => isNear(...ends[at], distance);
  const partner = (end: End): End | undefined => {
    let met = index.near(end);
    // On a finely drawn curve the next corner is nearer than ends that belong together may be, but there they meet exactly.
    if (met.length > 2 && met.some(isShort)) {
      met = met.filter(other => isNear(end, other, distance / 20));
      if (!met.some(isShort)) return undefined;
    }
    return met.length === 2 ? met.find(other => other !== end) : undefined;
  };

  const used = new Set<number>();
  /** Follows the lines from one end, in the order in which they are met. */
  const follow = (from: End): Chain => {
    const met: Chain['lines'] = [];
    for (let end = from; ;) {
      const next = partner(end);
      if (!next) return { lines: met, isClosed: false };
      if (used.has(next.at)) return { lines: met, isClosed: next.at === from.at && next !== from };
      used.add(next.at);
      met.push({ at: next.at, isReversed: !next.isStart });
      end = ends[next.at][next.isStart ? 1 : 0];
    }
  };

  return lines.flatMap((_, at) => {
    if (used.has(at)) return [];
    used.add(at);
    const [start, end] = ends[at];
    const { lines: after, isClosed } = follow(end);
    const before = isClosed ? [] : follow(start).lines.reverse();
    const turned = before.map(line => ({ ...line, isReversed: !line.isReversed }));
    return { lines: [...turned, { at, isReversed: false }, ...after], isClosed };
  });
}
