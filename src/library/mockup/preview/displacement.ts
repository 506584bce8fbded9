import { MOCKUP_PREVIEW_CONFIG } from '@/canvas/defaults';
import { createSurface, getImageSize, imageToSurface, pixelsToSurface } from '@/canvas/model/surface';
import { readRelief, softenGreys } from '@/geometry/photo-relief';

export interface Displacement {
  canvas: HTMLCanvasElement;
  /** Grey level, 0 to 1, that moves nothing. */
  mastValue: number;
}

/** The relief of a product from the light on it. What surrounds the product is flat, so its edge moves nothing either. */
export function createDisplacementImg(image: CanvasImageSource | null | undefined): Displacement {
  if (!image) {
    console.warn('createDisplacementImg: img is required');
    return { canvas: createSurface(), mastValue: 0 };
  }
  const { width, height } = getImageSize(image);
  const pixels = imageToSurface(image).getContext('2d')!.getImageData(0, 0, width, height);
  const { data } = pixels;
  const { greys, level } = readRelief(data);
  const {
    displacementGaussianBlurEnabled: isSoft,
    displacementGaussianBlurSize: size,
    displacementGaussianBlurSigma: sigma,
  } = MOCKUP_PREVIEW_CONFIG;
  const relief = isSoft ? softenGreys(greys, width, { size, sigma }) : greys;
  for (let i = 0; i < relief.length; i++) {
    data.fill(relief[i], i * 4, i * 4 + 3);
    data[i * 4 + 3] = 255;
  }
  return { canvas: pixelsToSurface(pixels), mastValue: level / 255 };
}
