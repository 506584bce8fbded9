import { CurvePoints } from './flatten';
import { PATH_VERB, type LibraryCommand } from './path-verbs';

/** Places on a curve where its bend is looked at. */
const SAMPLES = 12;
/** How far the pieces may lie from their curve. */
const TOLERANCE = 0.005;

function isTight(p: readonly number[], radius: number): boolean {
  for (let i = 0; i <= SAMPLES; i++) {
    const t = i / SAMPLES;
    const u = 1 - t;
    const slope = (k: number) =>
      3 * (u * u * (p[k + 2] - p[k]) + 2 * u * t * (p[k + 4] - p[k + 2]) + t * t * (p[k + 6] - p[k + 4]));
    const bend = (k: number) => 6 * (u * (p[k + 4] - 2 * p[k + 2] + p[k]) + t * (p[k + 6] - 2 * p[k + 4] + p[k + 2]));
    const [dx, dy] = [slope(0), slope(1)];
    // A little more than the radius itself: there the inner side of the stroke shrinks to a point.
    if (Math.abs(dx * bend(1) - dy * bend(0)) * radius * 1.05 > Math.hypot(dx, dy) ** 3) return true;
  }
  return false;
}

/**
 * Puts short lines in the place of curves that bend within the radius. Beside those the library draws the inner side of
 * a stroke the wrong way round, which leaves holes in it.
 */
export function cutTightCurves(commands: readonly LibraryCommand[], radius: number): LibraryCommand[] {
  const result: LibraryCommand[] = [];
  let [x, y, startX, startY] = [0, 0, 0, 0];
  for (const command of commands) {
    const [verb, ...v] = command;
    const [endX, endY] = verb === PATH_VERB.closePath ? [startX, startY] : v.slice(-2);
    let curve: number[] | undefined;
    if (verb === PATH_VERB.bezierCurveTo) curve = [x, y, ...v];
    else if (verb === PATH_VERB.quadraticCurveTo) {
      const near = (end: number, control: number) => end + ((control - end) * 2) / 3;
      curve = [x, y, near(x, v[0]), near(y, v[1]), near(endX, v[0]), near(endY, v[1]), endX, endY];
    }
    if (curve && isTight(curve, radius)) {
      const [x0, y0, ax, ay, bx, by] = curve;
      const bend = Math.max(
        Math.hypot(x0 - 2 * ax + bx, y0 - 2 * ay + by),
        Math.hypot(ax - 2 * bx + endX, ay - 2 * by + endY),
      );
      const defaultSegments = Math.min(200, Math.max(1, Math.ceil(Math.sqrt((0.75 * bend) / TOLERANCE))));
      const pieces = new CurvePoints({ adaptive: false, defaultSegments });
      const points = pieces.getCubicBezierPoints(x0, y0, ax, ay, bx, by, endX, endY);
      for (let i = 0; i < points.length; i += 2) result.push([PATH_VERB.lineTo, points[i], points[i + 1]]);
    } else result.push(command);
    [x, y] = [endX, endY];
    if (verb === PATH_VERB.moveTo) [startX, startY] = [x, y];
  }
  return result;
}
