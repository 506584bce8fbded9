interface Pixels {
  close(): void;
}

const waiting = new Map<object, Pixels>();

/**
 * Keeps the pixels of an image that a scene is about to show for the first time: were they decoded only in the frame that
 * needs them, a photograph would hold up the page.
 */
export function offerPixels(image: object, pixels: Pixels): void {
  waiting.get(image)?.close();
  waiting.set(image, pixels);
}

/** Who takes them has to close them. */
export function takePixels(image: object): Pixels | undefined {
  const pixels = waiting.get(image);
  waiting.delete(image);
  return pixels;
}
