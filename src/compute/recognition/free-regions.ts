import { readFile, rm } from 'node:fs/promises';
import sharp from 'sharp';
import { pointInOrOnPolygon } from '@/geometry/polylines';
import { replaceFile } from '@/host/files/replace-file';
import { loadClipper, shrinkArea } from '../geometry/clipper';
import { areaOf } from '../nesting/convex-pieces';
import type { SheetRegions } from '../nesting/nest-parts';
import { cutOutSheet } from './find-sheet';
import { markCuts, SCALE } from './mark-cuts';
import { areasOf } from './pixel-areas';

/** In millimetres: what lies closer around a place tells how bright it should be. */
const SURROUNDINGS = 1.5;
/** In millimetres, to each side: gaps in a cut that the photo doesn't show clearly are closed. */
const GAP = 0.75;
/** In millimetres, beyond that. */
const MARGIN = 0.8;
/** In square millimetres with the margin around it: less is the sheet's own grain. */
const SMALLEST_HOLE = 16;

/** Takes so many pixels off its borders, but none at the borders of the picture. */
function shrink(free: Uint8Array, width: number, distance: number): Uint8Array {
  const shrinkAlong = (area: Uint8Array, step: number, isApart: (one: number, other: number) => boolean) => {
    const result = area.slice();
    area.forEach((isFree, pixel) => {
      if (isFree) return;
      for (let at = pixel - step * distance; at <= pixel + step * distance; at += step)
        if (at >= 0 && at < area.length && !isApart(pixel, at)) result[at] = 0;
    });
    return result;
  };
  const rowOf = (pixel: number) => Math.floor(pixel / width);
  const across = shrinkAlong(free, 1, (one, other) => rowOf(one) !== rowOf(other));
  return shrinkAlong(across, width, () => false);
}

/** The largest connected area, so that nothing is placed on parts that are already cut out. */
function keepLargest(free: Uint8Array, width: number): Uint8Array {
  let largest: number[] = [];
  for (const { pixels } of areasOf(free, width)) if (pixels.length > largest.length) largest = pixels;
  const kept = new Uint8Array(free.length);
  for (const pixel of largest) kept[pixel] = 1;
  return kept;
}

/** Every row of an area as boxes: x, y, width, height. */
function toBoxes(area: Uint8Array, width: number): number[][] {
  const boxes: number[][] = [];
  for (let start = 0; start < area.length; start += width)
    for (let x = 0; x < width; x++) {
      if (!area[start + x]) continue;
      const first = x;
      while (x < width && area[start + x]) x++;
      boxes.push([first, start / width, x - first, 1]);
    }
  return boxes;
}

const toPairs = (points: readonly number[]) =>
  Array.from({ length: points.length / 2 }, (_, i) => [points[i * 2], points[i * 2 + 1]] as [number, number]);

/** One byte a pixel, 1 where the sheet is still whole. */
async function readFreePixels(picture: string, { width, height }: { width: number; height: number }) {
  const grey = sharp(await readFile(picture))
    .resize({ width, height, fit: 'fill' })
    .greyscale();
  const [data, around] = await Promise.all(
    [grey, grey.clone().blur(SURROUNDINGS * SCALE)].map(image => image.raw().toBuffer()),
  );
  const free = markCuts(data, around, width).map(isMarked => 1 - isMarked);
  return keepLargest(shrink(free, width, GAP * SCALE), width);
}

/**
 * What is left of the sheet in a photo of the bed, for nesting. `size` is that of the bed, in millimetres; 1 when there
 * is no sheet, or nothing left of it.
 */
export async function findFreeRegions(request: {
  imgpath: string;
  savepath: string;
  size: { width: number; height: number };
}): Promise<{ code: number }> {
  const cutOut = `${request.savepath}.jpg`;
  try {
    const sheet = await cutOutSheet(request.imgpath, cutOut);
    if (!sheet) return { code: 1 };
    const { left, top, right, bottom, photo } = sheet;
    const millimetre = photo.width / request.size.width;
    const [width, height] = [right - left, bottom - top].map(side => Math.round((side / millimetre) * SCALE));
    const boxes = toBoxes(await readFreePixels(cutOut, { width, height }), width).map(([x, y, w, h]) => {
      const [fromX, fromY] = [left / millimetre + x / SCALE, top / millimetre + y / SCALE];
      const [toX, toY] = [fromX + w / SCALE, fromY + h / SCALE];
      return [fromX, fromY, toX, fromY, toX, toY, fromX, toY];
    });
    const contours = shrinkArea(await loadClipper(), boxes, MARGIN);
    const [outline] = contours.sort((one, other) => areaOf(other) - areaOf(one));
    if (!outline || areaOf(outline) <= 0) return { code: 1 };
    const holes = contours.filter(
      points => areaOf(points) < -SMALLEST_HOLE && pointInOrOnPolygon(outline, points[0], points[1]),
    );
    const regions: SheetRegions = { regions: [{ outline: toPairs(outline), holes: holes.map(toPairs) }] };
    await replaceFile(request.savepath, JSON.stringify(regions));
    return { code: 0 };
  } finally {
    await rm(cutOut, { force: true });
  }
}
