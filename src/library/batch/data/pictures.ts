import { SerialQueue } from '@/recovery/serial-queue';
import { isDrawing, withImage, type Content } from './contents';

/** Small likenesses of contents: photos are far larger than the screen, and slow to draw. */

const SMALL = 96;
const LARGE = 1000;
/** Much quicker to write than what can be transparent. */
const PHOTO = 'image/jpeg';

function draw(image: HTMLImageElement | ImageBitmap, longest: number, type: string): string {
  const { width, height } = image;
  const scale = Math.min(1, longest / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL(type, 0.9);
}

async function reduce(content: Content, longest: number): Promise<string> {
  if (isDrawing(content)) return withImage(content, image => draw(image, longest, 'image/webp'));
  // Decoded beside the page, which stays awake.
  const bitmap = await createImageBitmap(content);
  try {
    return draw(bitmap, longest, content.type === PHOTO ? PHOTO : 'image/webp');
  } finally {
    bitmap.close();
  }
}

const remember = (make: (content: Content) => Promise<string>) => {
  const known = new WeakMap<Content, Promise<string>>();
  return (content: Content): Promise<string> => {
    const picture = known.get(content) ?? make(content);
    known.set(content, picture);
    return picture;
  };
};

const queue = new SerialQueue();
/** For a cell of the table; one after another, since there may be hundreds. */
export const takeSmallPicture = remember(content => queue.push(() => reduce(content, SMALL)));
/** For what is looked at now. */
export const takeLargePicture = remember(content => reduce(content, LARGE));
