import { Bounds } from '@/geometry/bounds';

type Point = [x: number, y: number];

export interface Spline {
  degree: number;
  knots: number[];
  points: Point[];
  weights?: number[];
}

/** Pieces of a span of a spline that cubic curves don't meet exactly. Each is halved as long as they lie apart. */
const PIECES = 4;
/** As a part of the spline's extent. */
const FINE = 1e-5;
const MOST_HALVINGS = 6;
/** Where a spline has so many pieces already, nobody sees how they run. */
const MANY = 1e5;

/** No program writes higher ones, and the work on each point grows with the square of it. */
const HIGHEST_DEGREE = 25;

/** The curve's place and direction at a parameter within the span that begins at knot `span`. */
function evaluate({ degree, knots, points, weights }: Spline, span: number, u: number) {
  const level = Array.from({ length: degree + 1 }, (_, i) => {
    const index = span - degree + i;
    const weight = weights?.[index] ?? 1;
    const [x, y] = points[index];
    return [x * weight, y * weight, weight];
  });
  let slope = [0, 0, 0];
  for (let r = 1; r <= degree; r++) {
    if (r === degree) {
      const length = knots[span + 1] - knots[span];
      slope = level[degree].map((value, k) => (degree * (value - level[degree - 1][k])) / length);
    }
    for (let i = degree; i >= r; i--) {
      const low = knots[span - degree + i];
      const share = (u - low) / (knots[span + 1 + i - r] - low);
      level[i] = level[i].map((value, k) => (1 - share) * level[i - 1][k] + share * value);
    }
  }
  const [x, y, w] = level[degree] as [number, number, number];
  const place: Point = [x / w, y / w];
  return { place, slope: [(slope[0] - slope[2] * place[0]) / w, (slope[1] - slope[2] * place[1]) / w] as Point };
}

type Place = ReturnType<typeof evaluate>;
type Stop = [parameter: number, Place];

/** The cubic curve that leaves one place and arrives at the other as the spline does. */
const curveBetween = (first: Place, last: Place, length: number): number[] => [
  first.place[0] + (first.slope[0] * length) / 3,
  first.place[1] + (first.slope[1] * length) / 3,
  last.place[0] - (last.slope[0] * length) / 3,
  last.place[1] - (last.slope[1] * length) / 3,
  ...last.place,
];

function distanceFromMiddle(start: Point, curve: readonly number[], place: Point): number {
  const [a, b, c, d, x, y] = curve as [number, number, number, number, number, number];
  return Math.hypot((start[0] + 3 * (a + c) + x) / 8 - place[0], (start[1] + 3 * (b + d) + y) / 8 - place[1]);
}

/** The start of a spline and the cubic curves along it: exact up to the third degree, else as near as can be seen. */
export function splineToCurves(spline: Spline): { start: Point; curves: number[][] } | undefined {
  const { knots, points, weights } = spline;
  const degree = Math.min(spline.degree, points.length - 1);
  if (
    degree < 1 ||
    degree > HIGHEST_DEGREE ||
    knots.length < points.length + degree + 1 ||
    knots.some(knot => !Number.isFinite(knot))
  )
    return undefined;
  const isExact = degree <= 3 && !weights?.some(weight => weight !== weights[0]);
  const pieces = isExact ? 1 : PIECES;
  const own = { ...spline, degree };
  let start: Point | undefined;
  const curves: number[][] = [];
  const box = new Bounds();
  for (const point of points) box.add(...point);
  const tolerance = FINE * Math.max(box.maxX - box.minX, box.maxY - box.minY);
  /** From one parameter within a span to another one. */
  const addPiece = (span: number, [from, first]: Stop, [to, last]: Stop, halvings: number) => {
    const curve = curveBetween(first, last, to - from);
    if (halvings > 0 && curves.length < MANY) {
      const half = (from + to) / 2;
      const middle: Stop = [half, evaluate(own, span, half)];
      if (distanceFromMiddle(first.place, curve, middle[1].place) > tolerance) {
        addPiece(span, [from, first], middle, halvings - 1);
        addPiece(span, middle, [to, last], halvings - 1);
        return;
      }
    }
    curves.push(curve);
  };
  for (let span = degree; span < points.length; span++) {
    const [from, to] = [knots[span], knots[span + 1]];
    if (!(to > from)) continue;
    const step = (to - from) / pieces;
    let last: Stop = [from, evaluate(own, span, from)];
    start ??= last[1].place;
    for (let i = 1; i <= pieces; i++) {
      const at = from + step * i;
      const next: Stop = [at, evaluate(own, span, at)];
      addPiece(span, last, next, isExact ? 0 : MOST_HALVINGS);
      last = next;
    }
  }
  return start && { start, curves };
}

/** A smooth way through points. */
export function throughPoints(points: readonly Point[]): number[][] {
  return points.slice(1).map((to, i) => {
    const from = points[i];
    const [before, after] = [points[i - 1] ?? from, points[i + 2] ?? to];
    const control = ([x, y]: Point, [ax, ay]: Point, [bx, by]: Point, sign: number) => [
      x + (sign * (bx - ax)) / 6,
      y + (sign * (by - ay)) / 6,
    ];
    return [...control(from, before, to, 1), ...control(to, from, after, -1), ...to];
  });
}
