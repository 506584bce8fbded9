/** RGBA pixels, rows from the top; an `ImageData` is one too. */
export interface PixelImage {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

export type Rgba = { r: number; g: number; b: number; a: number };

export const isInside = (x: number, y: number, width: number, height: number) =>
  x >= 0 && y >= 0 && x < width && y < height;

/** Brightness as people see it (Rec. 601), without its fraction. */
export const lumaOf = (r: number, g: number, b: number) => Math.trunc(0.299 * r + 0.587 * g + 0.114 * b);

/** Three values of one pixel. */
export type Triple = Float64Array | number[];

/** Changes pixels in place to what `change` makes of each; alpha stays. */
export function mapPixels(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  change: (r: number, g: number, b: number, out: Triple, offset: number) => void,
): PixelImage {
  const out = new Float64Array(3);
  for (let i = 0; i < data.length; i += 4) {
    change(data[i], data[i + 1], data[i + 2], out, i);
    data[i] = out[0];
    data[i + 1] = out[1];
    data[i + 2] = out[2];
  }
  return { data, width, height };
}

/** The same for effects that make a picture gray. */
export function mapToGray(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  grayOf: (r: number, g: number, b: number, pixel: number) => number,
): PixelImage {
  for (let i = 0; i < data.length; i += 4)
    data[i] = data[i + 1] = data[i + 2] = grayOf(data[i], data[i + 1], data[i + 2], i / 4);
  return { data, width, height };
}

type Change = (value: number) => number;

/** What becomes of each value that a channel can have. */
export const tableOf = (change: Change) => Uint8ClampedArray.from({ length: 256 }, (_, value) => change(value));

/** The same for changes that look at one channel at a time. */
export function mapChannels(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  changes: [red: Change, green: Change, blue: Change],
): PixelImage {
  const [red, green, blue] = changes.map(tableOf);
  for (let i = 0; i < data.length; i += 4) {
    data[i] = red[data[i]];
    data[i + 1] = green[data[i + 1]];
    data[i + 2] = blue[data[i + 2]];
  }
  return { data, width, height };
}

/** One value for each pixel. */
export function channelOf(
  data: Uint8ClampedArray,
  read: (r: number, g: number, b: number, a: number) => number,
): Float64Array {
  const values = new Float64Array(data.length / 4);
  for (let i = 0, p = 0; i < data.length; i += 4, p++) values[p] = read(data[i], data[i + 1], data[i + 2], data[i + 3]);
  return values;
}

export const clamp = (value: number, low: number, high: number) => (value < low ? low : value > high ? high : value);
