/** What a photo shows of the form of its subject. */
export interface Relief {
  /** One for each pixel, 0 to 255: folds are darker or brighter than the whole. */
  greys: Float32Array;
  /** The grey that is neither high nor low. What surrounds the subject has it, too. */
  level: number;
}

const MIDDLE = 127.5;

/** Reads the relief from pixels of four bytes; those that are wholly transparent surround the subject. */
export function readRelief(data: ArrayLike<number>): Relief {
  const greys = new Float32Array(data.length / 4);
  let sum = 0;
  let count = 0;
  for (let i = 0; i < greys.length; i++) {
    if (!data[i * 4 + 3]) continue;
    greys[i] = (data[i * 4] + data[i * 4 + 1] + data[i * 4 + 2]) / 3;
    sum += greys[i];
    count++;
  }
  const level = count ? sum / count : MIDDLE;
  for (let i = 0; i < greys.length; i++) if (!data[i * 4 + 3]) greys[i] = level;
  return { greys, level };
}

export interface Softness {
  /** Pixels, an odd number. */
  size: number;
  sigma: number;
}

/** Evens out what is smaller than a fold, across and then down. Beyond its edges the picture is mirrored. */
export function softenGreys(greys: Float32Array, width: number, { size, sigma }: Softness): Float32Array {
  const weights = gaussian(size, sigma);
  const height = greys.length / width;
  const across = blurLines(greys, { count: height, apart: width, length: width, step: 1 }, weights);
  return blurLines(across, { count: width, apart: 1, length: height, step: width }, weights);
}

function gaussian(size: number, sigma: number): number[] {
  const weights = Array.from({ length: size }, (_, i) => Math.exp(-((i - (size - 1) / 2) ** 2) / (2 * sigma ** 2)));
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  return weights.map(weight => weight / total);
}

interface Lines {
  count: number;
  apart: number;
  length: number;
  step: number;
}

function blurLines(values: Float32Array, { count, apart, length, step }: Lines, weights: readonly number[]) {
  const result = new Float32Array(values.length);
  const half = weights.length >> 1;
  const last = length - 1;
  const places = Int32Array.from({ length: length + 2 * half }, (_, i) => {
    const inside = last ? Math.abs(i - half) % (2 * last) : 0;
    return (inside > last ? 2 * last - inside : inside) * step;
  });
  /** With what lies beyond its ends. */
  const longer = new Float64Array(places.length);
  for (let line = 0; line < count; line++) {
    const start = line * apart;
    for (let i = 0; i < longer.length; i++) longer[i] = values[start + places[i]]!;
    for (let at = 0; at < length; at++) {
      let sum = 0;
      for (let k = 0; k < weights.length; k++) sum += weights[k] * longer[at + k];
      result[start + at * step] = sum;
    }
  }
  return result;
}
