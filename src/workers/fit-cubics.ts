/**
 * Schneider's fitting of cubic curves to digitised points. It works on flat lists of coordinates: a photograph's centre
 * lines hold millions of points.
 */

/** x and y of the start, the two control points and the end. */
export type Cubic = [number, number, number, number, number, number, number, number];

const MOST_ROUNDS = 20;

/** Fits curves to x0, y0, x1, y1, …; `error` is the squared distance by which a curve may miss a point. */
export function fitCubics(given: ArrayLike<number>, error: number): Cubic[] {
  const points: number[] = [];
  for (let i = 0; i < given.length; i += 2) {
    const last = points.length;
    if (!last || given[i] !== points[last - 2] || given[i + 1] !== points[last - 1])
      points.push(given[i], given[i + 1]);
  }
  const count = points.length / 2;
  const curves: Cubic[] = [];
  if (count < 2) return curves;
  const chords = new Float64Array(count);
  const params = new Float64Array(count);
  const [leftX, leftY] = direction(points, 0, 1);
  const [rightX, rightY] = direction(points, count - 1, count - 2);
  // Long lines are split thousands of times; a list of what is left keeps the call stack flat.
  const waiting = [{ first: 0, last: count - 1, leftX, leftY, rightX, rightY }];
  while (waiting.length) {
    const part = waiting.pop()!;
    const fitted = fitOne(points, part, error, chords, params);
    if (typeof fitted !== 'number') {
      curves.push(fitted);
      continue;
    }
    const { first, last } = part;
    let [x, y] = direction(points, fitted + 1, fitted - 1);
    if (!x && !y) {
      [x, y] = direction(points, fitted, fitted - 1);
      [x, y] = [-y, x];
    }
    waiting.push({ first: fitted, last, leftX: -x, leftY: -y, rightX: part.rightX, rightY: part.rightY });
    waiting.push({ first, last: fitted, leftX: part.leftX, leftY: part.leftY, rightX: x, rightY: y });
  }
  return curves;
}

/** The unit vector from one point to another; nothing between equal points. */
function direction(points: number[], from: number, to: number): [number, number] {
  const x = points[to * 2] - points[from * 2];
  const y = points[to * 2 + 1] - points[from * 2 + 1];
  const length = Math.hypot(x, y);
  return length ? [x / length, y / length] : [0, 0];
}

interface Part {
  first: number;
  last: number;
  leftX: number;
  leftY: number;
  rightX: number;
  rightY: number;
}

/** The curve of a part, or the point at which it has to be split. */
function fitOne(
  points: number[],
  { first, last, leftX, leftY, rightX, rightY }: Part,
  error: number,
  chords: Float64Array,
  params: Float64Array,
): Cubic | number {
  const x0 = points[first * 2];
  const y0 = points[first * 2 + 1];
  const x3 = points[last * 2];
  const y3 = points[last * 2 + 1];
  const span = Math.hypot(x3 - x0, y3 - y0);
  if (last - first === 1) {
    const third = span / 3;
    return [x0, y0, x0 + leftX * third, y0 + leftY * third, x3 + rightX * third, y3 + rightY * third, x3, y3];
  }
  chords[first] = 0;
  for (let i = first + 1; i <= last; i++)
    chords[i] = chords[i - 1] + Math.hypot(points[i * 2] - points[i * 2 - 2], points[i * 2 + 1] - points[i * 2 - 1]);
  const length = chords[last];
  for (let i = first; i <= last; i++) params[i] = chords[i] /= length;

  let previousError = 0;
  let previousSplit = -1;
  for (let round = 0; ; round++) {
    // Least squares for the lengths of the two tangents.
    let c00 = 0;
    let c01 = 0;
    let c11 = 0;
    let sumX = 0;
    let sumY = 0;
    for (let i = first; i <= last; i++) {
      const u = params[i];
      const v = 1 - u;
      const b1 = 3 * u * v * v;
      const b2 = 3 * u * u * v;
      const nearStart = v * v * v + b1;
      const nearEnd = u * u * u + b2;
      const dx = points[i * 2] - x0 * nearStart - x3 * nearEnd;
      const dy = points[i * 2 + 1] - y0 * nearStart - y3 * nearEnd;
      c00 += b1 * b1;
      c01 += b1 * b2;
      c11 += b2 * b2;
      sumX += b1 * (leftX * dx + leftY * dy);
      sumY += b2 * (rightX * dx + rightY * dy);
    }
    c01 *= leftX * rightX + leftY * rightY;
    const determinant = c00 * c11 - c01 * c01;
    let left = determinant ? (sumX * c11 - sumY * c01) / determinant : 0;
    let right = determinant ? (c00 * sumY - c01 * sumX) / determinant : 0;
    if (left < 1e-6 * span || right < 1e-6 * span) left = right = span / 3;
    const x1 = x0 + leftX * left;
    const y1 = y0 + leftY * left;
    const x2 = x3 + rightX * right;
    const y2 = y3 + rightY * right;

    let worst = 0;
    let split = (first + last) >> 1;
    for (let i = first + 1; i < last; i++) {
      const u = params[i];
      const v = 1 - u;
      const x = v * v * v * x0 + 3 * u * v * v * x1 + 3 * u * u * v * x2 + u * u * u * x3 - points[i * 2];
      const y = v * v * v * y0 + 3 * u * v * v * y1 + 3 * u * u * v * y2 + u * u * u * y3 - points[i * 2 + 1];
      const distance = x * x + y * y;
      if (distance > worst) {
        worst = distance;
        split = i;
      }
    }
    if (worst < error) {
      const curve: Cubic = [x0, y0, x1, y1, x2, y2, x3, y3];
      return staysNear(curve, points, first, last, error, params) ? curve : (first + last) >> 1;
    }
    const stuck = split === previousSplit && Math.abs(worst / previousError - 1) < 1e-4;
    if (worst >= 16 * error || round >= MOST_ROUNDS || stuck) return split;
    previousError = worst;
    previousSplit = split;

    // Newton's step moves each parameter towards the curve's point nearest to its own.
    for (let i = first + 1; i < last; i++) {
      const u = params[i];
      const v = 1 - u;
      const x = v * v * v * x0 + 3 * u * v * v * x1 + 3 * u * u * v * x2 + u * u * u * x3 - points[i * 2];
      const y = v * v * v * y0 + 3 * u * v * v * y1 + 3 * u * u * v * y2 + u * u * u * y3 - points[i * 2 + 1];
      const dx = 3 * (v * v * (x1 - x0) + 2 * u * v * (x2 - x1) + u * u * (x3 - x2));
      const dy = 3 * (v * v * (y1 - y0) + 2 * u * v * (y2 - y1) + u * u * (y3 - y2));
      const ddx = 6 * (v * (x2 - 2 * x1 + x0) + u * (x3 - 2 * x2 + x1));
      const ddy = 6 * (v * (y2 - 2 * y1 + y0) + u * (y3 - 2 * y2 + y1));
      const slope = dx * dx + dy * dy + x * ddx + y * ddy;
      if (slope) params[i] = Math.min(1, Math.max(0, u - (x * dx + y * dy) / slope));
    }
  }
}

/** Moved parameters can leave stretches of a curve without a point to hold them: it then swings out between two. */
function staysNear(
  [x0, y0, x1, y1, x2, y2, x3, y3]: Cubic,
  points: number[],
  first: number,
  last: number,
  error: number,
  params: Float64Array,
): boolean {
  for (let i = first; i < last; i++) {
    if (params[i + 1] < params[i]) return false;
    const u = (params[i] + params[i + 1]) / 2;
    const v = 1 - u;
    const [ax, ay, bx, by] = [points[i * 2], points[i * 2 + 1], points[i * 2 + 2], points[i * 2 + 3]];
    const x = v * v * v * x0 + 3 * u * v * v * x1 + 3 * u * u * v * x2 + u * u * u * x3 - (ax + bx) / 2;
    const y = v * v * v * y0 + 3 * u * v * v * y1 + 3 * u * u * v * y2 + u * u * u * y3 - (ay + by) / 2;
    if (x * x + y * y > error + ((bx - ax) ** 2 + (by - ay) ** 2) / 4) return false;
  }
  return true;
}
