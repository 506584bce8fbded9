/*
 * Turns RGBA pixels into a grey picture of the wanted size. The colours become one grey byte a
 * pixel; that plane is scaled, then dithered in place, and at last spread over RGBA again. Alpha,
 * if kept, travels as a plane of its own that is scaled but not dithered.
 */
import { dither } from '@/geometry/dither';

export interface ResizeRequest {
  bitmapMode?: string;
  oWidth: number;
  oHeight: number;
  destWidth: number;
  destHeight: number;
  keepAlpha?: boolean;
  /** Four bytes a pixel. */
  source: ArrayLike<number>;
}

export interface GreyPicture {
  data: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

/** Makes a picture grey, or black and white, in the size in which it is engraved. */
export function imageProcess(request: ResizeRequest): GreyPicture {
  const { bitmapMode = 'grayscale', oWidth, oHeight, destWidth, destHeight, keepAlpha = false, source } = request;
  let grey = flatten(source, oWidth * oHeight);
  let alpha = keepAlpha ? Uint8ClampedArray.from({ length: grey.length }, (_, i) => source[i * 4 + 3]) : undefined;
  if (oWidth !== destWidth || oHeight !== destHeight) {
    const sizes = [oWidth, oHeight, destWidth, destHeight] as const;
    // Grey is cut to a whole number, while alpha is left to the clamped array, which rounds to the
    // nearest: 127.6 becomes 127 in grey and 128 in alpha.
    grey = resize(grey, ...sizes, Math.trunc);
    alpha = alpha && resize(alpha, ...sizes, value => value);
  }
  dither(grey, destWidth, bitmapMode);
  return toPicture(grey, alpha, destWidth, destHeight);
}

/** On white, as the eye sees it. */
function flatten(source: ArrayLike<number>, count: number): Uint8ClampedArray<ArrayBuffer> {
  const grey = new Uint8ClampedArray(count);
  for (let i = 0; i < count; i++) {
    // From 0 for transparent to 1 for opaque. A fully transparent pixel comes out as 255, whatever
    // its colour.
    const part = source[i * 4 + 3] / 255;
    const onWhite = (channel: number) => (1 - part) * 255 + part * source[i * 4 + channel];
    grey[i] = Math.trunc(0.3 * onWhite(0) + 0.6 * onWhite(1) + 0.1 * onWhite(2));
  }
  return grey;
}

/**
 * Blends the four source pixels around each target pixel. From width 2 to 4 a step is 0.5, so x =
 * 1 takes half of pixel 0 and half of pixel 1.
 */
function resize(
  plane: Uint8ClampedArray,
  oWidth: number,
  oHeight: number,
  width: number,
  height: number,
  round: (value: number) => number,
): Uint8ClampedArray<ArrayBuffer> {
  const result = new Uint8ClampedArray(width * height);
  for (let y = 0; y < height; y++) {
    const sy = y * (oHeight / height);
    const top = Math.trunc(sy);
    const fy = sy - top;
    for (let x = 0; x < width; x++) {
      const sx = x * (oWidth / width);
      const left = Math.trunc(sx);
      const fx = sx - left;
      const place = top * oWidth + left;
      const isLastColumn = left === oWidth - 1;
      const isLastRow = top === oHeight - 1;
      const here = plane[place];
      // In the last column the next index would already be the start of the row below, so the
      // pixel stands in for its neighbour.
      const right = isLastColumn ? here : plane[place + 1];
      const below = isLastRow ? here : plane[place + oWidth];
      const across = isLastColumn || isLastRow ? here : plane[place + oWidth + 1];
      result[y * width + x] = round(
        here * (1 - fx) * (1 - fy) + right * fx * (1 - fy) + below * fy * (1 - fx) + across * fx * fy,
      );
    }
  }
  return result;
}

function toPicture(
  grey: Uint8ClampedArray,
  alpha: Uint8ClampedArray | undefined,
  destWidth: number,
  destHeight: number,
): GreyPicture {
  // ImageData refuses a side of zero. With a width of 0 the grey plane is empty, and the one pixel
  // a row stays transparent.
  const sideOf = (size: number) => (Number.isFinite(size) ? Math.max(1, size) : 1);
  const [width, height] = [sideOf(destWidth), sideOf(destHeight)];
  const data = new Uint8ClampedArray(width * height * 4);
  for (let i = 0; i < grey.length; i++) {
    data.fill(grey[i], i * 4, i * 4 + 3);
    data[i * 4 + 3] = alpha ? alpha[i] : 255;
  }
  return { data, width, height };
}
