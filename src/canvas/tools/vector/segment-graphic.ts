/*
 * Draws one segment of an edited path and answers how near a point is to it. The segment's two
 * anchors are turned into a line, a quadratic or a cubic curve, depending on their handles;
 * drawing and measuring both use that curve. Measuring works on a polyline that is made when first
 * asked for and kept until the curve changes. `drawBezierLine` has to come first: until then there
 * is nothing to draw or to hit.
 */
import { BezierCurveUtil, distanceToSegment } from '@/geometry/bezier';
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { QGraphic } from '../../model/graphic';
import { NODE_GRAPHIC_Z_INDEX, PATH_GRAPHIC_COLORS } from '../settings';
import { CubicBezierCurve, type Curve, LineCurve, QuadraticBezierCurve } from './curves';
import { INCOMING, OUTGOING, type PathNodeEntry } from './path-node';

/** How near a pointer has to come to a segment, in screen pixels. */
const REACH = 6;

/** The segment between two anchors of the path that is being edited. */
export class SegmentGraphic extends QGraphic {
  readonly options: typeof PATH_GRAPHIC_COLORS;
  /** From the earlier anchor to the later one. */
  ends: { start: PathNodeEntry; end: PathNodeEntry } | null = null;
  curve: Curve | null = null;
  #points: number[] | null = null;
  #isHighlighted = false;

  constructor(name: string, lineColor: number = PATH_GRAPHIC_COLORS.lineColor) {
    super();
    this.name = name;
    this.options = { ...PATH_GRAPHIC_COLORS, lineColor };
    this.zIndex = NODE_GRAPHIC_Z_INDEX.SEGMENT;
    // Its box would cover the inside of round shapes.
    this.hitArea = { contains: (x, y) => this.hitTest({ x, y }, { touchTor: REACH, scale: this.#zoom }) };
  }

  get #zoom(): number {
    const { a, b } = this.worldTransform;
    return Math.hypot(a, b) || 1;
  }

  drawBezierLine(ends: { start: PathNodeEntry; end: PathNodeEntry }): void {
    // The ends are taken over even if the curve stays the same, because callers read the entries
    // from here; an unchanged curve keeps its polyline and its drawing.
    this.ends = ends;
    const curve = curveBetween(ends.start, ends.end);
    if (this.curve && isSameCurve(this.curve, curve)) return;
    this.curve = curve;
    this.#points = null;
    this.#draw();
  }

  set isHighlighted(on: boolean) {
    if (on === this.#isHighlighted) return;
    this.#isHighlighted = on;
    this.#draw();
  }

  #draw(): void {
    const { lineColor, hoverColor } = this.options;
    const color = this.#isHighlighted ? hoverColor : lineColor;
    this.clear().endFill().lineStyle({ width: 1, color, alignment: 0, native: true });
    if (!this.curve) return;
    this.curve.draw(this);
    this.finishPath();
  }

  override toPathData(): PathData {
    const path = new PathData();
    this.curve?.draw(path);
    return path;
  }

  /** Whether a pointer comes within reach of the box around the curve's points. */
  isNear({ x, y }: PointLike, zoom: number): boolean {
    if (!this.curve) return false;
    const reach = REACH / zoom;
    // A Bézier curve stays inside the box around its ends and handles, so the box misses no part
    // of it but is larger: with ends (0, 0) and (100, 0) and handles (0, 80) and (100, 80), the
    // place (50, 70) passes here though the curve peaks at y = 60.
    const { a, b, cp1 = a, cp2 = b } = this.curve;
    return (
      x >= Math.min(a.x, b.x, cp1.x, cp2.x) - reach &&
      x <= Math.max(a.x, b.x, cp1.x, cp2.x) + reach &&
      y >= Math.min(a.y, b.y, cp1.y, cp2.y) - reach &&
      y <= Math.max(a.y, b.y, cp1.y, cp2.y) + reach
    );
  }

  /** The tolerance is in screen pixels, `scale` the zoom. */
  hitTest(point: PointLike, { touchTor = 4, scale = 1 }: { touchTor?: number; scale?: number } = {}): boolean {
    const nearest = this.nearestPoint(point);
    // The distance is in the path's units: at zoom 8, 0.7 is 5.6 pixels and within a tolerance of
    // 6, while 0.8 is 6.4 and is not.
    return !!nearest && nearest.distance * scale < touchTor;
  }

  nearestPoint(to: PointLike): { point: PointLike; distance: number } | null {
    const points = (this.#points ??= this.getPoints());
    let nearest: { point: PointLike; distance: number } | null = null;
    for (let i = 0; i + 3 < points.length; i += 2) {
      const [a, b] = [
        { x: points[i], y: points[i + 1] },
        { x: points[i + 2], y: points[i + 3] },
      ];
      const distance = distanceToSegment(to, a, b);
      if (nearest && distance >= nearest.distance) continue;
      const [dx, dy] = [b.x - a.x, b.y - a.y];
      // Projects the point onto the piece and clamps it to the ends: for (4, 3) and a piece from
      // (0, 0) to (10, 0), t is 40 / 100 = 0.4 and the place (4, 0). A piece of no length divides
      // by 1 and gives its start.
      const t = Math.min(1, Math.max(0, ((to.x - a.x) * dx + (to.y - a.y) * dy) / (dx * dx + dy * dy || 1)));
      nearest = { point: { x: a.x + dx * t, y: a.y + dy * t }, distance };
    }
    return nearest;
  }

  /** The segment as a polyline: x0, y0, x1, y1, … */
  getPoints(density = 1): number[] {
    return this.curve ? [this.curve.a.x, this.curve.a.y, ...this.curve.getPoints(density)] : [];
  }

  override highlightBound(): void {}
  override reset(): void {}
}

function curveBetween({ value: start }: PathNodeEntry, { value: end }: PathNodeEntry): Curve {
  const [a, b] = [{ ...start.position }, { ...end.position }];
  const outgoing = start.controlPoints[OUTGOING];
  const incoming = end.controlPoints[INCOMING];
  const points = [a, outgoing, incoming, b].filter(point => point !== null);
  // Two points mean no handles; handles that don't bend the segment also make a line. Otherwise
  // one handle gives a quadratic curve and two give a cubic one.
  if (points.length < 3 || BezierCurveUtil.isBezierDegenerateToLine(points)) return new LineCurve(a, b);
  if (outgoing && incoming) return new CubicBezierCurve(a, b, { ...outgoing }, { ...incoming });
  return new QuadraticBezierCurve(a, b, { ...(outgoing ?? incoming)! });
}

function isSameCurve(one: Curve, other: Curve): boolean {
  // Two missing handles count as the same, one missing handle as a difference.
  const isSame = (p?: PointLike, q?: PointLike) => p === q || (!!p && !!q && p.x === q.x && p.y === q.y);
  return (
    one.type === other.type &&
    isSame(one.a, other.a) &&
    isSame(one.b, other.b) &&
    isSame(one.cp1, other.cp1) &&
    isSame(one.cp2, other.cp2)
  );
}
