import sharp from 'sharp';
import { readRelief, softenGreys } from '@/geometry/photo-relief';

interface MockupFiles {
  masterImgIn: string;
  /** The product without what lies over it: its folds are read from here. */
  noSuspendersImgIn: string;
  grayImgOut: string;
  masterImgOut: string;
  lightImgOut: string;
}

/** The grain of the cloth must not tear the design. */
const SOFTNESS = { size: 11, sigma: 20 };
/** The brightest spots turn a design this much towards white. */
const SHINE = 0.4;

const limits = { limitInputPixels: false } as const;

/**
 * The relief and the shine of a product's photo, as grey pictures. `res` is the level, 0 to 1, at which the relief is
 * flat; -1 when a picture can't be read.
 */
export const prepareMockup = async (files: MockupFiles): Promise<-1 | { res: number }> => {
  try {
    const image = sharp(files.noSuspendersImgIn, limits).toColourspace('srgb').ensureAlpha();
    const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
    const { width, height } = info;
    const { greys, level } = readRelief(data);
    const relief = softenGreys(greys, width, SOFTNESS);
    const shine = relief.map(grey => (Math.max(0, grey - level) / (255 - level || 1)) ** 2 * SHINE * 255);
    const save = (values: Float32Array, file: string) =>
      sharp(new Uint8ClampedArray(values), { raw: { width, height, channels: 1 } })
        .png({ compressionLevel: 1 })
        .toFile(file);
    await Promise.all([
      save(relief, files.grayImgOut),
      save(shine, files.lightImgOut),
      sharp(files.masterImgIn, limits).png({ compressionLevel: 1 }).toFile(files.masterImgOut),
    ]);
    return { res: level / 255 };
  } catch (error) {
    console.error('=> mockup pictures', error);
    return -1;
  }
};
