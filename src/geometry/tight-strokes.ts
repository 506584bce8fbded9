import { cubicAt, cubicControl } from './cubics';
import { PATH_VERB, type LibraryCommand } from './library-commands';
import type { PathCommand } from './path-command';
import { nearestInRange } from './polylines';

/** x and y of a cubic curve's four points. */
type Curve = readonly number[];

/** Places on a curve where its bend is looked at. */
const SAMPLES = 12;

function isTight(p: Curve, radius: number): boolean {
  for (let i = 0; i <= SAMPLES; i++) {
    const t = i / SAMPLES;
    const u = 1 - t;
    const slope = (k: number) =>
      3 * (u * u * (p[k + 2] - p[k]) + 2 * u * t * (p[k + 4] - p[k + 2]) + t * t * (p[k + 6] - p[k + 4]));
    const bend = (k: number) => 6 * (u * (p[k + 4] - 2 * p[k + 2] + p[k]) + t * (p[k + 6] - 2 * p[k + 4] + p[k + 2]));
    const [dx, dy] = [slope(0), slope(1)];
    if (Math.abs(dx * bend(1) - dy * bend(0)) * radius > Math.hypot(dx, dy) ** 3) return true;
  }
  return false;
}

/** Calls back with each drawn segment: four numbers for a line, eight for a curve. */
function forEachSegment(commands: readonly LibraryCommand[], visit: (segment: number[]) => void): void {
  let [x, y, startX, startY] = [0, 0, 0, 0];
  for (const [verb, ...v] of commands) {
    const [endX, endY] = verb === PATH_VERB.closePath ? [startX, startY] : v.slice(-2);
    if (verb === PATH_VERB.moveTo) [startX, startY] = [endX, endY];
    else if (verb === PATH_VERB.bezierCurveTo) visit([x, y, ...v]);
    else if (verb === PATH_VERB.quadraticCurveTo) {
      const near = (atX: number, atY: number) => [cubicControl(atX, v[0]), cubicControl(atY, v[1])];
      visit([x, y, ...near(x, y), ...near(endX, endY), endX, endY]);
    } else visit([x, y, endX, endY]);
    [x, y] = [endX, endY];
  }
}

/** Whether a curve bends more tightly than the radius. */
export function hasTightCurves(commands: readonly LibraryCommand[], radius: number): boolean {
  let found = false;
  forEachSegment(commands, segment => (found ||= segment.length === 8 && isTight(segment, radius)));
  return found;
}

const CURVE_PIECES = 24;

/** The path as single lines, x0, y0, x1, y1 each. */
function toLines(commands: readonly LibraryCommand[]): number[][] {
  const lines: number[][] = [];
  forEachSegment(commands, p => {
    if (p.length === 4) return void lines.push(p);
    const line = [p[0], p[1]];
    for (let i = 1; i <= CURVE_PIECES; i++) {
      for (const k of [0, 1]) line.push(cubicAt(i / CURVE_PIECES, p[k], p[k + 2], p[k + 4], p[k + 6]));
    }
    lines.push(line);
  });
  return lines;
}

/** Points of a contour that are looked at. */
const LOOKS = 8;

/**
 * Beside curves that bend within the half width, the library draws the inner side of a stroke the wrong way round, which
 * leaves holes in it. What really bounds a stroke lies half its width from the path: contours that are nearer all round
 * go.
 */
export function dropFalseContours(
  outline: readonly PathCommand[],
  path: readonly LibraryCommand[],
  halfWidth: number,
): PathCommand[] {
  const lines = toLines(path);
  const limit = (halfWidth * 0.98) ** 2;
  const isNear = ([x, y]: number[]) => lines.some(line => nearestInRange(line, 0, line.length, x, y) < limit);
  const contours: PathCommand[][] = [];
  for (const command of outline) {
    if (command.type === 'M' || !contours.length) contours.push([]);
    contours[contours.length - 1].push(command);
  }
  return contours
    .filter(contour => {
      const drawn = contour.filter(({ values }) => values.length);
      const step = Math.max(1, Math.floor(drawn.length / LOOKS));
      return !drawn.every(({ values }, i) => i % step !== 0 || isNear(values.slice(-2)));
    })
    .flat();
}
