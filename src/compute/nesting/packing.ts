import { Contacts, TOUCH } from './contacts';
import type { Shape } from './convex-pieces';
import { GrownPieces } from './grown-pieces';
import { COARSE, OverlapFields } from './overlap-fields';
import { PlainPlaces } from './plain-places';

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

/** Measuring how more of them overlap would take the whole time: other orders of laying them bring more. */
const MOST_PIECES = 700;
const MOST_ORDERS = 1000;

/** In millimetres: nobody can cut that much off a part to make it fit. */
const FIT = 1e-3;

const clamp = (value: number, most: number): number => Math.max(0, Math.min(value, most));

/** Fine enough for the small parts, and not too many cells for the large ones. */
function cellFor({ parts, shapes, width, height }: PackingRequest): number {
  const sides = parts.map(part => Math.hypot(shapes[part.shapes[0]].width, shapes[part.shapes[0]].height));
  const usual = sides.reduce((sum, side) => sum + side, 0) / sides.length;
  return Math.max(Math.min(Math.min(width, height) / 400, usual / 40), Math.max(...sides) / 800, 0.02);
}

/**
 * Finds places on a sheet, its left part first, so that the rest stays in one piece. A plain placement comes first, which
 * holds until the search has a better one. For that all parts lie on a part of the sheet, one over the other; those that
 * overlap move to where they overlap least, and pairs that stay in conflict count more each time. Once all are free, the
 * used part shrinks.
 */
class Packing {
  readonly #pieces: GrownPieces;
  readonly #fields: OverlapFields;
  readonly #contacts: Contacts;
  readonly #cell: number;
  readonly #count: number;
  readonly #places: Placing[];
  readonly #weights: Float64Array;
  readonly #begin = performance.now();
  /** The best that the search has found. */
  #found: Placing[] | undefined;
  #plain: Placing[] | undefined;
  #length = 0;
  #map = new Float32Array();
  #seed: number;

  constructor(readonly request: PackingRequest) {
    const { shapes, parts, fixed = [], spacing, seed = 3 } = request;
    this.#cell = cellFor(request);
    this.#pieces = new GrownPieces(shapes, spacing);
    this.#fields = new OverlapFields(this.#pieces, this.#cell);
    this.#contacts = new Contacts(this.#pieces);
    this.#count = parts.length;
    this.#places = [...parts.map(part => ({ shape: part.shapes[0], x: 0, y: 0 })), ...fixed];
    this.#weights = new Float64Array(this.#places.length ** 2);
    this.#seed = seed;
  }

  #random(): number {
    this.#seed = (Math.imul(this.#seed, 1664525) + 1013904223) >>> 0;
    return this.#seed / 2 ** 32;
  }
  #isLate(hasResult: boolean): boolean {
    const { time, longest } = this.request;
    return performance.now() - this.#begin >= (hasResult ? time : longest);
  }
  get #isOver(): boolean {
    return this.#isLate(Boolean(this.#found || this.#plain));
  }
  #depth(one: number, other: number): number {
    const [a, b] = [this.#places[one], this.#places[other]];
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
      const place = places[other];
      const depth = this.#fields.depth(shape, place.shape, place.x - x, place.y - y);
      if (depth) sum += this.#weights[part * places.length + other] * depth;
    }
    return sum;
  }

  /** How much a shape would overlap all others, on a coarse map of the sheet. */
  #mapFor(shape: number, others: readonly Placing[], weightOf: (other: number) => number) {
    const { width, height } = this.request.shapes[shape];
    const step = this.#cell * COARSE;
    const columns = Math.floor((this.#length - width) / step) + 1;
    const rows = Math.floor((this.request.height - height) / step) + 1;
    const size = Math.max(0, columns) * Math.max(0, rows);
    if (this.#map.length < size) this.#map = new Float32Array(size);
    const map = this.#map.fill(0);
    others.forEach((place, other) => {
      const weight = weightOf(other);
      if (!weight) return;
      const field = this.#fields.coarseOf(place.shape, shape);
      const left = Math.round((place.x + field.x) / step);
      const top = Math.round((place.y + field.y) / step);
      const lastColumn = Math.min(columns, left + field.columns);
      const lastRow = Math.min(rows, top + field.rows);
      const firstColumn = Math.max(0, left);
      const { depths } = field;
      for (let row = Math.max(0, top); row < lastRow; row++) {
        const end = row * columns + lastColumn;
        let from = (row - top) * field.columns + firstColumn - left;
        for (let at = row * columns + firstColumn; at < end; at++) map[at] += weight * depths[from++];
      }
    });
    return { map, columns, rows, step };
  }

  /** Places where a shape overlaps less than around them. */
  #candidates(part: number, shape: number): (Placing & { cost: number })[] {
    const { map, columns, rows, step } = this.#mapFor(shape, this.#places, other =>
      other === part ? 0 : this.#weights[part * this.#places.length + other],
    );
    const best: (Placing & { cost: number })[] = [];
    let worst = Infinity;
    for (let row = 0, at = 0; row < rows; row++)
      for (let column = 0; column < columns; column++, at++) {
        const cost = map[at];
        if (cost >= worst) continue;
        const isHigher =
          (column > 0 && map[at - 1] < cost) ||
          (column + 1 < columns && map[at + 1] < cost) ||
          (row > 0 && map[at - columns] < cost) ||
          (row + 1 < rows && map[at + columns] < cost);
        if (isHigher) continue;
        best.push({ shape, x: column * step, y: row * step, cost: cost + this.#random() * 1e-3 });
        best.sort((one, other) => one.cost - other.cost);
        if (best.length > CANDIDATES) best.pop();
        if (best.length === CANDIDATES) worst = best.at(-1)!.cost;
      }
    return best;
  }

  #inside({ shape, x, y }: Placing): Placing {
    const { width, height } = this.request.shapes[shape];
    return { shape, x: clamp(x, this.#length - width), y: clamp(y, this.request.height - height) };
  }

  /** From there to wherever the part overlaps less, in ever smaller steps. */
  #settle(part: number, from: Placing): Placing & { cost: number } {
    const { shape } = from;
    const { width, height } = this.request.shapes[shape];
    const [roomX, roomY] = [this.#length - width, this.request.height - height];
    let { x, y } = this.#inside(from);
    let cost = this.#cost(part, shape, x, y);
    for (let step = this.#cell * COARSE; step >= this.#cell / 2 && cost > 0;) {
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

  #move(part: number): void {
    const options = this.request.parts[part].shapes.flatMap(shape => this.#candidates(part, shape));
    options.sort((one, other) => one.cost - other.cost).splice(CANDIDATES);
    let winner: (Placing & { cost: number }) | undefined;
    for (const option of [...options, this.#places[part]]) {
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
      const weight = Math.max(1, this.#weights[one * total + other] * factor);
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
    for (let part = 0; part < this.#count; part++) this.#places[part] = this.#inside(this.#places[part]);
  }

  #scatter(): void {
    const { parts, shapes, height } = this.request;
    for (let part = 0; part < this.#count; part++) {
      const options = parts[part].shapes.filter(shape => shapes[shape].width <= this.#length);
      const shape = options[Math.floor(this.#random() * options.length)];
      const room = { x: this.#length - shapes[shape].width, y: height - shapes[shape].height };
      this.#places[part] = { shape, x: this.#random() * room.x, y: this.#random() * room.y };
    }
  }

  /** Parts that have more room than they need lie anywhere in it: each slides up and to the left, as far as it can. */
  #gather(places: readonly Placing[]): Placing[] {
    const { shapes } = this.request;
    const all = [...places, ...this.#places.slice(this.#count)];
    const slide = (part: number, axis: 0 | 1): boolean => {
      const { shape, x, y } = all[part];
      let way = axis ? y : x;
      all.forEach((other, at) => {
        if (at === part || way <= TOUCH) return;
        const gap = axis ? y - other.y - shapes[other.shape].height : x - other.x - shapes[other.shape].width;
        if (gap - this.request.spacing < way)
          way = this.#contacts.wayTo(other.shape, shape, x - other.x, y - other.y, axis, way);
      });
      if (way <= TOUCH) return false;
      all[part] = axis ? { shape, x, y: y - way } : { shape, x: x - way, y };
      return way > this.#cell;
    };
    const parts = [...places.keys()];
    for (let hasMoved = true, round = 0; hasMoved && round < GATHERINGS; round++) {
      parts.sort((one, other) => all[one].y - all[other].y);
      const rose = parts.map(part => slide(part, 1)).includes(true);
      parts.sort((one, other) => all[one].x - all[other].x);
      hasMoved = parts.map(part => slide(part, 0)).includes(true) || rose;
    }
    return all.slice(0, this.#count);
  }

  /** By their boxes, the widest first; all turned so that this side of theirs is the shorter one. */
  #inColumns(side: 'width' | 'height'): Placing[] | undefined {
    const { parts, shapes, width, height, spacing } = this.request;
    const turned = parts.map((part, index) => {
      const shape = part.shapes.reduce((best, one) => (shapes[one][side] < shapes[best][side] ? one : best));
      return { index, shape, ...shapes[shape] };
    });
    const places: Placing[] = [];
    let [x, y, next] = [0, 0, 0];
    for (const part of turned.sort((one, other) => other.width - one.width)) {
      if (y + part.height > height + FIT) [x, y] = [next, 0];
      if (x + part.width > width + FIT) return undefined;
      places[part.index] = { shape: part.shape, x, y };
      next = Math.max(next, x + part.width + spacing);
      y += part.height + spacing;
    }
    return places;
  }

  #usedBy(places: readonly Placing[]): number {
    return Math.max(...places.map(({ shape, x }) => x + this.request.shapes[shape].width));
  }

  #search(): void {
    const { parts, shapes, width, height } = this.request;
    const area = parts.reduce((sum, part) => sum + part.area, 0);
    const narrowest = Math.max(...parts.map(part => Math.min(...part.shapes.map(shape => shapes[shape].width))));
    const hasFixed = this.#places.length > this.#count;
    this.#length = hasFixed ? width : Math.min(width, Math.max(area / height / 0.62, narrowest));
    this.#scatter();
    let failures = 0;
    while (!this.#isOver) {
      if (this.#separate()) {
        this.#found = this.#places.slice(0, this.#count);
        const density = area / height / this.#usedBy(this.#found);
        const next = area / height / (density + 0.005);
        if (next < narrowest) break;
        this.#stretchTo(next);
      } else if (this.#found) {
        // Another beginning: two parts change their places.
        this.#found.forEach((place, part) => (this.#places[part] = place));
        const [one, other] = [0, 0].map(() => Math.floor(this.#random() * this.#count)) as [number, number];
        const [a, b] = [this.#places[one], this.#places[other]];
        this.#places[one] = { ...a, x: b.x, y: b.y };
        this.#places[other] = { ...b, x: a.x, y: a.y };
        this.#stretchTo(this.#length);
      } else if (this.#length < width) this.#stretchTo(Math.min(width, this.#length * 1.1));
      else if (++failures < BEGINNINGS) this.#scatter();
      else break;
    }
  }

  run(): Placing[] | undefined {
    if (this.#places.length === this.#count)
      this.#plain = this.#shortest([this.#inColumns('width'), this.#inColumns('height')]);
    const pieces = this.request.shapes.reduce((sum, shape) => sum + shape.pieces.length, 0);
    const isSearched = pieces <= MOST_PIECES;
    const plain = new PlainPlaces(this.request, this.#pieces, hasResult => this.#isLate(hasResult || !!this.#plain));
    this.#plain = this.#shortest([this.#plain, plain.find(isSearched ? 1 : MOST_ORDERS)]);
    if (isSearched) this.#search();
    return this.#shortest([this.#plain, this.#found].map(places => places && this.#gather(places)));
  }

  #shortest(results: (Placing[] | undefined)[]): Placing[] | undefined {
    const known = results.flatMap(places => (places ? [places] : []));
    return known.sort((one, other) => this.#usedBy(one) - this.#usedBy(other))[0];
  }
}

/** Nothing when the parts can't be brought onto the sheet in time. */
export const packParts = (request: PackingRequest): Placing[] | undefined => new Packing(request).run();
