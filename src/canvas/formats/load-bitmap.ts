import { BitmapElement } from '../model/bitmap';
import { decodeAhead } from '../model/bitmap/decoding';
import { blobToDataURL } from '../model/data-addresses';
import { getImageSize, imageToDataURL } from '../model/images';
import { registerResourceLoader } from './resource-loaders';

/** A picture that has been read from a file. */
export interface BitmapResource {
  source: HTMLImageElement | HTMLCanvasElement;
  /** What the source was loaded from. It is stored as it is; without it, the pixels are encoded. */
  file?: Blob;
  /** Millimetres; a pixel without a size is a 72nd of an inch. */
  width?: number;
  height?: number;
  format?: string;
  originId?: string;
  originSource?: string;
  extraChannels?: { id: string; value: { name: string; data: string }[] };
}

const PIXEL = 25.4 / 72;

registerResourceLoader('bitmap', async resource => {
  const { source, file, format = 'png', extraChannels, ...size } = resource as BitmapResource;
  const pixels = getImageSize(source);
  if (!pixels.width || !pixels.height) return { result: null };
  const { width = pixels.width * PIXEL, height = pixels.height * PIXEL } = size;
  const decoded = decodeAhead(source);
  const base64 = file ? await blobToDataURL(file) : imageToDataURL(source, { format });
  const bitmap = new BitmapElement(source, {
    base64,
    format,
    originWidth: pixels.width,
    originHeight: pixels.height,
    ...(extraChannels && { extraChannels }),
    scale: { x: width / pixels.width, y: height / pixels.height },
  });
  await decoded;
  return { result: bitmap };
});
