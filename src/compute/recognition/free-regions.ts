import { readFile, rm } from 'node:fs/promises';
import sharp from 'sharp';
import { pointInOrOnPolygon } from '@/geometry/polylines';
import { replaceFile } from '@/host/files/replace-file';
import { loadClipper, shrinkArea } from '../geometry/clipper';
import { areaOf } from '../nesting/convex-pieces';
import type { SheetRegions } from '../nesting/nest-parts';
import { findSheet } from './find-sheet';

/** Pixels a millimetre: a cut has to stay a line. */
const SCALE = 4;
/** In millimetres: what lies closer around a place tells how bright it should be. */
const SURROUNDINGS = 1.5;
/** Of the brightness around: cuts are darker, the grain of wood hardly is. */
const DARKEST_LINE = 0.8;
/** Of the sheet's usual brightness: labels are lighter; burned areas and the bed are darker. */
const USUAL = { darkest: 0.33, lightest: 1.3 };
/** In millimetres, to each side: gaps in a cut that the photo doesn't show clearly are closed. */
const GAP = 0.75;
/** In millimetres, beyond that. */
const MARGIN = 0.8;
/** In square millimetres with the margin around it: less is the sheet's own grain. */
const SMALLEST_HOLE = 16;

/** Pixels that look like the sheet itself. */
function markFree(data: Uint8Array, around: Uint8Array): Uint8Array {
  const usual = around.filter((_, pixel) => pixel % 37 === 0).sort();
  const middle = usual[usual.length >> 1]!;
  return new Uint8Array(data).map((value, pixel) =>
    Number(
      value > around[pixel]! * DARKEST_LINE &&
        around[pixel]! > middle * USUAL.darkest &&
        value < middle * USUAL.lightest,
    ),
  );
}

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
  const areas = new Int32Array(free.length);
  let [largest, most, count] = [0, 0, 0];
  const waiting: number[] = [];
  for (let start = 0; start < free.length; start++) {
    if (!free[start] || areas[start]) continue;
    const own = ++count;
    let size = 0;
    areas[start] = own;
    waiting.push(start);
    for (let pixel = waiting.pop(); pixel !== undefined; pixel = waiting.pop()) {
      size++;
      const x = pixel % width;
      for (const next of [x > 0 ? pixel - 1 : -1, x < width - 1 ? pixel + 1 : -1, pixel - width, pixel + width]) {
        if (!free[next] || areas[next]) continue;
        areas[next] = own;
        waiting.push(next);
      }
    }
    if (size > most) [largest, most] = [own, size];
  }
  return free.map((_, pixel) => Number(largest > 0 && areas[pixel] === largest));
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
  Array.from({ length: points.length / 2 }, (_, i) => [points[i * 2]!, points[i * 2 + 1]!] as [number, number]);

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
    const found = await findSheet({ imgpath: request.imgpath, savepath: cutOut });
    if (!found) return { code: 1 };
    const [left, top, right, bottom, , , photoWidth] = found.result_mes.split(',').map(Number) as number[];
    const millimetre = photoWidth! / request.size.width;
    const [width, height] = [right! - left!, bottom! - top!].map(side => Math.round((side / millimetre) * SCALE));
    const grey = sharp(await readFile(cutOut))
      .resize({ width, height, fit: 'fill' })
      .greyscale();
    const [data, around] = await Promise.all(
      [grey, grey.clone().blur(SURROUNDINGS * SCALE)].map(picture => picture.raw().toBuffer()),
    );
    const free = keepLargest(shrink(markFree(data!, around!), width!, GAP * SCALE), width!);
    const boxes = toBoxes(free, width!).map(([x, y, w, h]) => {
      const [fromX, fromY] = [left! / millimetre + x! / SCALE, top! / millimetre + y! / SCALE];
      const [toX, toY] = [fromX + w! / SCALE, fromY + h! / SCALE];
      return [fromX, fromY, toX, fromY, toX, toY, fromX, toY];
    });
    const contours = shrinkArea(await loadClipper(), boxes, MARGIN);
    const [outline] = contours.sort((one, other) => areaOf(other) - areaOf(one));
    if (!outline || areaOf(outline) <= 0) return { code: 1 };
    const holes = contours.filter(
      points => areaOf(points) < -SMALLEST_HOLE && pointInOrOnPolygon(outline, points[0]!, points[1]!),
    );
    const regions: SheetRegions = { regions: [{ outline: toPairs(outline), holes: holes.map(toPairs) }] };
    await replaceFile(request.savepath, JSON.stringify(regions));
    return { code: 0 };
  } finally {
    await rm(cutOut, { force: true });
  }
}
