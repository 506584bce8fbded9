/// <reference path="./potrace.d.ts" />
import Potrace from 'potrace/lib/Potrace';
import Bitmap from 'potrace/lib/types/Bitmap';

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

type Path = Potrace['_pathlist'][number];

function pathData({ curve }: Path): string {
  const write = ({ x, y }: { x: number; y: number }) => `${x.toFixed(3)} ${y.toFixed(3)}`;
  let text = `M${write(curve.c[curve.n * 3 - 1])} `;
  for (let i = 0; i < curve.n; i++) {
    const [first, second, end] = curve.c.slice(i * 3, i * 3 + 3);
    text +=
      curve.tag[i] === 'CURVE'
        ? `C ${write(first)},${write(second)},${write(end)} `
        : `L ${write(second)} ${write(end)} `;
  }
  return text;
}

/** The outlines of a bitmap as path data; those around less than `turdsize` pixels are left out. */
export function traceOutlines(
  { w, h, data }: Pick<ColourBitmap, 'w' | 'h' | 'data'>,
  turdsize: number,
  alphamax: number,
): string[] {
  const tracer = new Potrace();
  const bitmap = new Bitmap(w, h);
  bitmap.data.set(data);
  tracer._luminanceData = bitmap;
  Object.assign(tracer._params, {
    turdSize: turdsize,
    alphaMax: alphamax,
    turnPolicy: 'minority',
    optCurve: true,
    optTolerance: 0.2,
    // Values of 1 are traced.
    threshold: 1,
    blackOnWhite: false,
  });
  tracer._bmToPathlist();
  tracer._processPath();
  return tracer._pathlist.map(pathData);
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
