import { RING } from './components';

/** x0, y0, x1, y1, … in pixels of the image. */
export type Line = number[];

const LINE = 1;
const END = 2;

/** West, east, north, south, then the diagonals. */
const STEPS = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
  [-1, -1],
  [1, 1],
  [1, -1],
  [-1, 1],
] as const;

/** Cuts a component at its junctions and follows each branch from end to end. */
export function traceLines(component: Uint32Array, imageWidth: number): Line[] {
  let left = Infinity;
  let right = 0;
  for (const p of component) {
    const x = p % imageWidth;
    if (x < left) left = x;
    if (x > right) right = x;
  }
  const top = Math.floor(component[0] / imageWidth);
  const bottom = Math.floor(component[component.length - 1] / imageWidth);
  // The plane holds the component alone, with a margin, so that no neighbour lies outside.
  const width = right - left + 3;
  const plane = new Uint8Array(width * (bottom - top + 3));
  const pixels = component.map(p => (Math.floor(p / imageWidth) - top + 1) * width + (p % imageWidth) - left + 1);
  for (const p of pixels) plane[p] = LINE;
  const ring = RING.map(([dx, dy]) => dy * width + dx);
  const steps = STEPS.map(([dx, dy]) => dy * width + dx);

  let ends: number[] = [];
  let lastPlain = -1;
  const classify = () => {
    for (const p of pixels) {
      if (plane[p] !== LINE) continue;
      let branches = 0;
      for (let i = 0; i < 8; i++) if (plane[p + ring[i]] && !plane[p + ring[(i + 7) % 8]]) branches++;
      if (branches <= 1) {
        plane[p] = END;
        ends.push(p);
      } else if (branches >= 3) {
        plane[p] = 0;
        for (const offset of ring) plane[p + offset] = 0;
      } else lastPlain = p;
    }
  };

  classify();
  // A closed loop is opened where it was last seen.
  if (!ends.length && lastPlain >= 0 && plane[lastPlain]) {
    plane[lastPlain] = END;
    ends.push(lastPlain);
  }

  const lines: Line[] = [];
  const append = (line: Line, p: number) => line.push((p % width) + left - 1, Math.floor(p / width) + top - 1);
  for (;;) {
    classify();
    if (!ends.length) return lines;
    for (const end of ends) {
      if (!plane[end]) continue;
      plane[end] = 0;
      const line: Line = [];
      append(line, end);
      for (let p = end; ;) {
        const step = steps.find(offset => plane[p + offset]);
        if (step === undefined) break;
        p += step;
        const wasEnd = plane[p] === END;
        plane[p] = 0;
        append(line, p);
        if (wasEnd) break;
      }
      lines.push(line);
    }
    ends = [];
  }
}
