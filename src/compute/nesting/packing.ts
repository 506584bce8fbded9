import type { Shape } from './convex-pieces';
import { COARSE, OverlapFields } from './overlap-fields';

export interface Placing {
  shape: number;
  x: number;
  y: number;
}

export interface PackingRequest {
  shapes: readonly Shape[];
  /** For each part, the shapes that it may take. */
  parts: readonly { shapes: readonly number[]; area: number }[];
  /** What lies on the sheet and stays there. */
  fixed?: readonly Placing[];
  width: number;
  height: number;
  spacing: number;
  /** Milliseconds: for making it denser, and until it is given up. */
  time: number;
  longest: number;
  seed?: number;
}

const CANDIDATES = 6;
/** Rounds without progress: while the sheet has room left, more of it is the quicker way. */
const PATIENCE = 100;
const SHORT_PATIENCE = 25;
const BEGINNINGS = 5;
const GATHERINGS = 8;
const DIRECTIONS = [
  [1, 0] as const,
  [-1, 0] as const,
  [0, 1] as const,
  [0, -1] as const,
  [1, 1] as const,
  [-1, -1] as const,
  [1, -1] as const,
  [-1, 1] as const,
];

const clamp = (value: number, most: number): number => Math.max(0, Math.min(value, most));

/** Fine enough for the small parts, and not too many cells for the large ones. */
function cellFor({ parts, shapes, width, height }: PackingRequest): number {
  const sides = parts.map(part => Math.hypot(shapes[part.shapes[0]!]!.width, shapes[part.shapes[0]!]!.height));
  const usual = sides.reduce((sum, side) => sum + side, 0) / sides.length;
  return Math.max(Math.min(Math.min(width, height) / 400, usual / 40), Math.max(...sides) / 800, 0.02);
}

/**
 * Finds places on a sheet, its left part first, so that the rest stays in one piece. All parts begin on a part of the
 * sheet, one over the other; those that overlap move to where they overlap least, and pairs that stay in conflict count
 * more each time. Once all are free, the used part shrinks.
 */
class Packing {
  readonly #fields: OverlapFields;
  readonly #cell: number;
  readonly #count: number;
  readonly #places: Placing[];
  readonly #weights: Float64Array;
  readonly #begin = performance.now();
  #found: Placing[] | undefined;
  #length = 0;
  #map = new Float32Array();
  #seed: number;

  constructor(readonly request: PackingRequest) {
    const { shapes, parts, fixed = [], spacing, seed = 3 } = request;
    this.#cell = cellFor(request);
    this.#fields = new OverlapFields(shapes, this.#cell, spacing);
    this.#count = parts.length;
    this.#places = [...parts.map(part => ({ shape: part.shapes[0]!, x: 0, y: 0 })), ...fixed];
    this.#weights = new Float64Array(this.#places.length ** 2);
    this.#seed = seed;
  }

  #random(): number {
    this.#seed = (Math.imul(this.#seed, 1664525) + 1013904223) >>> 0;
    return this.#seed / 2 ** 32;
  }
  get #isOver(): boolean {
    return performance.now() - this.#begin >= (this.#found ? this.request.time : this.request.longest);
  }
  #depth(one: number, other: number): number {
    const [a, b] = [this.#places[one]!, this.#places[other]!];
    return this.#fields.depth(a.shape, b.shape, b.x - a.x, b.y - a.y);
  }
  #overlap(part: number): number {
    let sum = 0;
    for (let other = 0; other < this.#places.length; other++) if (other !== part) sum += this.#depth(part, other);
    return sum;
  }
  /** Weighted; more than `limit` need not be exact. */
  #cost(part: number, shape: number, x: number, y: number, limit = Infinity): number {
    const places = this.#places;
    let sum = 0;
    for (let other = 0; other < places.length && sum < limit; other++) {
      if (other === part) continue;
      const place = places[other]!;
      const depth = this.#fields.depth(shape, place.shape, place.x - x, place.y - y);
      if (depth) sum += this.#weights[part * places.length + other]! * depth;
    }
    return sum;
  }

  /** Places where a shape overlaps less than around them, from a coarse map of the sheet. */
  #candidates(part: number, shape: number): (Placing & { cost: number })[] {
    const { width, height } = this.request.shapes[shape]!;
    const step = this.#cell * COARSE;
    const columns = Math.floor((this.#length - width) / step) + 1;
    const rows = Math.floor((this.request.height - height) / step) + 1;
    if (this.#length < width || this.request.height < height) return [];
    const map = (this.#map.length < columns * rows ? (this.#map = new Float32Array(columns * rows)) : this.#map).fill(
      0,
    );
    this.#places.forEach((place, other) => {
      if (other === part) return;
      const field = this.#fields.coarseOf(place.shape, shape);
      const weight = this.#weights[part * this.#places.length + other]!;
      const left = Math.round((place.x + field.x) / step + 0.5);
      const top = Math.round((place.y + field.y) / step + 0.5);
      const lastColumn = Math.min(columns, left + field.columns);
      const lastRow = Math.min(rows, top + field.rows);
      const firstColumn = Math.max(0, left);
      const { depths } = field;
      for (let row = Math.max(0, top); row < lastRow; row++) {
        const end = row * columns + lastColumn;
        let from = (row - top) * field.columns + firstColumn - left;
        for (let at = row * columns + firstColumn; at < end; at++) map[at]! += weight * depths[from++]!;
      }
    });
    const best: (Placing & { cost: number })[] = [];
    let worst = Infinity;
    for (let row = 0, at = 0; row < rows; row++)
      for (let column = 0; column < columns; column++, at++) {
        const cost = map[at]!;
        if (cost >= worst) continue;
        const isHigher =
          (column > 0 && map[at - 1]! < cost) ||
          (column + 1 < columns && map[at + 1]! < cost) ||
          (row > 0 && map[at - columns]! < cost) ||
          (row + 1 < rows && map[at + columns]! < cost);
        if (isHigher) continue;
        best.push({ shape, x: column * step, y: row * step, cost: cost + this.#random() * 1e-3 });
        best.sort((one, other) => one.cost - other.cost);
        if (best.length > CANDIDATES) best.pop();
        if (best.length === CANDIDATES) worst = best.at(-1)!.cost;
      }
    return best;
  }

  #inside({ shape, x, y }: Placing): Placing {
    const { width, height } = this.request.shapes[shape]!;
    return { shape, x: clamp(x, this.#length - width), y: clamp(y, this.request.height - height) };
  }

  /** From there to wherever the part overlaps less, in ever smaller steps. */
  #settle(part: number, from: Placing): Placing & { cost: number } {
    const { shape } = from;
    const { width, height } = this.request.shapes[shape]!;
    const [roomX, roomY] = [this.#length - width, this.request.height - height];
    let { x, y } = this.#inside(from);
    let cost = this.#cost(part, shape, x, y);
    for (let step = this.#cell * COARSE; step >= this.#cell / 2 && cost > 0;) {
      let isBetter = false;
      for (let i = 0; i < DIRECTIONS.length && !isBetter; i++) {
        const nextX = clamp(x + DIRECTIONS[i]![0] * step, roomX);
        const nextY = clamp(y + DIRECTIONS[i]![1] * step, roomY);
        const nextCost = this.#cost(part, shape, nextX, nextY, cost);
        isBetter = nextCost < cost;
        if (isBetter) [x, y, cost] = [nextX, nextY, nextCost];
      }
      if (!isBetter) step /= 2;
    }
    return { shape, x, y, cost };
  }

  #move(part: number): void {
    const options = this.request.parts[part]!.shapes.flatMap(shape => this.#candidates(part, shape));
    options.sort((one, other) => one.cost - other.cost).splice(CANDIDATES);
    let winner: (Placing & { cost: number }) | undefined;
    for (const option of [...options, this.#places[part]!]) {
      const settled = this.#settle(part, option);
      if (!winner || settled.cost < winner.cost) winner = settled;
      if (!winner.cost) break;
    }
    this.#places[part] = winner!;
  }

  #reweigh(): void {
    const total = this.#places.length;
    const depths: [number, number, number][] = [];
    let most = 0;
    for (let one = 0; one < this.#count; one++)
      for (let other = one + 1; other < total; other++) {
        const depth = this.#depth(one, other);
        depths.push([one, other, depth]);
        most = Math.max(most, depth);
      }
    for (const [one, other, depth] of depths) {
      const factor = depth ? 1.2 + (0.8 * depth) / most : 0.95;
      const weight = Math.max(1, this.#weights[one * total + other]! * factor);
      this.#weights[one * total + other] = this.#weights[other * total + one] = weight;
    }
  }

  #separate(): boolean {
    this.#weights.fill(1);
    const patience = this.#found || this.#length === this.request.width ? PATIENCE : SHORT_PATIENCE;
    let [least, stale] = [Infinity, 0];
    while (!this.#isOver) {
      const overlaps = Array.from({ length: this.#count }, (_, part) => this.#overlap(part));
      const total = overlaps.reduce((sum, overlap) => sum + overlap, 0);
      if (!total) return true;
      if (total < least * 0.98) [least, stale] = [total, 0];
      else if (++stale > patience) return false;
      const order = overlaps.flatMap((overlap, part) => (overlap ? { part, at: this.#random() } : []));
      for (const { part } of order.sort((one, other) => one.at - other.at))
        if (!this.#isOver && this.#overlap(part)) this.#move(part);
      this.#reweigh();
    }
    return false;
  }

  /** On another length all parts keep their places as far as they can. */
  #stretchTo(length: number): void {
    this.#length = length;
    for (let part = 0; part < this.#count; part++) this.#places[part] = this.#inside(this.#places[part]!);
  }

  #scatter(): void {
    const { parts, shapes, height } = this.request;
    for (let part = 0; part < this.#count; part++) {
      const options = parts[part]!.shapes.filter(shape => shapes[shape]!.width <= this.#length);
      const shape = options[Math.floor(this.#random() * options.length)]!;
      const room = { x: this.#length - shapes[shape]!.width, y: height - shapes[shape]!.height };
      this.#places[part] = { shape, x: this.#random() * room.x, y: this.#random() * room.y };
    }
  }

  /** Parts that have more room than they need lie anywhere in it: each slides up and to the left, as far as it can. */
  #gather(places: readonly Placing[]): Placing[] {
    places.forEach((place, part) => (this.#places[part] = place));
    this.#weights.fill(1);
    const isFree = (part: number, { shape, x, y }: Placing) => !this.#cost(part, shape, x, y, Number.MIN_VALUE);
    const slide = (part: number, axis: 'x' | 'y'): boolean => {
      const start = this.#places[part]![axis];
      for (const step of [this.#cell * COARSE, this.#cell])
        while (this.#places[part]![axis] > 0) {
          const place = this.#places[part]!;
          const next = { ...place, [axis]: Math.max(0, place[axis] - step) };
          if (!isFree(part, next)) break;
          this.#places[part] = next;
        }
      return this.#places[part]![axis] < start;
    };
    const order = [...places.keys()].sort((one, other) => places[one]!.y - places[other]!.y);
    for (let hasMoved = true, round = 0; hasMoved && round < GATHERINGS; round++)
      hasMoved = order.map(part => [slide(part, 'y'), slide(part, 'x')].includes(true)).includes(true);
    return this.#places.slice(0, this.#count);
  }

  run(): Placing[] | undefined {
    const { parts, shapes, width, height } = this.request;
    const area = parts.reduce((sum, part) => sum + part.area, 0);
    const narrowest = Math.max(...parts.map(part => Math.min(...part.shapes.map(shape => shapes[shape]!.width))));
    const hasFixed = this.#places.length > this.#count;
    this.#length = hasFixed ? width : Math.min(width, Math.max(area / height / 0.62, narrowest));
    this.#scatter();
    let failures = 0;
    while (!this.#isOver) {
      if (this.#separate()) {
        this.#found = this.#places.slice(0, this.#count);
        const used = Math.max(...this.#found.map(({ shape, x }) => x + shapes[shape]!.width));
        const density = area / height / used;
        const next = area / height / (density + 0.005);
        if (next < narrowest) break;
        this.#stretchTo(next);
      } else if (this.#found) {
        // Another beginning: two parts change their places.
        this.#found.forEach((place, part) => (this.#places[part] = place));
        const [one, other] = [0, 0].map(() => Math.floor(this.#random() * this.#count)) as [number, number];
        const [a, b] = [this.#places[one]!, this.#places[other]!];
        this.#places[one] = { ...a, x: b.x, y: b.y };
        this.#places[other] = { ...b, x: a.x, y: a.y };
        this.#stretchTo(this.#length);
      } else if (this.#length < width) this.#stretchTo(Math.min(width, this.#length * 1.1));
      else if (++failures < BEGINNINGS) this.#scatter();
      else break;
    }
    return this.#found && this.#gather(this.#found);
  }
}

/** Nothing when the parts can't be brought onto the sheet in time. */
export const packParts = (request: PackingRequest): Placing[] | undefined => new Packing(request).run();
