import { isClosedContour } from './closed';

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

const lengthOf = (pattern: readonly number[]) => pattern.reduce((sum, length) => sum + length, 0);

/** Goes along a pattern, from dash to gap to dash. */
class PatternWalk {
  private index = 0;
  /** How much of the present dash or gap lies behind. */
  private done: number;

  constructor(
    private readonly pattern: readonly number[],
    offset: number,
  ) {
    const total = lengthOf(pattern);
    this.done = ((offset % total) + total) % total;
    while (this.left <= 0 && this.done > 0) {
      this.done -= pattern[this.index];
      this.index = (this.index + 1) % pattern.length;
    }
  }

  get isDash(): boolean {
    return this.index % 2 === 0;
  }

  get isDot(): boolean {
    return this.pattern[this.index] === 0;
  }

  /** How much of the present dash or gap is still to come. */
  get left(): number {
    return this.pattern[this.index] - this.done;
  }

  goOn(length: number): void {
    this.done += length;
  }

  next(): void {
    this.done = 0;
    this.index = (this.index + 1) % this.pattern.length;
  }
}

function lineLength(line: readonly number[]): number {
  let sum = 0;
  for (let i = 2; i < line.length; i += 2) sum += Math.hypot(line[i] - line[i - 2], line[i + 1] - line[i - 1]);
  return sum;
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
  const given = validDashArray(dashArray);
  if (!given.length) return [Array.from(points)];
  const line = outlinePoints(points, closed);
  const pattern = given.length % 2 ? [...given, ...given] : given;
  // Also when the length is no number, as with coordinates beyond all numbers.
  if (!((lineLength(line) / lengthOf(pattern)) * pattern.length <= MAX_DASHES * 2)) return [line];

  const walk = new PatternWalk(pattern, Number.isFinite(dashOffset) ? dashOffset : 0);
  const dashes: number[][] = [];
  let dash = walk.isDash ? [line[0], line[1]] : [];
  for (let i = 2; i < line.length; i += 2) {
    const fromX = line[i - 2];
    const fromY = line[i - 1];
    const length = Math.hypot(line[i] - fromX, line[i + 1] - fromY);
    if (!length) continue;
    const dx = (line[i] - fromX) / length;
    const dy = (line[i + 1] - fromY) / length;
    let walked = 0;
    while (length - walked >= walk.left) {
      walked += walk.left;
      const x = fromX + dx * walked;
      const y = fromY + dy * walked;
      if (!walk.isDash) dash = [x, y];
      else {
        if (walk.isDot) dash.push(x + dx * DOT_LENGTH, y + dy * DOT_LENGTH);
        else dash.push(x, y);
        dashes.push(dash);
        dash = [];
      }
      walk.next();
    }
    if (length > walked) {
      walk.goOn(length - walked);
      if (walk.isDash) dash.push(line[i], line[i + 1]);
    }
  }
  if (dash.length >= 4) dashes.push(dash);
  return dashes;
}
