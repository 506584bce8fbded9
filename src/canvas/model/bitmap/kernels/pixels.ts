/** RGBA pixels, rows from the top; an `ImageData` is one too. */
export interface PixelImage {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

export type Rgba = { r: number; g: number; b: number; a: number };

/** Brightness as people see it (Rec. 601), without its fraction. */
export const lumaOf = (r: number, g: number, b: number) => Math.trunc(0.299 * r + 0.587 * g + 0.114 * b);

/** A new image whose pixels are what `change` makes of them; alpha stays. */
export function mapPixels(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  change: (r: number, g: number, b: number, out: number[], offset: number) => void,
): PixelImage {
  const result = new Uint8ClampedArray(data);
  const out = [0, 0, 0];
  for (let i = 0; i < data.length; i += 4) {
    change(data[i], data[i + 1], data[i + 2], out, i);
    result[i] = out[0];
    result[i + 1] = out[1];
    result[i + 2] = out[2];
  }
  return { data: result, width, height };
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
