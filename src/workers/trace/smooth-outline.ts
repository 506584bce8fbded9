import type { Polygon } from './border-polygon';

/** How far, in pixels, one curve may lie from several that it takes the place of. */
const TOLERANCE = 0.12;
/** One curve turns by less than half a circle. */
const MOST_TURN = Math.cos((179 * Math.PI) / 180);
/** One curve takes the place of so many at most. */
const MOST_JOINED = 16;
const [FLATTEST, ROUNDEST] = [0.55, 1];

/** Reused for all outlines: the middle of the side after each corner, and how far a curve reaches towards the corner. */
let middleX = new Float64Array(64);
let middleY = new Float64Array(64);
/** 0 where the corner stays. */
let roundness = new Float64Array(64);

const write = (x: number, y: number) => `${x.toFixed(3)} ${y.toFixed(3)}`;

/**
 * A polygon with curves in the place of its blunt corners, as path data. Up to `alphamax`, corners become round: 0 leaves
 * all of them, 4/3 none.
 */
export function smoothOutline({ xs, ys, count }: Polygon, alphamax: number): string {
  if (count > middleX.length) {
    middleX = new Float64Array(count * 2);
    middleY = new Float64Array(count * 2);
    roundness = new Float64Array(count * 2);
  }
  let start = 0;
  for (let i = 0; i < count; i++) {
    const before = i ? i - 1 : count - 1;
    const after = i + 1 < count ? i + 1 : 0;
    middleX[i] = (xs[i] + xs[after]) / 2;
    middleY[i] = (ys[i] + ys[after]) / 2;
    const [dx, dy] = [xs[after] - xs[before], ys[after] - ys[before]];
    const width = Math.abs(dx) + Math.abs(dy);
    // How high the corner stands over the line between its neighbours, in pixels as a pixel is wide in that direction.
    const height = width && Math.abs((xs[i] - xs[before]) * dy - (ys[i] - ys[before]) * dx) / width;
    // The curve that just touches the pixel around the corner.
    const alpha = height > 1 ? (1 - 1 / height) / 0.75 : 0;
    roundness[i] = alpha >= alphamax ? 0 : Math.min(ROUNDEST, Math.max(FLATTEST, alpha));
    if (!roundness[i]) start = i;
  }
  const last = start ? start - 1 : count - 1;
  let text = `M${write(middleX[last], middleY[last])} `;
  for (let done = 0; done < count;) {
    const i = (start + done) % count;
    if (!roundness[i]) {
      text += `L ${write(xs[i], ys[i])} ${write(middleX[i], middleY[i])} `;
      done++;
      continue;
    }
    const before = i ? i - 1 : count - 1;
    const [x, y] = [middleX[before], middleY[before]];
    let curve: Curve = [
      x + roundness[i] * (xs[i] - x),
      y + roundness[i] * (ys[i] - y),
      middleX[i] + roundness[i] * (xs[i] - middleX[i]),
      middleY[i] + roundness[i] * (ys[i] - middleY[i]),
      middleX[i],
      middleY[i],
    ];
    let joined = 1;
    while (joined < MOST_JOINED && done + joined < count) {
      const longer = join(xs, ys, count, i, joined + 1);
      if (!longer) break;
      curve = longer;
      joined++;
    }
    const [x1, y1, x2, y2, endX, endY] = curve;
    text += `C ${write(x1, y1)},${write(x2, y2)},${write(endX, endY)} `;
    done += joined;
  }
  return text;
}

/** Both control points and the end. */
type Curve = [x1: number, y1: number, x2: number, y2: number, x: number, y: number];

const cross = (ax: number, ay: number, bx: number, by: number) => ax * by - ay * bx;

/** One curve for those at some corners in a row, with the same ends, the same directions there and the same area. */
function join(xs: Float64Array, ys: Float64Array, count: number, first: number, number: number): Curve | undefined {
  const before = first ? first - 1 : count - 1;
  const last = (first + number - 1) % count;
  const [x0, y0, x3, y3] = [middleX[before], middleY[before], middleX[last], middleY[last]];
  if (!roundness[last]) return undefined;

  // All bend the same way, and not too far.
  const turnAt = (i: number) => {
    const [a, b] = [i ? i - 1 : count - 1, i + 1 < count ? i + 1 : 0];
    return cross(xs[i] - xs[a], ys[i] - ys[a], xs[b] - xs[i], ys[b] - ys[i]);
  };
  const bend = Math.sign(turnAt(first));
  if (!bend || Math.sign(turnAt(last)) !== bend) return undefined;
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

  /** How far the curve lies from a line, to the side to which it bends, where both run in the same direction. */
  const distanceTo = (px: number, py: number, dx: number, dy: number): number => {
    const [a, b, c] = [
      cross(x1 - x0, y1 - y0, dx, dy),
      cross(x2 - x1, y2 - y1, dx, dy),
      cross(x3 - x2, y3 - y2, dx, dy),
    ];
    const [p, q] = [a - 2 * b + c, 2 * b - 2 * a];
    const root = Math.sqrt(q * q - 4 * p * a);
    const isHere = (t: number) => t >= 0 && t <= 1;
    const t = Math.abs(p) < 1e-9 ? -a / q : [(-q + root) / (2 * p), (-q - root) / (2 * p)].find(isHere)!;
    if (!isHere(t)) return Infinity;
    const s = 1 - t;
    const x = s * s * s * x0 + 3 * s * s * t * x1 + 3 * s * t * t * x2 + t * t * t * x3;
    const y = s * s * s * y0 + 3 * s * s * t * y1 + 3 * s * t * t * y2 + t * t * t * y3;
    return (cross(x - px, y - py, dx, dy) * bend) / Math.hypot(dx, dy);
  };
  for (let k = 0, i = first, from = before; k < number; k++, from = i, i = (i + 1) % count) {
    const next = (i + 1) % count;
    if (k < number - 1) {
      const off = distanceTo(xs[i], ys[i], xs[next] - xs[i], ys[next] - ys[i]);
      if (!(Math.abs(off) <= TOLERANCE)) return undefined;
    }
    const [fx, fy] = [middleX[from], middleY[from]];
    const [dx, dy] = [middleX[i] - fx, middleY[i] - fy];
    const top = ((cross(xs[i] - fx, ys[i] - fy, dx, dy) * bend) / Math.hypot(dx, dy)) * 0.75 * roundness[i];
    if (!(Math.abs(distanceTo(fx, fy, dx, dy) - top) <= TOLERANCE)) return undefined;
  }
  return [x1, y1, x2, y2, x3, y3];
}
