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
  const plane = new LinePlane(component, imageWidth);
  const lines: Line[] = [];
  let ends = plane.cutJunctions();
  if (!ends.length) ends = plane.openLoop();
  // Each cut makes new ends.
  for (ends = ends.concat(plane.cutJunctions()); ends.length; ends = plane.cutJunctions())
    for (const end of ends) {
      const line = plane.takeLine(end);
      if (line.length) lines.push(line);
    }
  return lines;
}

/** One component alone, with a margin, so that no neighbour lies outside. */
class LinePlane {
  readonly #left: number;
  readonly #top: number;
  readonly #width: number;
  readonly #plane: Uint8Array;
  readonly #pixels: Uint32Array;
  readonly #ring: number[];
  readonly #steps: number[];
  /** The last pixel that was seen in the middle of a line. */
  #lastPlain = 0;

  constructor(component: Uint32Array, imageWidth: number) {
    let left = Infinity;
    let right = 0;
    for (const p of component) {
      const x = p % imageWidth;
      if (x < left) left = x;
      if (x > right) right = x;
    }
    const top = Math.floor(component[0] / imageWidth);
    const bottom = Math.floor(component[component.length - 1] / imageWidth);
    const width = right - left + 3;
    this.#left = left - 1;
    this.#top = top - 1;
    this.#width = width;
    this.#plane = new Uint8Array(width * (bottom - top + 3));
    this.#pixels = component.map(p => (Math.floor(p / imageWidth) - top + 1) * width + (p % imageWidth) - left + 1);
    for (const p of this.#pixels) this.#plane[p] = LINE;
    this.#ring = RING.map(([dx, dy]) => dy * width + dx);
    this.#steps = STEPS.map(([dx, dy]) => dy * width + dx);
  }

  /** Answers the ends of lines that it has come upon. */
  cutJunctions(): number[] {
    const plane = this.#plane;
    const ends: number[] = [];
    for (const p of this.#pixels) {
      if (plane[p] !== LINE) continue;
      const branches = this.#branchesAt(p);
      if (branches <= 1) {
        plane[p] = END;
        ends.push(p);
      } else if (branches >= 3) {
        plane[p] = 0;
        for (const offset of this.#ring) plane[p + offset] = 0;
      } else this.#lastPlain = p;
    }
    return ends;
  }

  #branchesAt(p: number): number {
    const plane = this.#plane;
    const ring = this.#ring;
    let branches = 0;
    for (let i = 0; i < 8; i++) if (plane[p + ring[i]] && !plane[p + ring[(i + 7) % 8]]) branches++;
    return branches;
  }

  /** A closed loop is opened where it was last seen. Answers its end. */
  openLoop(): number[] {
    const end = this.#lastPlain;
    if (!this.#plane[end]) return [];
    this.#plane[end] = END;
    return [end];
  }

  /** Takes the pixels from one end to the other off the plane; nothing when they are gone already. */
  takeLine(end: number): Line {
    const plane = this.#plane;
    const line: Line = [];
    if (!plane[end]) return line;
    let p = end;
    let isOver: boolean;
    do {
      isOver = plane[p] === END && p !== end;
      plane[p] = 0;
      line.push((p % this.#width) + this.#left, Math.floor(p / this.#width) + this.#top);
      p += this.#steps.find(offset => plane[p + offset]) ?? 0;
    } while (!isOver && plane[p]);
    return line;
  }
}
