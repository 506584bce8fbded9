/*
 * Checks that a PNG with the density put in still reads as a picture 4 pixels wide, at two pixels
 * per point: 2 × 72 = 144 per inch.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { withDensity } from './pdf-to-image';

it('says how large a page is', async () => {
  const page = await sharp({ create: { width: 4, height: 2, channels: 3, background: '#f00' } })
    .png()
    .toBuffer();
  const picture = await withDensity(new Blob([new Uint8Array(page)])).arrayBuffer();
  expect(await sharp(picture, { failOn: 'warning' }).metadata()).toMatchObject({ width: 4, density: 144 });
});
