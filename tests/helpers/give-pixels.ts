import { CanvasApp } from '../../src/canvas/q-canvas/canvas-app';
import { CanvasContext, pixelsOf, surfaces } from './canvas-context';
import { drawPictures } from './draw-pictures';
import { fromAddress, fromPng, type Pixels, toAddress } from './png';

const nothing = () => undefined;

/** What a page without a browser lacks: pictures that have pixels, and somebody who draws them. */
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
      // What it doesn't know does nothing.
      const get = (own: CanvasContext, name: string | symbol) => Reflect.get(own, name) ?? nothing;
      const context = contexts.get(this) ?? new Proxy(new CanvasContext(this), { get });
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
        if (file) void file.arrayBuffer().then(content => show(fromPng(Buffer.from(content))));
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
