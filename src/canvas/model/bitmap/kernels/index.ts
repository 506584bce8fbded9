import { brightness, contrast, hueShift, invert, levels, saturation, sharpness, temperature } from './adjustments';
import { binary, comic, sketch } from './drawing-effects';
import { halftone } from './halftone';
import type { PixelImage } from './pixels';
import { dotScreen, emboss } from './screen-effects';

export * from './adjustments';
export * from './blur';
export * from './colour';
export * from './drawing-effects';
export * from './flood-clear';
export * from './halftone';
export * from './halftone-dots';
export * from './pixels';
export * from './screen-effects';

/** May write into the given pixels. */
export type Kernel = (data: Uint8ClampedArray, width: number, height: number, parameter: any) => PixelImage;

/** By the name of the step in which a picture's settings ask for them. */
export const KERNELS: Record<string, Kernel> = {
  grayValue: levels,
  colorInverted: invert,
  sharpness,
  brightness,
  contrast,
  saturation,
  temperature,
  tone: hueShift,
  comic,
  sketch,
  binary,
  halftone,
  dot: dotScreen,
  emboss,
};

export interface EffectStep {
  type: string;
  params: unknown;
}

/** Runs a picture through its steps; the given pixels stay as they are. */
export function applySteps({ data, width, height }: PixelImage, steps: EffectStep[]): PixelImage {
  let image: PixelImage = { data: new Uint8ClampedArray(data), width, height };
  for (const { type, params } of steps) {
    const kernel = Object.hasOwn(KERNELS, type) ? KERNELS[type] : undefined;
    if (kernel) image = kernel(image.data, width, height, params);
  }
  return image;
}
