import { isClosedContour } from './closed';

export { isClosedContour };

/** The list itself when it can draw dashes: numbers from 0 on that don't all vanish. Otherwise an empty list. */
export function validDashArray(list: readonly number[] | null | undefined): number[] {
  if (!Array.isArray(list) || !list.length) return [];
  let sum = 0;
  for (const length of list) {
    if (typeof length !== 'number' || !(length >= 0)) return [];
    sum += length;
  }
  return sum > 0 && Number.isFinite(sum) ? list : [];
}

export interface DashOptions {
  dashArray?: readonly number[] | null;
  dashOffset?: number;
  /** The outline returns to its start: the pattern then begins in the middle of the closing edge. */
  closed?: boolean;
}

/** Beyond this many dashes in one outline nobody can see them, and drawing them would take seconds. */
const MAX_DASHES = 100_000;

/** Dots (dashes without length) get this much, so that their caps know a direction. */
const DOT_LENGTH = 0.001;

function outlinePoints(points: ArrayLike<number>, closed: boolean): number[] {
  const result = Array.from(points);
  if (!closed || result.length < 4) return result;
  if (isClosedContour(result)) result.length -= 2;
  const x = (result[0] + result[result.length - 2]) / 2;
  const y = (result[1] + result[result.length - 1]) / 2;
  return [x, y, ...result, x, y];
}

/**
 * Cuts a polyline x0, y0, x1, y1, … into its dashes, which bend with it. Offsets and lists of odd length count as in
 * SVG; without a valid dash list the whole outline is one dash.
 */
export function dashPolyline(
  points: ArrayLike<number>,
  { dashArray, dashOffset = 0, closed = false }: DashOptions,
): number[][] {
  if (points.length < 4) return [];
  let pattern = validDashArray(dashArray);
  const line = pattern.length ? outlinePoints(points, closed) : Array.from(points);
  if (!pattern.length) return [line];
  if (pattern.length % 2) pattern = [...pattern, ...pattern];

  const total = pattern.reduce((sum, length) => sum + length, 0);
  let lineLength = 0;
  for (let i = 2; i < line.length; i += 2) lineLength += Math.hypot(line[i] - line[i - 2], line[i + 1] - line[i - 1]);
  // Also when the length is no number, as with coordinates beyond all numbers.
  if (!((lineLength / total) * pattern.length <= MAX_DASHES * 2)) return [line];

  let index = 0;
  let consumed = (((Number.isFinite(dashOffset) ? dashOffset : 0) % total) + total) % total;
  while (consumed >= pattern[index] && consumed > 0) {
    consumed -= pattern[index];
    index = (index + 1) % pattern.length;
  }

  const dashes: number[][] = [];
  let dash = index % 2 ? [] : [line[0], line[1]];
  for (let i = 2; i < line.length; i += 2) {
    const fromX = line[i - 2];
    const fromY = line[i - 1];
    const length = Math.hypot(line[i] - fromX, line[i + 1] - fromY);
    if (!length) continue;
    const dx = (line[i] - fromX) / length;
    const dy = (line[i + 1] - fromY) / length;
    let walked = 0;
    while (length - walked >= pattern[index] - consumed) {
      walked += pattern[index] - consumed;
      consumed = 0;
      const x = fromX + dx * walked;
      const y = fromY + dy * walked;
      if (index % 2) dash = [x, y];
      else {
        if (pattern[index] === 0) dash.push(x + dx * DOT_LENGTH, y + dy * DOT_LENGTH);
        else dash.push(x, y);
        dashes.push(dash);
        dash = [];
      }
      index = (index + 1) % pattern.length;
    }
    if (length > walked) {
      consumed += length - walked;
      if (index % 2 === 0) dash.push(line[i], line[i + 1]);
    }
  }
  if (dash.length >= 4) dashes.push(dash);
  return dashes;
}
