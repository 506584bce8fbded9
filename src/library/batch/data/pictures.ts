import { SerialQueue } from '@/recovery/serial-queue';
import { isDrawing, withImage, type Content, type Size } from './contents';

/** Small likenesses of a content: photos are far larger than the screen, and slow to draw. */
export interface Pictures {
  /** For a cell of the table. */
  small: string;
  /** For the preview, and to look at it closely. */
  large: string;
}

const SMALL = 96;
const LARGE = 1000;

const known = new WeakMap<Content, Promise<Pictures>>();
const queue = new SerialQueue();

function draw(image: CanvasImageSource, { width, height }: Size, longest: number): string {
  const scale = Math.min(1, longest / Math.max(width, height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/webp', 0.9);
}

async function reduce(content: Content): Promise<Pictures> {
  if (isDrawing(content))
    return withImage(content, image => ({ small: draw(image, image, SMALL), large: draw(image, image, LARGE) }));
  // Decoded beside the page, which stays awake.
  const bitmap = await createImageBitmap(content);
  try {
    return { small: draw(bitmap, bitmap, SMALL), large: draw(bitmap, bitmap, LARGE) };
  } finally {
    bitmap.close();
  }
}

const make = (content: Content): Promise<Pictures> => {
  const pictures = known.get(content) ?? reduce(content);
  known.set(content, pictures);
  return pictures;
};

/** What is looked at now comes first; all else is made in its turn. */
export const takePictures = (content: Content, isUrgent = false): Promise<Pictures> =>
  isUrgent || known.has(content) ? make(content) : queue.push(() => make(content));
