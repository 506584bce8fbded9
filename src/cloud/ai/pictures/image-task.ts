import { QCanvasManager } from '@/project/canvases/registry';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import type { TextKey } from '@/texts';

/** A picture on its way through the AI service. */
export interface ImageTask {
  /** Known before the service has given the task its id. */
  key: string;
  taskId: string;
  /** Whose it is: only with their login does the service tell of it. */
  uid: string;
  taskName: string;
  /** Address of the picture as it was sent. */
  thumbnail: string;
  /** The same as a data address, where it is at hand. */
  thumbnailBase64?: string;
  aiFilterName?: string;
  originDisplayId: string;
  status: '' | 'prepare' | 'queued' | 'processing' | 'finished' | 'failed' | 'canceled';
  /** Estimated seconds until its turn. */
  waitTime?: number;
  /** Percent. */
  progress?: number;
  /** The picture that the bitmap had when it was sent, in short. */
  replaced?: string;
  sourceCanvasId: string;
  createTime: number;
}
export type NewImageTask = Pick<
  ImageTask,
  'originDisplayId' | 'taskName' | 'thumbnail' | 'thumbnailBase64' | 'aiFilterName'
>;

/** A bitmap as it was sent: by the time its task begins, undo may have given it another picture. */
export const originOf = (id: string) => ({ canvasId: QCanvasManager.canvas?.id ?? '', picture: pictureOf(id) });

/**
 * A finished task's picture, or the key of the text that tells of its cancel. The task is kept until whoever gets the
 * picture has settled it.
 */
export type TaskOutcome =
  | { imageUrl: string; originDisplayId: string; sourceCanvasId: string; task: ImageTask; message?: undefined }
  | { message: TextKey; imageUrl?: undefined };

/** So much of it that another one is told apart, and that can be kept with the task. */
export function pictureOf(id: string): string {
  const { base64 = '' } = useBitmapCloudStore().getDisplayJSON(id, { texture: true }) ?? {};
  const starts = [1, 2, 3].map(quarter => Math.floor((base64.length * quarter) / 4));
  return [base64.length, ...starts.map(start => base64.slice(start, start + 20) as string)].join();
}
