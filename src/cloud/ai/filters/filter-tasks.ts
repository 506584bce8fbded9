import { gtmOperationResult } from '@/platform/analytics/application-events';
import { checkLogin } from '@/platform/check-login';
import { logger } from '@/platform/logger';
import { useNetwork } from '@/platform/use-network';
import { useBitmapCloudStore } from '@/project/stores/bitmap-cloud-store';
import { BITMAP_ACTION_TYPE, useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { projectSource } from '@/recovery/project-source';
import { buildAIParams } from '../pictures/build-ai-params';
import { originOf, type ImageTask, type TaskOutcome } from '../pictures/image-task';
import { ImageTaskQueue } from '../pictures/image-task-queue';
import { settleTask } from '../pictures/kept-tasks';
import { offerPicture } from '../pictures/offer-picture';
import { isStillShown, replacePicture } from '../pictures/result-picture';
import { GENERATION_FAILED, TaskFailure } from '../pictures/task-failure';
import { tell, tellFailure, whileLoading } from '../pictures/task-messages';
import {
  AI_FILTER_MODIFY_NAME,
  type AiFilterData,
  DEFAULT_AI_FILTER_VALUE,
  filterResultsOf,
  preloadPicture,
  readFilterData,
  rememberPicture,
  setFilterResults,
} from './filter-data';

const REPLACING = 'editor.v1_0.aiFilter.aiImageFilterReplace';

/** Restyles pictures. */
export const useAiFilterQueue = (maxTasks = 5, interval?: number): ImageTaskQueue =>
  new ImageTaskQueue(
    {
      scene: 'AIFilter',
      canceled: 'editor.v1_0.aiFilter.aiImageFilterCanceled',
      cancelFailed: 'editor.v1_0.aiFilter.cancelFailed',
      describe: ({ thumbnail: imageUrl, aiFilterName: style }) => buildAIParams({ type: 'aiFilter', imageUrl, style }),
    },
    maxTasks,
    interval,
  );

/** Whether a task can be begun: online, and signed in. */
export async function checkNetworkAndAuth(): Promise<boolean> {
  if (!useNetwork().isOnline.value) {
    tell('error', GENERATION_FAILED);
    return false;
  }
  const user = await checkLogin().catch(() => undefined);
  return Boolean(user?.userInfo?.uid);
}

/** The picture that filters start from; it is put into the storage when it isn't there. */
async function findSource(id: string): Promise<{ freezeUrl: string; base64: string }> {
  const stored = readFilterData(id)?.params.freezeUrl;
  if (stored) return { freezeUrl: stored, base64: await preloadPicture(stored) };
  const clouds = useBitmapCloudStore();
  const base64 = clouds.getDisplayJSON(id, { texture: true })?.base64 as string | undefined;
  const freezeUrl = base64 && (await clouds.getCloudUrl(id));
  if (!freezeUrl) throw new TaskFailure(GENERATION_FAILED);
  rememberPicture(freezeUrl, base64);
  return { freezeUrl, base64 };
}

const queue = () => useEditorStore().aiFilterQueue as ImageTaskQueue;

/** Has a bitmap restyled. It can be worked on meanwhile; what comes back replaces it in one step. */
export function createAiFilterTask(displayId: string, filterName: string): Promise<void> {
  const { account } = projectSource();
  return follow(displayId, filterName, async () => {
    const waiting = queue().findWaiting(displayId, filterName);
    if (waiting) return queue().fetchAgain(waiting);
    const origin = originOf(displayId);
    const { freezeUrl, base64 } = await findSource(displayId);
    const task = {
      originDisplayId: displayId,
      taskName: crypto.randomUUID(),
      aiFilterName: filterName,
      thumbnail: freezeUrl,
      thumbnailBase64: base64,
    };
    return queue().addTask(task, account, origin);
  });
}

/** Brings what an earlier page of the project has begun. */
export async function goOnFiltering(uid: string): Promise<void> {
  for (const { task, outcome } of await queue().goOn(uid))
    void follow(task.originDisplayId, task.aiFilterName!, () => outcome);
}

async function follow(displayId: string, filterName: string, begin: () => Promise<TaskOutcome>): Promise<void> {
  const bitmaps = useBitmapStore();
  bitmaps.setImageProcessStatus(displayId, BITMAP_ACTION_TYPE.IMAGE_FILTER);
  const isAgain = filterResultsOf(readFilterData(displayId)).has(filterName);
  const report = (result: 'success' | 'fail', fail_reason: string | null) =>
    gtmOperationResult({
      name: isAgain ? 'aiFilterRegenerater' : 'aiFilterGenerater',
      result,
      aiFilterType: filterName,
      fail_reason,
    });
  try {
    const outcome = await begin();
    if (outcome.message !== undefined) {
      tell('info', outcome.message);
      return;
    }
    const { imageUrl: url, sourceCanvasId: canvasId, task } = outcome;
    const picture = { displayId, filterName, url, freezeUrl: task.thumbnail, canvasId };
    await queue().deliver(task, () => afterEnhanceSuccess(picture, task));
    report('success', null);
  } catch (error) {
    logger.warn('=> AI filter', error);
    report('fail', String((error as Error).message));
    tellFailure(error);
  } finally {
    bitmaps.setImageProcessStatus(displayId);
  }
}

interface FilteredPicture {
  displayId: string;
  filterName: string;
  /** Empty for the picture without a filter. */
  url: string;
  freezeUrl: string;
  canvasId: string;
}

/** Shows what came back in its bitmap; where that is gone or has another picture, the user decides. */
async function afterEnhanceSuccess(result: FilteredPicture, task: ImageTask): Promise<void> {
  const { displayId, canvasId, freezeUrl } = result;
  // Another filter of the same picture may have been chosen meanwhile.
  const isSame = () => queue().isStillWanted(task) || readFilterData(displayId)?.params.freezeUrl === freezeUrl;
  const isShown = () => isStillShown(displayId, canvasId);
  const replace = async () => {
    await preloadPicture(result.url);
    // An undo may have changed it by now.
    return (!isShown() || isSame()) && updateBitmap(result);
  };
  const isReplaced = isShown() && isSame() && (await whileLoading(REPLACING, replace));
  if (!isReplaced) {
    const texts = {
      missing: 'editor.v1_0.aiFilter.imageMissing',
      insert: 'editor.v1_0.aiFilter.insert',
      inserting: REPLACING,
      inserted: 'editor.v1_0.aiFilter.canvasInsertionSuccessful',
      discard: 'editor.v1_0.aiFilter.discard',
    } as const;
    offerPicture(result.url, `${crypto.randomUUID()}.png`, texts, task);
    return;
  }
  tell('success', 'editor.v1_0.aiFilter.generationComplete');
  void settleTask(task);
}

/**
 * Shows a filter's picture in one step. Rejects when it can't be had: then the bitmap keeps the one it has. False when that
 * was deleted meanwhile.
 */
async function updateBitmap({ displayId, filterName, url, freezeUrl, canvasId }: FilteredPicture): Promise<boolean> {
  const currentUrl = url || freezeUrl;
  const base64 = await preloadPicture(currentUrl);
  const previous = readFilterData(displayId, canvasId);
  const modifyData: AiFilterData = {
    name: AI_FILTER_MODIFY_NAME,
    historyKey: crypto.randomUUID(),
    params: { filterName, url, freezeUrl },
  };
  setFilterResults(modifyData, previous);
  return replacePicture(canvasId, displayId, { base64, currentUrl, modifyData });
}

/** Shows a filter that was made before, or the picture without one. False when there is none. */
export async function switchFilter(displayId: string, filterName: string): Promise<boolean> {
  const data = readFilterData(displayId);
  const canvasId = QCanvasManager.canvas?.id;
  const url = filterName === DEFAULT_AI_FILTER_VALUE ? '' : filterResultsOf(data).get(filterName);
  if (!data || !canvasId || url === undefined) return false;
  await updateBitmap({ displayId, filterName, url, freezeUrl: data.params.freezeUrl, canvasId });
  return true;
}
