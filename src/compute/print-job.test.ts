import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, it } from 'vitest';
import { timeShare } from '@/protocol/job-pace';
import { writePrintJob } from './print-job';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-print-'));
afterAll(() => rmSync(folder, { recursive: true }));

const picture = (background: string | object, width = 100, height = 100) =>
  sharp({ create: { width, height, channels: 4, background: background as string } }).png();
const nothing = { r: 0, g: 0, b: 0, alpha: 0 };

/** A square of 20 by 10 pixels on film of 100 by 100, in one kind of ink. */
const square = async (name: string, ground: string | object, ink: string) =>
  picture(ground)
    .composite([{ input: await picture(ink, 20, 10).toBuffer(), left: 30, top: 30 }])
    .toFile(join(folder, name));

const print = (settings: object = {}) =>
  writePrintJob({
    inputDir: folder,
    outputDir: folder,
    area: { x: 50, y: 20, width: 50, height: 50 },
    passes: 5,
    speed: 6000,
    ...settings,
  });

const linesOf = (file?: string) => readFileSync(file!, 'utf8').split('\n');
const waysOf = (file?: string) => linesOf(file).filter(line => line.startsWith('G1'));
/** The picture that travels in the job, as numbers of red, green, blue and opacity. */
const sentPicture = (file: string | undefined, name: string) => {
  const letters = linesOf(file).flatMap(line => (line.startsWith(`;${name} `) ? line.slice(name.length + 2) : []));
  return sharp(Buffer.from(letters.join(''), 'base64'))
    .ensureAlpha()
    .raw()
    .toBuffer();
};
const pixel = (data: Buffer, x: number, y: number) => [...data.subarray((y * 100 + x) * 4, (y * 100 + x) * 4 + 4)];

it('moves the head only over what gets ink, and sends both pictures along', async () => {
  await square('colour.png', nothing, 'red');
  await square('white.png', 'white', 'black');
  const { code, file } = await print();
  expect(code).toBe(0);
  expect(waysOf(file)).toEqual(['G1X65.000F6000S1000']);
  expect(linesOf(file)).toContain('G0X75.000Y37.500S0');
  expect(pixel(await sentPicture(file, 'colour'), 45, 35)).toEqual([255, 0, 0, 255]);
  expect(pixel(await sentPicture(file, 'white'), 45, 35)).toEqual([0, 0, 0, 255]);
});

it('prints colours that have no white ink below them', async () => {
  await square('colour.png', nothing, 'red');
  await picture('white').toFile(join(folder, 'white.png'));
  expect(waysOf((await print()).file)).toHaveLength(1);
});

it('lays down as much ink as is wanted, and the white a little within its outline', async () => {
  await square('colour.png', nothing, 'red');
  await square('white.png', 'white', 'black');
  const { file } = await print({ ink: { colour: 0.8, white: 0.6 }, whiteInset: 2 });
  const [colour, white] = [await sentPicture(file, 'colour'), await sentPicture(file, 'white')];
  expect(pixel(colour, 45, 35)).toEqual([255, 51, 51, 255]);
  expect(pixel(colour, 5, 5)[3]).toBe(0);
  expect(pixel(white, 45, 35)).toEqual([102, 102, 102, 255]);
  expect([30, 31, 32].map(x => pixel(white, x, 35)[0])).toEqual([255, 255, 102]);
});

it('draws the white in at the edge of the picture, too, and evenly where it fades', async () => {
  await picture('red').toFile(join(folder, 'colour.png'));
  const fading = Uint8Array.from({ length: 100 * 100 }, (_, at) => 2 * (at % 100));
  await sharp(fading, { raw: { width: 100, height: 100, channels: 1 } })
    .png()
    .toFile(join(folder, 'white.png'));
  const white = await sentPicture((await print({ whiteInset: 3 })).file, 'white');
  const row = [0, 2, 3, 50, 96, 97, 99].map(x => pixel(white, x, 50)[0]);
  expect(row).toEqual([255, 255, 12, 106, 198, 255, 255]);
  expect([0, 2, 3, 96, 97].map(y => pixel(white, 50, y)[0])).toEqual([255, 255, 106, 106, 255]);
});

it('needs more passes where they blend into each other', async () => {
  await picture('red').toFile(join(folder, 'colour.png'));
  const count = async (feathering: number) => waysOf((await print({ feathering })).file).length;
  expect([await count(0), await count(100)]).toEqual([10, 13]);
});

it('counts only the moves as time, however many lines the pictures take', async () => {
  await picture('red').toFile(join(folder, 'colour.png'));
  const { file, duration, pace } = await print();
  const lines = linesOf(file);
  const begun = lines.findIndex(line => line.startsWith('G0X')) / (lines.length - 1);
  expect(timeShare(begun, pace)).toBeCloseTo(0, 1);
  expect(timeShare((1 + begun) / 2, pace)).toBeCloseTo(0.5, 1);
  expect(pace!.slice(-2)).toEqual([lines.length - 1, duration]);
});

it('says that there is nothing to print', async () => {
  await picture(nothing).toFile(join(folder, 'colour.png'));
  await picture('white').toFile(join(folder, 'white.png'));
  expect(await print()).toMatchObject({ code: -1, reason: 'nothingBurns' });
});
