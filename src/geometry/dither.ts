const THRESHOLD = 127;

interface Kernel {
  /** Where an error goes: columns, rows and weight. */
  shares: readonly (readonly [dx: number, dy: number, weight: number])[];
  divisor: number;
  /** Only whole levels are handed on. */
  isWhole?: boolean;
}

/** From the pixel itself to the right, then the rows below, each from the left. */
const rows = (right: number[], ...below: number[][]): Kernel['shares'] => [
  ...right.map((weight, i) => [i + 1, 0, weight] as const),
  ...below.flatMap((weights, row) => weights.map((weight, i) => [i - (weights.length >> 1), row + 1, weight] as const)),
];

const KERNELS: Record<string, Kernel> = {
  floyd: { shares: rows([7], [3, 5, 1]), divisor: 16 },
  atkinson: { shares: rows([1, 1], [1, 1, 1], [0, 1, 0]), divisor: 8, isWhole: true },
  jarvis: { shares: rows([7, 5], [3, 5, 7, 5, 3], [1, 3, 5, 3, 1]), divisor: 48 },
  stucki: { shares: rows([8, 4], [2, 4, 8, 4, 2], [1, 2, 4, 2, 1]), divisor: 42, isWhole: true },
  sierra: { shares: rows([5, 3], [2, 4, 5, 4, 2], [2, 3, 2]), divisor: 32, isWhole: true },
};

const BAYER = [
  [96, 40, 48, 104, 140, 188, 196, 148],
  [32, 0, 8, 56, 180, 236, 244, 204],
  [88, 24, 16, 64, 172, 228, 252, 212],
  [120, 80, 72, 112, 132, 164, 220, 156],
  [136, 184, 192, 144, 100, 44, 52, 108],
  [176, 232, 240, 200, 36, 4, 12, 60],
  [168, 224, 248, 208, 92, 28, 20, 68],
  [128, 160, 216, 152, 124, 84, 76, 116],
];

/** So many rows below a pixel its error can reach: two, and the beginning of the next where a row ends. */
export const DITHER_REACH = 3;

export const isDithered = (mode = ''): boolean =>
  mode.toLowerCase() === 'bayer' || Object.hasOwn(KERNELS, mode.toLowerCase());

/**
 * Makes a grey picture black and white, in its place; a mode that has no dots leaves it as it is. Of a part of a picture
 * only some rows may be wanted: those below them take over the errors. `top` is the part's place in the picture.
 */
export function dither(plane: Uint8ClampedArray, width: number, mode: string, { top = 0, rows = Infinity } = {}): void {
  const name = mode.toLowerCase();
  const count = Math.min(plane.length, rows * width);
  if (name === 'bayer') orderedDither(plane, width, top, count);
  else if (Object.hasOwn(KERNELS, name)) diffuse(plane, width, KERNELS[name], count);
}

/** What a row has too much or too little goes on to the next pixels, also around its end. */
function diffuse(plane: Uint8ClampedArray, width: number, { shares, divisor, isWhole }: Kernel, count: number): void {
  const targets = shares.filter(([, , weight]) => weight);
  const offsets = Int32Array.from(targets, ([dx, dy]) => dy * width + dx);
  const weights = Float64Array.from(targets, ([, , weight]) => weight);
  for (let i = 0; i < count; i++) {
    const value = plane[i];
    const error = value < THRESHOLD ? value : value - 255;
    plane[i] = value < THRESHOLD ? 0 : 255;
    if (!error) continue;
    for (let at = 0; at < offsets.length; at++) {
      const place = i + offsets[at];
      const share = (error * weights[at]) / divisor;
      if (place < plane.length) plane[place] += isWhole ? Math.trunc(share) : share;
    }
  }
}

function orderedDither(plane: Uint8ClampedArray, width: number, top: number, count: number): void {
  for (let i = 0; i < count; i++) {
    const level = BAYER[(top + Math.floor(i / width)) % 8][(i % width) % 8];
    plane[i] = Math.trunc((plane[i] + level) / 2) < THRESHOLD ? 0 : 255;
  }
}
