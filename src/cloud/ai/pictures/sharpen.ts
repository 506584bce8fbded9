import { readFileToImage } from '@/platform/files/read-file';
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useNetwork } from '@/platform/use-network';
import { BITMAP_ACTION_TYPE, useBitmapCloudStore, useBitmapStore, useEditorStore } from '@/project';
import { QCanvasManager } from '@/project/canvases/registry';
import { t } from '@/texts';
import { buildAIParams } from './build-ai-params';
import { ImageTaskQueue, type TaskOutcome } from './image-task-queue';
import { LARGEST_SIDE } from './limits';
import { checkNetworkConnection, isStillShown, placePicture, transformEnhanceUrlToFile } from './result-picture';
import { GENERATION_FAILED, TaskFailure } from './task-failure';
import { MUTED, showMessageWithLink, tell, tellFailure, whileLoading } from './task-messages';

export const OFFLINE = 'editor.v1_0.disconnection_please_connect';

/** Sharpens pictures. */
export class EnhanceTaskQueue extends ImageTaskQueue {
  constructor(maxTasks = 5, interval?: number) {
    const texts = {
      canceled: 'editor.v1_0.enhance_task_canceled',
      cancelFailed: 'editor.v1_0.failed_cancel_enhance',
    } as const;
    super(texts, maxTasks, interval);
  }

  enhance(originDisplayId: string, taskName: string, thumbnail: string): Promise<TaskOutcome> {
    const body = buildAIParams({ type: 'upscaler', imageUrl: thumbnail });
    return this.addTask({ originDisplayId, taskName, thumbnail }, body);
  }
}

/** Sends a bitmap to be sharpened. It can be worked on meanwhile; what comes back replaces it in one step. */
export async function createImageEnhanceTask(element: { id: string; originBase64: string }): Promise<void> {
  const bitmaps = useBitmapStore();
  bitmaps.setImageProcessStatus(element.id, BITMAP_ACTION_TYPE.IMAGE_ENHANCE);
  try {
    const sent = await send(element);
    if (!sent) return;
    const queue = useEditorStore().enhanceImageQueue as EnhanceTaskQueue;
    const outcome = await queue.enhance(element.id, sent.taskName, sent.url);
    if (outcome.message !== undefined) tell('info', outcome.message);
    else await afterEnhanceSuccess(outcome.imageUrl, element.id, sent.taskName, outcome.sourceCanvasId);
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
  const { img } = await readFileToImage(originBase64);
  if (Math.max(img.naturalWidth, img.naturalHeight) > LARGEST_SIDE)
    throw new TaskFailure('editor.v1_0.large_images_long');
  const url = await useBitmapCloudStore().uploadManual(id);
  if (!url) throw new TaskFailure((await checkNetworkConnection()) ? GENERATION_FAILED : OFFLINE);
  const taskName = /([^/]+?)(?:\.\w+)?$/.exec(new URL(url).pathname)?.[1] ?? id;
  return { url, taskName };
}

export async function afterEnhanceSuccess(
  imageUrl: string,
  originDisplayId: string,
  taskName: string,
  sourceCanvasId: string,
): Promise<void> {
  if (!isStillShown(originDisplayId, sourceCanvasId)) {
    offerResult(imageUrl, taskName);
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

/** The original has gone, or another canvas is shown. */
function offerResult(imageUrl: string, taskName: string): void {
  const place = async () => {
    try {
      await whileLoading('editor.v1_0.importing_to_canvas', () => placePicture(imageUrl, `${taskName}.png`));
      tell('info', 'editor.v1_0.image_imported');
    } catch (error) {
      tellFailure(error);
    }
  };
  showMessageWithLink({
    text: t('editor.v1_0.image_enhanced_original'),
    links: [
      { text: t('editor.v1_0.import_to_canvas_2'), onclick: place },
      { text: t('editor.v1_0.discard'), style: MUTED, onclick: () => tell('info', 'editor.v1_0.image_discarded') },
    ],
  });
}
