import RBush from 'rbush';
import type { Contour } from './flatten-path';
import { lineOf, type Stretch } from './stretches';

interface Edge {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** Lines that are so close, in millimetres, are one cut. */
const CLOSE = 0.05;
/** Sine of the angle between two directions that count as one. */
const PARALLEL = 0.05;

const edgesOf = (line: number[]): Edge[] => {
  const edges: Edge[] = [];
  for (let at = 2; at < line.length; at += 2) {
    const [x0, y0, x1, y1] = line.slice(at - 2, at + 2) as [number, number, number, number];
    const [minX, maxX] = x0 < x1 ? [x0, x1] : [x1, x0];
    const [minY, maxY] = y0 < y1 ? [y0, y1] : [y1, y0];
    edges.push({ minX, minY, maxX, maxY, x0, y0, x1, y1 });
  }
  return edges;
};

/** The part of an edge, by length from its beginning, that lies on another. */
const overlap = (edge: Edge, other: Edge, length: number): Stretch | undefined => {
  const [dx, dy] = [(edge.x1 - edge.x0) / length, (edge.y1 - edge.y0) / length];
  const [ex, ey] = [other.x1 - other.x0, other.y1 - other.y0];
  const size = Math.hypot(ex, ey);
  if (size === 0 || Math.abs(dx * ey - dy * ex) > PARALLEL * size) return undefined;
  const along = (x: number, y: number) => (x - edge.x0) * dx + (y - edge.y0) * dy;
  const [a, b] = [along(other.x0, other.y0), along(other.x1, other.y1)];
  const from = Math.max(0, Math.min(a, b));
  const to = Math.min(length, Math.max(a, b));
  const isNear = (place: number) => {
    const [x, y] = [edge.x0 + dx * place - other.x0, edge.y0 + dy * place - other.y0];
    return Math.abs(x * ey - y * ex) <= CLOSE * size;
  };
  return to > from && isNear(from) && isNear(to) ? { from, to } : undefined;
};

/** Remembers what has been cut, so that neighbours with a common edge don't cut it again. */
export class CutEdges {
  private readonly tree = new RBush<Edge>();

  /** The stretches of a contour that are cut already; from now on all of it is. */
  take(contour: Contour): Stretch[] {
    const edges = edgesOf(lineOf(contour));
    const found: Stretch[] = [];
    let start = 0;
    for (const edge of edges) {
      const length = Math.hypot(edge.x1 - edge.x0, edge.y1 - edge.y0);
      const { minX, minY, maxX, maxY } = edge;
      const around = { minX: minX - CLOSE, minY: minY - CLOSE, maxX: maxX + CLOSE, maxY: maxY + CLOSE };
      for (const other of this.tree.search(around)) {
        const common = overlap(edge, other, length);
        if (common) found.push({ from: start + common.from, to: start + common.to });
      }
      start += length;
    }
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
