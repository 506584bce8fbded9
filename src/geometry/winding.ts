import type { PathCommand } from './path-command';

interface Contour {
  commands: PathCommand[];
  /** Corners of the contour with a few points on each curve, as x0, y0, x1, y1, … */
  points: number[];
  area: number;
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

const CURVE_STEPS = 6;

function measure(commands: PathCommand[]): Contour {
  const points: number[] = [];
  let x = 0;
  let y = 0;
  for (const { type, values: v } of commands) {
    if (type === 'Z') continue;
    const endX = v[v.length - 2];
    const endY = v[v.length - 1];
    if (type === 'Q' || type === 'C') {
      for (let i = 1; i < CURVE_STEPS; i++) {
        const t = i / CURVE_STEPS;
        const u = 1 - t;
        if (type === 'Q') {
          points.push(u * u * x + 2 * u * t * v[0] + t * t * endX, u * u * y + 2 * u * t * v[1] + t * t * endY);
        } else {
          points.push(
            u * u * u * x + 3 * u * u * t * v[0] + 3 * u * t * t * v[2] + t * t * t * endX,
            u * u * u * y + 3 * u * u * t * v[1] + 3 * u * t * t * v[3] + t * t * t * endY,
          );
        }
      }
    }
    points.push(endX, endY);
    x = endX;
    y = endY;
  }

  const contour: Contour = {
    commands,
    points,
    area: 0,
    minX: Infinity,
    minY: Infinity,
    maxX: -Infinity,
    maxY: -Infinity,
  };
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
    contour.area += points[j] * points[i + 1] - points[i] * points[j + 1];
    contour.minX = Math.min(contour.minX, points[i]);
    contour.minY = Math.min(contour.minY, points[i + 1]);
    contour.maxX = Math.max(contour.maxX, points[i]);
    contour.maxY = Math.max(contour.maxY, points[i + 1]);
  }
  return contour;
}

function contains({ points, minX, minY, maxX, maxY }: Contour, x: number, y: number): boolean {
  if (x < minX || x > maxX || y < minY || y > maxY) return false;
  let inside = false;
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
    const yi = points[i + 1];
    const yj = points[j + 1];
    if (yi > y !== yj > y && x < ((points[j] - points[i]) * (y - yi)) / (yj - yi) + points[i]) inside = !inside;
  }
  return inside;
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

/**
 * Turns contours that don't cross so that outer ones and holes run in opposite directions: an even-odd path then looks
 * the same under the non-zero rule.
 */
export function unifyWinding(commands: PathCommand[]): PathCommand[] {
  const contours: Contour[] = [];
  let current: PathCommand[] = [];
  const finish = () => {
    if (current.length > 1) contours.push(measure(current));
  };
  for (const command of commands) {
    if (command.type === 'M') {
      finish();
      current = [];
    }
    current.push(command);
  }
  finish();
  if (contours.length < 2) return commands;

  return contours.flatMap(contour => {
    const { points, area } = contour;
    const x = (points[0] + points[2]) / 2;
    const y = (points[1] + points[3]) / 2;
    let depth = 0;
    for (const other of contours) {
      if (other !== contour && Math.abs(other.area) > Math.abs(area) && contains(other, x, y)) depth++;
    }
    return area > 0 === (depth % 2 === 0) ? contour.commands : reverseContour(contour.commands);
  });
}
