/*
 * Turns polygons into filled spans for each whole y, with an active edge list. Edges are sorted by
 * their upper end, join the list when the scanline reaches them, and carry an x that moves on by
 * the slope with each scanline. Polygons without points give an empty map.
 */
import type { PointLike } from './point';

export interface Span {
  start: number;
  end: number;
}

interface Edge {
  yMin: number;
  yMax: number;
  /** Where the edge crosses the present scanline. */
  x: number;
  slope: number;
  direction: 1 | -1;
}

const LEVEL_EDGE = 1e-6;

/** The filled spans of each whole-numbered scanline, by the non-zero rule. */
export function computeScanlineSpans(polygons: readonly (readonly PointLike[])[]): Map<number, Span[]> {
  const edges: Edge[] = [];
  let minY = Infinity;
  let maxY = -Infinity;
  for (const polygon of polygons) {
    polygon.forEach((start, i) => {
      const end = polygon[(i + 1) % polygon.length];
      minY = Math.min(minY, start.y);
      maxY = Math.max(maxY, start.y);
      const dy = end.y - start.y;
      if (Math.abs(dy) <= LEVEL_EDGE) return;
      const upper = dy > 0 ? start : end;
      const slope = (end.x - start.x) / dy;
      edges.push({
        yMin: upper.y,
        yMax: Math.max(start.y, end.y),
        // The first scanline that the edge crosses lies up to one unit below its upper end.
        x: upper.x + slope * (Math.ceil(upper.y) - upper.y),
        slope,
        direction: dy > 0 ? 1 : -1,
      });
    });
  }
  edges.sort((one, other) => one.yMin - other.yMin || one.x - other.x);

  const spans = new Map<number, Span[]>();
  let active: Edge[] = [];
  let next = 0;
  for (let y = Math.floor(minY); y <= Math.ceil(maxY); y++) {
    while (next < edges.length && edges[next].yMin <= y) active.push(edges[next++]);
    // An edge counts from yMin up to, but not including, yMax, so a contour running on through a
    // vertex counts once there, and a square from 0 to 100 fills scanlines 0 to 99. Edges may
    // cross between scanlines, hence the new sort.
    active = active.filter(({ yMax }) => yMax > y).sort((one, other) => one.x - other.x);
    const line: Span[] = [];
    let winding = 0;
    let start = 0;
    for (const edge of active) {
      const before = winding;
      winding += edge.direction;
      const x = Math.round(edge.x);
      // A span opens where the winding leaves zero and ends where it returns: -1, -2, -1, 0 across
      // two nested squares makes one span.
      if (!before) start = x;
      else if (!winding && x !== start) line.push({ start, end: x });
      edge.x += edge.slope;
    }
    if (line.length) spans.set(y, line);
  }
  return spans;
}
