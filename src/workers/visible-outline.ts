import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { traceOutlines } from './trace';

/** The outline of all pixels that can be seen, as path data in pixels; specks of up to `turdSize` pixels are left out. */
export function traceVisiblePixels({
  data,
  width,
  height,
  turdSize = 2,
}: {
  data: Uint8ClampedArray;
  width: number;
  height: number;
  turdSize?: number;
}): string {
  // An empty margin lets outlines run around what touches the edge.
  const w = width + 2;
  const bitmap = new Int8Array(w * (height + 2));
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) if (data[(y * width + x) * 4 + 3]) bitmap[(y + 1) * w + x + 1] = 1;
  const outlines = traceOutlines({ w, h: height + 2, data: bitmap }, turdSize, 1);
  return new PathData()
    .addString(outlines.map(d => `${d}Z`).join(''))
    .transform(new Matrix().translate(-1, -1), { fractionPrecision: 3 })
    .toString();
}
