import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir, totalmem } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { TOO_LARGE } from '@/protocol/file-requests';
import { composeImages, copyResized, cropImage, savePixels, zoomImage } from './images';
import { optimizeImage } from './optimize-image';
import { tiff } from './testing/tiff';

vi.mock(import('node:os'), async original => {
  const os = await original();
  return { ...os, totalmem: vi.fn(os.totalmem) };
});
vi.spyOn(console, 'log').mockReturnValue();

let folder: string;
const at = (name: string) => join(folder, name);
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-images-'));
});

const plain = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 3, background } });

const pixel = async (file: string | Buffer, left: number, top: number) => [
  ...(await sharp(file).extract({ left, top, width: 1, height: 1 }).raw().toBuffer()),
];

describe('optimising a picture', () => {
  it('keeps a spot colour out of the picture and hands it out', async () => {
    writeFileSync(at('a.tif'), tiff(20, 10, [200, 100, 50, 10], [0]));
    const result = await optimizeImage(at('a.tif'), {
      maxArea: 50,
      includeTiffChannels: ['GLOSS'],
      tiffChannels: { extraChannelNames: ['Gloss'], isHasAlphaChannel: false },
    });
    expect(result.meta).toMatchObject({ width: 10, height: 5, oWidth: 20, oHeight: 10, format: 'png', channels: 3 });
    expect(await pixel(Buffer.from(result.image), 4, 2)).toEqual([200, 100, 50]);
    expect(result.tiffChannels).toEqual([{ name: 'Gloss', data: new Uint8Array(50).fill(10) }]);
  });

  it('keeps the opacity beside a spot colour', async () => {
    writeFileSync(at('a.tif'), tiff(4, 4, [200, 100, 50, 128, 9], [2, 0]));
    const tiffChannels = { extraChannelNames: ['White'], isHasAlphaChannel: true };
    const { image, tiffChannels: none } = await optimizeImage(at('a.tif'), { tiffChannels });
    expect(await pixel(Buffer.from(image), 0, 0)).toEqual([200, 100, 50, 128]);
    expect(none).toBeUndefined();
  });

  it.each([
    ['four inks', 5, [0, 0, 0, 0, 0]],
    ['four inks and another one', 5, [0, 0, 0, 0, 0, 0]],
    ['grey', 1, [255, 0]],
  ])('takes no spot colour beside %s for opacity', async (_, space, colour) => {
    writeFileSync(at('a.tif'), tiff(4, 4, colour, colour.length > 5 ? [0, 0] : [0], space));
    const tiffChannels = { extraChannelNames: ['White'], isHasAlphaChannel: false };
    const { image } = await optimizeImage(at('a.tif'), { tiffChannels });
    expect(await pixel(Buffer.from(image), 0, 0)).toEqual([255, 255, 255]);
  });

  it('keeps opacity and spot colour behind four inks of 16 bits', async () => {
    writeFileSync(at('a.tif'), tiff(4, 4, [0, 0, 0, 0, 128, 10], [2, 0], 5, 16));
    const { image, tiffChannels } = await optimizeImage(at('a.tif'), {
      includeTiffChannels: ['W1'],
      tiffChannels: { extraChannelNames: ['Transparency', 'W1'], isHasAlphaChannel: true },
    });
    expect(await pixel(Buffer.from(image), 0, 0)).toEqual([255, 255, 255, 128]);
    expect(tiffChannels).toEqual([{ name: 'W1', data: new Uint8Array(16).fill(10) }]);
  });

  it('refuses one that doesn’t fit into memory, before it is read', async () => {
    const file = tiff(4, 4, [200, 100, 50, 9], [0]);
    // Its first two tags are width and height.
    for (const tag of [0, 1]) file.writeUInt16LE(65_535, file.readUInt32LE(4) + 2 + tag * 12 + 8);
    writeFileSync(at('a.tif'), file);
    vi.mocked(totalmem).mockReturnValueOnce(16 * 2 ** 30);
    const tiffChannels = { extraChannelNames: ['White'], isHasAlphaChannel: false };
    await expect(optimizeImage(at('a.tif'), { tiffChannels })).rejects.toThrow(TOO_LARGE);
  });

  it('sets a picture upright', async () => {
    await plain(40, 20, '#f00').withMetadata({ orientation: 6 }).jpeg().toFile(at('a.jpg'));
    const { meta } = await optimizeImage(at('a.jpg'), { maxSideLength: 20 });
    expect(meta).toMatchObject({ width: 10, height: 20, oWidth: 20, oHeight: 40, orientation: 1 });
  });

  it.each(['4:2:0', '4:4:4'])('keeps the colours of a JPEG as fine as they were: %s', async chromaSubsampling => {
    await plain(8, 8, '#f00').jpeg({ chromaSubsampling }).toFile(at('a.jpg'));
    const { image } = await optimizeImage(at('a.jpg'), {});
    expect((await sharp(image).metadata()).chromaSubsampling).toBe(chromaSubsampling);
  });
});

describe('pictures', () => {
  it('are laid over a base, also beyond its edge, and zoomed about its centre', async () => {
    await plain(100, 50, '#00f').png().toFile(at('base.png'));
    const image = await plain(10, 10, '#f00').png().toBuffer();
    const places = [
      { image, x: 90, y: 40, width: 20, height: 20 },
      { image, x: 50, y: 25, width: 10, height: 10 },
      { image, x: 200, y: 0, width: 10, height: 10 },
    ];
    await composeImages(at('base.png'), places, at('out.jpg'), 2);
    const isRed = async (x: number, y: number) => (await pixel(at('out.jpg'), x, y))[0] > 200;
    expect(await sharp(at('out.jpg')).metadata()).toMatchObject({ width: 100, height: 50 });
    expect([await isRed(52, 27), await isRed(68, 43), await isRed(47, 22), await isRed(95, 45)]).toEqual([
      true,
      true,
      false,
      false,
    ]);
    await composeImages(at('base.png'), places, at('out.jpg'), 1);
    expect([await isRed(95, 45), await isRed(85, 35)]).toEqual([true, false]);
  });

  it('are cut, zoomed, and copied onto a white square', async () => {
    await plain(40, 20, '#0f0').png().toFile(at('a.png'));
    await cropImage(at('a.png'), at('b.png'), { x: 5, y: 5, width: 10, height: 8 });
    expect(await sharp(at('b.png')).metadata()).toMatchObject({ width: 10, height: 8, format: 'png' });
    expect(await sharp(await zoomImage(at('a.png'), 1.5)).metadata()).toMatchObject({ width: 40, height: 20 });
    await copyResized(at('a.png'), at('c.jpg'), { width: 200, height: 200 });
    expect(await sharp(at('c.jpg')).metadata()).toMatchObject({ width: 200, height: 200, format: 'jpeg' });
    expect((await pixel(at('c.jpg'), 100, 10)).every(value => value > 250)).toBe(true);
    expect((await pixel(at('c.jpg'), 100, 100))[0]).toBeLessThan(20);
  });

  it('are written from pixels', async () => {
    const pixels = { width: 1, height: 1, data: new Uint8ClampedArray([200, 100, 50, 0]) };
    await savePixels(at('a.png'), pixels);
    await savePixels(at('a.jpg'), pixels, 100);
    expect(await pixel(at('a.png'), 0, 0)).toEqual([200, 100, 50, 0]);
    expect(Math.abs((await pixel(at('a.jpg'), 0, 0))[0] - 200)).toBeLessThan(4);
  });
});
