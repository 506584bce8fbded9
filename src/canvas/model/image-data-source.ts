import { imageToSurface, isPixelArray, isSurface, pixelsToSurface } from './surface';

/** One image, given as an address, pixels, a drawing surface or an image element, in whichever form is asked for. */
export class ImageDataSource {
  constructor(public data: string | ImageData | HTMLCanvasElement | HTMLImageElement) {}

  /** The text itself, else a PNG data URL. */
  toString(): string {
    return typeof this.data === 'string' ? this.data : this.toCanvas().toDataURL('image/png', 1);
  }

  toCanvas(): HTMLCanvasElement {
    const { data } = this;
    if (isSurface(data)) return data as HTMLCanvasElement;
    return isPixelArray(data) ? pixelsToSurface(data) : imageToSurface(this.toImageSource());
  }

  /** An image of a text only begins to load here. */
  toImageSource(): HTMLCanvasElement | HTMLImageElement {
    const { data } = this;
    if (typeof data === 'string') {
      const image = new Image();
      image.src = data;
      return image;
    }
    return isPixelArray(data) ? pixelsToSurface(data) : data;
  }
}
