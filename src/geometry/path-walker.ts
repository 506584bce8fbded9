/*
 * Turns a stream of path commands into absolute drawing calls. `nextCommand` adds the current
 * position to relative values and hands them to a private step, which makes sure that a contour is
 * open, calls the consumer and then moves the position on. The consumer gets the walker as its
 * last argument and can read from it where a segment starts. Commands must come in path order,
 * with one `doneCommand` after the last, since position, last command and contour count carry over
 * from call to call.
 */
import { arcToCurves } from './arc';
import type { PathCommand, PathConsumer, PathPosition } from './path-command';

/**
 * Visits the commands of a path and calls a consumer with moves, lines, curves and closes: relative and smooth forms
 * resolved, coordinates absolute, and contours counted.
 */
export class PathCommandWalker implements PathPosition {
  readonly path: PathConsumer;
  /**
   * When false, arcs go to the consumer whole, provided that it has an `ellipticalArcTo`;
   * otherwise they become curves.
   */
  readonly unArc: boolean;
  /**
   * Where the current contour began; a close brings the position back here.
   */
  startX = 0;
  startY = 0;
  fromX = 0;
  fromY = 0;
  /** Contours with at least two steps that were finished so far. */
  contourIndex = 0;
  /**
   * Value of `index` when the current contour began. The two are equal as long as nothing of the
   * contour has been sent, which is how `ensureMoved` and `close` know that no contour is open.
   */
  private startIndex = 0;
  private index = 0;
  private lastType = '';
  /** The last control point of the last curve. */
  private cp2X = 0;
  private cp2Y = 0;

  constructor({ path, unArc = true }: { path: PathConsumer; unArc?: boolean }) {
    this.path = path;
    this.unArc = unArc;
  }

  nextCommand({ type, values: v }: PathCommand): void {
    // Small letters count from where the path stands.
    const isRelative = type >= 'a';
    // Taken before the step runs, so the control points and the end of one command all count from
    // the same place.
    const dx = isRelative ? this.fromX : 0;
    const dy = isRelative ? this.fromY : 0;
    switch (type) {
      case 'M':
      case 'm':
        this.move(v[0] + dx, v[1] + dy);
        break;
      case 'L':
      case 'l':
        this.line(v[0] + dx, v[1] + dy);
        break;
      case 'H':
      case 'h':
        this.line(v[0] + dx, this.fromY);
        break;
      case 'V':
      case 'v':
        this.line(this.fromX, v[0] + dy);
        break;
      case 'Q':
      case 'q':
        this.quadratic(v[0] + dx, v[1] + dy, v[2] + dx, v[3] + dy);
        break;
      case 'T':
      case 't': {
        const [cpx, cpy] = this.smoothControl(/^[QT]$/i);
        this.quadratic(cpx, cpy, v[0] + dx, v[1] + dy);
        break;
      }
      case 'C':
      case 'c':
        this.cubic(v[0] + dx, v[1] + dy, v[2] + dx, v[3] + dy, v[4] + dx, v[5] + dy);
        break;
      case 'S':
      case 's': {
        const [cpx, cpy] = this.smoothControl(/^[CS]$/i);
        this.cubic(cpx, cpy, v[0] + dx, v[1] + dy, v[2] + dx, v[3] + dy);
        break;
      }
      case 'A':
      case 'a':
        // Only the end point is shifted; radii, rotation and flags don't depend on the position.
        this.arc([v[0], v[1], v[2], v[3], v[4], v[5] + dx, v[6] + dy]);
        break;
      case 'Z':
      case 'z':
        this.close();
        break;
      default:
        console.error('Invalid Command:', type, v);
        // Leaves before `lastType` is set, so an unknown command changes no state.
        return;
    }
    this.lastType = type;
  }

  doneCommand(): void {
    this.finishContour();
  }

  /** After a curve of the same kind its last control point, mirrored; else the point where the path stands. */
  private smoothControl(kind: RegExp): [number, number] {
    // Quadratic and cubic curves share the `cp2` fields, so the kind of the last command decides
    // whether they apply. At 20,0 with the last control point 15,5 the mirrored one is 25,-5.
    if (!kind.test(this.lastType)) return [this.fromX, this.fromY];
    return [2 * this.fromX - this.cp2X, 2 * this.fromY - this.cp2Y];
  }

  private move(x: number, y: number): void {
    // A move ends an open contour without closing it. After a close there is nothing to finish, as
    // `close` has counted already.
    if (this.index > this.startIndex) {
      this.finishContour();
      this.startIndex = this.index;
    }
    this.startX = this.fromX = x;
    this.startY = this.fromY = y;
    this.path.moveTo(x, y, this);
    this.index++;
  }

  /** What is drawn without a move starts where the path stands. */
  private ensureMoved(): void {
    if (this.index === this.startIndex) this.move(this.fromX, this.fromY);
  }

  private line(x: number, y: number): void {
    this.ensureMoved();
    // Lines without length are dropped, but only after `ensureMoved`, so the contour still gets
    // its move.
    if (x === this.fromX && y === this.fromY) return;
    // The consumer is called before `advance`, while `fromX` and `fromY` still hold the start of
    // the line. The curves keep the same order.
    this.path.lineTo(x, y, this);
    this.advance(x, y);
  }

  private quadratic(cpx: number, cpy: number, x: number, y: number): void {
    this.ensureMoved();
    this.path.quadraticCurveTo(cpx, cpy, x, y, this);
    this.cp2X = cpx;
    this.cp2Y = cpy;
    this.advance(x, y);
  }

  private cubic(cp1x: number, cp1y: number, cp2x: number, cp2y: number, x: number, y: number): void {
    this.ensureMoved();
    this.path.bezierCurveTo(cp1x, cp1y, cp2x, cp2y, x, y, this);
    this.cp2X = cp2x;
    this.cp2Y = cp2y;
    this.advance(x, y);
  }

  private arc(values: number[]): void {
    this.ensureMoved();
    const x = values[5];
    const y = values[6];
    if (!this.unArc && this.path.ellipticalArcTo) {
      this.path.ellipticalArcTo(values[0], values[1], values[2], values[3], values[4], x, y, this);
      this.advance(x, y);
      return;
    }
    for (const { type, values: v } of arcToCurves({ type: 'A', values }, [this.fromX, this.fromY])) {
      if (type === 'C') this.cubic(v[0], v[1], v[2], v[3], v[4], v[5]);
      else this.line(v[0], v[1]);
    }
    // Puts the position exactly on the end that the command gave, whatever the pieces ended on, so
    // that following relative commands don't drift.
    this.fromX = x;
    this.fromY = y;
  }

  private close(): void {
    // A second close in a row, or one before anything was drawn, is ignored.
    if (this.index === this.startIndex) return;
    this.path.closePath(this);
    this.advance(this.startX, this.startY);
    this.finishContour();
    // The next drawing command now finds no open contour and sends a move to the start point
    // first.
    this.startIndex = this.index;
  }

  private advance(x: number, y: number): void {
    this.index++;
    this.fromX = x;
    this.fromY = y;
  }

  private finishContour(): void {
    // The move counts as a step: a lone move is no contour, while a move and a close make one.
    if (this.index - this.startIndex >= 2) this.contourIndex++;
  }
}
