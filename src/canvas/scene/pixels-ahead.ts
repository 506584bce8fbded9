interface Pixels {
  readonly width: number;
  close(): void;
}

/** What a scene shows of an image at first. */
export interface PixelsAhead {
  pixels: Pixels;
  /** Brings all that the image has, where these are fewer. */
  loadAll?: () => Promise<Pixels>;
}

const waiting = new Map<object, PixelsAhead>();

/**
 * Keeps the pixels of an image that a scene is about to show for the first time: were they decoded only in the frame that
 * needs them, a photograph would hold up the page.
 */
export function offerPixels(image: object, ahead: PixelsAhead): void {
  waiting.get(image)?.pixels.close();
  waiting.set(image, ahead);
}

export const hasPixels = (image: object): boolean => waiting.has(image);

/** Who takes them has to close them. */
export function takePixels(image: object): PixelsAhead | undefined {
  const ahead = waiting.get(image);
  waiting.delete(image);
  return ahead;
}
