/*
 * Runs picture tasks in a worker: bitmaps come in, pass through an offscreen canvas, and go out as
 * bitmaps, PNG blobs or traced path data. Tasks that work on pixels take them through one helper,
 * which also closes the bitmap, so a picture can be read that way only once.
 */
import { traceVisiblePixels } from '@/workers/visible-outline';
import { serveWorker, Transferred } from '@/workers/worker-shell';
import { applySteps, separateCMYKLayers, type EffectStep } from './kernels';

function surfaceOf(picture: ImageBitmap | ImageData): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d', { willReadFrequently: true })!;
  // A bitmap has to be drawn, while raw pixels can only be put.
  if (picture instanceof ImageBitmap) context.drawImage(picture, 0, 0);
  else context.putImageData(picture, 0, 0);
  return context;
}

function pixelsOf(picture: ImageBitmap): ImageData {
  const pixels = surfaceOf(picture).getImageData(0, 0, picture.width, picture.height);
  // Frees the bitmap's memory now, without waiting for garbage collection; the pixels are already
  // copied.
  picture.close();
  return pixels;
}

serveWorker({
  applySteps({ picture, steps }: { picture: ImageBitmap; steps: EffectStep[] }) {
    const { data, width, height } = applySteps(pixelsOf(picture), steps);
    const result = surfaceOf(new ImageData(data as Uint8ClampedArray<ArrayBuffer>, width, height));
    const bitmap = result.canvas.transferToImageBitmap();
    return new Transferred(bitmap, [bitmap]);
  },

  async resize({ picture, size }: { picture: ImageBitmap; size: ImageBitmapOptions }) {
    const resized = await createImageBitmap(picture, size);
    picture.close();
    return new Transferred(resized, [resized]);
  },

  async encode({ picture }: { picture: ImageBitmap }) {
    const { canvas } = surfaceOf(picture);
    // The canvas holds its own copy by now, so encoding doesn't need the bitmap.
    picture.close();
    return canvas.convertToBlob();
  },

  /** One PNG for each ink. */
  separateInks: ({ picture, options }: { picture: ImageBitmap; options: { hasHalftone?: boolean; radius?: number } }) =>
    Promise.all(
      separateCMYKLayers(pixelsOf(picture), options).map(({ data, width, height }) =>
        surfaceOf(new ImageData(data as Uint8ClampedArray<ArrayBuffer>, width, height)).canvas.convertToBlob(),
      ),
    ),

  traceVisiblePixels: ({ picture, turdSize }: { picture: ImageBitmap; turdSize: number }) =>
    traceVisiblePixels({ ...pick(pixelsOf(picture)), turdSize }),
});

/**
 * Spreading an `ImageData` would copy nothing, since its properties are getters on the prototype;
 * this makes them own properties.
 */
function pick({ data, width, height }: ImageData) {
  return { data, width, height };
}
