import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import * as kvq from '.';
import { createMethods } from './worker-methods';

it('reads relief and shine from a product’s photo, and nothing from what surrounds it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'mockup-'));
  const [product, relief, light] = ['in', 'relief', 'light'].map(name => join(folder, `${name}.png`));
  // Dark cloth with a bright fold in the middle third; the right third is no cloth.
  const pixels = Buffer.alloc(90 * 30 * 4);
  for (let i = 0; i < 90 * 30; i++) {
    const part = Math.floor((i % 90) / 30);
    pixels.set([part === 1 ? 200 : 100, part === 1 ? 200 : 100, part === 1 ? 200 : 100, part === 2 ? 0 : 255], i * 4);
  }
  await sharp(pixels, { raw: { width: 90, height: 30, channels: 4 } })
    .png()
    .toFile(product);
  const files = { masterImgIn: product, noSuspendersImgIn: product, grayImgOut: relief, lightImgOut: light };
  const { execMockupImgProcessing } = createMethods(kvq);
  expect(await execMockupImgProcessing({ ...files, masterImgOut: join(folder, 'out.png') })).toEqual({
    res: 150 / 255,
  });
  const levels = async (file: string) => {
    const { data, info } = await sharp(file).extractChannel(0).raw().toBuffer({ resolveWithObject: true });
    return [15, 45, 80].map(x => data[15 * info.width + x]);
  };
  expect(await levels(relief)).toEqual([100, 200, 150]);
  const [cloth, fold, nothing] = await levels(light);
  expect([cloth, nothing]).toEqual([0, 0]);
  expect(fold).toBeGreaterThan(10);
  expect(await execMockupImgProcessing({ ...files, noSuspendersImgIn: join(folder, 'missing.png') })).toBe(-1);
  await rm(folder, { recursive: true });
});
