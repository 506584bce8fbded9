/*
 * Renders garments away from the page's thread and answers with PNG files. A request carries only
 * an id and the view, since functions such as draw cannot be sent in a message; the garment is
 * looked up here in the same list. Its lines then go to renderGarment, together with a way to turn
 * paths into masks on an offscreen canvas.
 */
import { serveWorker } from '@/workers/worker-shell';
import type { CoverMaker } from './cover';
import { garments, type GarmentSide } from './garment-list';
import { renderGarment } from './render-garment';

export interface GarmentRequest {
  modelId: string;
  side?: GarmentSide;
  size?: string;
  pixels: number;
}
export interface GarmentFiles {
  model: Blob;
  scene: Blob;
  displacement?: Blob;
}

/**
 * All masks of one maker share a context. That works because a call clears, draws and reads back
 * without awaiting anything in between.
 */
const makeCover: CoverMaker = (pixels, { side, origin }) => {
  const context = new OffscreenCanvas(pixels, pixels).getContext('2d', { willReadFrequently: true })!;
  const scale = pixels / side;
  Object.assign(context, { lineCap: 'round', lineJoin: 'round' });
  return (path, width, dash = []) => {
    // Clearing is done in pixels; only then are millimetres and the drawing's origin set.
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, pixels, pixels);
    context.setTransform(scale, 0, 0, scale, origin.x * scale, origin.y * scale);
    const shape = new Path2D(path);
    if (width) {
      context.lineWidth = width;
      // Set for each stroke, as the dashes of the one before would otherwise remain.
      context.setLineDash(dash);
      context.stroke(shape);
    } else context.fill(shape);
    const { data } = context.getImageData(0, 0, pixels, pixels);
    const mask = new Uint8Array(pixels * pixels);
    for (let i = 0; i < mask.length; i++) mask[i] = data[i * 4 + 3]!;
    return mask;
  };
};

const toPng = (data: Uint8ClampedArray, pixels: number): Promise<Blob> => {
  const canvas = new OffscreenCanvas(pixels, pixels);
  canvas.getContext('2d')!.putImageData(new ImageData(new Uint8ClampedArray(data), pixels, pixels), 0, 0);
  return canvas.convertToBlob({ type: 'image/png' });
};

serveWorker({
  async drawGarment({ modelId, side, size, pixels }: GarmentRequest): Promise<GarmentFiles> {
    const index = garments.findIndex(garment => garment.modelId === modelId);
    const garment = garments[index];
    const drawing = garment.draw(side, size);
    const hasRelief = garment.hasRelief?.(side);
    // The seed depends on the garment alone, so its sides and sizes share it.
    const options = { pixels, makeCover, seed: index + 1, hasRelief };
    const pictures = await renderGarment(drawing, garment.colours, options);
    const [model, scene, displacement] = await Promise.all([
      toPng(pictures.model, pixels),
      toPng(pictures.scene, pixels),
      pictures.displacement && toPng(pictures.displacement, pixels),
    ]);
    return { model, scene, displacement };
  },
});
