import type { ScanLine } from '../gcode/scan-lines';
import type { SvgShape } from './read-svg';

interface Edge {
  x: number;
  /** Change of x from one scan line to the next. */
  slope: number;
  /** The last scan line that crosses the edge. */
  last: number;
  winding: number;
  shape: number;
}

/** Scan lines over the filled areas, from the top or from below. Where areas overlap, the material is burned once. */
export function* fillShapes(
  shapes: SvgShape[],
  linesPerMillimetre: number,
  power: number,
  isUpwards = false,
): Generator<ScanLine> {
  const pitch = 1 / linesPerMillimetre;
  // Upwards is downwards over the drawing's mirror image.
  const side = isUpwards ? -1 : 1;
  const starts = new Map<number, Edge[]>();
  let [first, final] = [Infinity, -Infinity];

  shapes.forEach(({ contours }, shape) => {
    for (const { points } of contours) {
      for (let at = 0; at < points.length; at += 2) {
        const next = (at + 2) % points.length;
        const isDown = side * points[at + 1] < side * points[next + 1];
        const [top, bottom] = isDown ? [at, next] : [next, at];
        const [x0, y0, x1, y1] = [points[top], side * points[top + 1], points[bottom], side * points[bottom + 1]];
        // A line belongs to the edge from its upper end, included, to its lower end, left out.
        const line = Math.ceil(y0 / pitch - 0.5);
        const last = Math.ceil(y1 / pitch - 0.5) - 1;
        if (last < line) continue;
        const slope = (x1 - x0) / (y1 - y0);
        const edge = {
          x: x0 + ((line + 0.5) * pitch - y0) * slope,
          slope: slope * pitch,
          last,
          winding: isDown ? 1 : -1,
          shape,
        };
        const list = starts.get(line);
        if (list) list.push(edge);
        else starts.set(line, [edge]);
        first = Math.min(first, line);
        final = Math.max(final, last);
      }
    }
  });

  let active: Edge[] = [];
  const windings = new Int32Array(shapes.length);
  for (let line = first; line <= final; line++) {
    active = active.filter(edge => edge.last >= line);
    active.push(...(starts.get(line) ?? []));
    active.sort((a, b) => a.x - b.x);
    const edges: number[] = [];
    let filled = 0;
    for (const { x, winding, shape } of active) {
      const isFilled = (value: number) => (shapes[shape].evenOdd ? (value & 1) !== 0 : value !== 0);
      const before = isFilled(windings[shape]);
      const after = isFilled((windings[shape] += winding));
      if (before === after) continue;
      const was = filled;
      filled += after ? 1 : -1;
      if (was > 0 === filled > 0) continue;
      if (edges.at(-1) === x) edges.pop();
      else edges.push(x);
    }
    windings.fill(0);
    for (const edge of active) edge.x += edge.slope;
    if (edges.length < 2) continue;
    const count = edges.length - 1;
    yield { y: side * (line + 0.5) * pitch, edges, powers: edges.map((_, index) => (index % 2 ? 0 : power)), count };
  }
}
