import { readContentText } from '@/platform/files/read-file';
import { WorkerTasks } from '@/workers';
import { isDrawing, withImage, type Content } from './contents';
import type { Likenesses } from './photo-worker';

/** Small likenesses of contents: photos are far larger than the screen, and slow to draw. */

const startWorker = () => new Worker(new URL('./photo-worker.ts', import.meta.url), { type: 'module' });
/** What is looked at now doesn't wait for the cells of the table. */
const workers = { table: new WorkerTasks(startWorker), view: new WorkerTasks(startWorker) };

/** Pixels of the longer side. A drawing's lines stay as thin as they are, so it is never shrunk. */
const DRAWN = { small: 68, large: 420 };

/** Only the page itself can show drawings. */
const rasterize = (drawing: Content, longest: number) =>
  withImage(
    drawing,
    image => {
      const canvas = document.createElement('canvas');
      [canvas.width, canvas.height] = [image.naturalWidth, image.naturalHeight].map(side => Math.max(1, side));
      canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
      return new Promise<Blob>((resolve, reject) =>
        canvas.toBlob(blob => (blob ? resolve(blob) : reject(new Error('The drawing can’t be shown.')))),
      );
    },
    longest,
  );
async function drawLikenesses(drawing: Content): Promise<Likenesses> {
  const [small, large] = await Promise.all([rasterize(drawing, DRAWN.small), rasterize(drawing, DRAWN.large)]);
  return { small, large };
}

const known = new WeakMap<Content, Promise<Likenesses>>();
function likenessesOf(content: Content, place: keyof typeof workers): Promise<Likenesses> {
  const likenesses =
    known.get(content) ??
    (isDrawing(content) ? drawLikenesses(content) : workers[place].ask<Likenesses>('reduce', content));
  known.set(content, likenesses);
  return likenesses;
}

let isBusy = false;
const waiting: (() => Promise<unknown>)[] = [];
async function work(): Promise<void> {
  if (isBusy) return;
  isBusy = true;
  for (let next = waiting.pop(); next; next = waiting.pop()) await next();
  isBusy = false;
}

/**
 * For a cell of the table, one after another, so that what is looked at now comes between them. The last one that was
 * asked for is the first: the user has gone on to it. Nothing when it isn't wanted any more.
 */
export async function takeSmallPicture(content: Content, isWanted: () => boolean): Promise<string | undefined> {
  if (!known.has(content)) {
    await new Promise<void>(resolve => {
      waiting.push(async () => {
        if (isWanted()) await likenessesOf(content, 'table').catch(() => {});
        resolve();
      });
      void work();
    });
    if (!isWanted()) return undefined;
  }
  return readContentText((await likenessesOf(content, 'table')).small);
}
/** For what is looked at now. */
export const takeLargePicture = async (content: Content): Promise<string> =>
  readContentText((await likenessesOf(content, 'view')).large);
