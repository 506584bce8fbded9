import RBush from 'rbush';
import type { Box } from '@/geometry/outline-index';

/** The places of boxes that lie no further apart than `reach`, directly or through others, in the order of the list. */
export const findClusters = (boxes: readonly Box[], reach: number): number[][] => {
  // Whoever has been found leaves the tree: where thousands lie on each other, nobody is found by each of them.
  const tree = new RBush<Box>().load([...boxes]);
  const places = new Map(boxes.map((box, place) => [box, place]));
  return boxes.flatMap(first => {
    if (!places.has(first)) return [];
    const cluster: number[] = [];
    const found = [first];
    tree.remove(first);
    for (const box of found) {
      cluster.push(places.get(box)!);
      places.delete(box);
      const { minX, minY, maxX, maxY } = box;
      const near = tree.search({ minX: minX - reach, minY: minY - reach, maxX: maxX + reach, maxY: maxY + reach });
      for (const other of near) {
        tree.remove(other);
        found.push(other);
      }
    }
    return [cluster.sort((one, other) => one - other)];
  });
};
