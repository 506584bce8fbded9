import type { GarmentDrawing } from './garment-drawing';

export type Mask = Uint8Array | Uint8ClampedArray;
/** How much of each pixel is covered, 0 to 255. A stroke covers its width in millimetres; without one the path is filled. */
export type Cover = (path: string, stroke?: number, dash?: readonly number[]) => Mask | Promise<Mask>;
/** What covers a square of so many pixels, on which this many millimetres are shown. */
export type CoverMaker = (pixels: number, drawing: Pick<GarmentDrawing, 'side' | 'origin'>) => Cover;

/** Whatever their directions, pieces never cancel each other; where they meet, no gap shows. */
export async function coverAll(
  cover: Cover,
  paths: readonly string[],
  ...style: [stroke?: number, dash?: readonly number[]]
): Promise<Mask | undefined> {
  const [first, ...others] = await Promise.all(paths.map(path => cover(path, ...style)));
  if (!first || !others.length) return first;
  const sum = Uint8ClampedArray.from(first);
  for (const other of others) for (let i = 0; i < sum.length; i++) sum[i] += other[i];
  return sum;
}
