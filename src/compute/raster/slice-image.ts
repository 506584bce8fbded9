/*
 * Writes one numbered PNG for each layer of a picture, every one made from the same decoded pixels
 * with its own threshold.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';

export interface SliceRequest {
  inputPath: string;
  outputPath: string;
  sliceNumber: number;
  _filename: string;
}

/** Cuts a picture into black and white layers, each with a lower threshold than the one before. */
export const sliceImage = async ({ inputPath, outputPath, sliceNumber, _filename }: SliceRequest): Promise<void> => {
  // Negated so that NaN is refused too.
  if (!(sliceNumber >= 1)) throw new Error('A picture needs at least one slice.');
  const image = sharp(inputPath, { limitInputPixels: false }).toColourspace('srgb').raw();
  const { data, info } = await image.toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  await mkdir(outputPath, { recursive: true });
  // Four slices give thresholds of 256, 192, 128 and 64: the first layer blackens all but 255, the
  // last only values up to 64.
  const step = 256 / sliceNumber;
  for (let layer = 0; layer < sliceNumber; layer++) {
    const threshold = 256 - layer * step;
    const pixels = Buffer.from(data);
    for (let at = 0; at < pixels.length; at += channels) {
      const first = data[at];
      // The first channel alone decides; a fourth one, alpha, keeps its copied value.
      pixels.fill(first === 255 || first > threshold ? 255 : 0, at, at + Math.min(3, channels));
    }
    const raw = { width, height, channels };
    await sharp(pixels, { raw })
      .png()
      .toFile(join(outputPath, `${_filename}-${layer + 1}.png`));
  }
};
