import type { Triple } from './pixels';

/** The middle between the strongest and the weakest channel, from 0 to 1. */
export const lightnessOf = (r: number, g: number, b: number) => (Math.max(r, g, b) / 255 + Math.min(r, g, b) / 255) / 2;

/** Hue as a fraction of a turn, saturation and lightness from 0 to 1, into `out`. */
export function rgbToHsl(red: number, green: number, blue: number, out: Triple = [0, 0, 0]): Triple {
  const r = red / 255;
  const g = green / 255;
  const b = blue / 255;
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const lightness = (max + min) / 2;
  const difference = max - min;
  let hue = 0;
  let saturation = 0;
  if (difference) {
    saturation = lightness > 0.5 ? difference / (2 - max - min) : difference / (max + min);
    if (max === r) hue = (g - b) / difference + (g < b ? 6 : 0);
    else if (max === g) hue = (b - r) / difference + 2;
    else hue = (r - g) / difference + 4;
    hue /= 6;
  }
  out[0] = hue;
  out[1] = saturation;
  out[2] = lightness;
  return out;
}

function hueToChannel(p: number, q: number, hue: number): number {
  const t = hue < 0 ? hue + 1 : hue > 1 ? hue - 1 : hue;
  if (t < 1 / 6) return p + (q - p) * 6 * t;
  if (t < 1 / 2) return q;
  if (t < 2 / 3) return p + (q - p) * (2 / 3 - t) * 6;
  return p;
}

/** Channels as whole numbers from 0 to 255, into `out`. */
export function hslToRgb(hue: number, saturation: number, lightness: number, out: Triple = [0, 0, 0]): Triple {
  if (saturation === 0) {
    out[0] = out[1] = out[2] = Math.round(lightness * 255);
    return out;
  }
  const q = lightness < 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const p = 2 * lightness - q;
  out[0] = Math.round(hueToChannel(p, q, hue + 1 / 3) * 255);
  out[1] = Math.round(hueToChannel(p, q, hue) * 255);
  out[2] = Math.round(hueToChannel(p, q, hue - 1 / 3) * 255);
  return out;
}

/** The colour of a glowing body, approximated; from 1000 to 40,000 kelvin. */
export function temperatureToRgb(kelvin: number): [number, number, number] {
  const t = kelvin / 100;
  const limit = (value: number) => Math.min(255, Math.max(0, value));
  return [
    t <= 66 ? 255 : limit(329.698727446 * (t - 60) ** -0.1332047592),
    limit(t <= 66 ? 99.4708025861 * Math.log(t) - 161.1195681661 : 288.1221695283 * (t - 60) ** -0.0755148492),
    t >= 66 ? 255 : t <= 19 ? 0 : limit(138.5177312231 * Math.log(t - 10) - 305.0447927307),
  ];
}

/** Ink fractions [c, m, y, k]; black takes what the three others share. */
export function rgbToCmyk(r: number, g: number, b: number): [number, number, number, number] {
  const k = 1 - Math.max(r, g, b) / 255;
  if (k === 1) return [0, 0, 0, 1];
  const ink = (channel: number) => (1 - channel / 255 - k) / (1 - k);
  return [ink(r), ink(g), ink(b), k];
}
