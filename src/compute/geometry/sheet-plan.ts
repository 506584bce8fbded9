import { groupBy, partition } from 'lodash-es';
import { areSame } from '@/geometry/outline-index';
import { signedPolygonArea } from '@/geometry/points-and-rects';
import { UnionFind } from '@/geometry/union-find';
import { Fields, SHEET } from './fields';
import type { Contour } from './flatten-path';
import { findMeetings, GAP, type Meeting } from './meetings';
import { lengthOf, lineOf, type Stretch } from './stretches';

/** A line that crosses another one lies on it for less than this. */
const SHARED = 10 * GAP;
/** Where to look for what lies beside a line: past its own width, and past that of one that runs along it. */
const ASIDE = [0.6 * GAP, 1.6 * GAP];

/** Lines that meet more often are a hatching, no outlines of parts, and would take long to look through. */
const MOST_MEETINGS = 200_000;

/** A piece of a line, with the fields that it divides. */
export interface Seam extends Stretch {
  left: number;
  right: number;
  /** How many lines run here. */
  count: number;
}

/** Divides a line where it begins to run along another one, and where it ends to. Crossings are left out. */
const divideLine = (length: number, meetings: readonly Meeting[]): Omit<Seam, 'left' | 'right'>[] => {
  const changes = meetings.flatMap(({ from, to }) => [
    { place: from, by: 1 },
    { place: to, by: -1 },
  ]);
  const pieces: Omit<Seam, 'left' | 'right'>[] = [];
  let [from, count] = [0, 1];
  for (const { place, by } of [...changes.sort((one, other) => one.place - other.place), { place: length, by: 0 }]) {
    if (place - from > (count > 1 ? SHARED : 0)) pieces.push({ from, to: place, count });
    [from, count] = [place, count + by];
  }
  return pieces;
};

const findSeams = (contour: Contour, meetings: readonly Meeting[], fields: Fields): Seam[] => {
  const line = lineOf(contour);
  let [at, start] = [2, 0];
  const lengthAt = () => Math.hypot(line[at] - line[at - 2], line[at + 1] - line[at - 1]);
  const seams = divideLine(lengthOf(line), meetings).flatMap((piece): Seam[] => {
    const { from, to } = piece;
    while (at + 2 < line.length && start + lengthAt() <= (from + to) / 2) {
      start += lengthAt();
      at += 2;
    }
    const length = lengthAt();
    // Not at a corner.
    const share = ((Math.max(from, start) + Math.min(to, start + length)) / 2 - start) / length;
    const [dx, dy] = [line[at] - line[at - 2], line[at + 1] - line[at - 1]];
    const [x, y] = [line[at - 2] + dx * share, line[at - 1] + dy * share];
    const beside = (side: number) => {
      for (const distance of ASIDE) {
        const reach = (side * distance) / length;
        const field = fields.at(x - dy * reach, y + dx * reach);
        if (field !== undefined) return field;
      }
      return undefined;
    };
    const [left, right] = [beside(-1), beside(1)];
    return left === undefined || right === undefined ? [] : [{ ...piece, left, right }];
  });
  if (seams.length) return seams;
  // A dot, or what lies under other lines.
  const field = fields.at(line[0], line[1]) ?? SHEET;
  return [{ from: 0, to: 0, count: Infinity, left: field, right: field }];
};

const findDrawings = (meetings: readonly Meeting[][]): number[][] => {
  const sets = new UnionFind(meetings.length);
  meetings.forEach((met, line) => met.forEach(other => sets.union(line, other.line)));
  return Object.values(groupBy(Object.keys(meetings).map(Number), line => sets.find(line)));
};

/** How the lines of a job lie on the sheet, and what cutting makes of it. Lines are known by their places in the list. */
export class SheetPlan {
  /** Of each line, the outlines in which all of it lies. */
  private readonly outer: Contour[][] = [];

  private constructor(
    readonly lines: readonly Contour[],
    private readonly meetings: readonly Meeting[][],
    readonly fields: Fields,
    readonly seams: readonly Seam[][],
    /** Lines that hang together. */
    readonly drawings: readonly number[][],
  ) {}

  static async of(lines: readonly Contour[]): Promise<SheetPlan> {
    const found = findMeetings(lines);
    const isHatching = found.reduce((sum, { length }) => sum + length, 0) > MOST_MEETINGS;
    const meetings = isHatching ? lines.map(() => []) : found;
    const drawings = findDrawings(meetings);
    const fields = await Fields.of(drawings.map(own => own.map(line => lines[line])));
    const seams = lines.map((line, at) => findSeams(line, meetings[at], fields));
    return new SheetPlan(lines, meetings, fields, seams, drawings);
  }

  /** Whether a part lies around an outline, so that what lies within it falls out. */
  isHole(line: number): boolean {
    const isLeftWithin = signedPolygonArea(this.lines[line].points) < 0;
    const isPart = (field: number) => (this.fields.isPart(field) ? 1 : 0);
    const sum = this.seams[line].reduce((all, { from, to, left, right }) => {
      const [inner, outer] = isLeftWithin ? [left, right] : [right, left];
      return all + (to - from) * (isPart(outer) - isPart(inner));
    }, 0);
    return sum > 0;
  }

  /** Whether no other line touches this one. */
  isAlone(line: number): boolean {
    return !this.meetings[line].length;
  }

  /** How much of a line lies within which outlines: 1 for all of it. One that was drawn twice counts once. */
  around(line: number): Map<Contour, number> {
    const seams = this.seams[line].map(({ from, to, left, right }) => ({
      length: to - from || 1,
      sides: [left, right],
    }));
    const whole = seams.reduce((sum, { length }) => sum + length, 0);
    const found = new Map<Contour, number>();
    for (const { length, sides } of seams)
      for (const outline of new Set(sides.flatMap(field => this.fields.outlinesAround(field))))
        found.set(outline, (found.get(outline) ?? 0) + length);
    return new Map([...found].map(([outline, length]) => [outline, length === whole ? 1 : length / whole]));
  }

  /** What crosses an outline isn't within it, even if most of it is. */
  private isWithin(inner: number, outer: Contour): boolean {
    this.outer[inner] ??= [...this.around(inner)].flatMap(([outline, share]) =>
      share === 1 && !areSame(outline, this.lines[inner]) ? outline : [],
    );
    return this.outer[inner].some(outline => areSame(outline, outer));
  }

  /** Outlines that touch this one, if only at a corner, or cross it. */
  neighbours(line: number): Record<'beside' | 'around' | 'inside', Contour[]> {
    const own = this.lines[line];
    const met = [...new Set(this.meetings[line].map(meeting => meeting.line))];
    const others = met.filter(other => this.lines[other].closed && !areSame(this.lines[other], own));
    const [around, rest] = partition(others, other => this.isWithin(line, this.lines[other]));
    const [inside, beside] = partition(rest, other => this.isWithin(other, own));
    const toContours = (found: number[]) => found.map(other => this.lines[other]);
    return { beside: toContours(beside), around: toContours(around), inside: toContours(inside) };
  }
}
