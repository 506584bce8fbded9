/*
 * Gives red, green and blue one weighted brightness and keeps alpha; pure red becomes 54.
 */
import type { Pixels } from './pixels';

/** Turns a picture grey, in place. */
export const grayscale = (pixels: Pixels, invert = false): Pixels => {
  const { data } = pixels;
  for (let at = 0; at < data.length; at += 4) {
    const luma = 0.2126 * data[at] + 0.7152 * data[at + 1] + 0.0722 * data[at + 2];
    data[at] = data[at + 1] = data[at + 2] = invert ? 255 - luma : luma;
  }
  return pixels;
};
