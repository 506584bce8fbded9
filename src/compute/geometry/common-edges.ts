import RBush from 'rbush';
import type { Contour } from './flatten-path';
import { edgesOf, stretchBeside, type Edge } from './meetings';
import type { Stretch } from './stretches';

/** Lines that are so close, in millimetres, are one cut. */
const CLOSE = 0.05;
/** Sine of the angle between two directions that count as one. */
const PARALLEL = 0.05;

/** Remembers what has been cut, so that neighbours with a common edge don't cut it again. */
export class CutEdges {
  private readonly tree = new RBush<Edge & { depth: number }>();

  /**
   * The stretches of a contour that are cut already; from now on all of it is. What a neighbour was only scored along isn't
   * cut: `depth` tells, in any unit, how deep the beam goes.
   */
  take(contour: Contour, depth = 1): Stretch[] {
    const edges = edgesOf(contour).map(edge => ({ ...edge, depth }));
    const found = edges.flatMap(edge => {
      const { minX, minY, maxX, maxY, start } = edge;
      const around = { minX: minX - CLOSE, minY: minY - CLOSE, maxX: maxX + CLOSE, maxY: maxY + CLOSE };
      return this.tree
        .search(around)
        .filter(other => other.depth >= depth && Math.abs(edge.dx * other.dy - edge.dy * other.dx) < PARALLEL)
        .map(other => stretchBeside(edge, other, CLOSE))
        .flatMap(({ from, to }) => (from < to ? { from: start + from, to: start + to } : []));
    });
    this.tree.load(edges);
    return merge(found);
  }
}

/** Rising stretches that don't touch. */
const merge = (stretches: Stretch[]): Stretch[] => {
  const merged: Stretch[] = [];
  for (const { from, to } of stretches.sort((a, b) => a.from - b.from)) {
    const last = merged.at(-1);
    if (last && from <= last.to + CLOSE) last.to = Math.max(last.to, to);
    else merged.push({ from, to });
  }
  return merged;
};
