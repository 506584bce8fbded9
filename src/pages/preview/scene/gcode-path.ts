/** How a stretch of a path is drawn; the highest byte of its ink. The others are its colour. */
export const INK = {
  /** Nothing burns: the stretch counts for the length alone. */
  none: 0,
  /** The head moves without the beam. */
  travel: 1,
  /** A travel that isn't see-through. */
  solidTravel: 2,
  line: 3,
  dot: 4,
  /** A line with a width in millimetres. */
  wide: 5,
  /** One of many lines that fill an area. */
  scan: 6,
  /** A travel along such a line, or to the next one. */
  gap: 7,
} as const;

export const inkOf = (kind: number, colour: number): number => ((kind << 24) | colour) >>> 0;

/** What a file's moves draw, as flat lists: there are millions. Each entry is a place, and the way to it from the last. */
export interface GCodePath {
  count: number;
  x: Float32Array;
  y: Float32Array;
  /** Length of the way up to this place, in millimetres. */
  distances: Float64Array;
  inks: Uint32Array;
  /** Widths of wide lines and distances of scan lines, each from an entry on. */
  widths: { from: number; width: number }[];
  totalDistance: number;
}

/** The first entry at or after a length. */
const entryAt = ({ distances, count }: GCodePath, length: number): number => {
  let [low, high] = [0, count];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (distances[middle] < length) low = middle + 1;
    else high = middle;
  }
  return low;
};

/** Where the head is when it has gone so far; nothing for a path without moves. */
export const pointAt = (path: GCodePath, length: number): [number, number, number] | undefined => {
  const { x, y, distances, count } = path;
  if (count === 0) return undefined;
  const at = length > 0 ? Math.min(count - 1, entryAt(path, length)) : 0;
  if (at === 0) return [x[0], y[0], 0];
  const whole = distances[at] - distances[at - 1];
  const part = whole > 0 ? Math.min(1, Math.max(0, (length - distances[at - 1]) / whole)) : 1;
  return [x[at - 1] + (x[at] - x[at - 1]) * part, y[at - 1] + (y[at] - y[at - 1]) * part, 0];
};
