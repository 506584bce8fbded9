import { serveWorker } from '@/workers/worker-shell';

/** Makes small likenesses of photos beside the page, both from one decoding: that takes the time. */

export interface Likenesses {
  small: Blob;
  large: Blob;
}

const SMALL = 96;
const LARGE = 1000;
/** Much quicker to write than what can be transparent. */
const PHOTO = 'image/jpeg';

function reduce(source: ImageBitmap | OffscreenCanvas, longest: number): OffscreenCanvas {
  const scale = Math.min(1, longest / Math.max(source.width, source.height));
  const [width, height] = [source.width, source.height].map(side => Math.max(1, Math.round(side * scale)));
  const canvas = new OffscreenCanvas(width!, height!);
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'medium';
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return canvas;
}

serveWorker({
  async reduce(photo: Blob): Promise<Likenesses> {
    const bitmap = await createImageBitmap(photo);
    try {
      const options = { type: photo.type === PHOTO ? PHOTO : 'image/webp', quality: 0.9 };
      const canvas = reduce(bitmap, LARGE);
      const [large, small] = await Promise.all([
        canvas.convertToBlob(options),
        reduce(canvas, SMALL).convertToBlob(options),
      ]);
      return { small, large };
    } finally {
      bitmap.close();
    }
  },
});
