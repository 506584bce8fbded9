import { fitSizeTo } from '@/geometry/sizes';
import { loadImg } from './load-image';
import { createSurface, getImageSize, imageToSurface, isSurface } from './surface';

export { getImageSize };

/** JPEG for the formats "jpg" and "jpeg", else PNG. */
export function imageToDataURL(image: HTMLCanvasElement | HTMLImageElement, { format = '' } = {}): string {
  const surface = isSurface(image) ? (image as HTMLCanvasElement) : imageToSurface(image);
  return surface.toDataURL(/jpe?g$/i.test(format) ? 'image/jpeg' : 'image/png', 1);
}

export function isImageDataURL(text: string): boolean {
  return /^data:(img|image)\//.test(text.trim());
}

// ---- sizes that the graphics device takes

let configuredMaximum: number | undefined;
let deviceMaximum: number | undefined;

function readDeviceMaximum(): number {
  if (typeof document === 'undefined') return Infinity;
  const canvas = createSurface();
  const gl = canvas.getContext('webgl2') ?? canvas.getContext('webgl');
  if (!gl) return Infinity;
  const size = gl.getParameter(gl.MAX_TEXTURE_SIZE) as number;
  // A page can hold only a few contexts.
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  return size;
}

/** Infinity when nothing sets a limit. */
export function getMaxTextureSize(): number {
  deviceMaximum ??= readDeviceMaximum();
  const limits = [configuredMaximum, deviceMaximum].filter(size => size !== undefined && size > 0) as number[];
  return Math.min(Infinity, ...limits);
}

function fitsTexture(image: CanvasImageSource | ImageData): boolean {
  const { width, height } = getImageSize(image);
  return Math.max(width, height) <= getMaxTextureSize();
}

/** The image itself, or a smaller copy when the device can't hold it. */
export function limitImage<T extends CanvasImageSource>(image: T): T | HTMLCanvasElement {
  if (fitsTexture(image)) return image;
  const maximum = getMaxTextureSize();
  const size = getImageSize(image);
  const fitted = fitSizeTo(size, { width: maximum, height: maximum });
  const canvas = createSurface(Math.floor(fitted.width), Math.floor(fitted.height));
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas;
}

// ---- SVG as a picture

/** An image of SVG text or of a blob. Its `src` is an object address: release it after use. */
export function loadSvgAsImage(svg: string | Blob): Promise<HTMLImageElement> {
  const blob = typeof svg === 'string' ? new Blob([svg], { type: 'image/svg+xml' }) : svg;
  const url = URL.createObjectURL(blob);
  return loadImg(url).catch(error => {
    URL.revokeObjectURL(url);
    throw error;
  });
}

/** Draws the SVG unscaled from its top-left corner; what exceeds the maxima is cut. */
export async function rasterizeSvg(
  svg: string | Blob,
  maxWidth = Infinity,
  maxHeight = Infinity,
): Promise<HTMLCanvasElement> {
  const image = await loadSvgAsImage(svg);
  try {
    const canvas = createSurface(Math.min(image.width, maxWidth), Math.min(image.height, maxHeight));
    canvas.getContext('2d')!.drawImage(image, 0, 0);
    return canvas;
  } finally {
    URL.revokeObjectURL(image.src);
  }
}
