/*
 * Models one segment of a path as a line, a quadratic or a cubic curve that can draw itself with a
 * pen and be turned into a flat list of points. The shared `draw` moves the pen to the first point
 * and leaves the rest to the subclass. Both Bézier kinds share one sampler, which needs only their
 * `points` and `length`.
 */
import { BezierCurveUtil } from '@/geometry/bezier';
import { cubicLength, quadraticLength } from '@/geometry/flatten';
import type { PointLike } from '@/geometry/point';

/** What a curve can be drawn with: a graphic, or path data. */
interface Pen {
  moveTo(x: number, y: number): unknown;
  lineTo(x: number, y: number): unknown;
  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number): unknown;
  bezierCurveTo(cp1x: number, cp1y: number, cp2x: number, cp2y: number, x: number, y: number): unknown;
}

/** The shape of one segment. */
export abstract class Curve {
  abstract readonly type: string;
  readonly cp1?: PointLike = undefined;
  readonly cp2?: PointLike = undefined;

  constructor(
    readonly a: PointLike,
    readonly b: PointLike,
  ) {}

  /** The points after the first: x1, y1, x2, y2, … */
  abstract getPoints(density?: number): number[];

  draw(pen: Pen): void {
    pen.moveTo(this.a.x, this.a.y);
    this.drawOn(pen);
  }
  /** From the first point, where the pen is. */
  protected abstract drawOn(pen: Pen): void;
}

export class LineCurve extends Curve {
  readonly type = 'LineCurve';

  getPoints(): number[] {
    return [this.b.x, this.b.y];
  }
  protected drawOn(pen: Pen): void {
    pen.lineTo(this.b.x, this.b.y);
  }
}

const bezier = new BezierCurveUtil();
const MIN_SEGMENTS = 8;
const MAX_SEGMENTS = 2048;
const SEGMENT_LENGTH = 10;
const DEFAULT_SEGMENTS = 20;

abstract class BezierCurve extends Curve {
  abstract get points(): PointLike[];
  abstract get length(): number;

  getPoints(density = 1): number[] {
    const { length, points } = this;
    // A higher density shortens the step: a length of 100 wants 10 segments at density 1 and 20 at
    // density 2.
    const wanted = Math.ceil(length / (SEGMENT_LENGTH / density));
    // Keeps the count between 8 and 2048, so a length of 30 gets 8 segments, not 3. A length of
    // zero, or NaN, takes 20 instead.
    const count = length ? Math.min(MAX_SEGMENTS, Math.max(MIN_SEGMENTS, wanted)) : DEFAULT_SEGMENTS;
    // `i + 1` leaves out the start of the curve, as `getPoints` promises, and makes the last
    // parameter exactly 1, the end of the curve.
    return Array.from({ length: count }, (_, i) => bezier.calculateBezierPoint((i + 1) / count, points)).flatMap(
      ({ x, y }) => [x, y],
    );
  }
}

export class QuadraticBezierCurve extends BezierCurve {
  readonly type = 'QuadraticBezierCurve';
  override readonly cp1: PointLike;
  override readonly cp2: PointLike;

  constructor(a: PointLike, b: PointLike, cp: PointLike) {
    super(a, b);
    // Both fields hold the same object, but `points` lists it only once; twice would make four
    // points, as a cubic has.
    this.cp1 = this.cp2 = cp;
  }
  get points() {
    return [this.a, this.cp1, this.b];
  }
  get length() {
    return quadraticLength(this.a.x, this.a.y, this.cp1.x, this.cp1.y, this.b.x, this.b.y);
  }
  protected drawOn(pen: Pen): void {
    pen.quadraticCurveTo(this.cp1.x, this.cp1.y, this.b.x, this.b.y);
  }
}

export class CubicBezierCurve extends BezierCurve {
  readonly type = 'CubicBezierCurve';
  constructor(
    a: PointLike,
    b: PointLike,
    override readonly cp1: PointLike,
    override readonly cp2: PointLike,
  ) {
    super(a, b);
  }
  get points() {
    return [this.a, this.cp1, this.cp2, this.b];
  }
  get length() {
    const { a, b, cp1, cp2 } = this;
    return cubicLength(a.x, a.y, cp1.x, cp1.y, cp2.x, cp2.y, b.x, b.y);
  }
  protected drawOn(pen: Pen): void {
    const { b, cp1, cp2 } = this;
    pen.bezierCurveTo(cp1.x, cp1.y, cp2.x, cp2.y, b.x, b.y);
  }
}
