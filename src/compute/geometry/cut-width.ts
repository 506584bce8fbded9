import RBush from 'rbush';
import { distanceToPolygonEdges } from '@/geometry/bezier';
import { polygonArea } from '@/geometry/points-and-rects';
import { pointInOrOnPolygon } from '@/geometry/polylines';
import { Areas } from './areas';
import { loadClipper } from './clipper';
import { boxOf, findContainers, innerPlace, type Box } from './contour-nesting';
import { findEnclosures } from './enclosures';
import type { Contour } from './flatten-path';
import { lengthOf, lineOf } from './stretches';

/** An outline that is cut through, so that something falls away beside it. */
export interface CutOutline {
  contour: Contour;
  /** Width of the cut; below 0, what stays becomes smaller in place of keeping its size. */
  kerf: number;
  evenOdd?: boolean;
  /** Those with the same value cut their common edges once. */
  company?: unknown;
}

/** Outlines that differ by less, in millimetres, are one. */
const SAME = 0.02;

/** Lines end at an outline when they are no further from it, in millimetres. */
const GAP = 0.1;

/** What the cut can't follow is cut where it was drawn, if it is so many times longer than the way to it. Corners aren't. */
const SLIT = 16;

/** Whether lines end at an outline or beyond it: they divide what lies in it, or are the same outline once more. */
const reaches = (lines: Contour[], { points: outline }: Contour): boolean => {
  const polygon = Array.from({ length: outline.length / 2 }, (_, at) => ({
    x: outline[2 * at],
    y: outline[2 * at + 1],
  }));
  return lines.some(({ points }) =>
    [0, points.length - 2].some(at => {
      const end = { x: points[at], y: points[at + 1] };
      return !pointInOrOnPolygon(outline, end.x, end.y) || distanceToPolygonEdges(end, polygon) < GAP;
    }),
  );
};

/** Of each outline, how many frames are cut around it line by line. */
const countFrames = async (contours: Contour[]): Promise<Map<Contour, number>> => {
  const frames = new Map<Contour, number>();
  if (contours.every(({ closed }) => closed)) return frames;
  const enclosures = await findEnclosures(contours);
  const around = new Map<number, number[]>();
  for (const { outline, insides } of enclosures)
    if (contours[outline[0]].closed)
      for (const inner of insides) around.set(inner, [...(around.get(inner) ?? []), outline[0]]);
  for (const { outline, insides } of enclosures) {
    if (contours[outline[0]].closed) continue;
    const lines = outline.map(line => contours[line]);
    const outer = new Set(insides.flatMap(inner => around.get(inner) ?? []));
    for (const inner of insides) outer.delete(inner);
    const divided = new Set([...outer].filter(index => reaches(lines, contours[index])));
    for (const inner of insides)
      if (!around.get(inner)?.some(index => divided.has(index)))
        frames.set(contours[inner], (frames.get(contours[inner]) ?? 0) + 1);
  }
  return frames;
};

/** How outlines lie in each other. An outline that was drawn twice counts once. */
class Nesting {
  private readonly boxes: Box[];
  private readonly sizes: number[];
  private readonly around: number[][];

  constructor(
    private readonly contours: Contour[],
    private readonly frames: Map<Contour, number>,
  ) {
    this.boxes = contours.map(boxOf);
    this.sizes = contours.map(({ points }) => polygonArea(points));
    this.around = findContainers(contours, innerPlace).map((containers, index) =>
      containers
        .filter(outer => !this.isSame(outer, index))
        .filter((outer, at, all) => !all.slice(0, at).some(other => this.isSame(outer, other))),
    );
  }

  private isSame(one: number, other: number): boolean {
    const [a, b] = [this.boxes[one], this.boxes[other]];
    const sides = ['minX', 'minY', 'maxX', 'maxY'] as const;
    const length = a.maxX - a.minX + a.maxY - a.minY;
    return (
      sides.every(side => Math.abs(a[side] - b[side]) < SAME) &&
      Math.abs(this.sizes[one] - this.sizes[other]) < SAME * length
    );
  }

  /** What lies within this outline falls out of the piece. */
  isHole(index: number): boolean {
    return (this.around[index].length + (this.frames.get(this.contours[index]) ?? 0)) % 2 === 1;
  }

  isWithin(inner: number, outer: number): boolean {
    return this.around[inner].some(container => container === outer || this.isSame(container, outer));
  }

  /** Those beside an outline that may have an edge in common with it. */
  neighbours(index: number, near: Box[]): { beside: number[]; around: number[]; inside: number[] } {
    const others = near.map(box => box.index).filter(other => !this.isSame(other, index));
    const around = others.filter(other => this.isWithin(index, other));
    const inside = others.filter(other => this.isWithin(other, index));
    return { around, inside, beside: others.filter(other => !around.includes(other) && !inside.includes(other)) };
  }
}

/**
 * Moves outlines by half the width of the cut to the side that falls away, so that parts and holes keep the size that was
 * drawn, whichever elements they belong to. Edges in common stay where they were drawn, and so does what is narrower than
 * the cut.
 */
export const widenOutlines = async (outlines: CutOutline[]): Promise<Contour[][]> => {
  if (!outlines.some(({ kerf }) => kerf)) return outlines.map(({ contour }) => [contour]);
  const closed = outlines.filter(({ contour }) => contour.closed);
  const frames = await countFrames(outlines.map(({ contour }) => contour));
  const nesting = new Nesting(
    closed.map(({ contour }) => contour),
    frames,
  );
  const boxes = closed.map(({ contour }, index) => boxOf(contour, index));
  const shared = new RBush<Box>().load(boxes.filter(({ index }) => closed[index].company !== undefined));
  const areas = new Areas(await loadClipper());

  const widen = ({ contour, kerf, evenOdd, company }: CutOutline, index: number): Contour[] => {
    if (!kerf) return [contour];
    const distance = nesting.isHole(index) ? -kerf / 2 : kerf / 2;
    const own = areas.of([contour], evenOdd);
    const { minX, minY, maxX, maxY } = boxes[index];
    const reach = Math.abs(distance);
    const room = { minX: minX - reach, minY: minY - reach, maxX: maxX + reach, maxY: maxY + reach };
    const near = company === undefined ? [] : shared.search(room).filter(box => closed[box.index].company === company);
    const { beside, around, inside } = nesting.neighbours(index, near);
    const areaOfAll = (indices: number[]) => areas.of(indices.map(other => closed[other].contour));
    let moved: ReturnType<Areas['of']>;
    if (distance > 0) {
      moved = areas.move(own, distance);
      if (beside.length) moved = areas.without(moved, areaOfAll(beside));
      for (const outer of around) moved = areas.within(moved, areaOfAll([outer]));
      if (near.length) moved = areas.join(moved, own);
    } else {
      moved = areas.move(beside.length ? areas.join(own, areaOfAll(beside)) : own, distance);
      if (beside.length) moved = areas.within(moved, own);
      if (inside.length) moved = areas.join(moved, areaOfAll(inside));
    }
    const found = areas.outlines(moved);
    if (!found.length) return [contour];
    const line = lineOf(contour);
    const left = lengthOf(line) - found.reduce((sum, part) => sum + lengthOf(lineOf(part)), 0);
    if (left < SLIT * reach) return found;
    // Slits, and lines that run through the part.
    const missing = areas.farFrom(moved, line, 1.1 * reach + SAME);
    return [...found, ...missing.filter(({ points }) => lengthOf(points) > SLIT * reach)];
  };

  const moved = new Map<Contour, Contour[]>();
  closed.forEach((outline, index) => {
    moved.set(outline.contour, widen(outline, index));
    areas.free();
  });
  return outlines.map(({ contour }) => moved.get(contour) ?? [contour]);
};
