import { Bounds } from '@/geometry/bounds';
import type { Matrix } from '@/geometry/matrix';
import type { Rectangle } from '@/geometry/rectangle';

/** The box of all pixels that aren't fully transparent, by their top-left corners. */
export function getOpaquePixelBounds(
  imageData: Pick<ImageData, 'data' | 'width' | 'height'> | null | undefined,
  matrix?: Matrix,
): Rectangle {
  const bounds = new Bounds();
  if (!imageData) return bounds.getRectangle();
  const { data, width, height } = imageData;
  for (let y = 0; y < height; y++) {
    // The outermost pixels of a row bound all others, whatever the matrix.
    let left = 0;
    while (left < width && !data[(y * width + left) * 4 + 3]) left++;
    if (left === width) continue;
    let right = width - 1;
    while (!data[(y * width + right) * 4 + 3]) right--;
    bounds.addPoint({ x: left, y }, matrix);
    bounds.addPoint({ x: right, y }, matrix);
  }
  return bounds.getRectangle();
}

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

export function imageToCanvas(image: HTMLCanvasElement | HTMLImageElement | ImageBitmap): HTMLCanvasElement {
  if (image instanceof HTMLCanvasElement) return image;
  const { naturalWidth, naturalHeight } = image as HTMLImageElement;
  const canvas = document.createElement('canvas');
  canvas.width = naturalWidth || image.width;
  canvas.height = naturalHeight || image.height;
  canvas.getContext('2d')?.drawImage(image, 0, 0);
  return canvas;
}

export async function fetchArrayBuffer(url: string): Promise<ArrayBuffer> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`The data could not be read (${response.status})`);
  return response.arrayBuffer();
}

export async function fetchBytes(url: string): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await fetchArrayBuffer(url));
}

export interface InkChannel {
  width: number;
  height: number;
  /** One for each pixel; 0 is all of the ink. */
  bytes: Uint8Array<ArrayBuffer>;
}

export function extraChannelToImageData({ width, height, bytes }: InkChannel): ImageData {
  const imageData = new ImageData(width, height);
  const { data } = imageData;
  for (let i = 0; i < width * height; i++) {
    const value = bytes[i] ?? 255;
    data[i * 4] = data[i * 4 + 1] = data[i * 4 + 2] = value;
    data[i * 4 + 3] = 255 - value;
  }
  return imageData;
}

export interface FillOptions {
  canvas: HTMLCanvasElement;
  bgStyle?: string | CanvasGradient | CanvasPattern;
  style?: string | CanvasGradient | CanvasPattern;
}

/** Gives everything painted one colour, at its coverage, and another one to what is behind it. */
export function fillOpaquePixels({ canvas, bgStyle = 'white', style = 'black' }: FillOptions): {
  canvas: HTMLCanvasElement;
} {
  const context = canvas.getContext('2d');
  if (!context) return { canvas };
  context.save();
  context.resetTransform();
  for (const [operation, fill] of [
    ['source-in', style],
    ['destination-over', bgStyle],
  ] as const) {
    context.globalCompositeOperation = operation;
    context.fillStyle = fill;
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  context.restore();
  return { canvas };
}

export async function blobToDataURL(blob: Blob): Promise<string> {
  if ('toBase64' in Uint8Array.prototype)
    return bytesToDataURL(new Uint8Array(await blob.arrayBuffer()), blob.type || undefined);
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

/** Encodes the bytes that the array shows, not the whole buffer behind it. */
export async function bytesToDataURL(
  bytes: Uint8Array<ArrayBuffer> & { toBase64?(): string },
  type = 'application/octet-stream',
): Promise<string> {
  // Much quicker for large pictures, where the browser knows it.
  if (bytes.toBase64) return `data:${type};base64,${bytes.toBase64()}`;
  return blobToDataURL(new Blob([bytes], { type }));
}

/** A value of the page storage that was stored as JSON. */
export function readStoredJSON<T>(key: string): T | undefined {
  const text = globalThis.localStorage?.getItem(key);
  if (!text) return undefined;
  try {
    return JSON.parse(text) as T;
  } catch (error) {
    console.error('[ Storage ] parse value error:', error);
    return undefined;
  }
}
