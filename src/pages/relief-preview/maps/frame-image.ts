/*
 * Fits a picture to the frame's fixed size and copies it row by row into an opaque grey field.
 */
import { emptyPixels, scalePixels, type Pixels } from './pixels';

const LONG_SIDE = 512;

/** The picture with a long side of 512 pixels, in a border of a grey. */
export const frameImage = (source: Pixels, border: number, grey = 0): Pixels => {
  const { width, height } = source;
  const isWide = width > height;
  // Rounding up keeps a very thin picture at least one pixel high: 1000 × 333 becomes 512 × 171.
  const inner = scalePixels(
    source,
    isWide ? LONG_SIDE : Math.ceil((LONG_SIDE * width) / height),
    isWide ? Math.ceil((LONG_SIDE * height) / width) : LONG_SIDE,
  );
  const framed = emptyPixels(inner.width + 2 * border, inner.height + 2 * border);
  for (let at = 0; at < framed.data.length; at += 4) {
    framed.data.fill(grey, at, at + 3);
    framed.data[at + 3] = 255;
  }
  for (let row = 0; row < inner.height; row++) {
    const line = inner.data.subarray(4 * row * inner.width, 4 * (row + 1) * inner.width);
    // The copy brings the picture's own alpha along; only the border is sure to be opaque.
    framed.data.set(line, 4 * ((row + border) * framed.width + border));
  }
  return framed;
};
