import { Matrix } from '../../src/geometry/matrix';
import type { Pixels } from './png';

/** Those of each canvas, and of each image that has loaded. */
export const surfaces = new WeakMap<object, Pixels>();

/** Of a canvas, a loaded image or plain pixels. */
export function pixelsOf(source: unknown): Pixels {
  const { width, height, data } = source as Partial<Pixels>;
  if (data) return source as Pixels;
  const known = surfaces.get(source as object);
  if (known && (known.width === width || !(source instanceof HTMLCanvasElement))) return known;
  const empty = { width: width!, height: height!, data: new Uint8ClampedArray(width! * height! * 4) };
  surfaces.set(source as object, empty);
  return empty;
}

export type IsShown = (x: number, y: number) => boolean;

/** Lays a picture over another one, each pixel as it is nearest. */
export function lay(target: Pixels, source: Pixels, place: Matrix, isShown: IsShown = () => true): void {
  const back = place.clone().invert();
  for (let y = 0; y < target.height; y++)
    for (let x = 0; x < target.width; x++) {
      const from = back.apply({ x: x + 0.5, y: y + 0.5 });
      const [column, row] = [Math.floor(from.x), Math.floor(from.y)];
      if (column < 0 || row < 0 || column >= source.width || row >= source.height) continue;
      const at = (row * source.width + column) * 4;
      if (source.data[at + 3] && isShown(x + 0.5, y + 0.5))
        target.data.set(source.data.subarray(at, at + 4), (y * target.width + x) * 4);
    }
}

/** The colours in which whole surfaces are filled. */
const INKS: Record<string, number> = { black: 0, white: 255 };

/** A canvas's context, as far as pictures need it. */
export class CanvasContext {
  private matrix = new Matrix();
  private readonly saved: Matrix[] = [];
  fillStyle = '';
  globalCompositeOperation = 'source-over';
  constructor(readonly canvas: HTMLCanvasElement) {}

  private transform(...values: [number, number, number, number, number, number]): void {
    this.matrix = this.matrix.clone().append(new Matrix(...values));
  }
  translate(x: number, y: number): void {
    this.transform(1, 0, 0, 1, x, y);
  }
  scale(x: number, y: number): void {
    this.transform(x, 0, 0, y, 0, 0);
  }
  rotate(angle: number): void {
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    this.transform(cos, sin, -sin, cos, 0, 0);
  }
  setTransform(...values: [number, number, number, number, number, number]): void {
    this.matrix = new Matrix(...values);
  }
  resetTransform(): void {
    this.matrix = new Matrix();
  }
  save(): void {
    this.saved.push(this.matrix);
  }
  restore(): void {
    this.matrix = this.saved.pop() ?? this.matrix;
  }

  /** Whole surfaces, as pictures of two colours are made. */
  fillRect(): void {
    const { data } = pixelsOf(this.canvas);
    const ink = INKS[this.fillStyle];
    const isWanted = { 'source-in': Boolean, 'destination-over': (alpha: number) => !alpha }[
      this.globalCompositeOperation
    ];
    if (ink === undefined || !isWanted) return;
    for (let at = 0; at < data.length; at += 4) if (isWanted(data[at + 3]!)) data.set([ink, ink, ink, 255], at);
  }
  drawImage(image: unknown, ...given: number[]): void {
    let source = pixelsOf(image);
    let [x, y, width = source.width, height = source.height] = given;
    if (given.length === 8) {
      source = cut(source, given[0]!, given[1]!, given[2]!, given[3]!);
      [x, y, width, height] = given.slice(4) as [number, number, number, number];
    }
    const fit = new Matrix(width / source.width, 0, 0, height / source.height, x, y);
    lay(pixelsOf(this.canvas), source, this.matrix.clone().append(fit));
  }
  getImageData(x: number, y: number, width: number, height: number): ImageData {
    return new ImageData(cut(pixelsOf(this.canvas), x, y, width, height).data as never, width, height);
  }
  putImageData(image: Pixels, x: number, y: number): void {
    lay(pixelsOf(this.canvas), image, new Matrix(1, 0, 0, 1, x, y));
  }
  clearRect(): void {
    pixelsOf(this.canvas).data.fill(0);
  }
}

function cut(source: Pixels, x: number, y: number, width: number, height: number): Pixels {
  const target = { width, height, data: new Uint8ClampedArray(width * height * 4) };
  lay(target, source, new Matrix(1, 0, 0, 1, -x, -y));
  return target;
}
