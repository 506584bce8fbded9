import { serveWorker } from '@/workers/worker-shell';
import { readPhotoSize } from './photo-size';

/** Makes small likenesses of photos beside the page, both from one decoding: that takes the time. */

export interface Likenesses {
  small: Blob;
  large: Blob;
}

const SMALL = 96;
const LARGE = 1000;
/** Much quicker to write than what can be transparent. */
const PHOTO = 'image/jpeg';

type Pixels = ImageBitmap | VideoFrame | OffscreenCanvas;
const sizeOf = (pixels: Pixels): [width: number, height: number] =>
  'displayWidth' in pixels ? [pixels.displayWidth, pixels.displayHeight] : [pixels.width, pixels.height];

/** A JPEG can be decoded at so many eighths of its size, which takes a fifth of the time. */
const STEPS = 8;

/** With no more pixels than are needed, where the browser can do that and turns the photo as it was taken. */
async function decode(photo: Blob): Promise<ImageBitmap | VideoFrame> {
  const size = photo.type === PHOTO && 'ImageDecoder' in globalThis ? await readPhotoSize(photo) : undefined;
  const longest = size ? Math.max(size.width, size.height) : 0;
  const steps = Math.ceil((LARGE * STEPS) / longest);
  if (steps < STEPS && 'rotation' in VideoFrame.prototype) {
    // It takes the largest step that fits.
    const side = Math.ceil((longest * steps) / STEPS);
    const options = { data: photo.stream(), type: PHOTO, desiredWidth: side, desiredHeight: side };
    const decoder = new ImageDecoder(options);
    try {
      return (await decoder.decode()).image;
    } catch {
      // The usual way tells whether it can be shown at all.
    } finally {
      decoder.close();
    }
  }
  return createImageBitmap(photo);
}

function reduce(source: Pixels, longest: number): OffscreenCanvas {
  const full = sizeOf(source);
  const scale = Math.min(1, longest / Math.max(...full));
  const [width, height] = full.map(side => Math.max(1, Math.round(side * scale)));
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'medium';
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return canvas;
}

serveWorker({
  async reduce(photo: Blob): Promise<Likenesses> {
    const pixels = await decode(photo);
    try {
      const options = { type: photo.type === PHOTO ? PHOTO : 'image/webp', quality: 0.9 };
      const canvas = reduce(pixels, LARGE);
      const [large, small] = await Promise.all([
        canvas.convertToBlob(options),
        reduce(canvas, SMALL).convertToBlob(options),
      ]);
      return { small, large };
    } finally {
      pixels.close();
    }
  },
});
