/** Of an open line, where it begins and where it ends. */
export type LineEnds = readonly [startX: number, startY: number, endX: number, endY: number];

/** Lines that follow each other, by their places in the list. */
export interface Chain {
  lines: { at: number; isReversed: boolean }[];
  /** It leads back to its beginning. */
  isClosed: boolean;
}

interface End {
  /** Of its line. */
  at: number;
  isStart: boolean;
  x: number;
  y: number;
}

const distanceBetween = (one: End, other: End) => Math.hypot(one.x - other.x, one.y - other.y);

/** The ends of all lines. Tells which of them meet, by the squares of a grid. */
class EndIndex {
  readonly #ends: readonly (readonly [start: End, end: End])[];
  readonly #cells = new Map<string, End[]>();

  constructor(
    lines: readonly LineEnds[],
    readonly distance: number,
  ) {
    this.#ends = lines.map(([startX, startY, endX, endY], at) => [
      { at, isStart: true, x: startX, y: startY },
      { at, isStart: false, x: endX, y: endY },
    ]);
    for (const end of this.#ends.flat()) {
      const key = this.#cellOf(end).join();
      const cell = this.#cells.get(key);
      if (cell) cell.push(end);
      else this.#cells.set(key, [end]);
    }
  }

  endsOf(line: number): readonly [start: End, end: End] {
    return this.#ends[line];
  }

  /** The other end at the same place; nothing where the line ends alone, or several meet. */
  partnerOf(end: End): End | undefined {
    let met = this.#near(end);
    // On a finely drawn curve the next corner is nearer than ends that belong together may be, but there they meet exactly.
    if (met.length > 2 && met.some(other => this.#isOfShortLine(other))) {
      met = met.filter(other => distanceBetween(end, other) <= this.distance / 20);
      if (!met.some(other => this.#isOfShortLine(other))) return undefined;
    }
    return met.length === 2 ? met.find(other => other !== end) : undefined;
  }

  #isOfShortLine({ at }: End): boolean {
    return distanceBetween(...this.#ends[at]) <= this.distance;
  }

  #cellOf({ x, y }: End): [column: number, row: number] {
    return [Math.floor(x / this.distance), Math.floor(y / this.distance)];
  }

  #near(end: End): End[] {
    const [column, row] = this.#cellOf(end);
    const found: End[] = [];
    // Far out, numbers are so coarse that one more is the same.
    for (const i of new Set([column - 1, column, column + 1]))
      for (const j of new Set([row - 1, row, row + 1]))
        for (const other of this.#cells.get(`${i},${j}`) ?? [])
          if (distanceBetween(end, other) <= this.distance) found.push(other);
    return found;
  }
}

/** Joins lines at every place where exactly two ends meet. Each line is in one chain; the first ones lead. */
export function joinEnds(lines: readonly LineEnds[], distance: number): Chain[] {
  const index = new EndIndex(lines, distance);
  const used = new Set<number>();
  return lines.flatMap((_, at) => {
    if (used.has(at)) return [];
    used.add(at);
    const [start, end] = index.endsOf(at);
    const { lines: after, isClosed } = follow(end, index, used);
    const before = isClosed ? [] : follow(start, index, used).lines.reverse();
    const turned = before.map(line => ({ ...line, isReversed: !line.isReversed }));
    return { lines: [...turned, { at, isReversed: false }, ...after], isClosed };
  });
}

/** The lines that one end leads to, in the order in which they are met. They are used then. */
function follow(from: End, index: EndIndex, used: Set<number>): Chain {
  const met: Chain['lines'] = [];
  for (let end = from; ;) {
    const next = index.partnerOf(end);
    if (!next) return { lines: met, isClosed: false };
    if (used.has(next.at)) return { lines: met, isClosed: next.at === from.at && next !== from };
    used.add(next.at);
    met.push({ at: next.at, isReversed: !next.isStart });
    end = index.endsOf(next.at)[next.isStart ? 1 : 0];
  }
}
