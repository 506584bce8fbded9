import { sortBy, times, uniq } from 'lodash-es';
import RBush from 'rbush';
import { Areas } from './areas';
import { loadClipper } from './clipper';
import type { Contour } from './flatten-path';
import { GAP } from './meetings';
import { SHEET } from './fields';
import { SheetPlan, type Seam } from './sheet-plan';
import { lengthOf, pieceOf, type Stretch } from './stretches';

/** Lines that reach no further beyond a corner, in millimetres, were meant to end there. */
const OVERSHOOT = 1;
/** Fields that have grown to the middle of the line between them overlap by so much. */
const TOUCH = 0.01;

/** A part, or what is left of a line, and the lines whose place it takes. The first one was drawn for it. */
export interface DrawnPart extends Contour {
  lines: number[];
}

/**
 * Of each field beside these seams, how many parts were drawn around it: each line between two fields belongs to a part in
 * one of them. Nothing where that can't be, since two parts have a line in common.
 */
const countParts = (
  seams: readonly Seam[],
  isOutside: (field: number) => boolean,
): [field: number, count: number][] => {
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
        if (rest < 0 || (counts.get(other) ?? rest) !== rest) return [];
        counts.set(other, rest);
      }
  }
  return [...counts];
};

/** Finds the corner of a drawing that lies nearest to a place. */
class Corners {
  private readonly tree = new RBush<{ x: number; y: number }>();

  constructor(lines: readonly Contour[]) {
    this.tree.toBBox = ({ x, y }) => ({ minX: x, minY: y, maxX: x, maxY: y });
    this.tree.compareMinX = (one, other) => one.x - other.x;
    this.tree.compareMinY = (one, other) => one.y - other.y;
    this.tree.load(lines.flatMap(({ points }) => points.flatMap((x, at) => (at % 2 ? [] : { x, y: points[at + 1] }))));
  }

  near(x: number, y: number): { x: number; y: number } {
    let [best, least] = [{ x, y }, GAP];
    for (const corner of this.tree.search({ minX: x - GAP, minY: y - GAP, maxX: x + GAP, maxY: y + GAP })) {
      const distance = Math.hypot(corner.x - x, corner.y - y);
      if (distance < least) [best, least] = [corner, distance];
    }
    return best;
  }

  /** Leads a border back to the lines that it was drawn beside. */
  lead(border: readonly number[]): number[] {
    const points: number[] = [];
    for (let at = 0; at < border.length; at += 2) {
      const { x, y } = this.near(border[at], border[at + 1]);
      if (x !== points.at(-2) || y !== points.at(-1)) points.push(x, y);
    }
    return points[0] === points.at(-2) && points[1] === points.at(-1) ? points.slice(0, -2) : points;
  }
}

/** What of a line isn't needed for outlines. What only reaches a little beyond a corner isn't either. */
const findRest = (contour: Contour, seams: readonly Seam[], isNeeded: (seam: Seam) => boolean): number[][] => {
  const rest: Stretch[] = [];
  let from = 0;
  for (const [at, seam] of seams.entries()) {
    const to = at + 1 < seams.length ? (seam.to + seams[at + 1].from) / 2 : lengthOf(contour.points);
    const last = rest.at(-1);
    if (!isNeeded(seam)) {
      if (last?.to === from) last.to = to;
      else rest.push({ from, to });
    }
    from = to;
  }
  return rest.filter(({ from, to }) => to - from > OVERSHOOT).map(stretch => pieceOf(contour, stretch));
};

/**
 * Finds parts whose lines touch those of others. Where it isn't certain which line belongs to whom, since parts have lines
 * in common, all of them together are one outline, and the lines between them stay lines.
 */
export const findDrawnParts = async (lines: readonly Contour[]): Promise<DrawnPart[]> => {
  if (!lines.length) return [];
  const { drawings, seams, fields } = await SheetPlan.of(lines);
  const areas = new Areas(await loadClipper());
  const corners = new Corners(lines);
  /** Around fields, which touch each other once they have grown. */
  const outlinesOf = (own: readonly number[]): number[][] => {
    const borders = own.map(field => ({ points: [...fields.list[field]!.points], closed: true }));
    const grown = areas.move(areas.of(borders), GAP / 2 + TOUCH, true);
    const found = areas.outlines(areas.move(grown, -TOUCH, true)).map(({ points }) => corners.lead(points));
    areas.free();
    return found.filter(({ length }) => length > 4);
  };
  return drawings.flatMap((drawing, at) => {
    const isWithin = (field: number) => fields.list[field]?.drawing === at;
    // What ends somewhere goes around nothing.
    const own = drawing.filter(line => seams[line].some(({ left, right }) => left !== right));
    const between = own.flatMap(line => seams[line]).filter(({ left, right }) => left !== right);
    const counts = countParts(between, field => !isWithin(field));
    const isBorder = counts.length
      ? ({ left, right }: Seam) => left !== right
      : ({ left, right }: Seam) => isWithin(left) !== isWithin(right);
    const used = own.filter(line => seams[line].some(isBorder));
    const beside = new Map(counts.map(([field]) => [field, [] as number[]]));
    // Those that lie on others might belong to these.
    for (const line of sortBy(used, line => Math.min(...seams[line].map(({ count }) => count))))
      for (const { left, right } of seams[line]) [left, right].forEach(field => beside.get(field)?.push(line));
    const free = new Set(used);
    const take = (field: number): number => {
      const line = beside.get(field)?.find(one => free.has(one)) ?? [...free, ...used][0];
      free.delete(line);
      return line;
    };
    const within = uniq(between.flatMap(({ left, right }) => [left, right])).filter(isWithin);
    const outlines = counts.length
      ? counts.flatMap(([field, count]) =>
          times(count, () => outlinesOf([field]).map(points => ({ field, points }))).flat(),
        )
      : outlinesOf(within).map(points => ({ field: SHEET, points }));
    const parts = outlines.map(({ points, field }): DrawnPart => ({ points, closed: true, lines: [take(field)] }));
    if (!parts.length) return [];
    parts[0].lines.push(...free);
    const restOf = (line: number): DrawnPart[] =>
      findRest(lines[line], seams[line], isBorder).map(points => ({ points, closed: false, lines: [line] }));
    return [...parts, ...used.flatMap(restOf)];
  });
};
