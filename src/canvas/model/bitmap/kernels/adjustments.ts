/*
 * Changes the tones and colours of a whole picture. Its functions take RGBA bytes with their size
 * and return a picture through one of the mappers from `./pixels`. Pixels affect one another in
 * two places: sharpness blurs a plane of lightness before it maps, and contrast first takes the
 * mean of the whole picture. No state outlives a call.
 */
import { gaussianBlur, unsharpMask } from './blur';
import { hslToRgb, lightnessOf, rgbToHsl, temperatureToRgb } from './colour';
import { channelOf, clamp, lumaOf, mapChannels, mapPixels, mapToGray, type PixelImage, tableOf } from './pixels';

type Pixels = Uint8ClampedArray;

/** Stretches the grays between two levels over the whole range. */
export function levels(data: Pixels, width: number, height: number, range: [number, number]): PixelImage {
  // The ends may come in either order. With 50 and 150, a gray of 86 becomes trunc(36 / 100 * 255)
  // = 91. Equal ends would divide by zero, so that level itself fills the picture.
  const [low, high] = range[0] > range[1] ? [range[1], range[0]] : range;
  const table = tableOf(luma => (high === low ? low : Math.trunc(((luma - low) / (high - low)) * 255)));
  return mapToGray(data, width, height, (r, g, b) => table[lumaOf(r, g, b)]);
}

export function invert(data: Pixels, width: number, height: number): PixelImage {
  const change = (channel: number) => 255 - channel;
  return mapChannels(data, width, height, [change, change, change]);
}

/** Below 50 the lightness is blurred, above it sharpened. */
export function sharpness(data: Pixels, width: number, height: number, wanted: number): PixelImage {
  // Files may name any: each pixel would look at all others.
  const value = clamp(wanted, 0, 100);
  const hsl = new Float64Array(3);
  const lightness = channelOf(data, (r, g, b) => Math.trunc(lightnessOf(r, g, b) * 255));
  if (value < 50) {
    // The radius is 25 at 0 and 1 at 48; at 49 it is 0.5, which gaussianBlur takes as 3.
    const radius = (50 - value) / 2;
    gaussianBlur(lightness, width, height, radius, Math.sqrt(radius));
  } else if (value > 50) unsharpMask(lightness, width, height, value - 50, 0, 60);
  return mapPixels(data, width, height, (r, g, b, out, offset) => {
    rgbToHsl(r, g, b, hsl);
    hslToRgb(hsl[0], hsl[1], lightness[offset / 4] / 255, out);
  });
}

export function brightness(data: Pixels, width: number, height: number, value: number): PixelImage {
  const added = Math.trunc((200 * value) / 50);
  const change = (channel: number) => channel + added;
  return mapChannels(data, width, height, [change, change, change]);
}

/** Stretches around the image's own mean gray, then around the middle. */
export function contrast(data: Pixels, width: number, height: number, value: number): PixelImage {
  let sum = 0;
  for (let i = 0; i < data.length; i += 4) sum += Math.trunc(0.3 * data[i] + 0.59 * data[i + 1] + 0.11 * data[i + 2]);
  const mean = sum / (data.length / 4);
  const factor = (259 * (value + 255)) / (255 * (259 - value));
  // At 0 the factor is 1 and the stretch 0, so nothing changes. At 50 they are about 1.48 and
  // 0.24: with a mean of 120, a gray of 80 moves to 70.2 and then to 42.4.
  const stretch = value >= 0 ? 1 / (1 - value / 255) - 1 : value / 255;
  const table = tableOf(x => clamp(factor * (x + (x - mean) * stretch - 128) + 128, 0, 255));
  return mapPixels(data, width, height, (r, g, b, out, offset) => {
    const visible = data[offset + 3] !== 0;
    out[0] = visible ? table[r] : r;
    out[1] = visible ? table[g] : g;
    out[2] = visible ? table[b] : b;
  });
}

export function saturation(data: Pixels, width: number, height: number, value: number): PixelImage {
  const hsl = new Float64Array(3);
  // 0 at −50, which leaves grays, and 2 at 50.
  const factor = (value + 50) / 50;
  return mapPixels(data, width, height, (r, g, b, out) => {
    rgbToHsl(r, g, b, hsl);
    hslToRgb(hsl[0], Math.min(1, hsl[1] * factor), hsl[2], out);
  });
}

/** From −50 (2000 kelvin, warm) to 50 (8000 kelvin, cold). */
export function temperature(data: Pixels, width: number, height: number, value: number): PixelImage {
  // 0 means 5000 kelvin, which still tints: green is scaled by about 228 / 255, blue by 206 / 255.
  const [red, green, blue] = temperatureToRgb(2000 + ((value + 50) * 6000) / 100);
  const changes = [red, green, blue].map(light => (channel: number) => (channel * light) / 255);
  return mapChannels(data, width, height, changes as Parameters<typeof mapChannels>[3]);
}

/** Turns the hue by up to 50 degrees. */
export function hueShift(data: Pixels, width: number, height: number, shift: number): PixelImage {
  const hsl = new Float64Array(3);
  const turn = clamp(shift, -50, 50) / 360;
  return mapPixels(data, width, height, (r, g, b, out) => {
    rgbToHsl(r, g, b, hsl);
    // `%` keeps the sign, so a hue turned below 0 has to come back up: 0 − 40 / 360 becomes 0.889.
    const hue = (hsl[0] - turn) % 1;
    hslToRgb(hue < 0 ? hue + 1 : hue, hsl[1], hsl[2], out);
  });
}
