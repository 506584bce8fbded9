import { CLOSED_PATH_TOLERANCE, CLOSED_STROKE_TOLERANCE } from '@/geometry/closed';
import type { PathConsumer, PathPosition } from '@/geometry/path-command';
import { PathData } from '@/geometry/path-data';
import { polygonArea } from '@/geometry/points-and-rects';
import { ShapePath } from '../scene';

interface Contour {
  /** Points as they are drawn; a curve counts as several. */
  points: number;
  startX: number;
  startY: number;
  endX: number;
  endY: number;
  /** The first few points, for telling a line from an area. */
  corners: number[];
}

const CORNERS_WITHOUT_AREA = 4;
const CURVE_POINTS = 8;
const AREA_TOLERANCE = 0.000001;

/** Builds the drawn shape of a path and notes what kind of outline it is. Contours of a single point are left out. */
export class PathShapeBuilder implements PathConsumer {
  readonly shape = new ShapePath();
  private readonly contours: Contour[] = [];
  private current: Contour | undefined;

  moveTo(x: number, y: number): void {
    checkPoint(x, y);
    this.current = undefined;
  }

  lineTo(x: number, y: number, from: PathPosition): void {
    this.extend(x, y, 1, from);
    this.shape.lineTo(x, y);
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number, from: PathPosition): void {
    this.extend(x, y, CURVE_POINTS, from);
    this.shape.quadraticCurveTo(cpx, cpy, x, y);
  }

  bezierCurveTo(
    cp1x: number,
    cp1y: number,
    cp2x: number,
    cp2y: number,
    x: number,
    y: number,
    from: PathPosition,
  ): void {
    this.extend(x, y, CURVE_POINTS, from);
    this.shape.bezierCurveTo(cp1x, cp1y, cp2x, cp2y, x, y);
  }

  closePath(): void {
    const { current } = this;
    this.current = undefined;
    if (!current) return;
    if (!isClosed(current, CLOSED_STROKE_TOLERANCE)) {
      current.points++;
      if (current.corners.length <= CORNERS_WITHOUT_AREA * 2) current.corners.push(current.startX, current.startY);
      current.endX = current.startX;
      current.endY = current.startY;
    }
    this.shape.closePath();
  }

  get isCompoundPath(): boolean {
    return this.contours.length > 1;
  }

  /** Every contour returns to its start. */
  get isClosePath(): boolean {
    return this.contours.every(contour => isClosed(contour, CLOSED_PATH_TOLERANCE));
  }

  /** The path is one contour of a few corners that enclose nothing. */
  get isNoArea(): boolean {
    const [contour] = this.contours;
    return (
      this.contours.length === 1 &&
      contour.points <= CORNERS_WITHOUT_AREA &&
      polygonArea(contour.corners) < AREA_TOLERANCE
    );
  }

  private extend(x: number, y: number, points: number, from: PathPosition): void {
    checkPoint(x, y);
    if (!this.current) {
      const { fromX, fromY } = from;
      this.shape.moveTo(fromX, fromY);
      this.current = { points: 1, startX: fromX, startY: fromY, endX: x, endY: y, corners: [fromX, fromY] };
      this.contours.push(this.current);
    }
    const { current } = this;
    current.points += points;
    current.endX = x;
    current.endY = y;
    if (current.corners.length <= CORNERS_WITHOUT_AREA * 2) current.corners.push(x, y);
  }
}

/** Whether path text is a line that encloses nothing. */
export function isLine(d: string): boolean {
  const builder = new PathShapeBuilder();
  new PathData().addString(d).runOn({ path: builder });
  return builder.isNoArea;
}

function isClosed({ points, startX, startY, endX, endY }: Contour, tolerance: number): boolean {
  return points > 2 && Math.abs(startX - endX) <= tolerance && Math.abs(startY - endY) <= tolerance;
}

function checkPoint(x: number, y: number): void {
  if (!Number.isFinite(x) || !Number.isFinite(y)) throw new Error('Data corruption');
}
