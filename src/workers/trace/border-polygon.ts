import type { Border } from './pixel-borders';

/** The corners of a polygon that says the same as a border. */
export interface Polygon {
  xs: Float64Array;
  ys: Float64Array;
  count: number;
}

/** A side bridges at most so many turns of the border. */
const LONGEST_SIDE = 600;
/** Keeps a corner near its place where its sides run in nearly the same direction. */
const HOLD = 1e-4;

/**
 * Finds the polygon with the fewest sides that stay within half a pixel of a border, and among those the one that follows
 * it best. Its corners move to where the lines through the pixels of their sides meet.
 */
export class PolygonFinder {
  #size = 0;
  #ends!: Int32Array;
  #sides!: Int32Array;
  #costs!: Float64Array;
  #previous!: Int32Array;
  /** Sums over the places on the border before each turn: x, y, x², xy, y², and how many. Twice round. */
  #sums!: Float64Array;
  readonly #polygon: Polygon = { xs: new Float64Array(64), ys: new Float64Array(64), count: 0 };
  #corners = new Int32Array(64);

  find(border: Border): Polygon {
    const { count } = border;
    this.#grow(count);
    this.#sumUp(border);
    this.#findEnds(border);
    let found = count === 4 ? 0 : this.#choose(border, 0);
    // The first turn needn't be a corner of the polygon: one that has been chosen is a better start.
    if (found > 2) found = this.#choose(border, this.#corners[found >> 1] % count);
    if (found < 3) {
      found = count;
      this.#growCorners(count);
      for (let i = 0; i < count; i++) this.#corners[i] = i;
    }
    return this.#place(border, found);
  }

  #grow(count: number): void {
    if (count <= this.#size) return;
    this.#size = count * 2;
    this.#ends = new Int32Array(this.#size * 2 + 1);
    this.#sides = new Int32Array(this.#size + 1);
    this.#costs = new Float64Array(this.#size + 1);
    this.#previous = new Int32Array(this.#size + 1);
    this.#sums = new Float64Array((this.#size * 2 + 1) * 6);
  }

  #growCorners(count: number): void {
    if (count > this.#corners.length) this.#corners = new Int32Array(count * 2);
  }

  #sumUp({ xs, ys, count }: Border): void {
    const sums = this.#sums;
    const [originX, originY] = [xs[0], ys[0]];
    sums.fill(0, 0, 6);
    for (let i = 0; i < 2 * count; i++) {
      const here = i % count;
      const next = (i + 1) % count;
      const [x, y] = [xs[here] - originX, ys[here] - originY];
      const [dx, dy] = [xs[next] - xs[here], ys[next] - ys[here]];
      const length = Math.abs(dx + dy);
      const [sx, sy] = [Math.sign(dx), Math.sign(dy)];
      const first = (length * (length - 1)) / 2;
      const second = (first * (2 * length - 1)) / 3;
      const [from, to] = [i * 6, i * 6 + 6];
      sums[to] = sums[from] + length * x + sx * first;
      sums[to + 1] = sums[from + 1] + length * y + sy * first;
      sums[to + 2] = sums[from + 2] + length * x * x + 2 * x * sx * first + sx * sx * second;
      sums[to + 3] = sums[from + 3] + length * x * y + (x * sy + y * sx) * first;
      sums[to + 4] = sums[from + 4] + length * y * y + 2 * y * sy * first + sy * sy * second;
      sums[to + 5] = sums[from + 5] + length;
    }
  }

  /** Up to which turn one side can follow the border from each turn: the directions that pass all between narrow down. */
  #findEnds({ xs, ys, count }: Border): void {
    const ends = this.#ends;
    const most = Math.min(LONGEST_SIDE, count - 1);
    for (let i = 0; i < count; i++) {
      const [x, y] = [xs[i], ys[i]];
      let [leftX, leftY, rightX, rightY] = [0, 0, 0, 0];
      let [lastX, lastY] = [0, 0];
      // The longest way in each direction: right, left, down, up.
      let [far, back, down, up] = [0, 0, 0, 0];
      let reach = 1;
      for (; reach <= most; reach++) {
        const k = (i + reach) % count;
        const [dx, dy] = [xs[k] - x, ys[k] - y];
        if (leftX * dy - leftY * dx < 0 || dx * rightY - dy * rightX < 0) break;
        far = Math.max(far, dx - lastX);
        back = Math.max(back, lastX - dx);
        down = Math.max(down, dy - lastY);
        up = Math.max(up, lastY - dy);
        // What turns back is no side, however narrow.
        if ((far > 1 && back > 1) || (down > 1 && up > 1)) break;
        [lastX, lastY] = [dx, dy];
        // Both its ends and what lies between may be half a pixel off.
        if (Math.abs(dx) <= 1 && Math.abs(dy) <= 1) continue;
        // The corners of the square around the turn that one sees at its sides.
        const lx = dx + (dy > 0 || (dy === 0 && dx < 0) ? 1 : -1);
        const ly = dy + (dx < 0 || (dx === 0 && dy < 0) ? 1 : -1);
        const rx = dx + (dy < 0 || (dy === 0 && dx < 0) ? 1 : -1);
        const ry = dy + (dx > 0 || (dx === 0 && dy < 0) ? 1 : -1);
        if ((!leftX && !leftY) || leftX * ly - leftY * lx > 0) [leftX, leftY] = [lx, ly];
        if ((!rightX && !rightY) || rx * rightY - ry * rightX > 0) [rightX, rightY] = [rx, ry];
      }
      ends[i] = i + Math.max(1, reach - 1);
    }
    for (let i = count; i < 2 * count; i++) ends[i] = ends[i - count] + count;
    // What a longer side can't follow, none that encloses it can.
    for (let i = 2 * count - 2; i >= 0; i--) ends[i] = Math.min(ends[i], ends[i + 1]);
    // A side that could go on a little at both ends isn't stretched to the utmost: curves need its slack.
    for (let i = 2 * count - 1; i > 0; i--) ends[i] = Math.max(ends[i - 1] - 1, i + 1);
    ends[0] = ends[count] - count;
  }

  /** Gives the number of corners. */
  #choose(border: Border, start: number): number {
    const { count } = border;
    const [ends, sides, costs, previous] = [this.#ends, this.#sides, this.#costs, this.#previous];
    sides[0] = costs[0] = 0;
    for (let j = 1; j <= count; j++) {
      let [fewest, least, from] = [Infinity, Infinity, j - 1];
      for (let i = j - 1; i >= 0 && ends[start + i] >= start + j; i--) {
        const number = sides[i] + 1;
        if (number > fewest) continue;
        const cost = costs[i] + this.#costOf(border, start + i, start + j);
        if (number === fewest && cost >= least) continue;
        [fewest, least, from] = [number, cost, i];
      }
      sides[j] = fewest;
      costs[j] = least;
      previous[j] = from;
    }
    const found = sides[count];
    this.#growCorners(found);
    for (let j = count, i = found - 1; i >= 0; i--) {
      j = previous[j]!;
      this.#corners[i] = (start + j) % count;
    }
    return found;
  }

  /** How far the places on the border lie from a side, times its length. */
  #costOf({ xs, ys, count }: Border, i: number, j: number): number {
    const sums = this.#sums;
    const [from, to] = [i * 6, j * 6];
    const [a, b] = [i % count, j % count];
    const [dx, dy] = [xs[b] - xs[a], ys[b] - ys[a]];
    const mx = (xs[a] + xs[b]) / 2 - xs[0];
    const my = (ys[a] + ys[b]) / 2 - ys[0];
    const n = sums[to + 5] - sums[from + 5];
    const x = (sums[to] - sums[from]) / n;
    const y = (sums[to + 1] - sums[from + 1]) / n;
    const xx = (sums[to + 2] - sums[from + 2]) / n - 2 * x * mx + mx * mx;
    const xy = (sums[to + 3] - sums[from + 3]) / n - x * my - y * mx + mx * my;
    const yy = (sums[to + 4] - sums[from + 4]) / n - 2 * y * my + my * my;
    return Math.sqrt(Math.max(0, dx * dx * yy - 2 * dx * dy * xy + dy * dy * xx));
  }

  #place(border: Border, found: number): Polygon {
    const polygon = this.#polygon;
    if (found > polygon.xs.length) {
      polygon.xs = new Float64Array(found * 2);
      polygon.ys = new Float64Array(found * 2);
    }
    polygon.count = found;
    let before = this.#lineThrough(border, this.#corners[found - 1], this.#corners[0]);
    for (let i = 0; i < found; i++) {
      const corner = this.#corners[i];
      const after = this.#lineThrough(border, corner, this.#corners[(i + 1) % found]);
      const { x, y } = meet(before, after, border.xs[corner], border.ys[corner]);
      polygon.xs[i] = x;
      polygon.ys[i] = y;
      before = after;
    }
    return polygon;
  }

  /** The line that follows the border best between two turns. */
  #lineThrough({ xs, ys, count }: Border, a: number, b: number): Line {
    const sums = this.#sums;
    const end = b <= a ? b + count : b;
    const [from, to] = [a * 6, end * 6];
    const [lastX, lastY] = [xs[b] - xs[0], ys[b] - ys[0]];
    const n = sums[to + 5] - sums[from + 5] + 1;
    const x = (sums[to] - sums[from] + lastX) / n;
    const y = (sums[to + 1] - sums[from + 1] + lastY) / n;
    const xx = (sums[to + 2] - sums[from + 2] + lastX * lastX) / n - x * x;
    const xy = (sums[to + 3] - sums[from + 3] + lastX * lastY) / n - x * y;
    const yy = (sums[to + 4] - sums[from + 4] + lastY * lastY) / n - y * y;
    const angle = Math.atan2(2 * xy, xx - yy) / 2;
    return { x: x + xs[0], y: y + ys[0], nx: -Math.sin(angle), ny: Math.cos(angle) };
  }
}

interface Line {
  x: number;
  y: number;
  /** At a right angle to it. */
  nx: number;
  ny: number;
}

/** Where two lines meet, but within half a pixel of the turn between them. */
function meet(one: Line, other: Line, x: number, y: number): { x: number; y: number } {
  const a = one.nx ** 2 + other.nx ** 2 + HOLD;
  const b = one.nx * one.ny + other.nx * other.ny;
  const c = one.ny ** 2 + other.ny ** 2 + HOLD;
  // From the turn on.
  const first = one.nx * (one.x - x) + one.ny * (one.y - y);
  const second = other.nx * (other.x - x) + other.ny * (other.y - y);
  const [p, q] = [one.nx * first + other.nx * second, one.ny * first + other.ny * second];
  const determinant = a * c - b * b;
  const dx = (p * c - q * b) / determinant;
  const dy = (q * a - p * b) / determinant;
  if (Math.abs(dx) <= 0.5 && Math.abs(dy) <= 0.5) return { x: x + dx, y: y + dy };
  const clamp = (value: number) => Math.min(0.5, Math.max(-0.5, value));
  let [best, bestX, bestY] = [Infinity, 0, 0];
  const consider = (px: number, py: number) => {
    const distance = a * px * px + 2 * b * px * py + c * py * py - 2 * (p * px + q * py);
    if (distance < best) [best, bestX, bestY] = [distance, px, py];
  };
  for (const side of [-0.5, 0.5]) {
    consider(side, clamp((q - b * side) / c));
    consider(clamp((p - b * side) / a), side);
  }
  return { x: x + bestX, y: y + bestY };
}
