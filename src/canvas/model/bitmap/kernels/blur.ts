export type Channel = Float64Array | number[];

/** Weights hardly ever add up to exactly 1. */
const SLIP = 1e-6;
const WHITE = 255;

/**
 * Without its fraction. But what is all but white is white: each value has a part in the next ones, so that a single dark
 * place would turn all white behind it into a grey, which lasers burn.
 */
const settle = (value: number) => (value > WHITE - 0.5 ? WHITE : Math.floor(value + SLIP));

function gaussianWeights(radius: number, sigma: number): Float64Array {
  const weights = new Float64Array(2 * radius + 1);
  let sum = 0;
  for (let k = -radius; k <= radius; k++) {
    const weight = Math.exp(-(k * k) / (2 * sigma * sigma)) / (Math.sqrt(2 * Math.PI) * sigma);
    weights[k + radius] = weight;
    sum += weight;
  }
  return weights.map(weight => weight / sum);
}

/** Blurs rows in place: each result is written before the next one is computed. */
function blurRows(values: Channel, weights: Float64Array, width: number, height: number): void {
  const radius = (weights.length - 1) / 2;
  for (let y = 0; y < height; y++) {
    const start = y * width;
    for (let x = 0; x < width; x++) {
      const low = Math.max(-radius, -x);
      const high = Math.min(radius, width - 1 - x);
      let sum = 0;
      let total = 0;
      for (let k = low; k <= high; k++) {
        const weight = weights[k + radius];
        sum += values[start + x + k] * weight;
        total += weight;
      }
      values[start + x] = settle(sum / total);
    }
  }
}

/** The same for columns, all of them at once: going down each by itself would leave the processor's cache all the time. */
function blurColumns(values: Channel, weights: Float64Array, width: number, height: number): void {
  const radius = (weights.length - 1) / 2;
  const sums = new Float64Array(width);
  for (let y = 0; y < height; y++) {
    const low = Math.max(-radius, -y);
    const high = Math.min(radius, height - 1 - y);
    let total = 0;
    sums.fill(0);
    for (let k = low; k <= high; k++) {
      const weight = weights[k + radius];
      const start = (y + k) * width;
      total += weight;
      for (let x = 0; x < width; x++) sums[x] += values[start + x] * weight;
    }
    const start = y * width;
    for (let x = 0; x < width; x++) values[start + x] = settle(sums[x] / total);
  }
}

/** Blurs one channel in place, rows first. Later values see the blurred ones before them, which the effects rely on. */
export function gaussianBlur(values: Channel, width: number, height: number, radius: number, sigma?: number): void {
  const whole = Math.floor(radius) || 3;
  const weights = gaussianWeights(whole, sigma || whole / 3);
  blurRows(values, weights, width, height);
  blurColumns(values, weights, width, height);
}

/** In place, column by column; what lies outside the image is read from column 0 or row 0. */
export function boxBlur(values: Channel, width: number, height: number, radius: number): void {
  const count = (2 * radius + 1) ** 2;
  for (let x = 0; x < width; x++)
    for (let y = 0; y < height; y++) {
      let sum = 0;
      for (let dx = -radius; dx <= radius; dx++) {
        const column = x + dx < 0 || x + dx >= width ? 0 : x + dx;
        for (let dy = -radius; dy <= radius; dy++) {
          const row = y + dy < 0 || y + dy >= height ? 0 : y + dy;
          sum += values[row * width + column];
        }
      }
      values[y * width + x] = sum / count;
    }
}

/** Raises each value's difference from its blurred surroundings by `amount` per cent, in place. */
export function unsharpMask(
  values: Channel,
  width: number,
  height: number,
  radius: number,
  threshold: number,
  amount: number,
): void {
  const blurred = values.slice();
  gaussianBlur(blurred, width, height, radius, Math.sqrt(radius));
  for (let i = 0; i < values.length; i++) {
    const difference = values[i] - blurred[i];
    if (Math.abs(difference) > threshold) values[i] = values[i] + (amount * difference) / 100;
  }
}
