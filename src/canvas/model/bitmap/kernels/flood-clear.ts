import { isInside, type Rgba } from './pixels';

const pixelColour = (data: Uint8ClampedArray, pixel: number): Rgba => ({
  r: data[pixel * 4],
  g: data[pixel * 4 + 1],
  b: data[pixel * 4 + 2],
  a: data[pixel * 4 + 3],
});

function clearPixel(data: Uint8ClampedArray, pixel: number): void {
  data[pixel * 4 + 3] = 0;
}

/** A fully transparent second colour never matches. */
function coloursMatch(one: Rgba, other: Rgba, tolerance: number): boolean {
  return (
    other.a !== 0 &&
    Math.abs(one.r - other.r) < tolerance &&
    Math.abs(one.g - other.g) < tolerance &&
    Math.abs(one.b - other.b) < tolerance
  );
}

/** Makes the connected area around a pixel that has its colour transparent, in place. */
export function floodClear(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
  tolerance: number,
): void {
  if (!isInside(x, y, width, height)) return;
  const seed = pixelColour(data, y * width + x);
  const waiting = [y * width + x];
  clearPixel(data, waiting[0]);
  const reach = (pixel: number) => {
    if (!coloursMatch(seed, pixelColour(data, pixel), tolerance)) return;
    clearPixel(data, pixel);
    waiting.push(pixel);
  };
  while (waiting.length) {
    const pixel = waiting.pop()!;
    const column = pixel % width;
    if (column > 0) reach(pixel - 1);
    if (column < width - 1) reach(pixel + 1);
    if (pixel >= width) reach(pixel - width);
    if (pixel < width * (height - 1)) reach(pixel + width);
  }
}

/** Makes every pixel that looks like one of them transparent, wherever it lies. Near black, eyes tell less apart. */
export function clearAlike(data: Uint8ClampedArray, seed: number, tolerance: number): void {
  const { r, g, b } = pixelColour(data, seed);
  const brightness = (r + g + b) / 3;
  const isDark = brightness < 10;
  const reach = isDark ? tolerance * 0.1 : tolerance;
  for (let i = 0; i < data.length; i += 4) {
    const [red, green, blue] = [data[i], data[i + 1], data[i + 2]];
    if (Math.max(Math.abs(red - r), Math.abs(green - g), Math.abs(blue - b)) > reach) continue;
    if (isDark && Math.abs((red + green + blue) / 3 - brightness) > reach * 0.2) continue;
    data[i + 3] = 0;
  }
}
