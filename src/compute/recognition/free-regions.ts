import { readFile, rm } from 'node:fs/promises';
import sharp from 'sharp';
import { pointInOrOnPolygon } from '@/geometry/polylines';
import { replaceFile } from '@/host/files/replace-file';
import { loadClipper, shrinkArea } from '../geometry/clipper';
import { areaOf } from '../nesting/convex-pieces';
import type { SheetRegions } from '../nesting/nest-parts';
import { findSheet } from './find-sheet';
import { joinLines } from './join-lines';

/** Pixels a millimetre: a cut has to stay a line. */
const SCALE = 4;
/** In millimetres: what lies closer around a place tells how bright it should be. */
const SURROUNDINGS = 1.5;
/** Of the sheet's usual brightness: what is darker than that isn't the sheet. */
const DARKEST = 0.4;
/**
 * How far a line stands out from what is around it, in steps of 255: more than the sheet's own grain and flecks, which
 * nearly all lie within their usual contrast, and more than the edge of a reflection.
 */
const CONTRAST = { least: 14, more: 4, timesUsual: 2.5, share: 0.2 };
/** Of that contrast: enough beside what stands out fully. */
const FAINT = 0.5;
/** How far a line is followed so, in millimetres. */
const REACH = 3;
/** What is followed further is so much clearer than the grain within so many millimetres. */
const CLEARER = 2.2;
const AROUND_LINE = 2;
const FAINTEST = 0.15;
/** In millimetres that stand out fully: less is a fleck. */
const SMALLEST_MARK = 1.5;
/** In millimetres: where it ends, its other end is looked for. */
const SHORTEST_LINE = 4;
const WIDEST_GAP = 20;
/** In millimetres, to each side: gaps in a cut that the photo doesn't show clearly are closed. */
const GAP = 0.75;
/** In millimetres, beyond that. */
const MARGIN = 0.8;
/** In square millimetres with the margin around it: less is the sheet's own grain. */
const SMALLEST_HOLE = 16;

const sorted = (values: number[]) => values.sort((one, other) => one - other);

/** The mean of the values around each place, so many to each side. */
function meansAround(values: Float32Array, width: number, reach: number): Float32Array {
  const along = (from: Float32Array, length: number, step: number, nextLine: number) => {
    const means = new Float32Array(from.length);
    for (let line = 0; line < from.length / length; line++) {
      const start = line * nextLine;
      let sum = 0;
      for (let at = -reach; at < length; at++) {
        if (at + reach < length) sum += from[start + (at + reach) * step];
        if (at > reach) sum -= from[start + (at - reach - 1) * step];
        if (at >= 0) means[start + at * step] = sum / (Math.min(at + reach, length - 1) - Math.max(at - reach, 0) + 1);
      }
    }
    return means;
  };
  return along(along(values, width, 1, width), values.length / width, width, 1);
}

/**
 * Marks what stands out, and what goes on from there faintly: a cut does where it crosses dark grain. It is followed as
 * long as it is clearer than the grain around it.
 */
function followFaintly(strengths: Float32Array, width: number): Uint8Array {
  const means = meansAround(strengths, width, AROUND_LINE * SCALE);
  const marks = new Uint8Array(strengths.length);
  let ends: number[] = [];
  strengths.forEach((strength, pixel) => {
    if (strength <= 1) return;
    marks[pixel] = 1;
    ends.push(pixel);
  });
  for (let step = 0; ends.length > 0; step++) {
    const next: number[] = [];
    for (const pixel of ends)
      for (const row of [-width, 0, width])
        for (const other of [pixel + row - 1, pixel + row, pixel + row + 1]) {
          if (marks[other]) continue;
          const isClear = strengths[other] > Math.max(FAINTEST, CLEARER * means[other]);
          if (!isClear && !(step < REACH * SCALE && strengths[other] > FAINT)) continue;
          marks[other] = 1;
          next.push(other);
        }
    ends = next;
  }
  return marks;
}

/** Pixels that look like the sheet itself. */
function markFree(data: Uint8Array, around: Uint8Array, width: number): Uint8Array {
  const sample = Array.from({ length: Math.ceil(data.length / 37) }, (_, index) => index * 37);
  const middle = sorted(sample.map(pixel => around[pixel]))[sample.length >> 1];
  const contrasts = sorted(sample.map(pixel => data[pixel] - around[pixel]));
  const limitFor = (usual: number) => Math.max(CONTRAST.least, CONTRAST.timesUsual * usual + CONTRAST.more);
  // On a dark sheet cuts are lighter than what is around them.
  const darker = limitFor(-contrasts[Math.floor(contrasts.length * 0.05)]);
  const lighter = limitFor(contrasts[Math.floor(contrasts.length * 0.95)]);
  const strengthOf = (pixel: number) => {
    const contrast = data[pixel] - around[pixel];
    const least = around[pixel] * CONTRAST.share;
    if (around[pixel] < middle * DARKEST) return 2;
    return contrast < 0 ? -contrast / Math.max(darker, least) : contrast / Math.max(lighter, least);
  };
  const strengths = Float32Array.from(data, (_, pixel) => strengthOf(pixel));
  const marks = followFaintly(strengths, width);
  const lines: number[] = [];
  for (const { pixels, extent } of areasOf(marks, width, true)) {
    if (pixels.filter(pixel => strengths[pixel] > 1).length < SMALLEST_MARK * SCALE)
      for (const pixel of pixels) marks[pixel] = 0;
    else if (extent >= SHORTEST_LINE * SCALE) for (const pixel of pixels) lines.push(pixel);
  }
  joinLines(marks, width, lines, { clear: 2 * SCALE, widest: WIDEST_GAP * SCALE });
  return marks.map(isMarked => 1 - isMarked);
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

/**
 * What hangs together, and how far it reaches along the longer side of its box, in pixels. A thin line also does by the
 * corners of its pixels.
 */
function* areasOf(marks: Uint8Array, width: number, isLine: boolean): Generator<{ pixels: number[]; extent: number }> {
  const isOpen = marks.slice();
  for (let start = 0; start < isOpen.length; start++) {
    if (!isOpen[start]) continue;
    const pixels = [start];
    isOpen[start] = 0;
    let [left, right, bottom] = [width, 0, 0];
    for (let index = 0; index < pixels.length; index++) {
      const pixel = pixels[index];
      const x = pixel % width;
      left = Math.min(left, x);
      right = Math.max(right, x);
      bottom = Math.max(bottom, pixel);
      const [before, after] = [x > 0 ? pixel - 1 : -1, x < width - 1 ? pixel + 1 : -1];
      const around = [before, after, pixel - width, pixel + width];
      if (isLine) for (const side of [before, after]) if (side >= 0) around.push(side - width, side + width);
      for (const next of around) {
        if (!isOpen[next]) continue;
        isOpen[next] = 0;
        pixels.push(next);
      }
    }
    // The search began in the topmost row.
    const rows = Math.floor(bottom / width) - Math.floor(start / width);
    yield { pixels, extent: Math.max(right - left, rows) + 1 };
  }
}

/** The largest connected area, so that nothing is placed on parts that are already cut out. */
function keepLargest(free: Uint8Array, width: number): Uint8Array {
  let largest: number[] = [];
  for (const { pixels } of areasOf(free, width, false)) if (pixels.length > largest.length) largest = pixels;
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
    const millimetre = photoWidth / request.size.width;
    const [width, height] = [right - left, bottom - top].map(side => Math.round((side / millimetre) * SCALE));
    const grey = sharp(await readFile(cutOut))
      .resize({ width, height, fit: 'fill' })
      .greyscale();
    const [data, around] = await Promise.all(
      [grey, grey.clone().blur(SURROUNDINGS * SCALE)].map(picture => picture.raw().toBuffer()),
    );
    const free = keepLargest(shrink(markFree(data, around, width), width, GAP * SCALE), width);
    const boxes = toBoxes(free, width).map(([x, y, w, h]) => {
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
