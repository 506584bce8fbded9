/*
 * Sends a bitmap to be sharpened and puts the result in its place. `follow` is the path for new
 * tasks and for those of an earlier page: it marks the bitmap as being processed, waits for the
 * outcome, delivers the picture and tells of failures. A result goes into the original if that is
 * still there with the picture that was sent; otherwise it is offered in a message. The queue is
 * read from the editor store, so it must have been put there before these functions are called.
 */
import { readFileToImage } from '@/platform/files/read-file';
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useNetwork } from '@/platform/use-network';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import { BITMAP_ACTION_TYPE, useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { buildAIParams } from './build-ai-params';
import { originOf, type ImageTask, type TaskOutcome } from './image-task';
import { ImageTaskQueue } from './image-task-queue';
import { settleTask } from './kept-tasks';
import { LARGEST_SIDE } from './limits';
import { offerPicture } from './offer-picture';
import { checkNetworkConnection, isStillShown, replacePicture, transformEnhanceUrlToFile } from './result-picture';
import { GENERATION_FAILED, TaskFailure } from './task-failure';
import { tell, tellFailure, whileLoading } from './task-messages';

export const OFFLINE = 'editor.v1_0.disconnection_please_connect';

/** Sharpens pictures. */
export const useEnhanceTaskQueue = (maxTasks = 5, interval?: number): ImageTaskQueue =>
  new ImageTaskQueue(
    {
      scene: 'Upscaler',
      canceled: 'editor.v1_0.enhance_task_canceled',
      cancelFailed: 'editor.v1_0.failed_cancel_enhance',
      describe: ({ thumbnail: imageUrl }) => buildAIParams({ type: 'upscaler', imageUrl }),
    },
    maxTasks,
    interval,
  );

const queue = () => useEditorStore().enhanceImageQueue as ImageTaskQueue;

/** Sharpened and paid already, but it couldn't be had. */
export const findWaitingPicture = (id: string): ImageTask | undefined => queue().findWaiting(id);

/** Sends a bitmap to be sharpened. It can be worked on meanwhile; what comes back replaces it in one step. */
export const createImageEnhanceTask = (element: { id: string; originBase64: string }): Promise<void> =>
  follow(element.id, async () => {
    const waiting = findWaitingPicture(element.id);
    // Asks for the result of the known task id again instead of committing, and so paying for, a
    // new task.
    if (waiting) return queue().fetchAgain(waiting);
    const sent = await send(element);
    if (!sent) return undefined;
    const { taskName, url: thumbnail, account, origin } = sent;
    // Account and origin are those from before the upload. Left out, `addTask` would take the ones
    // of this moment, which may have changed meanwhile.
    return queue().addTask({ originDisplayId: element.id, taskName, thumbnail }, account, origin);
  });

/** Brings what an earlier page of the project has begun. */
export async function goOnSharpening(uid: string): Promise<void> {
  // Not awaited, so one slow task doesn't hold up the others. `follow` catches a rejected outcome
  // itself.
  for (const { task, outcome } of await queue().goOn(uid)) void follow(task.originDisplayId, () => outcome);
}

async function follow(id: string, begin: () => Promise<TaskOutcome | undefined>): Promise<void> {
  const bitmaps = useBitmapStore();
  bitmaps.setImageProcessStatus(id, BITMAP_ACTION_TYPE.IMAGE_ENHANCE);
  try {
    const outcome = await begin();
    if (!outcome) return;
    if (outcome.message !== undefined) {
      tell('info', outcome.message);
      return;
    }
    const { imageUrl, task } = outcome;
    // `deliver` notes whether a failed download can be tried again, then throws the error on to
    // the `catch` below.
    await queue().deliver(task, () => afterEnhanceSuccess(imageUrl, task));
  } catch (error) {
    logger.warn('=> sharpening', error);
    tellFailure(error);
  } finally {
    bitmaps.setImageProcessStatus(id);
  }
}

/** Nothing when the user doesn't want to sign in. */
async function send({ id, originBase64 }: { id: string; originBase64: string }) {
  if (!useNetwork().isOnline.value) throw new TaskFailure(OFFLINE);
  // A failed login counts like a declined one: the task ends without a message.
  const user = await checkLogin().catch(() => undefined);
  if (!user?.userInfo?.uid) return undefined;
  const account = { uid: user.userInfo.uid, token: user.ut };
  const { img } = await readFileToImage(originBase64);
  // The longer side decides: 2048 x 100 passes, 2049 x 100 doesn't.
  if (Math.max(img.naturalWidth, img.naturalHeight) > LARGEST_SIDE)
    throw new TaskFailure('editor.v1_0.large_images_long');
  // Noted before the upload, during which undo may change the bitmap. `isStillWanted` compares
  // with this later.
  const origin = originOf(id);
  const url = await useBitmapCloudStore().uploadManual(id);
  if (!url) throw new TaskFailure((await checkNetworkConnection()) ? GENERATION_FAILED : OFFLINE);
  // The last part of the path without its extension: `/up/cat.v2.png` gives `cat.v2`. A path that
  // ends in a slash has none, so the id stands in.
  const taskName = /([^/]+?)(?:\.\w+)?$/.exec(new URL(url).pathname)?.[1] ?? id;
  return { url, taskName, account, origin };
}

/** False when the original was deleted, or became another picture, while its successor was on its way. */
async function replaceOriginal(imageUrl: string, task: ImageTask): Promise<boolean> {
  const { originDisplayId, sourceCanvasId } = task;
  const base64 = await transformEnhanceUrlToFile(imageUrl);
  // Looked at a second time, since the bitmap may have changed during the download.
  if (isStillShown(originDisplayId, sourceCanvasId) && !queue().isStillWanted(task)) return false;
  // The address belongs to the new picture. What a cut-out or filter has noted belonged to the old one.
  return replacePicture(sourceCanvasId, originDisplayId, { base64, currentUrl: imageUrl, modifyData: {} });
}

async function afterEnhanceSuccess(imageUrl: string, task: ImageTask): Promise<void> {
  const { originDisplayId, taskName, sourceCanvasId } = task;
  // The order matters: nothing is downloaded here unless the original is shown and unchanged. A
  // failed download throws and goes to `deliver`; it doesn't lead to the offer below.
  const isReplaced =
    isStillShown(originDisplayId, sourceCanvasId) &&
    queue().isStillWanted(task) &&
    (await whileLoading('editor.v1_0.image_enhanced_replacing', () => replaceOriginal(imageUrl, task)));
  if (!isReplaced) {
    const texts = {
      missing: 'editor.v1_0.image_enhanced_original',
      insert: 'editor.v1_0.import_to_canvas_2',
      inserting: 'editor.v1_0.importing_to_canvas',
      inserted: 'editor.v1_0.image_imported',
      discard: 'editor.v1_0.discard',
      discarded: 'editor.v1_0.image_discarded',
    } as const;
    // The task isn't settled yet: that is left to what the user chooses in the message.
    offerPicture(imageUrl, `${taskName}.png`, texts, task);
    return;
  }
  tell('success', 'editor.v1_0.image_replaced');
  // Comes after the replacement, because it has the project's copy written before it drops the
  // kept entry. The user needn't wait for that.
  void settleTask(task);
}
