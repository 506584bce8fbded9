import type { Polygon } from './border-polygon';

/** How far, in pixels, one curve may lie from several that it takes the place of. */
const TOLERANCE = 0.12;
/** One curve turns by less than half a circle. */
const MOST_TURN = Math.cos((179 * Math.PI) / 180);
/** One curve takes the place of so many at most. */
const MOST_JOINED = 16;
const [FLATTEST, ROUNDEST] = [0.55, 1];

/** Both control points and the end. */
type Curve = [x1: number, y1: number, x2: number, y2: number, x: number, y: number];

const write = (x: number, y: number) => `${x.toFixed(3)} ${y.toFixed(3)}`;
const cross = (ax: number, ay: number, bx: number, by: number) => ax * by - ay * bx;

/** Puts curves in the place of the blunt corners of one polygon after the other. */
export class OutlineSmoother {
  #polygon!: Polygon;
  /** The middle of the side after each corner. */
  #middleX = new Float64Array(64);
  #middleY = new Float64Array(64);
  /** How far the curve at each corner reaches towards it; 0 where the corner stays. */
  #roundness = new Float64Array(64);

  /** Up to `alphamax`, corners become round: 0 leaves all of them, 4/3 none. */
  constructor(private readonly alphamax: number) {}

  /** The polygon as path data. */
  smooth(polygon: Polygon): string {
    const { xs, ys, count } = polygon;
    this.#polygon = polygon;
    this.#measureCorners();
    const start = this.#firstCorner();
    const [middleX, middleY] = [this.#middleX, this.#middleY];
    const last = this.#before(start);
    let text = `M${write(middleX[last], middleY[last])} `;
    for (let done = 0; done < count;) {
      const corner = (start + done) % count;
      if (!this.#roundness[corner]) {
        text += `L ${write(xs[corner], ys[corner])} ${write(middleX[corner], middleY[corner])} `;
        done++;
        continue;
      }
      const { curve, number } = this.#longestCurve(corner, Math.min(MOST_JOINED, count - done));
      const [x1, y1, x2, y2, x, y] = curve;
      text += `C ${write(x1, y1)},${write(x2, y2)},${write(x, y)} `;
      done += number;
    }
    return text;
  }

  #before(corner: number): number {
    return corner ? corner - 1 : this.#polygon.count - 1;
  }
  #after(corner: number): number {
    return corner + 1 < this.#polygon.count ? corner + 1 : 0;
  }

  #measureCorners(): void {
    const { xs, ys, count } = this.#polygon;
    if (count > this.#middleX.length) {
      this.#middleX = new Float64Array(count * 2);
      this.#middleY = new Float64Array(count * 2);
      this.#roundness = new Float64Array(count * 2);
    }
    for (let i = 0; i < count; i++) {
      const [before, after] = [this.#before(i), this.#after(i)];
      this.#middleX[i] = (xs[i] + xs[after]) / 2;
      this.#middleY[i] = (ys[i] + ys[after]) / 2;
      const [dx, dy] = [xs[after] - xs[before], ys[after] - ys[before]];
      const width = Math.abs(dx) + Math.abs(dy);
      // How high the corner stands over the line between its neighbours, in pixels as a pixel is wide in that direction.
      const height = width && Math.abs((xs[i] - xs[before]) * dy - (ys[i] - ys[before]) * dx) / width;
      // The curve that just touches the pixel around the corner.
      const alpha = height > 1 ? (1 - 1 / height) / 0.75 : 0;
      this.#roundness[i] = alpha >= this.alphamax ? 0 : Math.min(ROUNDEST, Math.max(FLATTEST, alpha));
    }
  }

  /** One that stays, so that no curve goes on across the outline's beginning. */
  #firstCorner(): number {
    for (let i = this.#polygon.count - 1; i > 0; i--) if (!this.#roundness[i]) return i;
    return 0;
  }

  /** The curve from a corner on that takes the place of the most, and of how many. */
  #longestCurve(first: number, most: number): { curve: Curve; number: number } {
    let curve = this.#curveAt(first);
    for (let number = 1; ; number++) {
      const longer = number < most ? this.#join(first, number + 1) : undefined;
      if (!longer) return { curve, number };
      curve = longer;
    }
  }

  #curveAt(corner: number): Curve {
    const { xs, ys } = this.#polygon;
    const roundness = this.#roundness[corner];
    const before = this.#before(corner);
    const [fromX, fromY] = [this.#middleX[before], this.#middleY[before]];
    const [toX, toY] = [this.#middleX[corner], this.#middleY[corner]];
    return [
      fromX + roundness * (xs[corner] - fromX),
      fromY + roundness * (ys[corner] - fromY),
      toX + roundness * (xs[corner] - toX),
      toY + roundness * (ys[corner] - toY),
      toX,
      toY,
    ];
  }

  /** One curve for those at some corners in a row, with the same ends, the same directions there and the same area. */
  #join(first: number, number: number): Curve | undefined {
    const last = (first + number - 1) % this.#polygon.count;
    if (!this.#roundness[last]) return undefined;
    const bend = this.#bendAt(first);
    if (!bend || this.#bendAt(last) !== bend) return undefined;
    const curve = this.#curveOver(first, number, bend);
    return curve && this.#isNear(curve, first, number, bend) ? curve : undefined;
  }

  /** 1 or -1, by the way in which the polygon turns. */
  #bendAt(corner: number): number {
    const { xs, ys } = this.#polygon;
    const [a, b] = [this.#before(corner), this.#after(corner)];
    return Math.sign(cross(xs[corner] - xs[a], ys[corner] - ys[a], xs[b] - xs[corner], ys[b] - ys[corner]));
  }

  /** Nothing where the corners turn too far, or enclose what no single curve can. */
  #curveOver(first: number, number: number, bend: number): Curve | undefined {
    const { xs, ys, count } = this.#polygon;
    const [middleX, middleY, roundness] = [this.#middleX, this.#middleY, this.#roundness];
    const before = this.#before(first);
    const last = (first + number - 1) % count;
    const [x0, y0, x3, y3] = [middleX[before], middleY[before], middleX[last], middleY[last]];
    const [ax, ay] = [xs[first] - x0, ys[first] - y0];
    const [bx, by] = [x3 - xs[last], y3 - ys[last]];
    const turn = cross(ax, ay, bx, by) * bend;
    if (turn <= 0 || ax * bx + ay * by < MOST_TURN * Math.hypot(ax, ay) * Math.hypot(bx, by)) return undefined;

    // Where the directions at both ends meet.
    const reach = (cross(x3 - x0, y3 - y0, bx, by) * bend) / turn;
    const [topX, topY] = [x0 + reach * ax, y0 + reach * ay];
    const triangle = (cross(topX - x0, topY - y0, x3 - x0, y3 - y0) * bend) / 2;
    if (!(triangle > 0)) return undefined;

    let area = 0;
    for (let k = 0, i = first, from = before; k < number; k++, from = i, i = (i + 1) % count) {
      const [fx, fy, tx, ty] = [middleX[from], middleY[from], middleX[i], middleY[i]];
      const own = (cross(xs[i] - fx, ys[i] - fy, tx - fx, ty - fy) * bend) / 2;
      area += 0.3 * roundness[i] * (4 - roundness[i]) * own + (cross(fx - x0, fy - y0, tx - x0, ty - y0) * bend) / 2;
    }
    const inner = 4 - area / (0.3 * triangle);
    const alpha = 2 - Math.sqrt(inner);
    if (!(inner >= 0 && alpha > 0 && alpha <= 1.2)) return undefined;
    const [x1, y1] = [x0 + alpha * (topX - x0), y0 + alpha * (topY - y0)];
    const [x2, y2] = [x3 + alpha * (topX - x3), y3 + alpha * (topY - y3)];
    return [x1, y1, x2, y2, x3, y3];
  }

  /** Compares a curve with the polygon's sides, and with the tops of the curves that it would take the place of. */
  #isNear(curve: Curve, first: number, number: number, bend: number): boolean {
    const { xs, ys, count } = this.#polygon;
    const [middleX, middleY] = [this.#middleX, this.#middleY];
    const before = this.#before(first);
    const lies = distanceFrom([middleX[before], middleY[before]], curve);
    for (let k = 0, i = first, from = before; k < number; k++, from = i, i = (i + 1) % count) {
      const next = (i + 1) % count;
      if (k < number - 1) {
        const off = lies(xs[i], ys[i], xs[next] - xs[i], ys[next] - ys[i]) * bend;
        if (!(Math.abs(off) <= TOLERANCE)) return false;
      }
      const [fx, fy] = [middleX[from], middleY[from]];
      const [dx, dy] = [middleX[i] - fx, middleY[i] - fy];
      const top = ((cross(xs[i] - fx, ys[i] - fy, dx, dy) * bend) / Math.hypot(dx, dy)) * 0.75 * this.#roundness[i];
      if (!(Math.abs(lies(fx, fy, dx, dy) * bend - top) <= TOLERANCE)) return false;
    }
    return true;
  }
}

/** Tells how far to the right of a line the curve lies where both run in the same direction. */
function distanceFrom([x0, y0]: [x: number, y: number], [x1, y1, x2, y2, x3, y3]: Curve) {
  return (lineX: number, lineY: number, dx: number, dy: number): number => {
    const a = cross(x1 - x0, y1 - y0, dx, dy);
    const b = cross(x2 - x1, y2 - y1, dx, dy);
    const c = cross(x3 - x2, y3 - y2, dx, dy);
    const [p, q] = [a - 2 * b + c, 2 * b - 2 * a];
    const root = Math.sqrt(q * q - 4 * p * a);
    const isHere = (t: number) => t >= 0 && t <= 1;
    const t = Math.abs(p) < 1e-9 ? -a / q : [(-q + root) / (2 * p), (-q - root) / (2 * p)].find(isHere)!;
    if (!isHere(t)) return Infinity;
    const s = 1 - t;
    const x = s * s * s * x0 + 3 * s * s * t * x1 + 3 * s * t * t * x2 + t * t * t * x3;
    const y = s * s * s * y0 + 3 * s * s * t * y1 + 3 * s * t * t * y2 + t * t * t * y3;
    return cross(x - lineX, y - lineY, dx, dy) / Math.hypot(dx, dy);
  };
}
