import { mean } from 'lodash-es';
import type { GrownPieces } from './grown-pieces';
import { COARSE, OverlapFields } from './overlap-fields';
import { CANDIDATES, OverlapMap } from './overlap-map';
import { lengthUsedBy, repeatableChance, sizesOf, type PackingRequest, type Placing } from './placing';

/** Rounds without progress: while the sheet has room left, more of it is the quicker way. */
const PATIENCE = 100;
const SHORT_PATIENCE = 25;
const BEGINNINGS = 5;
/** So much of the used part is thought to be covered at first, and so much more of it each time. */
const DENSITY = { first: 0.62, step: 0.005 };
const DIRECTIONS = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [1, 1],
  [-1, -1],
  [1, -1],
  [-1, 1],
] as const;

const clamp = (value: number, most: number): number => Math.max(0, Math.min(value, most));

/** In millimetres: fine enough for the small parts, and not too many cells for the large ones. */
export function cellFor(request: PackingRequest): number {
  const sizes = sizesOf(request);
  return Math.max(
    Math.min(Math.min(request.width, request.height) / 400, mean(sizes) / 40),
    Math.max(...sizes) / 800,
    0.02,
  );
}

/**
 * All parts lie on the left part of the sheet, one over the other. Those that overlap move to where they overlap least, and
 * pairs that stay in conflict count more each time. Once all are free, the used part shrinks.
 */
export class OverlapSearch {
  readonly #fields: OverlapFields;
  readonly #map: OverlapMap;
  readonly #chance = repeatableChance(3);
  readonly #count: number;
  /** Of all parts, and then of what stays where it is. */
  readonly #places: Placing[];
  /** How much each pair counts. */
  readonly #weights: Float64Array;
  /** Of the part of the sheet that is used. */
  #length = 0;
  #found: Placing[] | undefined;

  constructor(
    private readonly request: PackingRequest,
    pieces: GrownPieces,
    /** Whether the time is up for who has found places, or none. */
    private readonly isLate: (hasResult: boolean) => boolean,
  ) {
    const { parts, fixed = [] } = request;
    this.#fields = new OverlapFields(pieces, cellFor(request));
    this.#map = new OverlapMap(request, this.#fields, this.#chance);
    this.#count = parts.length;
    this.#places = [...parts.map(part => ({ shape: part.shapes[0], x: 0, y: 0 })), ...fixed];
    this.#weights = new Float64Array(this.#places.length ** 2);
  }

  get #isOver(): boolean {
    return this.isLate(this.#found !== undefined);
  }

  /** The densest places by the end of the time. */
  run(): Placing[] | undefined {
    const { parts, shapes, width, height, fixed = [] } = this.request;
    const area = parts.reduce((sum, part) => sum + part.area, 0);
    const narrowest = Math.max(...parts.map(part => Math.min(...part.shapes.map(shape => shapes[shape].width))));
    this.#length = fixed.length ? width : Math.min(width, Math.max(area / height / DENSITY.first, narrowest));
    this.#scatter();
    let failures = 0;
    while (!this.#isOver) {
      if (this.#separate()) {
        this.#found = this.#places.slice(0, this.#count);
        const density = area / height / lengthUsedBy(this.#found, shapes);
        const next = area / height / (density + DENSITY.step);
        if (next < narrowest) break;
        this.#stretchTo(next);
      } else if (this.#found) this.#beginAgain(this.#found);
      else if (this.#length < width) this.#stretchTo(Math.min(width, this.#length * 1.1));
      else if (++failures < BEGINNINGS) this.#scatter();
      else break;
    }
    return this.#found;
  }

  // ---- beginnings

  #scatter(): void {
    const { parts, shapes, height } = this.request;
    for (let part = 0; part < this.#count; part++) {
      const options = parts[part].shapes.filter(shape => shapes[shape].width <= this.#length);
      const shape = options[Math.floor(this.#chance() * options.length)];
      const room = { x: this.#length - shapes[shape].width, y: height - shapes[shape].height };
      this.#places[part] = { shape, x: this.#chance() * room.x, y: this.#chance() * room.y };
    }
  }

  /** From what was found, with two parts that change their places. */
  #beginAgain(found: readonly Placing[]): void {
    found.forEach((place, part) => (this.#places[part] = place));
    const [one, other] = [0, 0].map(() => Math.floor(this.#chance() * this.#count)) as [number, number];
    const [a, b] = [this.#places[one], this.#places[other]];
    this.#places[one] = { ...a, x: b.x, y: b.y };
    this.#places[other] = { ...b, x: a.x, y: a.y };
    this.#stretchTo(this.#length);
  }

  /** On another length all parts keep their places as far as they can. */
  #stretchTo(length: number): void {
    this.#length = length;
    for (let part = 0; part < this.#count; part++) this.#places[part] = this.#inside(this.#places[part]);
  }

  #inside({ shape, x, y }: Placing): Placing {
    const { width, height } = this.request.shapes[shape];
    return { shape, x: clamp(x, this.#length - width), y: clamp(y, this.request.height - height) };
  }

  // ---- how much overlaps

  #depth(one: number, other: number): number {
    const [a, b] = [this.#places[one], this.#places[other]];
    return this.#fields.depth(a.shape, b.shape, b.x - a.x, b.y - a.y);
  }

  #overlap(part: number): number {
    let sum = 0;
    for (let other = 0; other < this.#places.length; other++) if (other !== part) sum += this.#depth(part, other);
    return sum;
  }

  #weight(part: number, other: number): number {
    return this.#weights[part * this.#places.length + other];
  }

  /** Weighted; more than `limit` need not be exact. */
  #cost(part: number, shape: number, x: number, y: number, limit = Infinity): number {
    const places = this.#places;
    let sum = 0;
    for (let other = 0; other < places.length && sum < limit; other++) {
      if (other === part) continue;
      const place = places[other];
      const depth = this.#fields.depth(shape, place.shape, place.x - x, place.y - y);
      if (depth) sum += this.#weight(part, other) * depth;
    }
    return sum;
  }

  /** Pairs in conflict count more from now on, the others less. */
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
      const weight = Math.max(1, this.#weight(one, other) * factor);
      this.#weights[one * total + other] = this.#weights[other * total + one] = weight;
    }
  }

  // ---- moving

  /** Whether no part overlaps another one in the end. */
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
      const order = overlaps.flatMap((overlap, part) => (overlap ? { part, at: this.#chance() } : []));
      for (const { part } of order.sort((one, other) => one.at - other.at))
        if (!this.#isOver && this.#overlap(part)) this.#move(part);
      this.#reweigh();
    }
    return false;
  }

  /** To wherever it overlaps least, in any of its shapes. */
  #move(part: number): void {
    const weightOf = (other: number) => (other === part ? 0 : this.#weight(part, other));
    const options = this.request.parts[part].shapes.flatMap(shape =>
      this.#map.findLowest(shape, this.#length, this.#places, weightOf),
    );
    options.sort((one, other) => one.cost - other.cost).splice(CANDIDATES);
    let winner: (Placing & { cost: number }) | undefined;
    for (const option of [...options, this.#places[part]]) {
      const settled = this.#settle(part, option);
      if (!winner || settled.cost < winner.cost) winner = settled;
      if (!winner.cost) break;
    }
    this.#places[part] = winner!;
  }

  /** From there to wherever the part overlaps less, in ever smaller steps. */
  #settle(part: number, from: Placing): Placing & { cost: number } {
    const { shape } = from;
    const { width, height } = this.request.shapes[shape];
    const [roomX, roomY] = [this.#length - width, this.request.height - height];
    const { cell } = this.#fields;
    let { x, y } = this.#inside(from);
    let cost = this.#cost(part, shape, x, y);
    for (let step = cell * COARSE; step >= cell / 2 && cost > 0;) {
      let isBetter = false;
      for (let i = 0; i < DIRECTIONS.length && !isBetter; i++) {
        const nextX = clamp(x + DIRECTIONS[i][0] * step, roomX);
        const nextY = clamp(y + DIRECTIONS[i][1] * step, roomY);
        const nextCost = this.#cost(part, shape, nextX, nextY, cost);
        isBetter = nextCost < cost;
        if (isBetter) [x, y, cost] = [nextX, nextY, nextCost];
      }
      if (!isBetter) step /= 2;
    }
    return { shape, x, y, cost };
  }
}
