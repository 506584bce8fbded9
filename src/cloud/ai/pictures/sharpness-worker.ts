/*
 * Measures the sharpness of a picture off the page's thread: it draws the bitmap handed over,
 * frees it, and scores the copied pixels.
 */
import { serveWorker } from '@/workers/worker-shell';
import { calculateImageSharpness } from './calculate-image-sharpness';

serveWorker({
  measureSharpness({ picture }: { picture: ImageBitmap }): number {
    // Read before `close()`, which sets both sides to 0.
    const { width, height } = picture;
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
    context.drawImage(picture, 0, 0);
    picture.close();
    return calculateImageSharpness(context.getImageData(0, 0, width, height));
  },
});
