import { distanceToSegment } from '../../geometry/bezier';
import { PathData } from '../../geometry/path-data';
import { PathEditData } from '../../geometry/path-edit-data';
import type { PointLike } from '../../geometry/point';
import { QGraphic } from '../../model/graphic';
import { NODE_GRAPHIC_Z_INDEX, PATH_GRAPHIC_COLORS } from '../settings';
import { toPathNode, type PathNodeEntry } from './path-node';
import { pathToCurves, type Curve } from './curves';

/** How near a pointer has to come to a segment, in screen pixels. */
const REACH = 6;

/** The segment between two anchors of the path that is being edited. */
export class SegmentGraphic extends QGraphic {
  readonly options: typeof PATH_GRAPHIC_COLORS;
  /** From the earlier anchor to the later one. */
  ends: { start: PathNodeEntry; end: PathNodeEntry } | null = null;
  curves: Curve[] = [];
  #points: number[] = [];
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
    this.ends = ends;
    this.setPath(segmentPath(ends.start, ends.end));
  }

  setPath(path: PathData): void {
    this.curves = pathToCurves(path);
    this.#points = this.getPoints();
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
    for (const { a, b, cp1, cp2 } of this.curves) {
      this.moveTo(a.x, a.y);
      if (!cp1) this.lineTo(b.x, b.y);
      else if (cp2 && cp2 !== cp1) this.bezierCurveTo(cp1.x, cp1.y, cp2.x, cp2.y, b.x, b.y);
      else this.quadraticCurveTo(cp1.x, cp1.y, b.x, b.y);
    }
    this.finishPath();
  }

  override toPathData(): PathData {
    return this.ends ? segmentPath(this.ends.start, this.ends.end) : new PathData();
  }

  /** The tolerance is in screen pixels, `scale` the zoom. */
  hitTest(point: PointLike, { touchTor = 4, scale = 1 }: { touchTor?: number; scale?: number } = {}): boolean {
    const nearest = this.nearestPoint(point);
    return !!nearest && nearest.distance * scale < touchTor;
  }

  nearestPoint(to: PointLike): { point: PointLike; distance: number } | null {
    const points = this.#points;
    let nearest: { point: PointLike; distance: number } | null = null;
    for (let i = 0; i + 3 < points.length; i += 2) {
      const [a, b] = [
        { x: points[i], y: points[i + 1] },
        { x: points[i + 2], y: points[i + 3] },
      ];
      const distance = distanceToSegment(to, a, b);
      if (nearest && distance >= nearest.distance) continue;
      const [dx, dy] = [b.x - a.x, b.y - a.y];
      const t = Math.min(1, Math.max(0, ((to.x - a.x) * dx + (to.y - a.y) * dy) / (dx * dx + dy * dy || 1)));
      nearest = { point: { x: a.x + dx * t, y: a.y + dy * t }, distance };
    }
    return nearest;
  }

  /** The segment as a polyline: x0, y0, x1, y1, … */
  getPoints(density = 1): number[] {
    const [first] = this.curves;
    return first ? [first.a.x, first.a.y, ...this.curves.flatMap(curve => curve.getPoints(density))] : [];
  }

  override highlightBound(): void {}
  override reset(): void {}
}

function segmentPath(start: PathNodeEntry, end: PathNodeEntry): PathData {
  const edited = new PathEditData();
  edited.setPoints([[toPathNode(start.value), toPathNode(end.value)]]);
  const path = new PathData();
  // Two anchors on one place would count as a closed contour.
  for (const command of edited.generateCommands()) if (command.type !== 'Z') path.addCommand(command);
  return path;
}
