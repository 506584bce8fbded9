import sharp from 'sharp';
import { expect, it } from 'vitest';
import { readPhotoSize } from './photo-size';

const draw = () => sharp({ create: { width: 60, height: 40, channels: 3, background: 'teal' } });

it('reads how large a photo is shown from its first bytes, however the camera was held', async () => {
  const photos = {
    plain: draw().jpeg(),
    upright: draw().jpeg().withMetadata({ orientation: 3 }),
    turned: draw().jpeg({ progressive: true }).withMetadata({ orientation: 6 }),
    other: draw().png(),
  };
  const sizes: Record<string, unknown> = {};
  for (const [name, photo] of Object.entries(photos))
    sizes[name] = await readPhotoSize(new Blob([await photo.toBuffer()]));
  expect(sizes).toEqual({
    plain: { width: 60, height: 40 },
    upright: { width: 60, height: 40 },
    turned: { width: 40, height: 60 },
    other: undefined,
  });
  const torn = (await draw().jpeg().toBuffer()).subarray(0, 30);
  expect(await readPhotoSize(new Blob([torn]))).toBeUndefined();
});
