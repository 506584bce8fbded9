import { createEdgeWorker, WorkerTasks } from '@/workers';
import type { EdgePicture } from '@/workers/edge';

const worker = new WorkerTasks(createEdgeWorker);

const types = [{ description: 'Images', accept: { 'image/*': ['.png', '.gif', '.jpeg', '.jpg'] } }];
type Picker = (options: object) => Promise<FileSystemFileHandle[]>;

/** Draws a picture of the user's choice, and its edges beside it. */
export async function drawEdges(source: HTMLCanvasElement, result: HTMLCanvasElement): Promise<void> {
  const { showOpenFilePicker } = window as unknown as { showOpenFilePicker: Picker };
  const [handle] = await showOpenFilePicker({ types, multiple: false });
  const picture = await createImageBitmap(await handle.getFile());
  const { width, height } = picture;
  for (const canvas of [source, result]) Object.assign(canvas, { width, height });
  const context = source.getContext('2d')!;
  context.drawImage(picture, 0, 0);
  const pixels = context.getImageData(0, 0, width, height);
  const { rgbData } = await worker.ask<EdgePicture>('edge', pixels);
  for (let pixel = 0; pixel < width * height; pixel++)
    pixels.data.set(rgbData.subarray(pixel * 3, pixel * 3 + 3), pixel * 4);
  result.getContext('2d')!.putImageData(pixels, 0, 0);
}
