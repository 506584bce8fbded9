import type { RectangleLike } from '@/geometry/rectangle';
import type { SceneElement } from '../contracts';
import { drawInkOf } from '../formats/print-image/bitmap-inks';
import type { BitmapElement } from '../model/bitmap';
import { type ExtraChannels, inksOf } from '../model/bitmap/ink';
import { bytesToDataURL } from '../model/data-addresses';
import { createSurface } from '../model/surface';
import type { EditablePicture } from './image-process';
import type { QCanvas } from './q-canvas';

/** Rows that are read at once: a photograph has hundreds of megabytes. */
const BAND = 256;

export interface OwnInk {
  name: string;
  surface: HTMLCanvasElement;
}

/** The inks that a bitmap has besides its colours, laid on a picture that was made of it: opaque is all of the ink. */
export async function layInks(canvas: QCanvas, bitmap: SceneElement, picture: EditablePicture): Promise<OwnInk[]> {
  const inks: OwnInk[] = [];
  const { surface, place } = picture;
  for (const { name } of inksOf((bitmap as SceneElement & BitmapElement).extraChannels)) {
    const context = createSurface(surface.width, surface.height).getContext('2d', { willReadFrequently: true })!;
    context.scale(surface.width / place.width, surface.height / place.height);
    context.translate(-place.x, -place.y);
    if (await drawInkOf(canvas, context, bitmap, name)) inks.push({ name, surface: context.canvas });
  }
  const whole = canvas.getDisplaysBounds([bitmap]);
  const isCropped = (['x', 'y', 'width', 'height'] as const).some(side => place[side] !== whole[side]);
  const former = inks.length && !isCropped ? await canvas.takePicture(bitmap.id) : undefined;
  if (former) for (const ink of inks) eraseInk(ink.surface, former.surface, surface);
  return inks;
}

/** What was erased has no ink any more. Where there was no colour before, a file may want ink all the same. */
function eraseInk(ink: HTMLCanvasElement, before: HTMLCanvasElement, after: HTMLCanvasElement): void {
  const { width, height } = ink;
  const contexts = [ink, before, after].map(surface => surface.getContext('2d', { willReadFrequently: true })!);
  for (let y = 0; y < height; y += BAND) {
    const bands = contexts.map(context => context.getImageData(0, y, width, Math.min(BAND, height - y)));
    const [own, had, has] = bands.map(({ data }) => data);
    for (let i = 3; i < own.length; i += 4) if (has[i] < had[i]) own[i] = Math.round((own[i] * has[i]) / had[i]);
    contexts[0].putImageData(bands[0], 0, y);
  }
}

/** As elements keep them. */
export async function storeInks(inks: readonly OwnInk[], part: RectangleLike): Promise<ExtraChannels> {
  const value = inks.map(async ({ name, surface }) => {
    const { data } = surface.getContext('2d')!.getImageData(part.x, part.y, part.width, part.height);
    const bytes = new Uint8Array(part.width * part.height).map((_, i) => 255 - data[4 * i + 3]);
    return { name, data: await bytesToDataURL(bytes) };
  });
  return { id: crypto.randomUUID(), value: await Promise.all(value) };
}
