function untilLoaded(image: HTMLImageElement): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    // A broken image counts as complete, too.
    if (image.complete && image.naturalWidth) return resolve(image);
    image.addEventListener('load', () => resolve(image), { once: true });
    image.addEventListener(
      'error',
      event => {
        console.error('The image could not be loaded:', event);
        reject(new Error('The image could not be loaded'));
      },
      { once: true },
    );
  });
}

export function loadImg(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  const loaded = untilLoaded(image);
  image.src = url;
  return loaded;
}

/** Waits for an image given by its address or as a node; anything else is ready as it is. */
export async function awaitImage<T>(source: T | string | HTMLImageElement): Promise<T | HTMLImageElement> {
  if (typeof source === 'string') return loadImg(source);
  return source instanceof HTMLImageElement ? untilLoaded(source) : source;
}
