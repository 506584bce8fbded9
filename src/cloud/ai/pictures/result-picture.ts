import type { BitmapElement } from '@/canvas/model/bitmap';
import type { ElementRecord } from '@/canvas/model/record';
import { retryAsync } from '@/platform/async';
import { generatorBlobToString, readFileToImage } from '@/platform/files/read-file';
import { sendHttp, TransportError } from '@/platform/services/http';
import { useImportStore } from '@/project/stores/import-store';
import type { OpenImageOptions } from '@/project/stores/import/requests';
import { QCanvasManager } from '@/project/canvases/registry';
import { resourceUrl } from '../remote-texts';

const LONGEST_DOWNLOAD = 60_000;
const LONGEST_PROBE = 5000;

/** Tried again: the picture is paid. */
export const downloadPicture = (url: string): Promise<Blob> =>
  retryAsync(async () => (await sendHttp<Blob>({ url, responseType: 'blob', timeout: LONGEST_DOWNLOAD })).data, {
    maxTry: 3,
    delay: 1000,
    until: () => true,
  });

/** Why a picture couldn't be downloaded: it isn't there, or it may be had later. Nothing when that wasn't the reason. */
export function whyNotDownloaded(error: unknown): 'gone' | 'out of reach' | undefined {
  const { cause } = Object(error) as Error;
  if (!(cause instanceof TransportError)) return undefined;
  return cause.code === 'ERR_BAD_REQUEST' ? 'gone' : 'out of reach';
}

/** A picture of the service's, as a data address. Rejects when it can't be had or isn't one. */
export async function transformEnhanceUrlToFile(url: string): Promise<string> {
  const dataUrl = await generatorBlobToString(await downloadPicture(url));
  await readFileToImage(dataUrl);
  return dataUrl;
}

/** Whether the services can be reached at all: any answer will do. */
export async function checkNetworkConnection(): Promise<boolean> {
  try {
    await sendHttp({ url: resourceUrl('mindloom/config/lang_map.json'), method: 'head', timeout: LONGEST_PROBE });
    return true;
  } catch (error) {
    return error instanceof TransportError && error.response !== undefined;
  }
}

/** Whether an element lies on the canvas that is shown, and that is the one it was on. */
export function isStillShown(id: string, canvasId: string): boolean {
  const { canvas } = QCanvasManager;
  return canvas?.id === canvasId && canvas.getViewportDisplayObjects([id]).length > 0;
}

/** Gives a bitmap another picture in one step. Resolves when it is there, or can't be: false when the bitmap has gone. */
export async function replacePicture(canvasId: string, id: string, record: ElementRecord): Promise<boolean> {
  const canvas = QCanvasManager.getCanvas(canvasId);
  if (!canvas?.getViewportDisplayObjects([id]).length) return false;
  canvas.updateDisplayObjectsAttributes(record, { displayObjectsQuery: [id] });
  await (canvas.getViewportDisplayObjects([id])[0] as BitmapElement | undefined)?.ready;
  return true;
}

/** Puts a picture of the service's onto the canvas that is shown, in one step. */
export async function placePicture(
  url: string,
  name: string,
  options: Omit<OpenImageOptions, 'file'> = { fitToViewPort: true },
): Promise<void> {
  const picture = await downloadPicture(url);
  const file = new File([picture], name, { type: picture.type });
  await useImportStore().openImage({ file, ...options });
}
