type Flat = readonly number[];

interface Edge {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

function edgesOf(area: readonly Flat[]): Edge[] {
  const edges: Edge[] = [];
  for (const contour of area)
    for (let i = 0, last = contour.length - 2; i < contour.length; last = i, i += 2) {
      const [x1, y1, x2, y2] = [contour[last], contour[last + 1], contour[i], contour[i + 1]];
      if (x1 !== x2 || y1 !== y2) edges.push({ x1, y1, x2, y2 });
    }
  return edges;
}

/** On the edge counts as within: what runs along it is still seen. */
function isWithin(x: number, y: number, edges: readonly Edge[], tolerance: number): boolean {
  let isInside = false;
  for (const { x1, y1, x2, y2 } of edges) {
    const [dx, dy] = [x2 - x1, y2 - y1];
    const t = Math.min(1, Math.max(0, ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy)));
    if (Math.abs(x1 + t * dx - x) <= tolerance && Math.abs(y1 + t * dy - y) <= tolerance) return true;
    if (y1 > y !== y2 > y && x < x1 + ((y - y1) / dy) * dx) isInside = !isInside;
  }
  return isInside;
}

/** Where the way from one point to another meets edges, or the ends of edges beside it, as parts of the way. */
function crossings(x: number, y: number, dx: number, dy: number, edges: readonly Edge[], tolerance: number): number[] {
  const found: number[] = [];
  const length = dx * dx + dy * dy;
  const reach = tolerance * Math.sqrt(length);
  const [left, right] = [Math.min(x, x + dx) - tolerance, Math.max(x, x + dx) + tolerance];
  const [top, bottom] = [Math.min(y, y + dy) - tolerance, Math.max(y, y + dy) + tolerance];
  for (const { x1, y1, x2, y2 } of edges) {
    if ((x1 < left && x2 < left) || (x1 > right && x2 > right)) continue;
    if ((y1 < top && y2 < top) || (y1 > bottom && y2 > bottom)) continue;
    const [ex, ey] = [x2 - x1, y2 - y1];
    const cross = dx * ey - dy * ex;
    if (Math.abs(cross) > 1e-12 * length) {
      const t = ((x1 - x) * ey - (y1 - y) * ex) / cross;
      const u = ((x1 - x) * dy - (y1 - y) * dx) / cross;
      if (t > 0 && t < 1 && u >= -1e-9 && u <= 1 + 1e-9) found.push(t);
    }
    for (const [px, py] of [
      [x1, y1],
      [x2, y2],
    ]) {
      const t = ((px - x) * dx + (py - y) * dy) / length;
      if (t > 0 && t < 1 && Math.abs((px - x) * dy - (py - y) * dx) <= reach) found.push(t);
    }
  }
  return found.sort((one, other) => one - other);
}

/** Parts of a stretch. One that runs along an edge is near it everywhere, one that touches it only somewhere. */
const PROBES = [0.5, 0.21, 0.83];

interface Options {
  tolerance?: number;
  /** Is asked before so many edges are looked at; `false` ends it all, and nothing comes back. */
  spend?: (edges: number) => boolean;
}

/** The stretches of polylines x0, y0, x1, y1, … that lie within an area, whose contours leave holes where they overlap. */
export function linesWithin(
  lines: readonly Flat[],
  area: readonly Flat[],
  { tolerance = 1e-6, spend = () => true }: Options = {},
): number[][] | undefined {
  const edges = edgesOf(area);
  const result: number[][] = [];
  for (const line of lines) {
    let stretch: number[] | undefined;
    for (let i = 2; i < line.length; i += 2) {
      const [x, y] = [line[i - 2], line[i - 1]];
      const [dx, dy] = [line[i] - x, line[i + 1] - y];
      if (!dx && !dy) continue;
      const stops = [0, ...crossings(x, y, dx, dy, edges, tolerance), 1];
      if (!spend(stops.length * edges.length)) return undefined;
      for (let k = 1; k < stops.length; k++) {
        const [from, to] = [stops[k - 1], stops[k]];
        if (to - from < 1e-12) continue;
        const isSeen = PROBES.every(part => {
          const at = from + part * (to - from);
          return isWithin(x + at * dx, y + at * dy, edges, tolerance);
        });
        if (!isSeen) stretch = undefined;
        else {
          if (!stretch) result.push((stretch = [x + from * dx, y + from * dy]));
          stretch.push(x + to * dx, y + to * dy);
        }
      }
    }
  }
  return result;
}
