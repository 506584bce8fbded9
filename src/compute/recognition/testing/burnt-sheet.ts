/*
 * Burns known shapes into a simulated sheet, has it photographed, and compares what is recognised
 * as free with where the shapes are. A `MoveRecord` is filled first, then `lookAt` turns it into a
 * photo and the photo into regions, and returns a function that answers for single places. Bed,
 * sheet, shapes and answers all use the same millimetres, so a place needs no conversion on the
 * way.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect } from 'vitest';
import type { MachineLimits } from '@/protocol/machine-commands';
import { MoveRecord } from '../../../../simulator/machine/move-record';
import { photograph } from '../../../../simulator/machine/photograph';
import { pointInOrOnPolygon } from '@/geometry/polylines';
import { RECIPES } from '@/library/materials/material-recipes';
import type { SheetRegions } from '../../nesting/nest-parts';
import { findFreeRegions } from '../free-regions';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-materials-'));
// Registered on import, so it runs for the test file that uses these helpers.
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const size = { width: 400, height: 300 };
const sheet = { x: 60, y: 50, width: 240, height: 180 };
/**
 * The three shapes lie apart from each other and well inside the sheet, which spans 60 to 300 and
 * 50 to 230.
 */
const DISC = { x: 130, y: 120, radius: 30 };
const SQUARE = { x: 220, y: 110, half: 20 };
const BURNED = { x: 195, y: 180, half: 12 };
/**
 * Negative inside the square. Outside it is the larger of the two distances along the axes, so
 * beside a corner it is less than the true one: at 245, 135 the square gives 25 - 20 = 5, not
 * 7.07.
 */
const distanceTo = ({ x, y, half }: typeof SQUARE, px: number, py: number) =>
  Math.max(Math.abs(px - x), Math.abs(py - y)) - half;

const lead = (record: MoveRecord, ...points: [number, number][]) =>
  points.slice(1).forEach(([x, y], i) => {
    // The first point was sliced off, so the same index here gives the point before.
    const [fromX, fromY] = points[i];
    record.add({ fromX, fromY, x, y, z: 0, power: 1000, start: 0, seconds: 0.1 });
  });
export function cutDisc(record: MoveRecord, { x, y, radius }: typeof DISC): void {
  // The last angle is 126 * π / 63, a full turn, so the contour closes on its first point.
  const around = Array.from({ length: 127 }, (_, i) => (i * Math.PI) / 63);
  lead(record, ...around.map(at => [x + radius * Math.cos(at), y + radius * Math.sin(at)] as [number, number]));
}

/** A disc and a square that are cut out, and an area that is burned all over. */
function burn(): MoveRecord {
  const record = new MoveRecord();
  cutDisc(record, DISC);
  const { x, y, half } = SQUARE;
  const [left, top, right, bottom] = [x - half, y - half, x + half, y + half];
  lead(record, [left, top], [right, top], [right, bottom], [left, bottom], [left, top]);
  // Each row is a lead of its own, so no move is recorded from one row to the next.
  for (let row = BURNED.y - BURNED.half; row <= BURNED.y + BURNED.half; row += 0.2)
    lead(record, [BURNED.x - BURNED.half, row], [BURNED.x + BURNED.half, row]);
  return record;
}

/** Tells of a place on the sheet whether the camera sees that it is free. */
export async function lookAt(picture: string, record: MoveRecord): Promise<(x: number, y: number) => boolean> {
  // A second look at the same picture writes over these files, but a function returned earlier has
  // its outlines in memory already.
  const imgpath = join(folder, `${picture}.jpg`);
  const savepath = join(folder, `${picture}.json`);
  writeFileSync(imgpath, await photograph({ area: size } as MachineLimits, [{ ...sheet, picture }], record));
  expect(await findFreeRegions({ imgpath, savepath, size })).toEqual({ code: 0 });
  // Only the first region is asked: a place in any other counts as not free.
  const [region] = (JSON.parse(readFileSync(savepath, 'utf8')) as SheetRegions).regions;
  const [outline, ...holes] = [region.outline, ...(region.holes ?? [])].map(points => points.flat());
  return (x, y) => pointInOrOnPolygon(outline, x, y) && !holes.some(hole => pointInOrOnPolygon(hole, x, y));
}

/** The pictures of our materials that are of wood, or of anything else. */
export const picturesOf = ({ isWood }: { isWood: boolean }): string[] => [
  ...new Set(RECIPES.filter(({ category }) => (category === 'Wood') === isWood).map(({ picture }) => picture)),
];

/** Nothing that was cut or burned counts as free, and nearly all else does. */
export async function expectCutsFound(picture: string): Promise<void> {
  const isFree = await lookAt(picture, burn());
  const found = { free: 0, untouched: 0, freeInCuts: 0 };
  // Every second millimetre, from 3 within the sheet's edge, as the edge itself isn't tested here.
  for (let x = sheet.x + 3; x < sheet.x + sheet.width - 3; x += 2)
    for (let y = sheet.y + 3; y < sheet.y + sheet.height - 3; y += 2) {
      const distances = [
        Math.hypot(x - DISC.x, y - DISC.y) - DISC.radius,
        distanceTo(SQUARE, x, y),
        distanceTo(BURNED, x, y),
      ];
      const distance = Math.min(...distances);
      // Places from 1 inside a contour to 4 outside it count for neither side, so the width of a
      // cut and a margin around it don't matter.
      if (distance < -1) found.freeInCuts += Number(isFree(x, y));
      else if (distance > 4) {
        found.untouched++;
        found.free += Number(isFree(x, y));
      }
    }
  expect(found.freeInCuts).toBe(0);
  expect(found.free / found.untouched).toBeGreaterThan(0.97);
}
