import { clearAlike, floodClear } from '@/canvas/model/bitmap/kernels';
import { encodePicture } from '@/canvas/model/bitmap/picture-tasks';
import { createSurface, getImageSize } from '@/canvas/model/surface';
import type { PointLike } from '@/geometry/point';
import { PixelHistory } from '../studio/pixel-history';

/** Larger pictures are worked on in a reduced size; the result has all their pixels. */
const LARGEST_SIDE = 1920;
/** How much of what is taken away still shows through, beside the preview. */
const VEIL = 0.72;

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Brush {
  mode: 'erase' | 'restore';
  /** Diameter in pixels of the working size. */
  size: number;
  /** 0 is soft up to the middle, 1 has a sharp edge. */
  hardness: number;
}

/** A picture of which parts are taken away. The opacity of `mask` says what stays; all tools work on that one. */
export class CutoutPicture {
  readonly image: HTMLCanvasElement;
  readonly mask: HTMLCanvasElement;
  /** The whole picture, what goes veiled. */
  readonly original: HTMLCanvasElement;
  /** What stays. */
  readonly preview: HTMLCanvasElement;
  readonly #veil: HTMLCanvasElement;
  #history: PixelHistory;
  #stamp: { key: string; surface: HTMLCanvasElement } | undefined;

  constructor(
    readonly source: HTMLCanvasElement,
    readonly onHistory: (state: { canUndo: boolean; canRedo: boolean }) => void,
  ) {
    const scale = Math.min(1, LARGEST_SIDE / Math.max(source.width, source.height));
    const size = [source.width, source.height].map(side => Math.max(1, Math.round(side * scale))) as [number, number];
    this.image = createSurface(...size);
    this.image.getContext('2d')!.drawImage(source, 0, 0, ...size);
    this.mask = createSurface(...size);
    const context = this.mask.getContext('2d', { willReadFrequently: true })!;
    context.fillRect(0, 0, ...size);
    this.original = createSurface(...size);
    this.preview = createSurface(...size);
    this.#veil = createSurface(...size);
    this.#history = new PixelHistory(this.mask, onHistory);
    this.draw();
  }

  get #all(): Box {
    return { x: 0, y: 0, ...getImageSize(this.mask) };
  }
  get #maskContext(): CanvasRenderingContext2D {
    return this.mask.getContext('2d')!;
  }

  /** Brings both views up to date, within an area. */
  draw(area: Box = this.#all): void {
    const [x, y] = [Math.floor(area.x), Math.floor(area.y)];
    const [width, height] = [Math.ceil(area.x + area.width) - x, Math.ceil(area.y + area.height) - y];
    const paint = (surface: HTMLCanvasElement, steps: (context: CanvasRenderingContext2D) => void) => {
      const context = surface.getContext('2d')!;
      context.save();
      context.beginPath();
      context.rect(x, y, width, height);
      context.clip();
      context.clearRect(x, y, width, height);
      steps(context);
      context.restore();
    };
    paint(this.preview, context => {
      context.drawImage(this.image, 0, 0);
      context.globalCompositeOperation = 'destination-in';
      context.drawImage(this.mask, 0, 0);
    });
    paint(this.#veil, context => {
      context.fillStyle = '#fff';
      context.fillRect(x, y, width, height);
      context.globalCompositeOperation = 'destination-out';
      context.drawImage(this.mask, 0, 0);
    });
    paint(this.original, context => {
      context.drawImage(this.image, 0, 0);
      context.globalAlpha = VEIL;
      context.drawImage(this.#veil, 0, 0);
    });
  }

  // ---- tools

  /** Paints a soft line. The step ends with `commit`. */
  paint(brush: Brush, from: PointLike, to: PointLike): Box {
    const radius = Math.max(1, brush.size / 2);
    const stamp = this.#stampOf(radius, brush.hardness);
    const context = this.#maskContext;
    context.globalCompositeOperation = brush.mode === 'erase' ? 'destination-out' : 'source-over';
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    const count = Math.max(1, Math.ceil(length / (0.3 * radius)));
    for (let i = 1; i <= count; i++) {
      const [x, y] = [from.x + ((to.x - from.x) * i) / count, from.y + ((to.y - from.y) * i) / count];
      context.drawImage(stamp, x - radius, y - radius, 2 * radius, 2 * radius);
    }
    context.globalCompositeOperation = 'source-over';
    const area = {
      x: Math.min(from.x, to.x) - radius - 1,
      y: Math.min(from.y, to.y) - radius - 1,
      width: Math.abs(to.x - from.x) + 2 * radius + 2,
      height: Math.abs(to.y - from.y) + 2 * radius + 2,
    };
    this.draw(area);
    return area;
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

  /** Takes away what has the colour of a point: around it, or everywhere. */
  takeAwayColour({ x, y }: PointLike, tolerance: number, isContiguous: boolean): void {
    const { width, height } = this.mask;
    const [column, row] = [Math.floor(x), Math.floor(y)];
    if (column < 0 || row < 0 || column >= width || row >= height) return;
    const { data } = this.preview.getContext('2d')!.getImageData(0, 0, width, height);
    const before = data.slice();
    if (isContiguous) floodClear(data, width, height, column, row, tolerance);
    else clearAlike(data, row * width + column, tolerance);
    const mask = this.#maskContext.getImageData(0, 0, width, height);
    for (let i = 3; i < data.length; i += 4) if (before[i] && !data[i]) mask.data[i] = 0;
    this.#maskContext.putImageData(mask, 0, 0);
    this.commit();
  }

  /** Ends a step. */
  commit(area?: Box): void {
    if (this.#history.commit(area)) this.draw(area);
  }

  // ---- masks as pictures: white stays, black goes

  /** Keeps what both this mask and the present one keep. Without work on the present one, it becomes the first state. */
  applyMask(picture: CanvasImageSource): void {
    this.#intersect(picture);
    if (this.#history.canUndo) this.#history.commit();
    else this.#history = new PixelHistory(this.mask, this.onHistory);
    this.draw();
  }

  #intersect(picture: CanvasImageSource): void {
    const { width, height } = this.mask;
    const scratch = createSurface(width, height).getContext('2d', { willReadFrequently: true })!;
    scratch.drawImage(picture, 0, 0, width, height);
    const pixels = scratch.getImageData(0, 0, width, height);
    const { data } = pixels;
    for (let i = 0; i < data.length; i += 4) data[i + 3] = (data[i]! * data[i + 3]!) / 255;
    scratch.putImageData(pixels, 0, 0);
    const context = this.#maskContext;
    context.globalCompositeOperation = 'destination-in';
    context.drawImage(scratch.canvas, 0, 0);
    context.globalCompositeOperation = 'source-over';
  }

  /** Starts over from a mask, or from the whole picture. It can be undone. */
  reset(picture?: CanvasImageSource): void {
    this.#maskContext.fillRect(0, 0, this.mask.width, this.mask.height);
    if (picture) this.#intersect(picture);
    this.commit();
  }

  maskPicture(): HTMLCanvasElement {
    const { width, height } = this.mask;
    const context = createSurface(width, height).getContext('2d')!;
    context.drawImage(this.mask, 0, 0);
    context.globalCompositeOperation = 'source-in';
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
    context.globalCompositeOperation = 'destination-over';
    context.fillStyle = '#000';
    context.fillRect(0, 0, width, height);
    return context.canvas;
  }

  // ---- history and result

  undo(): void {
    if (this.#history.undo()) this.draw();
  }
  redo(): void {
    if (this.#history.redo()) this.draw();
  }

  /** What stays, with all pixels of the source. */
  async result(): Promise<string> {
    const { width, height } = this.source;
    const surface = createSurface(width, height);
    const context = surface.getContext('2d')!;
    context.drawImage(this.source, 0, 0);
    context.globalCompositeOperation = 'destination-in';
    context.drawImage(this.mask, 0, 0, width, height);
    return encodePicture(surface);
  }
}
