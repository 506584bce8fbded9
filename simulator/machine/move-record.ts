/** One straight movement, or a rest when it leads nowhere. */
export interface Move {
  fromX: number;
  fromY: number;
  x: number;
  y: number;
  z: number;
  /** The beam's power from 0 to 1000, 0 when it was off. */
  power: number;
  /** Machine time: when it began, and how long it took. */
  start: number;
  seconds: number;
}

const FIELDS = ['fromX', 'fromY', 'x', 'y', 'z', 'power', 'start', 'seconds'] as const;
const WIDTH = FIELDS.length;

const distance = (px: number, py: number, { fromX, fromY, x, y }: Move) => {
  const [dx, dy] = [x - fromX, y - fromY];
  const square = dx * dx + dy * dy;
  const at = square === 0 ? 0 : Math.min(1, Math.max(0, ((px - fromX) * dx + (py - fromY) * dy) / square));
  return Math.hypot(px - fromX - at * dx, py - fromY - at * dy);
};

/** All that a machine's head has done. Jobs have millions of moves, so they lie in one array of numbers. */
export class MoveRecord implements Iterable<Move> {
  length = 0;
  private values = new Float64Array(WIDTH * 1024);

  add(move: Move): void {
    const at = this.length * WIDTH;
    if (at === this.values.length) {
      const larger = new Float64Array(at * 2);
      larger.set(this.values);
      this.values = larger;
    }
    for (let field = 0; field < WIDTH; field++) this.values[at + field] = move[FIELDS[field]];
    this.length++;
  }

  at(index: number): Move {
    const move = {} as Move;
    for (let field = 0; field < WIDTH; field++) move[FIELDS[field]] = this.values[index * WIDTH + field]!;
    return move;
  }

  *[Symbol.iterator](): Iterator<Move> {
    for (let index = 0; index < this.length; index++) yield this.at(index);
  }

  clear(): void {
    this.length = 0;
  }

  /** Machine time of all moves and rests. */
  get seconds(): number {
    let sum = 0;
    for (let at = WIDTH - 1; at < this.length * WIDTH; at += WIDTH) sum += this.values[at];
    return sum;
  }

  /** Moves with the beam on. */
  burns(): Move[] {
    return [...this].filter(({ power }) => power > 0);
  }

  /** Where the beam was on while the head stood: each leaves a hole. */
  standingBurns(): Move[] {
    return this.burns().filter(({ fromX, fromY, x, y }) => fromX === x && fromY === y);
  }

  /** What burned at a place, in the order in which it happened. */
  burnsAt(x: number, y: number, tolerance = 0.1): Move[] {
    return this.burns().filter(move => distance(x, y, move) <= tolerance);
  }

  /** What the beam, or with `all` the head, went around; nothing when it didn't. */
  bounds({ all = false } = {}): { left: number; top: number; right: number; bottom: number } | undefined {
    const bounds = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
    for (const { power, fromX, fromY, x, y } of this) {
      if (power === 0 && !all) continue;
      bounds.left = Math.min(bounds.left, x, fromX);
      bounds.top = Math.min(bounds.top, y, fromY);
      bounds.right = Math.max(bounds.right, x, fromX);
      bounds.bottom = Math.max(bounds.bottom, y, fromY);
    }
    return bounds.left === Infinity ? undefined : bounds;
  }
}
