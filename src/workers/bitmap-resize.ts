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

/** Makes a picture grey, or black and white, in the size in which it is engraved. */
export function imageProcess(request: ResizeRequest): GreyPicture {
  const { bitmapMode = 'grayscale', oWidth, oHeight, destWidth, destHeight, keepAlpha = false, source } = request;
  let grey = flatten(source, oWidth * oHeight);
  let alpha = keepAlpha ? Uint8ClampedArray.from({ length: grey.length }, (_, i) => source[i * 4 + 3]!) : undefined;
  if (oWidth !== destWidth || oHeight !== destHeight) {
    const sizes = [oWidth, oHeight, destWidth, destHeight] as const;
    grey = resize(grey, ...sizes, Math.trunc);
    alpha = alpha && resize(alpha, ...sizes, value => value);
  }
  const mode = bitmapMode.toLowerCase();
  if (mode === 'bayer') orderedDither(grey, destWidth);
  else if (Object.hasOwn(KERNELS, mode)) diffuse(grey, destWidth, KERNELS[mode]!);
  return toPicture(grey, alpha, destWidth, destHeight);
}

/** On white, as the eye sees it. */
function flatten(source: ArrayLike<number>, count: number): Uint8ClampedArray<ArrayBuffer> {
  const grey = new Uint8ClampedArray(count);
  for (let i = 0; i < count; i++) {
    const part = source[i * 4 + 3]! / 255;
    const onWhite = (channel: number) => (1 - part) * 255 + part * source[i * 4 + channel]!;
    grey[i] = Math.trunc(0.3 * onWhite(0) + 0.6 * onWhite(1) + 0.1 * onWhite(2));
  }
  return grey;
}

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
      const here = plane[place]!;
      const right = isLastColumn ? here : plane[place + 1]!;
      const below = isLastRow ? here : plane[place + oWidth]!;
      const across = isLastColumn || isLastRow ? here : plane[place + oWidth + 1]!;
      result[y * width + x] = round(
        here * (1 - fx) * (1 - fy) + right * fx * (1 - fy) + below * fy * (1 - fx) + across * fx * fy,
      );
    }
  }
  return result;
}

/** What a row has too much or too little goes on to the next pixels, also around its end. */
function diffuse(plane: Uint8ClampedArray, width: number, { shares, divisor, isWhole }: Kernel): void {
  const targets = shares.filter(([, , weight]) => weight).map(([dx, dy, weight]) => [dy * width + dx, weight] as const);
  for (let i = 0; i < plane.length; i++) {
    const value = plane[i]!;
    plane[i] = value < THRESHOLD ? 0 : 255;
    const error = value - plane[i]!;
    if (!error) continue;
    for (const [offset, weight] of targets) {
      const share = (error * weight) / divisor;
      if (i + offset < plane.length) plane[i + offset]! += isWhole ? Math.trunc(share) : share;
    }
  }
}

function orderedDither(plane: Uint8ClampedArray, width: number): void {
  for (let i = 0; i < plane.length; i++) {
    const level = BAYER[Math.floor(i / width) % 8]![(i % width) % 8]!;
    plane[i] = Math.trunc((plane[i]! + level) / 2) < THRESHOLD ? 0 : 255;
  }
}

function toPicture(
  grey: Uint8ClampedArray,
  alpha: Uint8ClampedArray | undefined,
  ...size: [width: number, height: number]
): GreyPicture {
  const [width, height] = size.map(side => (Number.isFinite(side) ? Math.max(1, side) : 1)) as [number, number];
  const data = new Uint8ClampedArray(width * height * 4);
  for (let i = 0; i < grey.length; i++) {
    data.fill(grey[i]!, i * 4, i * 4 + 3);
    data[i * 4 + 3] = alpha ? alpha[i]! : 255;
  }
  return { data, width, height };
}
