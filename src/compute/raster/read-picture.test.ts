/*
 * Checks that `readPicture` yields the same pixels however the reading is divided, and that it
 * takes very long drawings. The expected dots come from dithering the whole plane at once.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { dither } from '@/geometry/dither';
import { bitmapModes } from '@/protocol/processing';
import { readPicture } from './read-picture';

const [WIDTH, HEIGHT] = [31, 29];

it.each(bitmapModes.map(({ value }) => value))(
  'gives the same dots whole, in strips, and from below: %s',
  async mode => {
    // Greys from 90 to 186 in scattered order, so errors carried between rows matter.
    const greys = Uint8ClampedArray.from({ length: WIDTH * HEIGHT }, (_, at) => 90 + ((at * 71) % 97));
    const file = join(mkdtempSync(join(tmpdir(), 'loomwork-dots-')), 'a.png');
    await sharp(greys, { raw: { width: WIDTH, height: HEIGHT, channels: 1 } })
      .png()
      .toFile(file);
    // Works in place, after the file was written from the undithered greys.
    dither(greys, WIDTH, mode);
    if (mode !== 'grayscale') expect(new Set(greys)).toEqual(new Set([0, 255]));
    // One strip; five, the last with a single row (29 = 4 * 7 + 1); and one for each row.
    for (const strip of [WIDTH * HEIGHT, WIDTH * 7, WIDTH]) {
      for (const isUpwards of [false, true]) {
        const picture = await readPicture(file, WIDTH, HEIGHT, { mode, strip });
        const read = new Uint8Array(greys.length);
        for await (const { top, pixels } of picture.rows(isUpwards)) read.set(pixels, top * WIDTH);
        expect(Buffer.compare(read, Uint8Array.from(greys))).toBe(0);
      }
    }
  },
);

it('reads a drawing of any length', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'loomwork-areas-')), 'a.svg');
  // The spaces draw nothing, but take the attribute beyond the ten million characters that the XML
  // parser accepts by default.
  const path = `M0 0H2V2H0Z${' '.repeat(11e6)}`;
  writeFileSync(file, `<svg xmlns="http://www.w3.org/2000/svg" width="4" height="2"><path d="${path}"/></svg>`);
  const picture = await readPicture(file, 4, 2);
  for await (const { pixels } of picture.rows()) expect([...pixels]).toEqual([0, 0, 255, 255, 0, 0, 255, 255]);
  // Fails if no strip comes at all, when the loop would check nothing.
  expect.assertions(1);
});
