import type { Size } from '@/geometry/sizes';
import { TOO_LARGE } from '@/protocol/file-requests';
import { HOST_PATHS } from '@/protocol/shell';
import { Picture } from '../../scene';
import { offerPixels, takePixels } from '../../scene/pixels-ahead';
import { getImageSize, isImageDataURL } from '../images';
import { isEndless } from './drawing-work';
import { resizeBitmap } from './picture-workers';

const LONGEST_LOAD = 60_000;

/** Four bytes for each are held at once. A file of some thousand bytes can say that it has more. */
const MOST_PIXELS = 2 ** 28;

/**
 * Records come from files and other people: a picture must not make the page ask any address they like, nor show files of
 * this computer. What lies in the user's own storage comes through the host, and is data by then.
 */
export function isTrustedPicture(address: string): boolean {
  if (isImageDataURL(address) || address.startsWith('blob:')) return true;
  try {
    const { protocol, origin, pathname } = new URL(address, document.baseURI);
    const isFromHost = Object.values(HOST_PATHS).some(path => pathname.startsWith(path));
    return /^https?:$/.test(protocol) && origin === location.origin && !isFromHost;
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

/** The files of images that weren't loaded from an address. */
const files = new WeakMap<HTMLImageElement, Blob>();

function imageOfFile(file: Blob): HTMLImageElement {
  const image = new Image();
  files.set(image, file);
  image.src = URL.createObjectURL(file);
  return image;
}

function imageAt(address: string): HTMLImageElement {
  if (!isTrustedPicture(address)) throw new Error(`Pictures can't be loaded from ${address.slice(0, 100)}`);
  const file = readLongAddress(address);
  if (file) return imageOfFile(file);
  const image = new Image();
  // Without it, the pixels of another origin can be shown but not read.
  if (!address.startsWith('data:')) image.crossOrigin = 'anonymous';
  image.src = address.trim();
  return image;
}

/** Has no pixels of its own, and may be shown in any size. */
const isDrawing = (image: HTMLImageElement): boolean =>
  /^image\/svg/i.test(files.get(image)?.type ?? '') || /^data:image\/svg/i.test(image.src.slice(0, 100));

/** The picture in a file or at an address, or an image element that is still loading, once it can be shown. */
export async function loadPicture(source: string | Blob | HTMLImageElement): Promise<HTMLImageElement> {
  let image = source as HTMLImageElement;
  if (typeof source === 'string') {
    const address = source.trim();
    // Beside data, only the application itself can be asked.
    if (address.startsWith('data:') && (await isEndless(address))) throw new Error('The drawing would never be done');
    image = imageAt(source);
  } else if (source instanceof Blob) image = imageOfFile(source);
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
  if (image.naturalWidth * image.naturalHeight > MOST_PIXELS && !isDrawing(image)) throw new Error(TOO_LARGE);
  return image;
}

/** Smaller ones are there at once. */
const MANY_PIXELS = 2e6;

export const isHeavy = (image: PictureSource): boolean => {
  const { width, height } = getImageSize(image);
  return width * height >= MANY_PIXELS;
};

type PictureSource = HTMLImageElement | HTMLCanvasElement | ImageBitmap | ImageData;

/**
 * The pixels of a picture, decoded beside the page: a photograph read from its image element holds it up for a quarter
 * of a second.
 */
export async function toBitmap(source: PictureSource, size?: ImageBitmapOptions): Promise<ImageBitmap> {
  // The browser decodes elsewhere, but makes the picture smaller on the page that asks.
  if (size && isHeavy(source)) return resizeBitmap(await toBitmap(source), size);
  if (source instanceof HTMLImageElement)
    try {
      const file = files.get(source) ?? (await (await fetch(source.src)).blob());
      return await createImageBitmap(file, size);
    } catch {
      // Drawings have no pixels of their own: the image element makes them.
    }
  return createImageBitmap(source, size);
}

const SCREENFUL = 4e6;
/** Milliseconds. A canvas that is hidden may never ask for the pixels. */
const PATIENCE = 5000;

const isDecodedAhead = (source: unknown): source is HTMLImageElement | ImageBitmap =>
  source instanceof HTMLImageElement || source instanceof ImageBitmap;

const decoding = new WeakMap<object, Promise<void>>();

/**
 * Readies a picture for the frame that is about to show it. Of a photograph, the graphics card first gets no more pixels
 * than a screen has: all of them would stop the page for up to a second.
 */
export async function decodeAhead(image: unknown): Promise<void> {
  if (!isDecodedAhead(image) || !isHeavy(image)) return;
  const { width, height } = getImageSize(image);
  const pixels = width * height;
  if (!decoding.has(image)) decoding.set(image, decode(image, pixels));
  await decoding.get(image);
}

async function decode(image: HTMLImageElement | ImageBitmap, pixels: number): Promise<void> {
  try {
    const isReduced = pixels > SCREENFUL * 2;
    const resizeWidth = Math.round(getImageSize(image).width * Math.sqrt(SCREENFUL / pixels));
    offerPixels(image, {
      pixels: await toBitmap(image, isReduced ? { resizeWidth, resizeQuality: 'medium' } : undefined),
      loadAll: isReduced ? () => toBitmap(image) : undefined,
    });
  } catch (error) {
    console.warn('The picture could not be decoded ahead:', error);
  }
  setTimeout(() => {
    decoding.delete(image);
    takePixels(image)?.pixels.close();
  }, PATIENCE);
}

/** For a node of a scene, which decodes a large one beside the page. */
export const createPicture = (source: CanvasImageSource | null, { width, height }: Size): Picture =>
  new Picture(source, width, height, isDecodedAhead(source) && isHeavy(source) ? decodeAhead : undefined);
