/*
 * Turns pictures into comics, pencil drawings or plain black and white. The effects that look for
 * edges take a plane of grays, blur a copy of it in place and compare the two pixel by pixel, so
 * the copy has to be made before the blur. The flat comic and the plain threshold judge a pixel by
 * its own gray, the former against a histogram of the whole picture.
 */
import { boxBlur, gaussianBlur, unsharpMask } from './blur';
import { channelOf, clamp, lumaOf, mapToGray, type PixelImage } from './pixels';

type Pixels = Uint8ClampedArray;

/** Its green counts a little less than usual; the thresholds below are tuned to it. */
const comicGray = (r: number, g: number, b: number) => Math.trunc(0.299 * r + 0.578 * g + 0.114 * b);

export type ComicVariant = 'comic1' | 'comic2' | 'comic3';

export function comic(data: Pixels, width: number, height: number, variant: ComicVariant = 'comic1'): PixelImage {
  if (variant === 'comic2') return comicShaded(data, width, height);
  return variant === 'comic3' ? comicFlat(data, width, height) : comicLines(data, width, height);
}

function comicLines(data: Pixels, width: number, height: number): PixelImage {
  const blurred = channelOf(data, comicGray);
  const sharp = blurred.slice();
  boxBlur(blurred, width, height, 2);
  unsharpMask(sharp, width, height, 10, 0, 20);
  // Black where the sharpened gray is at least 7 below its blurred surroundings; flat areas have
  // no difference and turn white.
  return mapToGray(data, width, height, (_r, _g, _b, pixel) => (127 + (sharp[pixel] - blurred[pixel]) > 120 ? 255 : 0));
}

const overlay = (x: number, y: number) => (x < 127 ? (2 * x * y) / 255 : 255 - (2 * (255 - x) * (255 - y)) / 255);

function comicShaded(data: Pixels, width: number, height: number): PixelImage {
  const gray = channelOf(data, comicGray);
  const blurred = gray.slice();
  boxBlur(blurred, width, height, 1);
  return mapToGray(data, width, height, (red, _g, _b, pixel) => {
    const row = Math.floor(pixel / width);
    const column = pixel % width;
    const difference = gray[pixel] - blurred[pixel];
    // Squaring with the sign kept makes a line where the pixel is about 4.9 or more darker than
    // its surroundings.
    const line = 127 + (Math.abs(difference) * difference) / 8 > 124 ? 255 : 0;
    let value = Math.trunc(overlay(red, line));
    // Reds from 31 to 149 count as middle tones. One pixel in four of a row is divided by 2.25 to
    // 3.75, along diagonals, so two runs differ.
    if (Math.abs(red - 90) < 60) {
      // Middle tones are hatched, with a little unrest.
      if (row % 4 === column % 4) value /= 3 * (Math.random() / 2 + 0.75);
    } else if (red <= 30) value /= 4;
    return Math.trunc(Math.min(255, value));
  });
}

function comicFlat(data: Pixels, width: number, height: number): PixelImage {
  const histogram = new Uint32Array(256);
  for (let i = 0; i < data.length; i += 4)
    histogram[data[i + 3] ? comicGray(data[i], data[i + 1], data[i + 2]) : 255]++;
  const pixels = data.length / 4;
  let count = 0;
  // The running count makes this the share of pixels up to each gray, times 255. Grays whose share
  // stays below about 0.32 turn black. Transparent pixels sit in the last bin, which comicGray
  // can't reach: its white is 252.
  const equalised = Array.from(histogram, bin => Math.trunc(((count += bin) / pixels) * 255));
  return mapToGray(data, width, height, (r, g, b) => (equalised[comicGray(r, g, b)] > 80 ? 255 : 0));
}

/** A pencil drawing: the gray, lightened by its own blurred negative. */
export function sketch(
  data: Pixels,
  width: number,
  height: number,
  { sigma = 10 }: { sigma?: number } = {},
): PixelImage {
  const gray = channelOf(data, (r, g, b) => Math.trunc(0.3 * r + 0.6 * g + 0.1 * b));
  const negative = gray.map(value => 255 - value);
  gaussianBlur(negative, width, height, 8, sigma);
  return mapToGray(data, width, height, (_r, _g, _b, pixel) => {
    const tone = gray[pixel];
    const dodge = negative[pixel];
    // 256 keeps the divisor above zero. An even gray of 100 has a negative of 155 and comes out as
    // 253, almost white; black stays black.
    return clamp(Math.trunc(tone + (tone * dodge) / (256 - dodge)), 0, 255);
  });
}

/** Black below the threshold, else white. */
export function binary(data: Pixels, width: number, height: number, threshold = 127): PixelImage {
  return mapToGray(data, width, height, (r, g, b) => (lumaOf(r, g, b) < threshold ? 0 : 255));
}
