/** x0, y0, x1, y1, … */
type Polyline = readonly number[];

interface Edge {
  x1: number;
  y1: number;
  x2: number;
  y2: number;
}

/** The straight way from one point of a line to the next; places on it are given as parts of it. */
interface Way {
  x: number;
  y: number;
  dx: number;
  dy: number;
}

interface Options {
  tolerance?: number;
  /** Is asked before so many edges are looked at; `false` ends it all, and nothing comes back. */
  spend?: (edges: number) => boolean;
}

/** The stretches of lines that lie within an area, whose contours leave holes where they overlap. */
export function linesWithin(
  lines: readonly Polyline[],
  area: readonly Polyline[],
  { tolerance = 1e-6, spend = () => true }: Options = {},
): number[][] | undefined {
  const edges = edgesOf(area);
  const stretches: number[][] = [];
  for (const line of lines) {
    /** The one that the line is in. */
    let open: number[] | undefined;
    for (const way of waysOf(line)) {
      const stops = [0, ...crossings(way, edges, tolerance), 1];
      if (!spend(stops.length * edges.length)) return undefined;
      for (let i = 1; i < stops.length; i++) {
        const [from, to] = [stops[i - 1], stops[i]];
        if (to - from < 1e-12) continue;
        if (!isPartWithin(way, from, to, edges, tolerance)) {
          open = undefined;
          continue;
        }
        if (!open) stretches.push((open = pointAt(way, from)));
        open.push(...pointAt(way, to));
      }
    }
  }
  return stretches;
}

function edgesOf(area: readonly Polyline[]): Edge[] {
  const edges: Edge[] = [];
  for (const contour of area)
    for (let i = 0, last = contour.length - 2; i < contour.length; last = i, i += 2) {
      const [x1, y1, x2, y2] = [contour[last], contour[last + 1], contour[i], contour[i + 1]];
      if (x1 !== x2 || y1 !== y2) edges.push({ x1, y1, x2, y2 });
    }
  return edges;
}

function* waysOf(line: Polyline): Generator<Way> {
  for (let i = 2; i < line.length; i += 2) {
    const [x, y] = [line[i - 2], line[i - 1]];
    const [dx, dy] = [line[i] - x, line[i + 1] - y];
    if (dx || dy) yield { x, y, dx, dy };
  }
}

const pointAt = ({ x, y, dx, dy }: Way, part: number): number[] => [x + part * dx, y + part * dy];

/** Where a way meets edges, or the ends of edges beside it. */
function crossings({ x, y, dx, dy }: Way, edges: readonly Edge[], tolerance: number): number[] {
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
      const onWay = ((x1 - x) * ey - (y1 - y) * ex) / cross;
      const onEdge = ((x1 - x) * dy - (y1 - y) * dx) / cross;
      if (onWay > 0 && onWay < 1 && onEdge >= -1e-9 && onEdge <= 1 + 1e-9) found.push(onWay);
    }
    for (const [endX, endY] of [
      [x1, y1],
      [x2, y2],
    ]) {
      const onWay = ((endX - x) * dx + (endY - y) * dy) / length;
      if (onWay > 0 && onWay < 1 && Math.abs((endX - x) * dy - (endY - y) * dx) <= reach) found.push(onWay);
    }
  }
  return found.sort((one, other) => one - other);
}

/** What runs along an edge is near it everywhere, what touches it only somewhere. */
const PROBES = [0.5, 0.21, 0.83];

/** For a part of a way that meets no edge. */
const isPartWithin = (way: Way, from: number, to: number, edges: readonly Edge[], tolerance: number): boolean =>
  PROBES.every(probe => {
    const [x, y] = pointAt(way, from + probe * (to - from));
    return isWithin(x, y, edges, tolerance);
  });

/** On the edge counts as within: what runs along it is still seen. */
function isWithin(x: number, y: number, edges: readonly Edge[], tolerance: number): boolean {
  let isInside = false;
  for (const { x1, y1, x2, y2 } of edges) {
    const [dx, dy] = [x2 - x1, y2 - y1];
    const nearest = Math.min(1, Math.max(0, ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy)));
    if (Math.abs(x1 + nearest * dx - x) <= tolerance && Math.abs(y1 + nearest * dy - y) <= tolerance) return true;
    if (y1 > y !== y2 > y && x < x1 + ((y - y1) / dy) * dx) isInside = !isInside;
  }
  return isInside;
}
