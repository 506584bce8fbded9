import { sortBy, times, uniq } from 'lodash-es';
import { Areas } from './areas';
import { loadClipper } from './clipper';
import { FieldOutlines } from './field-outlines';
import type { Contour } from './flatten-path';
import { SheetPlan, type Seam } from './sheet-plan';
import { lengthOf, pieceOf, type Stretch } from './stretches';

/** Lines that reach no further beyond a corner, in millimetres, were meant to end there. */
const OVERSHOOT = 1;

/** A part, or what is left of a line, and the lines whose place it takes. The first one was drawn for it. */
export interface DrawnPart extends Contour {
  lines: number[];
}

const divides = ({ left, right }: Seam) => left !== right;

/**
 * By field beside these seams, how many parts were drawn around it: each line between two fields belongs to a part in one
 * of them. Nothing where that can't be, since two parts have a line in common.
 */
const countParts = (seams: readonly Seam[], isOutside: (field: number) => boolean): ReadonlyMap<number, number> => {
  const counts = new Map<number, number>();
  for (const { left, right } of seams) for (const field of [left, right]) if (isOutside(field)) counts.set(field, 0);
  for (let known = 0; known < counts.size;) {
    known = counts.size;
    for (const { left, right, count } of seams)
      for (const [one, other] of [
        [left, right],
        [right, left],
      ]) {
        const own = counts.get(one);
        if (own === undefined) continue;
        const rest = count - own;
        if (rest < 0 || (counts.get(other) ?? rest) !== rest) return new Map();
        counts.set(other, rest);
      }
  }
  return counts;
};

/** Lines that hang together, and what they go around. */
class Drawing {
  /** The fields between its lines. */
  readonly fields: readonly number[];
  /** By field, how many parts were drawn around it. Empty where nobody can tell, since parts have lines in common. */
  readonly partsAround: ReadonlyMap<number, number>;
  /** Those along which outlines run. */
  readonly lines: readonly number[];

  constructor(
    private readonly plan: SheetPlan,
    private readonly index: number,
  ) {
    const { drawings, seams } = plan;
    // What ends somewhere goes around nothing.
    const dividing = drawings[index].filter(line => seams[line].some(divides));
    const between = dividing.flatMap(line => seams[line]).filter(divides);
    this.fields = uniq(between.flatMap(({ left, right }) => [left, right])).filter(this.isWithin);
    this.partsAround = countParts(between, field => !this.isWithin(field));
    this.lines = dividing.filter(line => seams[line].some(this.isOnOutline));
  }

  private readonly isWithin = (field: number): boolean => this.plan.fields.list[field]?.drawing === this.index;

  private readonly isOnOutline = (seam: Seam): boolean =>
    this.partsAround.size ? divides(seam) : this.isWithin(seam.left) !== this.isWithin(seam.right);

  /** What of a line no outline needs. What only reaches a little beyond a corner isn't needed either. */
  findRest(line: number): number[][] {
    const contour = this.plan.lines[line];
    const seams = this.plan.seams[line];
    const rest: Stretch[] = [];
    let from = 0;
    for (const [at, seam] of seams.entries()) {
      const to = at + 1 < seams.length ? (seam.to + seams[at + 1].from) / 2 : lengthOf(contour.points);
      const last = rest.at(-1);
      if (!this.isOnOutline(seam)) {
        if (last?.to === from) last.to = to;
        else rest.push({ from, to });
      }
      from = to;
    }
    return rest.filter(stretch => stretch.to - stretch.from > OVERSHOOT).map(stretch => pieceOf(contour, stretch));
  }
}

/** Lines whose place no part has taken yet. */
class FreeLines {
  private readonly free: Set<number>;
  private readonly beside = new Map<number, number[]>();

  constructor(
    private readonly all: readonly number[],
    seams: SheetPlan['seams'],
  ) {
    this.free = new Set(all);
    // Those that lie on others might belong to these.
    for (const line of sortBy(all, one => Math.min(...seams[one].map(({ count }) => count))))
      for (const field of seams[line].flatMap(({ left, right }) => [left, right])) {
        const known = this.beside.get(field);
        if (known) known.push(line);
        else this.beside.set(field, [line]);
      }
  }

  takeBeside(field: number): number {
    const line = this.beside.get(field)?.find(one => this.free.has(one));
    return line === undefined ? this.takeAny() : this.take(line);
  }

  /** A part that comes too late shares the first line with another one. */
  takeAny(): number {
    return this.take([...this.free, ...this.all][0]);
  }

  takeAll(): number[] {
    const left = [...this.free];
    this.free.clear();
    return left;
  }

  private take(line: number): number {
    this.free.delete(line);
    return line;
  }
}

/** Where it isn't certain which line belongs to which part, all parts together are one. */
const findParts = (drawing: Drawing, free: FreeLines, outlines: FieldOutlines): DrawnPart[] => {
  const { partsAround, fields } = drawing;
  if (!partsAround.size)
    return outlines.around(fields).map(points => ({ points, closed: true, lines: [free.takeAny()] }));
  return [...partsAround].flatMap(([field, count]) =>
    times(count, () => outlines.around([field]))
      .flat()
      .map(points => ({ points, closed: true, lines: [free.takeBeside(field)] })),
  );
};

/**
 * Finds parts whose lines touch those of others. Where parts have lines in common, all of them together are one outline, and
 * the lines between them stay lines.
 */
export const findDrawnParts = async (lines: readonly Contour[]): Promise<DrawnPart[]> => {
  if (!lines.length) return [];
  const plan = await SheetPlan.of(lines);
  const outlines = new FieldOutlines(lines, plan.fields, new Areas(await loadClipper()));
  return plan.drawings.flatMap((_, index) => {
    const drawing = new Drawing(plan, index);
    const free = new FreeLines(drawing.lines, plan.seams);
    const parts = findParts(drawing, free, outlines);
    if (!parts.length) return [];
    parts[0].lines.push(...free.takeAll());
    const rest = drawing.lines.flatMap(line =>
      drawing.findRest(line).map((points): DrawnPart => ({ points, closed: false, lines: [line] })),
    );
    return [...parts, ...rest];
  });
};
