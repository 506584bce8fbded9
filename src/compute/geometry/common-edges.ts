import RBush from 'rbush';
import type { Contour } from './flatten-path';
import { edgesOf, stretchBeside, type Edge } from './meetings';
import type { Stretch, Track } from './stretches';

/** Lines that are so close, in millimetres, are one cut. */
const CLOSE = 0.05;
/** Sine of the angle between two directions that count as one. */
const PARALLEL = 0.05;

/** Remembers what has been cut, so that neighbours with a common edge don't cut it again. */
export class CutEdges {
  private readonly tree = new RBush<Edge & { depth: number; head?: string }>();

  /**
   * The stretches of a contour that are cut already; from now on all of it is. What a neighbour was only scored along isn't
   * cut: `depth` tells, in any unit, how deep the beam goes. Under another `head` the machine was told otherwise, and may not have cut through.
   */
  take(contour: Contour, depth = 1, head?: string): Stretch[] {
    const edges = edgesOf(contour);
    const found = along(edges, this.tree, other => other.depth >= depth && other.head === head);
    this.tree.load(edges.map(edge => ({ ...edge, depth, head })));
    return found;
  }
}

/** Remembers where parts are held, so that no neighbour with a common edge cuts them loose. */
export class HeldEdges {
  private readonly tree = new RBush<Edge>();

  along(contour: Contour): Stretch[] {
    return along(edgesOf(contour), this.tree);
  }

  note({ points, purposes = [] }: Track): void {
    for (const [at, purpose] of purposes.entries())
      if (purpose === 'hold') this.tree.load(edgesOf({ points: points.slice(2 * at, 2 * at + 4), closed: false }));
  }
}

/** Where others lie beside the edges of a contour. */
function along<Other extends Edge>(edges: Edge[], tree: RBush<Other>, counts = (_other: Other) => true): Stretch[] {
  const found = edges.flatMap(edge => {
    const { minX, minY, maxX, maxY, start } = edge;
    const around = { minX: minX - CLOSE, minY: minY - CLOSE, maxX: maxX + CLOSE, maxY: maxY + CLOSE };
    return tree
      .search(around)
      .filter(other => counts(other) && Math.abs(edge.dx * other.dy - edge.dy * other.dx) < PARALLEL)
      .map(other => stretchBeside(edge, other, CLOSE))
      .flatMap(({ from, to }) => (from < to ? { from: start + from, to: start + to } : []));
  });
  return merge(found);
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
