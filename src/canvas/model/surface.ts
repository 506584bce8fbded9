/** A new drawing surface of the page. */
export function createSurface(width = 1, height = 1): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas;
}

export function isSurface(source: unknown): source is HTMLCanvasElement | OffscreenCanvas {
  return (
    (typeof HTMLCanvasElement !== 'undefined' && source instanceof HTMLCanvasElement) ||
    (typeof OffscreenCanvas !== 'undefined' && source instanceof OffscreenCanvas)
  );
}

export function isPixelArray(source: unknown): source is ImageData {
  return typeof ImageData !== 'undefined' && source instanceof ImageData;
}

/** Width and height of any image source: an image element's natural size, else its own. */
export function getImageSize(image: CanvasImageSource | ImageData): { width: number; height: number } {
  if (typeof HTMLImageElement !== 'undefined' && image instanceof HTMLImageElement)
    return { width: image.naturalWidth, height: image.naturalHeight };
  const { width, height } = image as { width: number; height: number };
  return { width, height };
}

export function pixelsToSurface(
  pixels: ImageData,
  {
    canvasSize = pixels,
    offset = { x: 0, y: 0 },
  }: { canvasSize?: { width: number; height: number }; offset?: { x: number; y: number } } = {},
): HTMLCanvasElement {
  const canvas = createSurface(canvasSize.width, canvasSize.height);
  canvas.getContext('2d')!.putImageData(pixels, offset.x, offset.y);
  return canvas;
}

export function imageToSurface(image: CanvasImageSource): HTMLCanvasElement {
  const { width, height } = getImageSize(image);
  const canvas = createSurface(width, height);
  canvas.getContext('2d')!.drawImage(image, 0, 0);
  return canvas;
}

/** The surface itself, or a new one with the image on it. */
export const imageToCanvas = (image: HTMLCanvasElement | HTMLImageElement | ImageBitmap): HTMLCanvasElement =>
  image instanceof HTMLCanvasElement ? image : imageToSurface(image);
