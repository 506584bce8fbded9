import { rgbToCmyk } from './colour';
import { clamp, isInside, lumaOf } from './pixels';

export interface Dot {
  x: number;
  y: number;
  radius: number;
}

/** The offsets [dx, dy] around a pixel, without itself, of a square window. */
export function neighbourhoodOffsets(size: number): [number, number][] {
  const reach = Math.floor((size - 1) / 2);
  const offsets: [number, number][] = [];
  for (let dy = -reach; dy <= reach; dy++)
    for (let dx = -reach; dx <= reach; dx++) if (dx || dy) offsets.push([dx, dy]);
  return offsets;
}

/** Files may name any: below 0 the dots would never end, and each looks at as many pixels as it is large. */
const LARGEST_RADIUS = 1000;

type InkOf = (r: number, g: number, b: number) => number;

/** Places one ink's dots on a turned grid; the more ink around a grid point, the larger its dot. */
function dotGrid(
  inkOf: InkOf,
  data: Uint8ClampedArray,
  width: number,
  height: number,
  wanted: number,
  angle: number,
): Dot[] {
  const radius = clamp(Number(wanted) || 0, 0, LARGEST_RADIUS);
  const step = radius + 2;
  const largest = 2 * radius;
  const reach = Math.hypot(width, height) / 2;
  const theta = (angle * Math.PI) / 180;
  const phi = theta + Math.PI / 2;
  const offsets = neighbourhoodOffsets(step);
  const inkAt = (pixel: number) => inkOf(data[pixel * 4], data[pixel * 4 + 1], data[pixel * 4 + 2]);
  /** Of the pixel and those around it, on average. */
  const inkAround = (column: number, row: number) => {
    const pixel = row * width + column;
    let sum = inkAt(pixel);
    let count = 1;
    for (const [dx, dy] of offsets) {
      if (!isInside(column + dx, row + dy, width, height)) continue;
      sum += inkAt(pixel + dy * width + dx);
      count++;
    }
    return sum / count;
  };
  const dots: Dot[] = [];
  for (let s = -reach; s < reach; s += step) {
    const baseX = width / 2 - Math.sin(theta) * s;
    const baseY = height / 2 - Math.cos(theta) * s;
    for (let r = -reach; r < reach; r += step) {
      const x = baseX - Math.sin(phi) * r + 0.5;
      const y = baseY - Math.cos(phi) * r + 0.5;
      const column = Math.floor(x);
      const row = Math.floor(y);
      if (!isInside(column, row, width, height)) continue;
      const isSeen = data[(row * width + column) * 4 + 3] > 0;
      dots.push({ x, y, radius: isSeen ? Math.cbrt(inkAround(column, row)) * largest : 0 });
    }
  }
  return dots;
}

/** One grid of black dots. */
export function grayDots(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  radius: number,
  angle: number,
): Dot[][] {
  return [dotGrid((r, g, b) => (255 - lumaOf(r, g, b)) / 4000, data, width, height, radius, angle)];
}

/** Four grids, for cyan, magenta, yellow and black. */
export function cmykDots(data: Uint8ClampedArray, width: number, height: number, radius: number): Dot[][] {
  return [0, 1, 2, 3].map(index =>
    dotGrid((r, g, b) => (rgbToCmyk(r, g, b)[index] * 100) / 1600, data, width, height, radius, 45),
  );
}
