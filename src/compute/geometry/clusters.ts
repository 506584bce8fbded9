import RBush from 'rbush';
import { UnionFind } from '@/geometry/overlapping-intervals';
import type { Box } from './contour-nesting';

/** The places of boxes that lie no further apart than `reach`, directly or through others, in the order of the list. */
export const findClusters = (boxes: Box[], reach: number): number[][] => {
  const tree = new RBush<Box>().load(boxes);
  const sets = new UnionFind(boxes.length);
  boxes.forEach(({ minX, minY, maxX, maxY }, place) => {
    const around = { minX: minX - reach, minY: minY - reach, maxX: maxX + reach, maxY: maxY + reach };
    for (const { index } of tree.search(around)) sets.union(place, index);
  });
  const clusters = new Map<number, number[]>();
  boxes.forEach((_, place) => {
    const root = sets.find(place);
    const cluster = clusters.get(root);
    if (cluster) cluster.push(place);
    else clusters.set(root, [place]);
  });
  return [...clusters.values()];
};
