import { boxOf, type Box } from '@/geometry/outline-index';
import type { JobBounds } from '@/protocol/job-manifest';
import { Areas } from './areas';
import { loadClipper } from './clipper';
import type { Contour } from './flatten-path';
import type { SheetPlan } from './sheet-plan';
import { lengthOf, lineOf } from './stretches';

/** An outline that is cut through, so that something falls away beside it. */
export interface CutOutline {
  contour: Contour;
  /** Width of the cut; below 0, what stays becomes smaller in place of keeping its size. */
  kerf: number;
  evenOdd?: boolean;
}

/** The cut lies no further from where it ought to, in millimetres. */
const ROUNDING = 0.02;

/** What the cut can't follow is cut where it was drawn, if it is so many times longer than the way to it. Corners aren't. */
const SLIT = 16;

const isWithin = ({ minX, minY, maxX, maxY }: Box, { x, y, width, height }: JobBounds, reach: number): boolean =>
  minX >= x + reach && minY >= y + reach && maxX <= x + width - reach && maxY <= y + height - reach;

const outlineOf = ({ x, y, width, height }: JobBounds): Contour => ({
  points: [x, y, x + width, y, x + width, y + height, x, y + height],
  closed: true,
});

type Area = ReturnType<Areas['of']>;

/** Moves outlines one by one. */
class Widening {
  constructor(
    private readonly areas: Areas,
    private readonly plan: SheetPlan,
    private readonly room?: JobBounds,
  ) {}

  move({ contour, kerf, evenOdd }: CutOutline, at: number): Contour[] {
    if (!kerf || !contour.closed) return [contour];
    const { areas, plan, room } = this;
    const distance = plan.isHole(at) ? -kerf / 2 : kerf / 2;
    const reach = Math.abs(distance);
    const own = areas.of([contour], evenOdd);
    const { beside, around, inside } = plan.neighbours(at);
    if (room && !isWithin(boxOf(contour), room, reach)) around.push(outlineOf(room));
    const moved = distance > 0 ? this.grow(own, distance, beside, around) : this.shrink(own, distance, beside, inside);
    const found = areas.outlines(moved);
    if (!found.length) return [contour];
    const line = lineOf(contour);
    const left = lengthOf(line) - found.reduce((sum, part) => sum + lengthOf(lineOf(part)), 0);
    return left < SLIT * reach ? found : [...found, ...this.findSlits(line, moved, reach)];
  }

  /** Neither into what lies beside it nor beyond what lies around it. */
  private grow(own: Area, distance: number, beside: Contour[], around: Contour[]): Area {
    const { areas } = this;
    let moved = areas.move(own, distance);
    if (beside.length) moved = areas.without(moved, areas.of(beside));
    for (const outer of around) moved = areas.within(moved, areas.of([outer]));
    return beside.length + around.length ? areas.join(moved, own) : moved;
  }

  /** Not where another one goes on beside it, and not into what lies inside. */
  private shrink(own: Area, distance: number, beside: Contour[], inside: Contour[]): Area {
    const { areas } = this;
    let moved = areas.move(beside.length ? areas.join(own, areas.of(beside)) : own, distance);
    if (beside.length) moved = areas.within(moved, own);
    return inside.length ? areas.join(moved, areas.of(inside)) : moved;
  }

  /** What the cut can't follow: slits, and lines that run through the part. */
  private findSlits(line: number[], moved: Area, reach: number): Contour[] {
    const missing = this.areas.farFrom(moved, line, 1.1 * reach + ROUNDING);
    return missing.filter(({ points }) => lengthOf(points) > SLIT * reach);
  }
}

/**
 * Moves outlines by half the width of the cut to the side that falls away, so that parts and holes keep the size that was
 * drawn, whichever elements they belong to. Edges in common stay where they were drawn, and so does what is narrower than
 * the cut.
 */
export const widenOutlines = async (
  outlines: readonly CutOutline[],
  plan: SheetPlan,
  /** Where the head may go. What lies at its edge is cut there. */
  room?: JobBounds,
): Promise<Contour[][]> => {
  if (!outlines.some(({ kerf }) => kerf)) return outlines.map(({ contour }) => [contour]);
  const areas = new Areas(await loadClipper());
  const widening = new Widening(areas, plan, room);
  return outlines.map((outline, at) => {
    const moved = widening.move(outline, at);
    areas.free();
    return moved;
  });
};
