/*
 * Draws the dots computed in `./halftone-dots` on an offscreen canvas and reads the pixels back.
 * One way lays the dots over each other on a single sheet, the other gives a separate sheet to
 * each ink. Grids and colours are matched by index, in the order cyan, magenta, yellow, black.
 */
import { rgbToCmyk } from './colour';
import { cmykDots, type Dot, grayDots } from './halftone-dots';
import { mapToGray, type PixelImage } from './pixels';

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Circles of one path; no path may grow without bound. */
const CIRCLES_A_PATH = 50_001;

function drawDots(context: Context, dots: Dot[], colour: string): void {
  // Takes the darker value of each channel, so cyan over yellow gives green and the order of the
  // inks doesn't matter.
  context.globalCompositeOperation = 'darken';
  context.fillStyle = colour;
  context.beginPath();
  dots.forEach(({ x, y, radius }, index) => {
    if (radius > 0) {
      // Without this, arc would join the circle to the end of the one before it with a straight
      // line.
      context.moveTo(x + radius, y);
      context.arc(x, y, radius, 0, Math.PI * 2);
    }
    if ((index + 1) % CIRCLES_A_PATH) return;
    context.fill();
    context.beginPath();
  });
  // Paints what is left since the last full path.
  context.fill();
}

function surfaceOf({ data, width, height }: PixelImage): Context {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.putImageData(new ImageData(data as Uint8ClampedArray<ArrayBuffer>, width, height), 0, 0);
  return context;
}

export interface HalftoneSettings {
  radius?: number;
  angle?: number;
  /** "gray" for black dots, anything else for four inks. */
  strategy?: string;
}

const INKS = ['rgb(0, 255, 255)', 'rgb(255, 0, 255)', 'rgb(255, 255, 0)', 'rgb(0, 0, 0)'];

export function halftone(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  { radius = 10, angle = 45, strategy = 'gray' }: HalftoneSettings = {},
): PixelImage {
  const paper = new Uint8ClampedArray(data.length).fill(255);
  // The paper is white but as transparent as the picture.
  for (let i = 3; i < data.length; i += 4) paper[i] = data[i];
  const context = surfaceOf({ data: paper, width, height });
  // The angle counts for gray dots alone; cmykDots sets its own.
  if (strategy === 'gray') drawDots(context, grayDots(data, width, height, radius, angle)[0], INKS[3]);
  else cmykDots(data, width, height, radius).forEach((dots, ink) => drawDots(context, dots, INKS[ink]));
  return context.getImageData(0, 0, width, height);
}

/** One picture for each ink (C, M, Y, K): its dots in black on white, or without a halftone its amount as a gray. */
export function separateCMYKLayers(
  { data, width, height }: PixelImage,
  { hasHalftone = false, radius = 10 }: { hasHalftone?: boolean; radius?: number } = {},
): PixelImage[] {
  // The two kinds of layer run opposite ways: in dots black is ink, while in the plain amounts 255
  // is all of the ink. Both are opaque and take no notice of the picture's alpha.
  if (hasHalftone)
    return cmykDots(data, width, height, radius).map(dots => {
      const context = surfaceOf({ data: new Uint8ClampedArray(data.length).fill(255), width, height });
      drawDots(context, dots, 'rgb(0, 0, 0)');
      return context.getImageData(0, 0, width, height);
    });
  return [0, 1, 2, 3].map(ink =>
    mapToGray(new Uint8ClampedArray(data.length).fill(255), width, height, (_r, _g, _b, pixel) => {
      // Reads the picture itself; the white pixels handed to mapToGray merely provide the size and
      // an opaque alpha.
      const i = pixel * 4;
      return rgbToCmyk(data[i], data[i + 1], data[i + 2])[ink] * 255;
    }),
  );
}
