import type { ScanLine } from '../gcode/scan-lines';
import type { SvgShape } from './read-svg';

interface Edge {
  /** The scan lines that cross it. */
  first: number;
  last: number;
  /** Where the present one does. */
  x: number;
  /** Change of x from one scan line to the next. */
  slope: number;
  winding: 1 | -1;
  shape: number;
}

/** Nothing where no scan line crosses it. */
const edgeBetween = (
  [fromX, fromY]: [x: number, y: number],
  [toX, toY]: [x: number, y: number],
  pitch: number,
  shape: number,
): Edge | undefined => {
  const isDown = fromY < toY;
  const [x0, y0, x1, y1] = isDown ? [fromX, fromY, toX, toY] : [toX, toY, fromX, fromY];
  // A line belongs to the edge from its upper end, included, to its lower end, left out.
  const first = Math.ceil(y0 / pitch - 0.5);
  const last = Math.ceil(y1 / pitch - 0.5) - 1;
  if (last < first) return undefined;
  const slope = (x1 - x0) / (y1 - y0);
  const x = x0 + ((first + 0.5) * pitch - y0) * slope;
  return { first, last, x, slope: slope * pitch, winding: isDown ? 1 : -1, shape };
};

/** Those of all outlines, from above. `side`: of the drawing, or of its mirror image. */
const findEdges = (shapes: readonly SvgShape[], pitch: number, side: 1 | -1): Edge[] => {
  const edges: Edge[] = [];
  for (const [shape, { contours }] of shapes.entries())
    for (const { points } of contours)
      for (let at = 0; at < points.length; at += 2) {
        const next = (at + 2) % points.length;
        const from: [number, number] = [points[at], side * points[at + 1]];
        const edge = edgeBetween(from, [points[next], side * points[next + 1]], pitch, shape);
        if (edge) edges.push(edge);
      }
  return edges.sort((one, other) => one.first - other.first);
};

/** Knows how many shapes lie below the beam while it goes along a scan line. */
class Cover {
  private readonly windings: Int32Array;
  private count = 0;

  constructor(private readonly shapes: readonly SvgShape[]) {
    this.windings = new Int32Array(shapes.length);
  }

  /** Whether what is filled begins or ends at this edge. */
  cross({ shape, winding }: Edge): boolean {
    const { count } = this;
    const wasWithin = this.isWithin(shape);
    this.windings[shape] += winding;
    this.count += Number(this.isWithin(shape)) - Number(wasWithin);
    return count > 0 !== this.count > 0;
  }

  private isWithin(shape: number): boolean {
    const winding = this.windings[shape];
    return this.shapes[shape].evenOdd ? (winding & 1) !== 0 : winding !== 0;
  }
}

/** Scan lines over the filled areas, from the top or from below. Where areas overlap, the material is burned once. */
export function* fillShapes(
  shapes: readonly SvgShape[],
  linesPerMillimetre: number,
  power: number,
  isUpwards = false,
): Generator<ScanLine> {
  const pitch = 1 / linesPerMillimetre;
  // Upwards is downwards over the drawing's mirror image.
  const side = isUpwards ? -1 : 1;
  const edges = findEdges(shapes, pitch, side);
  const cover = new Cover(shapes);
  let crossed: Edge[] = [];
  let next = 0;
  for (let line = edges[0]?.first; next < edges.length || crossed.length > 0; line++) {
    crossed = crossed.filter(({ last }) => last >= line);
    while (edges[next]?.first === line) crossed.push(edges[next++]);
    crossed.sort((one, other) => one.x - other.x);
    const borders: number[] = [];
    for (const edge of crossed) {
      if (!cover.cross(edge)) continue;
      if (borders.at(-1) === edge.x) borders.pop();
      else borders.push(edge.x);
    }
    for (const edge of crossed) edge.x += edge.slope;
    if (borders.length < 2) continue;
    const powers = borders.map((_, index) => (index % 2 ? 0 : power));
    yield { y: side * (line + 0.5) * pitch, edges: borders, powers, count: borders.length - 1 };
  }
}
