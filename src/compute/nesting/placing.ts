import type { Shape } from './turned-shape';

export interface Placing {
  /** Its place in the list of shapes. */
  shape: number;
  x: number;
  y: number;
}

export interface PackingRequest {
  shapes: readonly Shape[];
  /** For each part, the shapes that it may take. */
  parts: readonly { shapes: readonly number[]; area: number }[];
  /** What lies on the sheet and stays there. */
  fixed?: readonly Placing[];
  width: number;
  height: number;
  spacing: number;
  /** Milliseconds: for making it denser, and until it is given up. */
  time: number;
  longest: number;
}

/** Of each part, from corner to corner. */
export const sizesOf = ({ parts, shapes }: PackingRequest): number[] =>
  parts.map(part => Math.hypot(shapes[part.shapes[0]].width, shapes[part.shapes[0]].height));

/** How much of a sheet they need, from its left edge on. */
export const lengthUsedBy = (places: readonly Placing[], shapes: readonly Shape[]): number =>
  Math.max(...places.map(({ shape, x }) => x + shapes[shape].width));

/** From 0 to 1, the same ones in each run: whoever nests twice finds the parts where they were. */
export function repeatableChance(seed: number): () => number {
  let last = seed;
  return () => {
    last = (Math.imul(last, 1664525) + 1013904223) >>> 0;
    return last / 2 ** 32;
  };
}
