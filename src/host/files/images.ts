import { mkdir } from 'node:fs/promises';
import { dirname, extname } from 'node:path';
import type { PixelSize } from '@/protocol/file-requests';
import { toBytes, write, type Content } from './write-file';

const WHITE = { r: 255, g: 255, b: 255, alpha: 1 };

/** Loaded on first use: the host starts without it. Its cache would keep files open and memory taken. */
export const loadSharp = async () => {
  const { default: sharp } = await import('sharp');
  sharp.cache(false);
  return sharp;
};

export const imageSize = async (path: string): Promise<PixelSize & { format: string }> => {
  const { width, height, format } = await (await loadSharp())(path, { limitInputPixels: false }).metadata();
  return { width, height, format };
};

/** Encodes RGBA pixels as JPEG of that quality, without one as PNG. */
export const savePixels = async (
  path: string,
  { data, width, height }: PixelSize & { data: ArrayBufferView },
  quality?: number,
): Promise<void> => {
  const image = (await loadSharp())(toBytes(data), { raw: { width, height, channels: 4 } });
  await write(path, await (quality === undefined ? image.png() : image.removeAlpha().jpeg({ quality })).toBuffer());
};

export const copyResized = async (from: string, to: string, { width, height }: PixelSize): Promise<void> => {
  const sharp = await loadSharp();
  const [tall, wide] = [Math.max(0, (height - width) / 2), Math.max(0, (width - height) / 2)];
  const image = sharp(from)
    .flatten({ background: WHITE })
    .resize({ width, height, fit: 'contain', background: WHITE })
    .extend({
      top: Math.floor(tall),
      bottom: Math.ceil(tall),
      left: Math.floor(wide),
      right: Math.ceil(wide),
      background: WHITE,
    });
  await write(to, await image.jpeg().toBuffer());
};

/** Enlarges an image about its centre and cuts it to its old size. */
export const zoomImage = async (image: string | Content, factor: number): Promise<Buffer> => {
  const sharp = await loadSharp();
  const source = typeof image === 'string' ? image : toBytes(image);
  const { width, height } = await sharp(source).metadata();
  const [wide, tall] = [Math.round(width * factor), Math.round(height * factor)];
  const enlarged = await sharp(source).resize({ width: wide, height: tall, fit: 'fill' }).toBuffer();
  const area = { left: Math.round((wide - width) / 2), top: Math.round((tall - height) / 2), width, height };
  return sharp(enlarged).extract(area).toBuffer();
};

interface Placed extends PixelSize {
  image: string | Content;
  x: number;
  y: number;
}

/** Lays images over a base; with a zoom everything grows about the base's centre. */
export const composeImages = async (base: string, images: Placed[], output: string, zoom: number): Promise<void> => {
  const sharp = await loadSharp();
  const { width, height } = await sharp(base).metadata();
  const zoomed = zoom === 1 ? base : await zoomImage(base, zoom);
  const offset = { left: (width * zoom - width) / 2, top: (height * zoom - height) / 2 };

  const overlays = await Promise.all(
    images.map(async ({ image, x, y, ...size }) => {
      const [wide, tall] = [Math.round(size.width * zoom), Math.round(size.height * zoom)];
      const [left, top] = [Math.round(x * zoom - offset.left), Math.round(y * zoom - offset.top)];
      // The library takes no overlay that reaches beyond the base, so only the visible part is laid on.
      const [right, bottom] = [Math.min(width, left + wide), Math.min(height, top + tall)];
      const [fromX, fromY] = [Math.max(0, left), Math.max(0, top)];
      if (right <= fromX || bottom <= fromY) return undefined;
      const input = await sharp(typeof image === 'string' ? image : toBytes(image))
        .resize({ width: wide, height: tall, fit: 'fill' })
        .png({ compressionLevel: 1 })
        .toBuffer();
      const visible = { left: fromX - left, top: fromY - top, width: right - fromX, height: bottom - fromY };
      return {
        input: await sharp(input).extract(visible).png({ compressionLevel: 1 }).toBuffer(),
        left: fromX,
        top: fromY,
      };
    }),
  );
  const composed = await sharp(zoomed)
    .composite(overlays.filter(overlay => overlay !== undefined))
    .png({ compressionLevel: 1 })
    .toBuffer();
  await write(output, await sharp(composed).flatten({ background: WHITE }).jpeg({ quality: 100 }).toBuffer());
};

export const cropImage = async (
  path: string,
  output: string,
  { x, y, width, height }: PixelSize & { x: number; y: number },
): Promise<void> => {
  const sharp = await loadSharp();
  const area = { left: Math.round(x), top: Math.round(y), width: Math.round(width), height: Math.round(height) };
  await mkdir(dirname(output), { recursive: true });
  await write(output, await sharp(path).extract(area).toFormat(formatOf(output)).toBuffer());
};

const formatOf = (path: string) => {
  const extension = extname(path).slice(1).toLowerCase();
  return (extension === 'jpg' ? 'jpeg' : extension || 'png') as 'jpeg' | 'png' | 'webp';
};
