import { cutInks, type ExtraChannels } from '@/canvas/model/bitmap/ink';
import { encodePicture } from '@/canvas/model/bitmap/picture-tasks';
import { createSurface, getImageSize, pixelsToSurface } from '@/canvas/model/surface';
import type { PointLike } from '@/geometry/point';
import { PixelHistory } from '../studio/pixel-history';

/** Larger pictures are worked on in a reduced size; the result has all their pixels. */
const LARGEST_SIDE = 1920;

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface Brush {
  mode: 'erase' | 'restore';
  /** Diameter in pixels of the working size. */
  size: number;
  /** 0 is soft up to the middle, 1 has a sharp edge. */
  hardness: number;
}

interface CanvasOptions {
  originalImg: HTMLCanvasElement;
  /** The same in the working size. */
  img: HTMLCanvasElement;
  watchHistoryChange(state: { canUndo: boolean; canRedo: boolean }): void;
}

export function compressImage(image: HTMLCanvasElement): HTMLCanvasElement {
  const scale = Math.min(1, LARGEST_SIDE / Math.max(image.width, image.height));
  if (scale === 1) return image;
  const surface = createSurface(Math.max(1, Math.round(image.width * scale)), Math.round(image.height * scale) || 1);
  surface.getContext('2d')!.drawImage(image, 0, 0, surface.width, surface.height);
  return surface;
}

/** Of a mask's picture, white on black: its brightness as opacity. */
export function readMask(picture: CanvasImageSource, { width, height }: HTMLCanvasElement): ImageData {
  const context = createSurface(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0, width, height);
  const pixels = context.getImageData(0, 0, width, height);
  const { data } = pixels;
  for (let i = 0; i < data.length; i += 4) {
    data[i + 3] = (data[i] * data[i + 3]) / 255;
    data[i] = data[i + 1] = data[i + 2] = 0;
  }
  return pixels;
}

/** Draws an area of a surface anew. */
export function drawArea(
  surface: HTMLCanvasElement,
  { x, y, width, height }: Box,
  draw: (context: CanvasRenderingContext2D) => void,
): void {
  const context = surface.getContext('2d')!;
  context.save();
  context.beginPath();
  context.rect(x, y, width, height);
  context.clip();
  context.clearRect(x, y, width, height);
  draw(context);
  context.restore();
}

/** A picture of which parts are taken away. The opacity of `mask` says what stays; all tools work on that one. */
export class BaseCanvas {
  protected readonly img: HTMLCanvasElement;
  protected readonly mask: HTMLCanvasElement;
  protected readonly maskContext: CanvasRenderingContext2D;
  /** What stays. */
  readonly previewCanvas: HTMLCanvasElement;
  #history!: PixelHistory;
  #stamp: { key: string; surface: HTMLCanvasElement } | undefined;

  /** Shows nothing before `init`. */
  constructor(protected readonly options: CanvasOptions) {
    this.img = options.img;
    const { width, height } = this.img;
    this.mask = createSurface(width, height);
    this.maskContext = this.mask.getContext('2d', { willReadFrequently: true })!;
    this.maskContext.fillRect(0, 0, width, height);
    this.previewCanvas = createSurface(width, height);
  }

  protected get maskData(): ImageData {
    return this.maskContext.getImageData(0, 0, this.mask.width, this.mask.height);
  }

  /** Takes away what the mask does. The history begins there. */
  init(mask?: ImageData): void {
    if (mask) {
      this.maskContext.globalCompositeOperation = 'destination-in';
      this.maskContext.drawImage(pixelsToSurface(mask), 0, 0);
      this.maskContext.globalCompositeOperation = 'source-over';
    }
    this.#history = new PixelHistory(this.mask, this.options.watchHistoryChange);
    this.reDraw();
  }

  protected get all(): Box {
    return { x: 0, y: 0, ...getImageSize(this.mask) };
  }

  reDraw(area = this.all): void {
    drawArea(this.previewCanvas, area, context => {
      context.drawImage(this.img, 0, 0);
      context.globalCompositeOperation = 'destination-in';
      context.drawImage(this.mask, 0, 0);
    });
  }

  /** Paints a soft line. The step ends with `commit`. */
  brushMask({ mode, size, hardness }: Brush, from: PointLike, to: PointLike): void {
    const radius = Math.max(1, size / 2);
    const stamp = this.#stampOf(radius, hardness);
    const context = this.maskContext;
    context.globalCompositeOperation = mode === 'erase' ? 'destination-out' : 'source-over';
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    const count = Math.max(1, Math.ceil(length / (0.3 * radius)));
    for (let i = 1; i <= count; i++) {
      const [x, y] = [from.x + ((to.x - from.x) * i) / count, from.y + ((to.y - from.y) * i) / count];
      context.drawImage(stamp, x - radius, y - radius, 2 * radius, 2 * radius);
    }
    context.globalCompositeOperation = 'source-over';
    const [left, top] = [Math.min(from.x, to.x), Math.min(from.y, to.y)].map(side => Math.floor(side - radius) - 1);
    const [right, bottom] = [Math.max(from.x, to.x), Math.max(from.y, to.y)].map(side => Math.ceil(side + radius) + 1);
    this.reDraw({ x: left, y: top, width: right - left, height: bottom - top });
  }

  #stampOf(radius: number, hardness: number): HTMLCanvasElement {
    const key = `${radius} ${hardness}`;
    if (this.#stamp?.key === key) return this.#stamp.surface;
    const side = Math.ceil(2 * radius);
    const surface = createSurface(side, side);
    const context = surface.getContext('2d')!;
    const middle = side / 2;
    const inner = middle * Math.min(0.98, Math.max(0, hardness));
    const gradient = context.createRadialGradient(middle, middle, inner, middle, middle, middle);
    gradient.addColorStop(0, '#000');
    gradient.addColorStop(1, 'rgb(0 0 0 / 0%)');
    context.fillStyle = gradient;
    context.fillRect(0, 0, side, side);
    this.#stamp = { key, surface };
    return surface;
  }

  // ---- history

  get isChanged(): boolean {
    return this.#history.isChanged;
  }

  /** Ends a step, unless it has changed nothing. */
  commit(): void {
    this.#history.commit();
  }
  undo(): void {
    if (this.#history.undo()) this.reDraw();
  }
  redo(): void {
    if (this.#history.redo()) this.reDraw();
  }

  // ---- result

  /** What stays, with all pixels of the original. */
  getResult(): Promise<string> {
    const { originalImg } = this.options;
    const { width, height } = originalImg;
    const context = createSurface(width, height).getContext('2d')!;
    context.drawImage(originalImg, 0, 0);
    context.globalCompositeOperation = 'destination-in';
    context.drawImage(this.mask, 0, 0, width, height);
    return encodePicture(context.canvas);
  }

  /** The picture's own ink goes with it. A file may want some where it has no colour, so the mask alone counts. */
  getResultInk(whole: unknown): Promise<ExtraChannels> {
    return cutInks(whole, this.options.originalImg, this.mask);
  }

  /** White stays, black goes. */
  getResultMask(): Promise<string> {
    const { width, height } = this.mask;
    const context = createSurface(width, height).getContext('2d')!;
    context.drawImage(this.mask, 0, 0);
    context.globalCompositeOperation = 'source-in';
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
    context.globalCompositeOperation = 'destination-over';
    context.fillStyle = '#000';
    context.fillRect(0, 0, width, height);
    return encodePicture(context.canvas);
  }
}
