import type { PathData } from '@/geometry/path-data';
import { boxOf } from './areas';
import { FEWEST_IN_CROWD, workOnCrowds } from './crowds';

/** What an edge takes that meets no other one. */
const WORK_PER_EDGE = 3000;

/**
 * What it takes to combine areas, in pairs of edges that are held against each other: edges only matter to each other
 * where the boxes of their contours meet. Stops counting where it is more than `most`.
 */
export function workOn(paths: readonly PathData[], most: number): number {
  const contours = paths
    .flatMap(path => [...path.iterateContoursAsPathData()])
    .map(contour => ({ contour, box: boxOf(contour), edges: contour.commandCount, isAlone: true }))
    .sort((one, other) => one.box.left - other.box.left);
  let work = 0;
  for (const [index, one] of contours.entries()) {
    const { box, edges } = one;
    work += edges * (WORK_PER_EDGE + edges);
    for (let i = index + 1; i < contours.length && contours[i].box.left <= box.right; i++) {
      const other = contours[i];
      if (!box.intersects(other.box)) work++;
      else {
        work += edges * other.edges;
        one.isAlone = other.isAlone = false;
      }
    }
    if (work > most) return work;
  }
  const crowded = contours.filter(({ isAlone, edges }) => !isAlone || edges >= FEWEST_IN_CROWD);
  const crowd = crowded.map(({ contour }) => contour);
  return work + workOnCrowds(crowd, most);
}
