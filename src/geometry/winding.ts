import { Bounds } from './bounds';
import { cubicAt, quadraticAt } from './cubics';
import { fromLibraryCommandList } from './library-commands';
import type { PathCommand } from './path-command';
import { PATH_FILL_RULE, type LibraryPath } from './path-kit';
import { signedPolygonArea } from './points-and-rects';
import { contourContains } from './polylines';

interface Contour {
  commands: PathCommand[];
  /** Its corners with a few points on each curve, as x0, y0, x1, y1, … */
  points: number[];
  area: number;
  bounds: Bounds;
}

/** Commands of a result whose contours don't overlap, wound so that both fill rules show the same. */
export function windingCommands(path: LibraryPath): PathCommand[] {
  const commands = fromLibraryCommandList(path.toCmds());
  return path.getFillTypeString() === PATH_FILL_RULE.EVENODD ? unifyWinding(commands) : commands;
}

/**
 * Turns contours that don't cross so that outer ones and holes run in opposite directions: an even-odd path then looks
 * the same under the non-zero rule.
 */
export function unifyWinding(commands: PathCommand[]): PathCommand[] {
  const contours = readContours(commands);
  if (contours.length < 2) return commands;
  return contours.flatMap(contour => {
    const isOuter = countAround(contour, contours) % 2 === 0;
    return contour.area > 0 === isOuter ? contour.commands : reverseContour(contour.commands);
  });
}

function readContours(commands: readonly PathCommand[]): Contour[] {
  const contours: PathCommand[][] = [];
  for (const command of commands) {
    if (command.type === 'M' || !contours.length) contours.push([]);
    contours[contours.length - 1].push(command);
  }
  return contours
    .filter(({ length }) => length > 1)
    .map(contour => {
      const points = pointsOf(contour);
      return { commands: contour, points, area: signedPolygonArea(points), bounds: new Bounds().addPoints(points) };
    });
}

const CURVE_STEPS = 6;

function pointsOf(contour: readonly PathCommand[]): number[] {
  const points: number[] = [];
  let x = 0;
  let y = 0;
  for (const { type, values: v } of contour) {
    if (type === 'Z') continue;
    const endX = v[v.length - 2];
    const endY = v[v.length - 1];
    for (let i = 1; i < CURVE_STEPS; i++) {
      const t = i / CURVE_STEPS;
      if (type === 'Q') points.push(quadraticAt(t, x, v[0], endX), quadraticAt(t, y, v[1], endY));
      else if (type === 'C') points.push(cubicAt(t, x, v[0], v[2], endX), cubicAt(t, y, v[1], v[3], endY));
    }
    points.push(endX, endY);
    x = endX;
    y = endY;
  }
  return points;
}

/** How many of the contours lie around one of them. */
function countAround({ points, area }: Contour, contours: readonly Contour[]): number {
  const x = (points[0] + points[2]) / 2;
  const y = (points[1] + points[3]) / 2;
  const isAround = (other: Contour) =>
    Math.abs(other.area) > Math.abs(area) && other.bounds.contains(x, y) && contourContains(other.points, x, y);
  return contours.filter(isAround).length;
}

/** The same contour drawn the other way round. */
function reverseContour(commands: readonly PathCommand[]): PathCommand[] {
  const drawn = commands.filter(({ type }) => type !== 'Z');
  const end = (command: PathCommand) => command.values.slice(-2);
  const result: PathCommand[] = [{ type: 'M', values: end(drawn[drawn.length - 1]) }];
  for (let i = drawn.length - 1; i > 0; i--) {
    const { type, values: v } = drawn[i];
    const target = end(drawn[i - 1]);
    if (type === 'C') result.push({ type, values: [v[2], v[3], v[0], v[1], ...target] });
    else if (type === 'Q') result.push({ type, values: [v[0], v[1], ...target] });
    else result.push({ type: 'L', values: target });
  }
  if (drawn.length < commands.length) result.push({ type: 'Z', values: [] });
  return result;
}
