/*
 * Answers geometric questions about points, angles, polygons and boxes, and converts between boxes
 * given by their edges and those given by position and size. Work on boxes mostly goes through
 * their four corners, optionally mapped by a matrix, so turned and skewed boxes are handled like
 * upright ones. `addRectToBounds` and `transformRect` change the object they are given and return
 * it; the other functions leave their arguments as they are.
 */
import type { MatrixLike } from './matrix';
import { Point, type PointLike } from './point';
import { Rectangle, type RectangleLike } from './rectangle';

/** Angles are radians here. */
const PARALLEL_TOLERANCE = (0.001 * Math.PI) / 180;

export interface BoundsLike {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

export function distanceBetween(a: PointLike, b: PointLike): number {
  return Math.hypot(b.x - a.x, b.y - a.y);
}

export function directionAngle(a: PointLike, b: PointLike): number {
  return Math.atan2(b.y - a.y, b.x - a.x);
}

/**
 * Opposite directions count as parallel, hence the remainder by π. Just below π the remainder is
 * large although the lines nearly agree, so the distance to π is looked at too: 0 and 3.14159
 * differ from parallel by only about 0.0000027.
 */
export function anglesParallel(a1: number, a2: number, tolerance = PARALLEL_TOLERANCE): boolean {
  const difference = Math.abs(a1 - a2) % Math.PI;
  return Math.min(difference, Math.PI - difference) <= tolerance;
}

/**
 * A missing point equals nothing, not even another missing one. The tolerance holds for each axis
 * by itself and is exclusive, so 0 would match no points at all.
 */
export function samePoint(p?: PointLike | null, q?: PointLike | null, tolerance = 0.000001): boolean {
  return !!p && !!q && Math.abs(p.x - q.x) < tolerance && Math.abs(p.y - q.y) < tolerance;
}

export function samePointArray(
  p?: readonly number[] | null,
  q?: readonly number[] | null,
  tolerance = 0.000001,
): boolean {
  return !!p && !!q && Math.abs(p[0] - q[0]) < tolerance && Math.abs(p[1] - q[1]) < tolerance;
}

/** Of a flat list x0, y0, x1, y1, … */
export const toPoints = (flat: ArrayLike<number>): PointLike[] =>
  Array.from({ length: flat.length / 2 }, (_, i) => ({ x: flat[i * 2], y: flat[i * 2 + 1] }));

/**
 * With y counting downwards a positive angle turns clockwise: 1,0 turned by π/2 about the origin
 * lands on 0,1, apart from rounding.
 */
export function rotatePoint(point: PointLike, angle: number, center: PointLike = { x: 0, y: 0 }): Point {
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const dx = point.x - center.x;
  const dy = point.y - center.y;
  return new Point(center.x + dx * cos - dy * sin, center.y + dx * sin + dy * cos);
}

/** Where the top-left corner of a rectangle goes when the whole rectangle turns about `center`. */
export function rotatedRectOrigin(rect: RectangleLike, angle: number, center?: PointLike): Point {
  return rotatePoint(rect, angle, center);
}

/** Area of a polygon given as x0, y0, x1, y1, … */
export const polygonArea = (points: ArrayLike<number>): number => Math.abs(signedPolygonArea(points));

/** Above 0 when the polygon runs clockwise on a page, whose y counts downwards. */
export function signedPolygonArea(points: ArrayLike<number>): number {
  // Fewer than three points enclose nothing.
  if (points.length < 6) return 0;
  let sum = 0;
  // `j` trails `i` by one point and starts at the last, which closes the polygon without repeating
  // its first point. For 0,0 4,0 4,3 the sum is 12 and the area 6.
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
    sum += points[j] * points[i + 1] - points[i] * points[j + 1];
  }
  return sum / 2;
}

function corners(x0: number, y0: number, x1: number, y1: number, matrix?: MatrixLike | null): Point[] {
  // Goes around the box, so neighbours in the list share an edge.
  const points = [new Point(x0, y0), new Point(x1, y0), new Point(x1, y1), new Point(x0, y1)];
  if (matrix) {
    const { a, b, c, d, tx, ty } = matrix;
    // Both arguments are worked out before `set` stores them, so the new y still uses the old x.
    for (const point of points) point.set(a * point.x + c * point.y + tx, b * point.x + d * point.y + ty);
  }
  return points;
}

/** Top-left, top-right, bottom-right, bottom-left. */
export function rectCorners({ x, y, width, height }: RectangleLike, matrix?: MatrixLike | null): Point[] {
  return corners(x, y, x + width, y + height, matrix);
}

export function boundsCorners({ minX, minY, maxX, maxY }: BoundsLike, matrix?: MatrixLike | null): Point[] {
  return corners(minX, minY, maxX, maxY, matrix);
}

/**
 * Existing bounds only ever grow here. To get the box of the rectangle alone, start with bounds
 * from Infinity to -Infinity.
 */
export function addRectToBounds<T extends BoundsLike>(bounds: T, rect: RectangleLike, matrix?: MatrixLike | null): T {
  for (const { x, y } of rectCorners(rect, matrix)) {
    bounds.minX = Math.min(bounds.minX, x);
    bounds.minY = Math.min(bounds.minY, y);
    bounds.maxX = Math.max(bounds.maxX, x);
    bounds.maxY = Math.max(bounds.maxY, y);
  }
  return bounds;
}

/** The rectangle becomes the one around its mapped corners. */
export function transformRect<T extends RectangleLike>(rect: T, matrix: MatrixLike): T {
  // Inside out, so that the first corner replaces all four values. A 4 by 2 rectangle at the
  // origin, mapped by a quarter turn with b = 1 and c = -1, becomes x -2, y 0, width 2, height 4.
  const empty = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  const { minX, minY, maxX, maxY } = addRectToBounds(empty, rect, matrix);
  rect.x = minX;
  rect.y = minY;
  rect.width = maxX - minX;
  rect.height = maxY - minY;
  return rect;
}

/**
 * Bounds still inside out give infinite negative sizes, which `isValidRect` refuses.
 */
export function boundsToRect({ minX, minY, maxX, maxY }: BoundsLike): Rectangle {
  return new Rectangle(minX, minY, maxX - minX, maxY - minY);
}

/**
 * Asks for the four corners only. A `Rectangle` as the shape leaves out its right and bottom
 * edges, so it does not contain a rectangle of its own place and size.
 */
export function shapeContainsRect(shape: { contains(x: number, y: number): boolean }, rect: RectangleLike): boolean {
  return rectCorners(rect).every(({ x, y }) => shape.contains(x, y));
}

/**
 * The edges belong to the bounds, and the tolerance widens them on all sides.
 */
export function boundsContainsPoint(bounds: BoundsLike, { x, y }: PointLike, tolerance = 0.001): boolean {
  return (
    x >= bounds.minX - tolerance &&
    x <= bounds.maxX + tolerance &&
    y >= bounds.minY - tolerance &&
    y <= bounds.maxY + tolerance
  );
}

/**
 * Zero sizes are valid; negative, infinite and NaN ones are not.
 */
export function isValidRect(rect?: RectangleLike | null): boolean {
  return (
    !!rect && [rect.x, rect.y, rect.width, rect.height].every(Number.isFinite) && rect.width >= 0 && rect.height >= 0
  );
}

export function isNonEmptyRect(rect?: RectangleLike | null): boolean {
  // One size above zero is enough, so a level line of 10 by 0 counts as non-empty. The validity
  // check comes first because it rules out a missing rectangle.
  return isValidRect(rect) && (rect!.width !== 0 || rect!.height !== 0);
}
