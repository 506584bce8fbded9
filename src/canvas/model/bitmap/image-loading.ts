import { TOO_LARGE } from '@/protocol/file-requests';
import { HOST_PATHS } from '@/protocol/shell';
import { isImageDataURL } from '../images';
import { isEndless } from './drawing-work';

const LONGEST_LOAD = 60_000;

/** Four bytes for each are held at once. A file of some thousand bytes can say that it has more. */
const MOST_PIXELS = 2 ** 28;

/** Characters. The browser takes seconds for an image whose address holds tens of millions. */
const LONG_ADDRESS = 1e6;

/** The picture in a file or at an address, or an image element that is still loading, once it can be shown. */
export async function loadPicture(source: string | Blob | HTMLImageElement): Promise<HTMLImageElement> {
  const image = await toImage(source);
  if (isLoaded(image)) return image;
  await untilLoaded(image).finally(() => {
    if (files.has(image)) URL.revokeObjectURL(image.src);
  });
  if (image.naturalWidth * image.naturalHeight > MOST_PIXELS && !isDrawing(image)) throw new Error(TOO_LARGE);
  return image;
}

export function isLoaded(image: HTMLImageElement): boolean {
  return image.complete && image.naturalWidth > 0;
}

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

/** The files of images that weren't loaded from an address. */
const files = new WeakMap<HTMLImageElement, Blob>();

export const fileOf = (image: HTMLImageElement): Blob | undefined => files.get(image);

async function toImage(source: string | Blob | HTMLImageElement): Promise<HTMLImageElement> {
  if (source instanceof Blob) return imageOfFile(source);
  if (typeof source !== 'string') return source;
  const address = source.trim();
  // Beside data, only the application itself can be asked.
  if (address.startsWith('data:') && (await isEndless(address))) throw new Error('The drawing would never be done');
  return imageAt(source);
}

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

type ReadsBase64 = typeof Uint8Array & { fromBase64?(text: string): Uint8Array<ArrayBuffer> };

/** What an address itself holds; nothing when it's short, or somewhere else. */
function readLongAddress(address: string): Blob | undefined {
  const { fromBase64 } = Uint8Array as ReadsBase64;
  if (address.length < LONG_ADDRESS || !fromBase64) return undefined;
  const comma = address.indexOf(',');
  const [, type] = /^data:([^;]*);base64$/.exec(address.slice(0, Math.min(comma, 100))) ?? [];
  return type ? new Blob([fromBase64.call(Uint8Array, address.slice(comma + 1))], { type }) : undefined;
}

async function untilLoaded(image: HTMLImageElement): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const loaded = new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error('The picture could not be loaded'));
    image.addEventListener('load', () => resolve(), { once: true });
    image.addEventListener('error', fail, { once: true });
    // Exports and covers wait for pictures: a silent server must not hold up saving for ever.
    timer = setTimeout(fail, LONGEST_LOAD);
    if (image.complete && !image.naturalWidth && image.src) fail();
  });
  await loaded.finally(() => clearTimeout(timer));
}

/** Has no pixels of its own, and may be shown in any size. */
const isDrawing = (image: HTMLImageElement): boolean =>
  /^image\/svg/i.test(fileOf(image)?.type ?? '') || /^data:image\/svg/i.test(image.src.slice(0, 100));
