import { readFileToImage } from '@/platform/files/read-file';
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useNetwork } from '@/platform/use-network';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import { BITMAP_ACTION_TYPE, useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { buildAIParams } from './build-ai-params';
import { ImageTaskQueue } from './image-task-queue';
import { LARGEST_SIDE } from './limits';
import { offerPicture } from './offer-picture';
import { checkNetworkConnection, isStillShown, transformEnhanceUrlToFile } from './result-picture';
import { GENERATION_FAILED, TaskFailure } from './task-failure';
import { tell, tellFailure, whileLoading } from './task-messages';

export const OFFLINE = 'editor.v1_0.disconnection_please_connect';

/** Sharpens pictures. */
export const useEnhanceTaskQueue = (maxTasks = 5, interval?: number): ImageTaskQueue =>
  new ImageTaskQueue(
    {
      canceled: 'editor.v1_0.enhance_task_canceled',
      cancelFailed: 'editor.v1_0.failed_cancel_enhance',
      describe: ({ thumbnail: imageUrl }) => buildAIParams({ type: 'upscaler', imageUrl }),
    },
    maxTasks,
    interval,
  );

/** Sends a bitmap to be sharpened. It can be worked on meanwhile; what comes back replaces it in one step. */
export async function createImageEnhanceTask(element: { id: string; originBase64: string }): Promise<void> {
  const bitmaps = useBitmapStore();
  bitmaps.setImageProcessStatus(element.id, BITMAP_ACTION_TYPE.IMAGE_ENHANCE);
  try {
    const sent = await send(element);
    if (!sent) return;
    const queue = useEditorStore().enhanceImageQueue as ImageTaskQueue;
    const { taskName, url: thumbnail, account } = sent;
    const outcome = await queue.addTask({ originDisplayId: element.id, taskName, thumbnail }, account);
    if (outcome.message !== undefined) tell('info', outcome.message);
    else await afterEnhanceSuccess(outcome.imageUrl, element.id, taskName, outcome.sourceCanvasId);
  } catch (error) {
    logger.warn('=> sharpening', error);
    tellFailure(error);
  } finally {
    bitmaps.setImageProcessStatus(element.id);
  }
}

/** Nothing when the user doesn't want to sign in. */
async function send({ id, originBase64 }: { id: string; originBase64: string }) {
  if (!useNetwork().isOnline.value) throw new TaskFailure(OFFLINE);
  const user = await checkLogin().catch(() => undefined);
  if (!user?.userInfo?.uid) return undefined;
  const account = { uid: user.userInfo.uid, token: user.ut };
  const { img } = await readFileToImage(originBase64);
  if (Math.max(img.naturalWidth, img.naturalHeight) > LARGEST_SIDE)
    throw new TaskFailure('editor.v1_0.large_images_long');
  const url = await useBitmapCloudStore().uploadManual(id);
  if (!url) throw new TaskFailure((await checkNetworkConnection()) ? GENERATION_FAILED : OFFLINE);
  const taskName = /([^/]+?)(?:\.\w+)?$/.exec(new URL(url).pathname)?.[1] ?? id;
  return { url, taskName, account };
}

export async function afterEnhanceSuccess(
  imageUrl: string,
  originDisplayId: string,
  taskName: string,
  sourceCanvasId: string,
): Promise<void> {
  if (!isStillShown(originDisplayId, sourceCanvasId)) {
    offerPicture(imageUrl, `${taskName}.png`, {
      missing: 'editor.v1_0.image_enhanced_original',
      insert: 'editor.v1_0.import_to_canvas_2',
      inserting: 'editor.v1_0.importing_to_canvas',
      inserted: 'editor.v1_0.image_imported',
      discard: 'editor.v1_0.discard',
      discarded: 'editor.v1_0.image_discarded',
    });
    return;
  }
  await whileLoading('editor.v1_0.image_enhanced_replacing', async () => {
    const { base64 } = await transformEnhanceUrlToFile(imageUrl);
    // The address belongs to the new picture. What a cut-out or filter has noted belonged to the old one.
    QCanvasManager.getCanvas(sourceCanvasId)?.updateDisplayObjectsAttributes(
      { base64, currentUrl: imageUrl, modifyData: {} },
      { displayObjectsQuery: [originDisplayId] },
    );
    tell('success', 'editor.v1_0.image_replaced');
  });
}
