/** Milliseconds. A scene that is hidden may never ask for them. */
const PATIENCE = 5000;

const waiting = new Map<object, ImageBitmap>();

/**
 * Keeps the pixels of an image that a scene is about to show for the first time: were they decoded only in the frame that
 * needs them, a photograph would hold up the page.
 */
export function offerPixels(image: object, pixels: ImageBitmap): void {
  waiting.get(image)?.close();
  waiting.set(image, pixels);
  setTimeout(() => {
    if (waiting.get(image) === pixels) takePixels(image)!.close();
  }, PATIENCE);
}

/** Who takes them has to close them. */
export function takePixels(image: object): ImageBitmap | undefined {
  const pixels = waiting.get(image);
  waiting.delete(image);
  return pixels;
}
