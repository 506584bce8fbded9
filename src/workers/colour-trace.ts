import { traceOutlines } from './trace';

/** One colour's pixels: 1 where they are. */
export interface ColourBitmap {
  w: number;
  h: number;
  size: number;
  data: Int8Array;
}

/** All bitmaps of a picture together; more would take the page's memory. */
const MOST_BYTES = 1 << 30;

const keyOf = (colour: number) => `${colour >> 16},${(colour >> 8) & 255},${colour & 255}`;

function areAlike(one: number, other: number, threshold: number): boolean {
  const r = (one >> 16) - (other >> 16);
  const g = ((one >> 8) & 255) - ((other >> 8) & 255);
  const b = (one & 255) - (other & 255);
  return r * r + g * g + b * b <= threshold * threshold;
}

/** Splits a picture into one bitmap for each group of alike colours; white and transparent pixels belong to none. */
export function imageDataToBitmap(
  imageData: ArrayLike<number>,
  threshold: number,
  width: number,
  height: number,
): Record<string, ColourBitmap> {
  const size = width * height;
  const colourAt = (i: number) => (imageData[i] << 16) | (imageData[i + 1] << 8) | imageData[i + 2];
  const isDrawn = (i: number) =>
    imageData[i + 3] !== 0 && 0.2126 * imageData[i] + 0.7153 * imageData[i + 1] + 0.0721 * imageData[i + 2] < 255;

  const counts = new Map<number, number>();
  for (let i = 0; i < size * 4; i += 4)
    if (isDrawn(i)) {
      const colour = colourAt(i);
      counts.set(colour, (counts.get(colour) ?? 0) + 1);
    }
  // The sort is stable: equally frequent colours keep the order in which they appeared.
  const colours = [...counts].sort(([, one], [, other]) => other - one);
  const clusters: number[] = [];
  const clusterOf = new Map<number, number>();
  for (const [colour] of colours) {
    let cluster = clusters.findIndex(key => areAlike(key, colour, threshold));
    if (cluster < 0) cluster = clusters.push(colour) - 1;
    if (clusters.length * size > MOST_BYTES)
      throw new Error(`The picture has too many colours to be traced: ${clusters.length} and more`);
    clusterOf.set(colour, cluster);
  }
  const bitmaps = clusters.map((): ColourBitmap => ({ w: width, h: height, size, data: new Int8Array(size) }));
  for (let p = 0, i = 0; p < size; p++, i += 4) if (isDrawn(i)) bitmaps[clusterOf.get(colourAt(i))!].data[p] = 1;
  return Object.fromEntries(clusters.map((colour, i) => [keyOf(colour), bitmaps[i]]));
}

/** One SVG document for each outline. `_threshold` has no effect on a ready bitmap. */
export function findPath(
  bitmap: Pick<ColourBitmap, 'w' | 'h' | 'data'>,
  _threshold: number,
  turdsize: number,
  alphamax: number,
): string[] {
  return traceOutlines(bitmap, turdsize, alphamax).map(
    d =>
      `<svg id="svg" version="1.1" width="${bitmap.w}" height="${bitmap.h}" xmlns="http://www.w3.org/2000/svg">` +
      `<path d="${d}" stroke="black" fill="none"/></svg>`,
  );
}
