import { arcEndpointToCenter } from '../../geometry/arc';
import { BezierCurveUtil, pointDistance } from '../../geometry/bezier';
import { cubicLength, quadraticLength } from '../../geometry/flatten';
import { PathData } from '../../geometry/path-data';
import type { PointLike } from '../../geometry/point';

export interface CurveQueryOptions {
  /** Distances are measured, and curves sampled, at this zoom. */
  scale?: PointLike;
}
export interface NearestPoint {
  distance: number;
  point: PointLike;
}

/** One piece of a path, for questions about distances. */
export abstract class Curve {
  abstract readonly type: string;
  readonly cp1?: PointLike = undefined;
  readonly cp2?: PointLike = undefined;

  constructor(
    readonly a: PointLike,
    readonly b: PointLike,
  ) {}

  abstract nearestTo(point: PointLike, options?: CurveQueryOptions): NearestPoint | undefined;
  distanceTo(point: PointLike, options?: CurveQueryOptions): number {
    return this.nearestTo(point, options)?.distance ?? Infinity;
  }
  /** The points after the first: x1, y1, x2, y2, … */
  abstract getPoints(density?: number): number[];
}

export class LineCurve extends Curve {
  readonly type = 'LineCurve';

  nearestTo({ x, y }: PointLike, { scale = { x: 1, y: 1 } }: CurveQueryOptions = {}): NearestPoint {
    const { a, b } = this;
    const [dx, dy] = [b.x - a.x, b.y - a.y];
    const t = Math.min(1, Math.max(0, ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy || 1)));
    const point = { x: a.x + dx * t, y: a.y + dy * t };
    return { point, distance: Math.hypot((x - point.x) * scale.x, (y - point.y) * scale.y) };
  }

  getPoints(): number[] {
    return [this.b.x, this.b.y];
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

  get isLineCurve(): boolean {
    return BezierCurveUtil.isBezierDegenerateToLine(this.points);
  }

  pointAt(t: number): PointLike {
    return bezier.calculateBezierPoint(t, this.points);
  }

  nearestTo(point: PointLike, options: CurveQueryOptions = {}): NearestPoint | undefined {
    const density = options.scale ? Math.max(options.scale.x, options.scale.y) : 1;
    const count = Math.max(1, Math.ceil(10 * density - 1e-9));
    let from = this.a;
    let nearest: NearestPoint | undefined;
    for (let i = 1; i <= count; i++) {
      const to = i === count ? this.b : this.pointAt(i / count);
      const found = new LineCurve(from, to).nearestTo(point, options);
      if (!nearest || found.distance < nearest.distance) nearest = found;
      from = to;
    }
    return nearest;
  }

  getPoints(density = 1): number[] {
    if (this.isLineCurve) return [this.b.x, this.b.y];
    const { length } = this;
    const wanted = Math.ceil(length / (SEGMENT_LENGTH / density));
    const count = length ? Math.min(MAX_SEGMENTS, Math.max(MIN_SEGMENTS, wanted)) : DEFAULT_SEGMENTS;
    return Array.from({ length: count }, (_, i) => this.pointAt((i + 1) / count)).flatMap(({ x, y }) => [x, y]);
  }
}

export class QuadraticBezierCurve extends BezierCurve {
  readonly type = 'QuadraticBezierCurve';
  override readonly cp1: PointLike;
  override readonly cp2: PointLike;

  constructor(a: PointLike, b: PointLike, cp: PointLike) {
    super(a, b);
    this.cp1 = this.cp2 = cp;
  }
  get points() {
    return [this.a, this.cp1, this.b];
  }
  get length() {
    return quadraticLength(this.a.x, this.a.y, this.cp1.x, this.cp1.y, this.b.x, this.b.y);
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
}

interface EllipseShape {
  c: PointLike;
  radiusX: number;
  radiusY: number;
  /** Radians. */
  startAngle: number;
  endAngle: number;
  rotation: number;
  clockwise: boolean;
}

/** Answers only how far away it is. */
export class EllipseCurve extends Curve {
  readonly type = 'EllipseCurve';
  constructor(
    a: PointLike,
    b: PointLike,
    readonly shape: EllipseShape,
  ) {
    super(a, b);
  }

  nearestTo(): undefined {
    return undefined;
  }

  override distanceTo(point: PointLike): number {
    const { c, radiusX, radiusY, startAngle, endAngle, rotation, clockwise } = this.shape;
    const distance = pointDistance(point, c);
    const angle = Math.atan2(point.y - c.y, point.x - c.x);
    if (radiusX === radiusY)
      return isAngleInArc(angle, startAngle, endAngle, clockwise)
        ? Math.abs(distance - radiusX)
        : Math.min(pointDistance(point, this.a), pointDistance(point, this.b));
    const theta = angle - rotation;
    return Math.abs(distance - 1 / Math.hypot(Math.cos(theta) / radiusX, Math.sin(theta) / radiusY));
  }

  getPoints(): number[] {
    return [];
  }
}

export function isAngleInArc(angle: number, startAngle: number, endAngle: number, clockwise = true): boolean {
  const low = clockwise ? startAngle : endAngle;
  let high = clockwise ? endAngle : startAngle;
  if (Math.abs(high - low) < Number.EPSILON) return false;
  if (high < low) {
    if (low > angle) angle += Math.PI * 2;
    high += Math.PI * 2;
  }
  return low - Number.EPSILON <= angle && angle <= high + Number.EPSILON;
}

/** An arc without a radius is a straight line, and one without a distance nothing. */
function arcCurve(a: PointLike, values: readonly number[]): Curve | null {
  const [rx, ry, degrees, large, sweep, x, y] = values;
  const b = { x, y };
  if (a.x === x && a.y === y) return null;
  if (!rx || !ry) return new LineCurve(a, b);
  const rotation = (degrees * Math.PI) / 180;
  const arc = arcEndpointToCenter(a.x, a.y, x, y, Math.abs(rx), Math.abs(ry), rotation, !sweep, !!large);
  const c = { x: arc.cx, y: arc.cy };
  const angleOf = (point: PointLike) => Math.atan2(point.y - c.y, point.x - c.x);
  return new EllipseCurve(a, b, {
    c,
    radiusX: arc.rx,
    radiusY: arc.ry,
    startAngle: angleOf(a),
    endAngle: angleOf(b),
    rotation,
    clockwise: !!sweep,
  });
}

export function pathToCurves(path: PathData | string): Curve[] {
  const data = typeof path === 'string' ? new PathData({ unArc: false }).addString(path) : path;
  if (!(data instanceof PathData)) return [];
  const curves: Curve[] = [];
  let from: PointLike = { x: 0, y: 0 };
  let start = from;
  const add = (curve: Curve | null) => {
    if (!curve) return;
    curves.push(curve);
    from = curve.b;
  };
  data.forEachCommand(({ type, values: v }) => {
    const end = { x: v?.[v.length - 2], y: v?.[v.length - 1] };
    if (type === 'M') from = start = end;
    else if (type === 'L') add(new LineCurve(from, end));
    else if (type === 'A') add(arcCurve(from, v));
    else if (type === 'C') add(new CubicBezierCurve(from, end, { x: v[0], y: v[1] }, { x: v[2], y: v[3] }));
    else if (type === 'Q') add(new QuadraticBezierCurve(from, end, { x: v[0], y: v[1] }));
    else if (type === 'Z') add(new LineCurve(from, start));
  });
  return curves;
}
