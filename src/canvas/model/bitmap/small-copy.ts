import { getImageSize } from '../images';
import { createSurface } from '../surface';
import { toBitmap, type LoadedPicture } from './decoding';
import { SMALL_PICTURE } from './picture-tasks';

export function readPixels(source: LoadedPicture): ImageData {
  const { width, height } = getImageSize(source);
  if (!width || !height) return new ImageData(1, 1);
  const context = createSurface(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(source, 0, 0);
  return context.getImageData(0, 0, width, height);
}

/** Reading all pixels of a large picture would hold up the pointer: a smaller copy tells as well where it is empty. */
export class SmallCopy {
  /** Nothing until they are read. */
  pixels: ImageData | null = null;
  hasFailed = false;

  constructor(source: LoadedPicture) {
    void this.#read(source);
  }

  async #read(source: LoadedPicture): Promise<void> {
    const { width, height } = getImageSize(source);
    const scale = Math.sqrt(SMALL_PICTURE / (width * height));
    const size = { resizeWidth: Math.ceil(width * scale), resizeHeight: Math.ceil(height * scale) };
    const bitmap = await toBitmap(source, size).catch(() => null);
    this.hasFailed = !bitmap;
    if (!bitmap) return;
    this.pixels = readPixels(bitmap);
    bitmap.close();
  }
}
