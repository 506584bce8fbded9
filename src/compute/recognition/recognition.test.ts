/*
 * Draws photos of a machine bed as SVG, saves them as JPEG files and runs the readers of codes,
 * sheets and free regions on them. Every photo has the same grid of 2200 by 1650 pixels below, so
 * the expected places follow from the `left` and `top` at which a test lays its things. The tests
 * share one temporary folder, which goes after the last of them, so each photo needs a name of its
 * own.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { toBuffer } from 'qrcode';
import sharp, { type OverlayOptions } from 'sharp';
import { afterAll, expect, it } from 'vitest';
import type { SheetRegions } from '../nesting/nest-parts';
import { findSheet } from './find-sheet';
import { findFreeRegions } from './free-regions';
import { readCodes } from './read-codes';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-recognition-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** A dark grid of honeycombs, and what lies on it. */
const photograph = async (name: string, things: OverlayOptions[]) => {
  // The strokes run along the upper and left edge of each cell, so the pattern clips their outer
  // half.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="2200" height="1650"><defs>
    <pattern id="p" width="24" height="24" patternUnits="userSpaceOnUse"><rect width="24" height="24" fill="#3a3d42"/>
    <path d="M0 0h24M0 0v24" stroke="#777c84" stroke-width="5"/></pattern></defs>
    <rect width="2200" height="1650" fill="url(#p)"/></svg>`;
  const file = join(folder, name);
  await sharp(Buffer.from(svg)).composite(things).jpeg({ quality: 85 }).toFile(file);
  return file;
};
const sheet = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 3, background } })
    .png()
    .toBuffer();

it('finds the sheet on the bed with its codes, and cuts it out', async () => {
  const code = (text: string) => toBuffer(text, { width: 60, margin: 1 });
  const photo = await photograph('sheet.jpg', [
    { input: await sheet(900, 600, '#cfa671'), left: 500, top: 400 },
    { input: await sheet(60, 60, '#ffffff'), left: 1900, top: 100 },
    { input: await code('1001'), left: 530, top: 430 },
    { input: await code('LW1002'), left: 1200, top: 900 },
  ]);
  const { code: answer, res } = await readCodes({ image_path: photo });
  // Sorted, as the order in which codes are found doesn't matter; digits come before letters.
  expect([answer, (JSON.parse(res) as string[]).sort()]).toEqual([0, ['1001', 'LW1002']]);

  const savepath = join(folder, 'cut.jpg');
  const found = await findSheet({ imgpath: photo, savepath });
  // One text holds the sheet's four sides, the certainty, a value that is passed over here, and
  // the size of the whole photo.
  const [left, top, right, bottom, certainty, , width, height] = found!.result_mes.split(',').map(Number);
  // The sheet lies at 500, 400 and is 900 by 600, so it ends at 1400, 1000.
  const expected = [500, 400, 1400, 1000];
  [left, top, right, bottom].forEach((value, side) => expect(Math.abs(value - expected[side])).toBeLessThan(20));
  expect([width, height]).toEqual([2200, 1650]);
  expect(certainty).toBeGreaterThan(0.6);
  // Compared with the sides that were found, not with the expected ones: the cut-out keeps the
  // photo's scale.
  expect((await sharp(savepath).metadata()).width).toBe(right - left);
});

it('sees nothing on an empty bed', async () => {
  const photo = await photograph('empty.jpg', []);
  expect(await readCodes({ image_path: photo })).toEqual({ code: 0, res: '[]' });
  expect(await findSheet({ imgpath: photo, savepath: join(folder, 'none.jpg') })).toBeUndefined();
});

it('sees what is left of a sheet', async () => {
  // Drawn in the sheet's own pixels and laid at the same place, so in the photo the circle spans
  // 500 + 250 - 150 = 600 to 900 across, and the square 1000 to 1200.
  const cuts = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"><g fill="none" stroke="#1d1611" stroke-width="2">
    <circle cx="250" cy="300" r="150"/><path d="M500 100h200v200h-200z"/></g></svg>`;
  const photo = await photograph('cuts.jpg', [
    { input: await sheet(900, 600, '#cfa671'), left: 500, top: 400 },
    { input: Buffer.from(cuts), left: 500, top: 400 },
  ]);
  const savepath = join(folder, 'free.json');
  // 400 by 300 for a photo of 2200 by 1650 is what makes 5.5 pixels a millimetre below.
  const size = { width: 400, height: 300 };
  expect(await findFreeRegions({ imgpath: photo, savepath, size })).toEqual({ code: 0 });
  const { regions } = JSON.parse(readFileSync(savepath, 'utf8')) as SheetRegions;
  const [{ outline, holes = [] }] = regions as [SheetRegions['regions'][0]];
  // Gives least x, greatest x, least y, greatest y, the order in which the expected boxes are
  // written.
  const boxOf = (points: [number, number][]) =>
    [0, 1].flatMap(axis => [Math.min, Math.max].map(pick => pick(...points.map(point => point[axis]))));
  // Holes may come in any order. The circle lies wholly to the left of the square, so whichever
  // point an outline begins with, comparing the first x puts the circle first.
  const boxes = [outline, ...holes.sort((one, other) => one[0][0] - other[0][0])].map(boxOf);
  // 5.5 pixels a millimetre, and a margin to all sides.
  const expected = [
    [500, 1400, 400, 1000],
    [600, 900, 550, 850],
    [1000, 1200, 500, 700],
  ].map(sides => sides.map(side => side / 5.5));
  expect(boxes).toHaveLength(3);
  boxes.forEach((box, i) =>
    box.forEach((side, at) => expect(Math.abs(side - expected[i][at]), `${i} ${at}`).toBeLessThan(3)),
  );

  const empty = await photograph('bare.jpg', []);
  expect(await findFreeRegions({ imgpath: empty, savepath, size })).toEqual({ code: 1 });
});
