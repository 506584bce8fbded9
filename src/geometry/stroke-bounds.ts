/*
 * Finds the box of a stroked path without building its outline. Points are mapped by the matrix as
 * they arrive, so all later steps work in units of the result. Each segment adds the two sides of
 * the stroke at its ends, a curve also its extremes, and joins and caps add what sticks out
 * further. Whether a contour ends in caps or a join is known only at its end, so finish must
 * follow the last command.
 */
import { Bounds } from './bounds';
import { CLOSED_STROKE_TOLERANCE } from './closed';
import { cubicAt, cubicControl, cubicExtremes } from './cubics';
import type { MatrixLike } from './matrix';
import type { PathConsumer } from './path-command';
import type { PointLike } from './point';

export interface StrokeForm {
  width: number;
  cap: string;
  join: string;
  miterLimit: number;
}

/** Two ends on one spot, in units of the result. */
const NO_LENGTH = 1e-9;

/** Collects the exact box of a path's stroke: its corners and caps, too. The matrix may turn and scale it evenly. */
export class StrokeBoundsCollector implements PathConsumer {
  readonly bounds = new Bounds();
  private readonly half: number;
  /**
   * Start and end of the present contour with the unit directions of travel there; both stay
   * undefined until a segment has some length.
   */
  private first: { point: PointLike; direction: PointLike } | undefined;
  private last: { point: PointLike; direction: PointLike } | undefined;
  private current: PointLike = { x: 0, y: 0 };

  constructor(
    private readonly form: StrokeForm,
    private readonly matrix: MatrixLike,
  ) {
    // The root of the determinant is the matrix's even scale, and the absolute value keeps it
    // valid for mirrors: a width of 3 scaled by 2 gives 3 for the half.
    this.half = (form.width / 2) * Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c));
  }

  moveTo(x: number, y: number): void {
    // Must come before the new point is set, as finish puts the current point back to the start of
    // the old contour.
    this.finish();
    this.current = this.map(x, y);
  }

  lineTo(x: number, y: number): void {
    this.add(this.current, this.map(x, y));
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number): void {
    const [from, control, to] = [this.current, this.map(cpx, cpy), this.map(x, y)];
    // The curve is passed on as a cubic one, so addCurve has a single kind to deal with.
    const near = (end: PointLike) => ({ x: cubicControl(end.x, control.x), y: cubicControl(end.y, control.y) });
    this.add(from, near(from), near(to), to);
  }

  bezierCurveTo(cp1x: number, cp1y: number, cp2x: number, cp2y: number, x: number, y: number): void {
    this.add(this.current, this.map(cp1x, cp1y), this.map(cp2x, cp2y), this.map(x, y));
  }

  closePath(): void {
    if (this.first) this.add(this.current, this.first.point);
    this.finish(true);
  }

  /** Ends the last contour; call it after the walk. */
  finish(isClosed = false): void {
    const { first, last } = this;
    // Clearing both first makes a second call harmless: it finds no contour and adds nothing.
    this.first = this.last = undefined;
    if (!first || !last) return;
    const gap = Math.max(Math.abs(first.point.x - last.point.x), Math.abs(first.point.y - last.point.y));
    // Ends that nearly meet get a join instead of two caps, even without closePath.
    if (isClosed || gap < CLOSED_STROKE_TOLERANCE) this.addJoin(first.point, last.direction, first.direction);
    else {
      this.addCap(first.point, { x: -first.direction.x, y: -first.direction.y });
      this.addCap(last.point, last.direction);
    }
    this.current = first.point;
  }

  private map(x: number, y: number): PointLike {
    const { a, b, c, d, tx, ty } = this.matrix;
    return { x: a * x + c * y + tx, y: b * x + d * y + ty };
  }

  private add(...points: [PointLike, ...PointLike[]]): void {
    const from = points[0];
    const to = points[points.length - 1];
    const start = direction(points);
    this.current = to;
    // A segment without length moves the current point but adds no sides, join or cap.
    if (!start) return;
    // Looking back from the end passes over a control point that lies on it; negated, this is the
    // direction of arrival.
    const back = direction([...points].reverse())!;
    const end = { x: -back.x, y: -back.y };
    this.addSides(from, start);
    this.addSides(to, end);
    if (points.length === 4) this.addCurve(points as PointLike[]);
    // Needs the previous segment's direction, so it must run before last is replaced.
    if (this.last) this.addJoin(from, this.last.direction, start);
    this.first ??= { point: from, direction: start };
    this.last = { point: to, direction: end };
  }

  private addCurve([p0, p1, p2, p3]: PointLike[]): void {
    const { bounds, half } = this;
    const at = (t: number) => [cubicAt(t, p0.x, p1.x, p2.x, p3.x), cubicAt(t, p0.y, p1.y, p2.y, p3.y)];
    // Where x is extreme the curve runs vertically, so its stroke reaches exactly half the width
    // to the left and right; the same holds for y, up and down.
    for (const t of cubicExtremes(p0.x, p1.x, p2.x, p3.x)) {
      const [x, y] = at(t);
      bounds.addFrame(x - half, y, x + half, y);
    }
    for (const t of cubicExtremes(p0.y, p1.y, p2.y, p3.y)) {
      const [x, y] = at(t);
      bounds.addFrame(x, y - half, x, y + half);
    }
  }

  private addSides({ x, y }: PointLike, along: PointLike): void {
    const [dx, dy] = [-along.y * this.half, along.x * this.half];
    this.bounds.add(x + dx, y + dy);
    this.bounds.add(x - dx, y - dy);
  }

  private addDisc({ x, y }: PointLike): void {
    this.bounds.addFrame(x - this.half, y - this.half, x + this.half, y + this.half);
  }

  private addJoin(point: PointLike, into: PointLike, out: PointLike): void {
    const { join, miterLimit } = this.form;
    if (join === 'round') this.addDisc(point);
    if (join !== 'miter') return;
    const cos = into.x * out.x + into.y * out.y;
    const length = Math.sqrt(2 / (1 + cos));
    // Written as a negation so that NaN, which rounding can give for a full reversal, also drops
    // the mitre.
    if (!(length <= miterLimit)) return;
    // The tip lies on the outer side, halfway between both directions' normals.
    const side = into.x * out.y - into.y * out.x > 0 ? 1 : -1;
    // Going right and then towards larger y with a half of 1, side and reach are both 1, and the
    // tip lies at x + 1, y - 1.
    const reach = (side * this.half * length) / Math.hypot(into.x + out.x, into.y + out.y);
    this.bounds.add(point.x + (into.y + out.y) * reach, point.y - (into.x + out.x) * reach);
  }

  private addCap(point: PointLike, outwards: PointLike): void {
    const { cap } = this.form;
    if (cap === 'round') this.addDisc(point);
    // A butt cap needs nothing more: addSides has already added its corners.
    if (cap !== 'square') return;
    const tip = { x: point.x + outwards.x * this.half, y: point.y + outwards.y * this.half };
    this.addSides(tip, outwards);
  }
}

/** Unit vector from the first point towards the next one elsewhere. */
function direction(points: readonly PointLike[]): PointLike | undefined {
  const from = points[0];
  for (const { x, y } of points) {
    const length = Math.hypot(x - from.x, y - from.y);
    if (length > NO_LENGTH) return { x: (x - from.x) / length, y: (y - from.y) / length };
  }
  return undefined;
}
