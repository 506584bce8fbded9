/*
 * Gathers results while a walker goes along a path: the walker calls the methods of
 * `PathConsumer`, and the caller reads a public field once the walk has ended. The classes that
 * flatten leave curves to a `CurvePoints` built from the caller's settings; the box and the
 * statistics take each curve as it comes. Where a segment starts is not stored here but read from
 * the position passed as the last argument. Points, counts and commands add up from call to call,
 * so a fresh result needs a fresh object. None of the classes takes arcs; these have to arrive as
 * curves or lines.
 */
import { Bounds } from './bounds';
import type { CurveSettingsOptions } from './curve-settings';
import { CurvePoints } from './flatten';
import type { PathCommand, PathConsumer, PathPosition } from './path-command';
import type { PathCommandWalker } from './path-walker';

/** Collects the points of the flattened path as x0, y0, x1, y1, … */
export class PointsCollector implements PathConsumer {
  points: number[] = [];
  private readonly curves: CurvePoints;

  constructor(options?: CurveSettingsOptions | null) {
    this.curves = new CurvePoints(options);
  }

  moveTo(x: number, y: number): void {
    this.points.push(x, y);
  }

  lineTo(x: number, y: number): void {
    this.points.push(x, y);
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number, from: PathPosition): void {
    // Writes straight into `points`. The start of the curve is left out, as the segment before it
    // has already written it: from 10,0 over 15,5 to 20,0 in two segments adds just 15,2.5 and
    // 20,0.
    this.curves.getQuadraticBezierPoints(from.fromX, from.fromY, cpx, cpy, x, y, this.points);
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
    this.curves.getCubicBezierPoints(from.fromX, from.fromY, cp1x, cp1y, cp2x, cp2y, x, y, this.points);
  }

  closePath(from: PathPosition): void {
    // A close counts as a point of its own, at the contour's start: M0,0 L10,0 Z gives 0,0, 10,0,
    // 0,0.
    this.points.push(from.startX, from.startY);
  }
}

/** Counts those points without making them. */
export class PointCounter implements PathConsumer {
  /**
   * Has to stay in step with `PointsCollector`: one for a move, a line or a close, and for a curve
   * its points without the start.
   */
  pointsNum = 0;
  private readonly curves: CurvePoints;

  constructor(options?: CurveSettingsOptions | null) {
    this.curves = new CurvePoints(options);
  }

  moveTo(): void {
    this.pointsNum++;
  }

  lineTo(): void {
    this.pointsNum++;
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number, from: PathPosition): void {
    this.pointsNum += this.curves.countQuadraticBezierPoints(from.fromX, from.fromY, cpx, cpy, x, y);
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
    this.pointsNum += this.curves.countCubicBezierPoints(from.fromX, from.fromY, cp1x, cp1y, cp2x, cp2y, x, y);
  }

  closePath(): void {
    this.pointsNum++;
  }
}

/** Collects the path as commands without curves. */
export class LineCommandsCollector implements PathConsumer {
  cmds: PathCommand[] = [];
  private readonly curves: CurvePoints;

  constructor(options?: CurveSettingsOptions | null) {
    this.curves = new CurvePoints(options);
  }

  moveTo(x: number, y: number): void {
    this.cmds.push({ type: 'M', values: [x, y] });
  }

  lineTo(x: number, y: number): void {
    this.cmds.push({ type: 'L', values: [x, y] });
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number, from: PathPosition): void {
    // Without a target list the points of this one curve come back by themselves, ready to become
    // lines.
    this.addLines(this.curves.getQuadraticBezierPoints(from.fromX, from.fromY, cpx, cpy, x, y));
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
    this.addLines(this.curves.getCubicBezierPoints(from.fromX, from.fromY, cp1x, cp1y, cp2x, cp2y, x, y));
  }

  closePath(): void {
    this.cmds.push({ type: 'Z', values: [] });
  }

  private addLines(points: number[]): void {
    for (let i = 0; i < points.length; i += 2) this.lineTo(points[i], points[i + 1]);
  }
}

/** The box of all points, control points included: holds the path, but may be larger. */
export class ApproximateBoundsCollector implements PathConsumer {
  readonly bounds = new Bounds();

  moveTo(x: number, y: number): void {
    this.bounds.add(x, y);
  }

  lineTo(x: number, y: number): void {
    this.bounds.add(x, y);
  }

  quadraticCurveTo(cpx: number, cpy: number, x: number, y: number): void {
    this.bounds.add(cpx, cpy);
    this.bounds.add(x, y);
  }

  bezierCurveTo(cp1x: number, cp1y: number, cp2x: number, cp2y: number, x: number, y: number): void {
    // A Bézier curve stays inside the hull of its ends and control points, so these suffice. From
    // 0,0 over 0,10 and 10,10 to 10,0 the box is 10 high, though the curve reaches only 7.5.
    this.bounds.add(cp1x, cp1y);
    this.bounds.add(cp2x, cp2y);
    this.bounds.add(x, y);
  }

  closePath(): void {}
}

/** Counts commands, lines, curves and contours. */
export class PathCommandStats implements PathConsumer {
  commands = 0;
  lCurves = 0;
  cCurves = 0;
  contours = 0;

  run(pathData: { runOn(options: { path: PathConsumer }): PathCommandWalker }): this {
    // The walk raises the other counts through this object; the contours are read from the walker
    // when it is done. A second run adds to the counts unless `clear` comes first.
    this.contours = pathData.runOn({ path: this }).contourIndex;
    return this;
  }

  clear(): void {
    this.commands = this.lCurves = this.cCurves = 0;
  }

  moveTo(): void {
    this.commands++;
  }

  lineTo(): void {
    this.commands++;
    this.lCurves++;
  }

  quadraticCurveTo(): void {
    this.commands++;
    this.cCurves++;
  }

  bezierCurveTo(): void {
    this.commands++;
    this.cCurves++;
  }

  closePath(): void {
    this.commands++;
    // The way back to the start is a line too: M0,0 L1,0 L1,1 Z has 4 commands and 3 lines.
    this.lCurves++;
  }
}
