import { offerPixels, takePixels } from '../../scene/pixels-ahead';
import { isImageDataURL } from '../images';

const LONGEST_LOAD = 60_000;

/** Origins, besides the page's own, from which pictures may come: the user's cloud storage. The page fills it. */
export const PICTURE_ORIGINS = new Set<string>();

/** Records come from files and other people: a picture must not make the page ask any address they like. */
export function isTrustedPicture(address: string): boolean {
  if (isImageDataURL(address) || address.startsWith('blob:')) return true;
  try {
    const { protocol, origin } = new URL(address, document.baseURI);
    return /^https?:$/.test(protocol) && (origin === location.origin || PICTURE_ORIGINS.has(origin));
  } catch {
    return false;
  }
}

export function isLoaded(image: HTMLImageElement): boolean {
  return image.complete && image.naturalWidth > 0;
}

/** Characters. The browser takes seconds for an image whose address holds tens of millions. */
const LONG_ADDRESS = 1e6;

type ReadsBase64 = typeof Uint8Array & { fromBase64?(text: string): Uint8Array<ArrayBuffer> };

/** What an address itself holds; nothing when it's short, or somewhere else. */
function readLongAddress(address: string): Blob | undefined {
  const { fromBase64 } = Uint8Array as ReadsBase64;
  if (address.length < LONG_ADDRESS || !fromBase64) return undefined;
  const comma = address.indexOf(',');
  const [, type] = /^data:([^;]*);base64$/.exec(address.slice(0, Math.min(comma, 100))) ?? [];
  return type ? new Blob([fromBase64.call(Uint8Array, address.slice(comma + 1))], { type }) : undefined;
}

/** The files of images whose addresses were too long to be given to them. */
const files = new WeakMap<HTMLImageElement, Blob>();

/** The picture at an address, or an image element that is still loading, once its pixels are there. */
export async function loadPicture(source: string | HTMLImageElement): Promise<HTMLImageElement> {
  let image: HTMLImageElement;
  if (typeof source === 'string') {
    if (!isTrustedPicture(source)) throw new Error(`Pictures can't be loaded from ${source.slice(0, 100)}`);
    image = new Image();
    // Without it, the pixels of another origin can be shown but not read.
    if (!source.startsWith('data:')) image.crossOrigin = 'anonymous';
    const file = readLongAddress(source);
    if (file) files.set(image, file);
    image.src = file ? URL.createObjectURL(file) : source.trim();
  } else image = source;
  if (isLoaded(image)) return image;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const loaded = new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error('The picture could not be loaded'));
    image.addEventListener('load', () => resolve(), { once: true });
    image.addEventListener('error', fail, { once: true });
    // Exports and covers wait for pictures: a silent server must not hold up saving for ever.
    timer = setTimeout(fail, LONGEST_LOAD);
    if (image.complete && !image.naturalWidth && image.src) fail();
  });
  await loaded.finally(() => {
    clearTimeout(timer);
    if (files.has(image)) URL.revokeObjectURL(image.src);
  });
  return image;
}

/**
 * The pixels of a picture, decoded beside the page: a photograph read from its image element holds it up for a quarter
 * of a second.
 */
export async function toBitmap(
  source: HTMLImageElement | HTMLCanvasElement | ImageBitmap | ImageData,
  options?: ImageBitmapOptions,
): Promise<ImageBitmap> {
  if (source instanceof HTMLImageElement)
    try {
      const file = files.get(source) ?? (await (await fetch(source.src)).blob());
      return await createImageBitmap(file, options);
    } catch {
      // Drawings have no pixels of their own: the image element makes them.
    }
  return createImageBitmap(source, options);
}

/** Smaller ones are there at once. */
const MANY_PIXELS = 2e6;
/** Milliseconds. A canvas that is hidden may never ask for the pixels. */
const PATIENCE = 5000;

/** Readies a picture for the frame that is about to show it. */
export async function decodeAhead(image: unknown): Promise<void> {
  if (!(image instanceof HTMLImageElement) || image.naturalWidth * image.naturalHeight < MANY_PIXELS) return;
  try {
    offerPixels(image, await toBitmap(image));
    setTimeout(() => takePixels(image)?.close(), PATIENCE);
  } catch (error) {
    console.warn('The picture could not be decoded ahead:', error);
  }
}
