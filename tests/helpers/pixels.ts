import { deflateSync, inflateSync } from 'node:zlib';
import { CanvasApp } from '../../src/canvas/q-canvas/canvas-app';
import { type ExtractOptions } from '../../src/canvas/contracts';
import { getMatrixWithin } from '../../src/canvas/model/element-transform';
import { GraphicsNode, SceneNode, SpriteNode } from '../../src/canvas/scene';
import { Bounds } from '../../src/geometry/bounds';
import { Matrix } from '../../src/geometry/matrix';
import type { PointLike } from '../../src/geometry/point';

/** What a page without a browser lacks: pictures that have pixels, and somebody who draws them. */
export interface Pixels {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

const ADDRESS = 'data:image/png;base64,';
const SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

const CHECKSUMS = Uint32Array.from({ length: 256 }, (_, n) => {
  for (let bit = 0; bit < 8; bit++) n = n & 1 ? 0xedb88320 ^ (n >>> 1) : n >>> 1;
  return n;
});
const checksum = (bytes: Uint8Array) =>
  ~bytes.reduce((sum, byte) => CHECKSUMS[(sum ^ byte) & 255]! ^ (sum >>> 8), 0xffffffff) >>> 0;

function chunk(name: string, content: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(name), content]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(content.length);
  sum.writeUInt32BE(checksum(body));
  return Buffer.concat([length, body, sum]);
}

export function toPng({ width, height, data }: Pixels): Buffer {
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width);
  head.writeUInt32BE(height, 4);
  head.set([8, 6], 8);
  const rows = Buffer.alloc(height * (width * 4 + 1));
  for (let row = 0; row < height; row++)
    rows.set(data.subarray(row * width * 4, (row + 1) * width * 4), row * (width * 4 + 1) + 1);
  const chunks = [chunk('IHDR', head), chunk('IDAT', deflateSync(rows, { level: 1 })), chunk('IEND', Buffer.alloc(0))];
  return Buffer.concat([SIGNATURE, ...chunks]);
}

export const toAddress = (pixels: Pixels): string => ADDRESS + toPng(pixels).toString('base64');
export const toFile = (pixels: Pixels): Blob => new Blob([new Uint8Array(toPng(pixels))], { type: 'image/png' });

/** Only pictures that `toAddress` has made. */
export const fromAddress = (address: string): Pixels | undefined =>
  address.startsWith(ADDRESS) ? fromFile(Buffer.from(address.slice(ADDRESS.length), 'base64')) : undefined;

function fromFile(file: Buffer): Pixels | undefined {
  if (file.length < 50 || !file.subarray(0, 8).equals(SIGNATURE)) return undefined;
  const [width, height, length] = [file.readUInt32BE(16), file.readUInt32BE(20), file.readUInt32BE(33)];
  const rows = inflateSync(file.subarray(41, 41 + length));
  const data = new Uint8ClampedArray(width * height * 4);
  for (let row = 0; row < height; row++)
    data.set(rows.subarray(row * (width * 4 + 1) + 1, (row + 1) * (width * 4 + 1)), row * width * 4);
  return { width, height, data };
}

const surfaces = new WeakMap<object, Pixels>();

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

type IsShown = (x: number, y: number) => boolean;

/** Lays a picture over another one, each pixel as it is nearest. */
function lay(target: Pixels, source: Pixels, place: Matrix, isShown: IsShown = () => true): void {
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

const INKS: Record<string, number> = { black: 0, white: 255 };

class Context {
  private matrix = new Matrix();
  private readonly saved: Matrix[] = [];
  fillStyle = '';
  globalCompositeOperation = 'source-over';
  constructor(readonly canvas: HTMLCanvasElement) {}
  translate = (x: number, y: number) => void (this.matrix = this.matrix.clone().append(new Matrix(1, 0, 0, 1, x, y)));
  scale = (x: number, y: number) => void (this.matrix = this.matrix.clone().append(new Matrix(x, 0, 0, y, 0, 0)));
  rotate = (angle: number) => {
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    this.matrix = this.matrix.clone().append(new Matrix(cos, sin, -sin, cos, 0, 0));
  };
  save = () => void this.saved.push(this.matrix);
  restore = () => void (this.matrix = this.saved.pop() ?? this.matrix);
  resetTransform = () => void (this.matrix = new Matrix());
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
  setTransform = (...values: [number, number, number, number, number, number]) =>
    void (this.matrix = new Matrix(...values));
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
  getImageData = (x: number, y: number, width: number, height: number) =>
    new ImageData(cut(pixelsOf(this.canvas), x, y, width, height).data as never, width, height);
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

const nothing = () => undefined;

const isFilledAt = (mask: SceneNode, place: PointLike): boolean =>
  mask.containsPoint(mask.worldTransform.applyInverse(place)) || mask.children.some(child => isFilledAt(child, place));

/** What a printer fills. */
function fill(target: Pixels, node: GraphicsNode, place: Matrix, isShown: IsShown): void {
  const shapes = node.graphicsData.filter(({ fillStyle }) => fillStyle.visible);
  if (!shapes.length || !node.fillTintAlpha) return;
  const box = new Bounds();
  for (const { shape } of shapes) shape.addToBounds(box, place);
  const back = place.clone().invert();
  const colour = [node.fillTint >> 16, (node.fillTint >> 8) & 255, node.fillTint & 255, 255];
  for (let y = Math.max(0, Math.floor(box.minY)); y < Math.min(target.height, box.maxY); y++)
    for (let x = Math.max(0, Math.floor(box.minX)); x < Math.min(target.width, box.maxX); x++) {
      const from = back.apply({ x: x + 0.5, y: y + 0.5 });
      if (shapes.some(({ shape }) => shape.contains(from.x, from.y)) && isShown(x + 0.5, y + 0.5))
        target.data.set(colour, (y * target.width + x) * 4);
    }
}

/** Each picture below a node, as it would be drawn, and what is filled for a printer. Lines have no pixels here. */
export function drawPictures(node: SceneNode, { region, resolution = 1 }: ExtractOptions = {}): HTMLCanvasElement {
  const { x, y, width, height } = region ?? node.getLocalBounds();
  const [columns, rows] = [width, height].map(side => Math.max(1, Math.round(side * resolution))) as [number, number];
  const canvas = Object.assign(document.createElement('canvas'), { width: columns, height: rows });
  const frame = new Matrix(columns / width, 0, 0, rows / height, (-x * columns) / width, (-y * rows) / height);
  const draw = (one: SceneNode, around: readonly SceneNode[]) => {
    if (!one.visible || one.isMask) return;
    const masks = one.mask ? [...around, one.mask] : around;
    const isShown: IsShown = (x, y) => {
      const place = node.worldTransform.apply(frame.applyInverse({ x, y }));
      return masks.every(mask => isFilledAt(mask, place));
    };
    const source = one instanceof SpriteNode && one.picture?.resource ? pixelsOf(one.picture.resource) : undefined;
    const place = () => frame.clone().append(one === node ? new Matrix() : getMatrixWithin(one, node));
    if (source && one instanceof SpriteNode) {
      const fit = new Matrix(one.contentWidth / source.width, 0, 0, one.contentHeight / source.height, 0, 0);
      lay(pixelsOf(canvas), source, place().append(fit), isShown);
    }
    if (one instanceof GraphicsNode && (one as { isPrintView?: boolean }).isPrintView)
      fill(pixelsOf(canvas), one, place(), isShown);
    for (const child of one.childrenInDrawingOrder()) draw(child, masks);
  };
  draw(node, []);
  return canvas;
}

export function givePixels(): void {
  globalThis.ImageData = class {
    readonly data: Uint8ClampedArray;
    readonly width: number;
    readonly height: number;
    constructor(first: Uint8ClampedArray | number, second: number, third?: number) {
      const isSize = typeof first === 'number';
      this.width = isSize ? first : second;
      this.height = isSize ? second : (third ?? first.length / 4 / second);
      this.data = isSize ? new Uint8ClampedArray(first * second * 4) : first;
    }
  } as never;
  const files = new Map<string, Blob>();
  URL.createObjectURL = file => {
    const address = `blob:http://localhost/${files.size}`;
    files.set(address, file as Blob);
    return address;
  };
  URL.revokeObjectURL = () => {};
  const contexts = new WeakMap<HTMLCanvasElement, unknown>();
  Object.assign(HTMLCanvasElement.prototype, {
    getContext(this: HTMLCanvasElement, kind: string) {
      if (kind !== '2d') return null;
      const context =
        contexts.get(this) ?? new Proxy(new Context(this), { get: (own, name) => Reflect.get(own, name) ?? nothing });
      contexts.set(this, context);
      return context;
    },
    toDataURL(this: HTMLCanvasElement) {
      return toAddress(pixelsOf(this));
    },
  });
  Object.defineProperties(HTMLImageElement.prototype, {
    src: {
      configurable: true,
      get: () => '',
      set(this: HTMLImageElement, address: string) {
        const show = (pixels?: Pixels) => {
          if (pixels) surfaces.set(this, pixels);
          queueMicrotask(() => this.dispatchEvent(new Event(pixels ? 'load' : 'error')));
        };
        const file = files.get(address);
        if (file) void file.arrayBuffer().then(content => show(fromFile(Buffer.from(content))));
        else show(fromAddress(address));
      },
    },
    complete: {
      configurable: true,
      get(this: HTMLImageElement) {
        return surfaces.has(this);
      },
    },
    naturalWidth: {
      configurable: true,
      get(this: HTMLImageElement) {
        return surfaces.get(this)?.width ?? 0;
      },
    },
    naturalHeight: {
      configurable: true,
      get(this: HTMLImageElement) {
        return surfaces.get(this)?.height ?? 0;
      },
    },
  });
  globalThis.createImageBitmap = (async (source: unknown) => {
    const { width, height, data } = pixelsOf(source);
    return { width, height, data: data.slice() };
  }) as never;
  CanvasApp.prototype.extract = drawPictures;
}
