import { boxOf, OutlineIndex, type Box } from '@/geometry/outline-index';
import { FILL_PLANNING } from '@/protocol/processing';
import { findClusters } from './clusters';
import { EntryGrid, type Entry } from './entry-grid';
import type { Contour } from './flatten-path';
import type { SvgShape } from './read-svg';

/** What isn't divided any further. */
interface Island<Shape> {
  shape: Shape;
  contours: Contour[];
  box: Box;
}

/** An element stays whole. */
const wholeOf = <Shape extends SvgShape>(drawing: Shape[]): Island<Shape>[] => {
  const box = boxOf({ points: drawing.flatMap(({ contours }) => contours.flatMap(({ points }) => points)) });
  return drawing.flatMap(shape => (shape.contours.length ? { shape, contours: shape.contours, box } : []));
};

/** What of a shape can be filled by itself: letters of a text, with their holes. */
const islandsOf = <Shape extends SvgShape>(shape: Shape): Island<Shape>[] => {
  const closed = shape.contours.map(({ points }) => ({ points, closed: true }));
  const index = new OutlineIndex(closed);
  const islands = new Map<Contour, Contour[]>();
  for (const contour of closed) {
    const outermost = index.outside(contour).at(-1) ?? contour;
    const island = islands.get(outermost);
    if (island) island.push(contour);
    else islands.set(outermost, [contour]);
  }
  return [...islands].map(([outermost, contours]) => ({ shape, contours, box: boxOf(outermost) }));
};

/**
 * Divides the areas of several drawings into those that are scanned together. `reach` is the longest gap that costs less to
 * cross than to begin anew.
 */
export const joinFills = <Shape extends SvgShape>(
  drawings: Shape[][],
  planning: FILL_PLANNING = FILL_PLANNING.DEFAULT,
  reach: number,
  { x, y }: { x: number; y: number },
): Shape[][] => {
  if (planning === FILL_PLANNING.GROUP) return drawings.some(({ length }) => length > 0) ? [drawings.flat()] : [];
  const divide = planning === FILL_PLANNING.DEFAULT ? wholeOf : (shapes: Shape[]) => shapes.flatMap(islandsOf);
  const islands = drawings.flatMap(divide);
  if (islands.length === 0) return [];
  const boxes = islands.map(({ box }, index) => ({ ...box, index }));
  // Areas that overlap stay together in any case, or the material would be burned twice.
  const clusters = findClusters(boxes, planning === FILL_PLANNING.SMART ? reach : 0);
  const entries = clusters.map((cluster, item): Entry => {
    const own = cluster.map(index => boxes[index]);
    return { item, x: Math.min(...own.map(box => box.minX)), y: Math.min(...own.map(box => box.minY)) };
  });
  const grid = new EntryGrid(entries);
  for (const entry of entries) grid.add(entry);
  const done = new Uint8Array(clusters.length);
  return clusters.map(() => {
    const entry = grid.nearest(x, y, done)!;
    done[entry.item] = 1;
    ({ x, y } = entry);
    const parts = new Map<Shape, Contour[]>();
    for (const index of clusters[entry.item]) {
      const { shape, contours } = islands[index];
      const known = parts.get(shape);
      if (known) known.push(...contours);
      else parts.set(shape, [...contours]);
    }
    return [...parts].map(([shape, contours]) => ({ ...shape, contours }));
  });
};
