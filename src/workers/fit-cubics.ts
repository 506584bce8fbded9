/**
 * Schneider's fitting of cubic curves to digitised points. It works on flat lists of coordinates: a photograph's centre
 * lines hold millions of points.
 */

/** x and y of the start, the two control points and the end. */
export type Cubic = [number, number, number, number, number, number, number, number];

/** Some points in a row, and the directions in which their curve leaves the first and the last of them. */
interface Stretch {
  first: number;
  last: number;
  leftX: number;
  leftY: number;
  rightX: number;
  rightY: number;
}

/** Fits curves to x0, y0, x1, y1, …; `error` is the squared distance by which a curve may miss a point. */
export function fitCubics(given: ArrayLike<number>, error: number): Cubic[] {
  const points = withoutRepeated(given);
  const count = points.length / 2;
  const curves: Cubic[] = [];
  if (count < 2) return curves;
  const fitting = new Fitting(points, error);
  const [leftX, leftY] = direction(points, 0, 1);
  const [rightX, rightY] = direction(points, count - 1, count - 2);
  // Long lines are split thousands of times; a list of what is left keeps the call stack flat.
  const waiting: Stretch[] = [{ first: 0, last: count - 1, leftX, leftY, rightX, rightY }];
  while (waiting.length) {
    const stretch = waiting.pop()!;
    const fitted = fitting.fit(stretch);
    if (typeof fitted === 'number') {
      const [before, after] = splitAt(points, stretch, fitted);
      waiting.push(after, before);
    } else curves.push(fitted);
  }
  return curves;
}

function withoutRepeated(given: ArrayLike<number>): number[] {
  const points: number[] = [];
  for (let i = 0; i < given.length; i += 2) {
    const last = points.length;
    if (!last || given[i] !== points[last - 2] || given[i + 1] !== points[last - 1])
      points.push(given[i], given[i + 1]);
  }
  return points;
}

/** The unit vector from one point to another; nothing between equal points. */
function direction(points: number[], from: number, to: number): [number, number] {
  const x = points[to * 2] - points[from * 2];
  const y = points[to * 2 + 1] - points[from * 2 + 1];
  const length = Math.hypot(x, y);
  return length ? [x / length, y / length] : [0, 0];
}

/** Both parts run through the point in one direction, so that they meet without a corner. */
function splitAt(points: number[], stretch: Stretch, point: number): [before: Stretch, after: Stretch] {
  let [x, y] = direction(points, point + 1, point - 1);
  if (!x && !y) {
    [x, y] = direction(points, point, point - 1);
    [x, y] = [-y, x];
  }
  const { first, last, leftX, leftY, rightX, rightY } = stretch;
  return [
    { first, last: point, leftX, leftY, rightX: x, rightY: y },
    { first: point, last, leftX: -x, leftY: -y, rightX, rightY },
  ];
}

const MOST_ROUNDS = 20;

/** One coordinate of a curve, where `u` of it has been drawn. */
function at(u: number, start: number, control1: number, control2: number, end: number): number {
  const v = 1 - u;
  return v * v * v * start + 3 * u * v * v * control1 + 3 * u * u * v * control2 + u * u * u * end;
}

/** Fits one curve after the other to stretches of the same points. */
class Fitting {
  /** Where on the curve of its stretch each point belongs: 0 is the start, 1 the end. */
  readonly #places: Float64Array;

  constructor(
    private readonly points: number[],
    private readonly error: number,
  ) {
    this.#places = new Float64Array(points.length / 2);
  }

  /** The curve of a stretch, or the point at which it has to be split. */
  fit(stretch: Stretch): Cubic | number {
    const { first, last } = stretch;
    const span = this.#span(stretch);
    if (last - first === 1) return this.#curveWith(stretch, span / 3, span / 3);
    this.#placeByLength(stretch);
    let previous = { point: -1, distance: 0 };
    for (let round = 0; ; round++) {
      const curve = this.#nearestCurve(stretch, span);
      const farthest = this.#farthestFrom(curve, stretch);
      if (farthest.distance < this.error) return this.#staysNear(curve, stretch) ? curve : (first + last) >> 1;
      const isStuck = farthest.point === previous.point && Math.abs(farthest.distance / previous.distance - 1) < 1e-4;
      if (farthest.distance >= 16 * this.error || round >= MOST_ROUNDS || isStuck) return farthest.point;
      previous = farthest;
      this.#improvePlaces(curve, stretch);
    }
  }

  #span({ first, last }: Stretch): number {
    const { points } = this;
    return Math.hypot(points[last * 2] - points[first * 2], points[last * 2 + 1] - points[first * 2 + 1]);
  }

  /** From the first point to the last one, with control points this far from them in the stretch's directions. */
  #curveWith({ first, last, leftX, leftY, rightX, rightY }: Stretch, left: number, right: number): Cubic {
    const { points } = this;
    const [x0, y0] = [points[first * 2], points[first * 2 + 1]];
    const [x3, y3] = [points[last * 2], points[last * 2 + 1]];
    return [x0, y0, x0 + leftX * left, y0 + leftY * left, x3 + rightX * right, y3 + rightY * right, x3, y3];
  }

  /** A first guess: by the way along the points. */
  #placeByLength({ first, last }: Stretch): void {
    const { points } = this;
    const places = this.#places;
    places[first] = 0;
    for (let i = first + 1; i <= last; i++) {
      const x = points[i * 2] - points[i * 2 - 2];
      const y = points[i * 2 + 1] - points[i * 2 - 1];
      // Much faster than `Math.hypot`, which guards against numbers that no picture has.
      places[i] = places[i - 1] + Math.sqrt(x * x + y * y);
    }
    const length = places[last];
    for (let i = first; i <= last; i++) places[i] /= length;
  }

  /** Least squares give the distances of both control points. */
  #nearestCurve(stretch: Stretch, span: number): Cubic {
    const { points } = this;
    const places = this.#places;
    const { first, last, leftX, leftY, rightX, rightY } = stretch;
    const [x0, y0] = [points[first * 2], points[first * 2 + 1]];
    const [x3, y3] = [points[last * 2], points[last * 2 + 1]];
    let c00 = 0;
    let c01 = 0;
    let c11 = 0;
    let sumX = 0;
    let sumY = 0;
    for (let i = first; i <= last; i++) {
      const u = places[i];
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
    const left = determinant ? (sumX * c11 - sumY * c01) / determinant : 0;
    const right = determinant ? (c00 * sumY - c01 * sumX) / determinant : 0;
    const isTooShort = left < 1e-6 * span || right < 1e-6 * span;
    return isTooShort ? this.#curveWith(stretch, span / 3, span / 3) : this.#curveWith(stretch, left, right);
  }

  /** The distance is squared; the middle point when all lie on the curve. */
  #farthestFrom([x0, y0, x1, y1, x2, y2, x3, y3]: Cubic, { first, last }: Stretch) {
    const { points } = this;
    const places = this.#places;
    let point = (first + last) >> 1;
    let distance = 0;
    for (let i = first + 1; i < last; i++) {
      const x = at(places[i], x0, x1, x2, x3) - points[i * 2];
      const y = at(places[i], y0, y1, y2, y3) - points[i * 2 + 1];
      const squared = x * x + y * y;
      if (squared > distance) {
        distance = squared;
        point = i;
      }
    }
    return { point, distance };
  }

  /** Newton's step moves each place towards that of the curve's point nearest to its own. */
  #improvePlaces([x0, y0, x1, y1, x2, y2, x3, y3]: Cubic, { first, last }: Stretch): void {
    const { points } = this;
    const places = this.#places;
    for (let i = first + 1; i < last; i++) {
      const u = places[i];
      const v = 1 - u;
      const x = at(u, x0, x1, x2, x3) - points[i * 2];
      const y = at(u, y0, y1, y2, y3) - points[i * 2 + 1];
      const dx = 3 * (v * v * (x1 - x0) + 2 * u * v * (x2 - x1) + u * u * (x3 - x2));
      const dy = 3 * (v * v * (y1 - y0) + 2 * u * v * (y2 - y1) + u * u * (y3 - y2));
      const ddx = 6 * (v * (x2 - 2 * x1 + x0) + u * (x3 - 2 * x2 + x1));
      const ddy = 6 * (v * (y2 - 2 * y1 + y0) + u * (y3 - 2 * y2 + y1));
      const slope = dx * dx + dy * dy + x * ddx + y * ddy;
      if (slope) places[i] = Math.min(1, Math.max(0, u - (x * dx + y * dy) / slope));
    }
  }

  /** Moved places can leave stretches of a curve without a point to hold them: it then swings out between two. */
  #staysNear([x0, y0, x1, y1, x2, y2, x3, y3]: Cubic, { first, last }: Stretch): boolean {
    const { points } = this;
    const places = this.#places;
    for (let i = first; i < last; i++) {
      if (places[i + 1] < places[i]) return false;
      const between = (places[i] + places[i + 1]) / 2;
      const [ax, ay, bx, by] = [points[i * 2], points[i * 2 + 1], points[i * 2 + 2], points[i * 2 + 3]];
      const x = at(between, x0, x1, x2, x3) - (ax + bx) / 2;
      const y = at(between, y0, y1, y2, y3) - (ay + by) / 2;
      if (x * x + y * y > this.error + ((bx - ax) ** 2 + (by - ay) ** 2) / 4) return false;
    }
    return true;
  }
}
