import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { gtmBooleanOperation, gtmUnionCancel, gtmUnionTime } from '@/platform/analytics/editor-events';
import { createPromiseHandler } from '@/platform/async';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import type { BooleanRequest } from '@/workers/clients/path-boolean';
import type { ClipTypeName } from '@/workers/polygon-clipping';
import { QCanvasManager } from '../../canvases/registry';
import { progressDialogPercent, progressDialogVisible, updateBoolOpTips } from './dialogs';
import { exitCanvasAllEditing } from './modes-and-selection';
import type { EditorState } from './state';
import { boolTasks, type CancellableTask } from './task-scheduler';

/** Unites, subtracts and intersects the selected elements, with their progress and a way to stop. */
export const booleanActions = (state: EditorState) => {
  const canvas = () => QCanvasManager.canvas;

  const usesClipper = () => (globalThis as { BOOL_OP_MODE?: string }).BOOL_OP_MODE === 'clipper';

  let shownTask: CancellableTask | undefined;
  const endProgress = (task: CancellableTask) => {
    if (task === shownTask) progressDialogVisible(false);
  };

  /** The result's path and fill rule; nothing when the user has cancelled. */
  async function combine(
    type: string,
    info: ReturnType<NonNullable<ReturnType<typeof canvas>>['getBoolEleInfo']>,
  ): Promise<{ dPath: string; fillRule?: string } | undefined> {
    if (usesClipper())
      try {
        return { dPath: await WorkerManager.clipperWorker.boolCalculate({ type: type as ClipTypeName, info }) };
      } finally {
        WorkerManager.destroyClipperHelper();
      }
    const { skiaData } = info;
    if (!skiaData) return { dPath: '' };
    const client = WorkerManager.getBoolOpHelper();
    client.init(skiaData as BooleanRequest, () => {});
    const task = {
      runTask: () => client.runTask(),
      cancelTask: () => client.cancelTask(),
      get percent() {
        return client.taskInfo.percent;
      },
    };
    // One at a time: both would take the same elements away.
    boolTasks.cancelTask(Number(state.scheduleTask.value.taskID));
    const taskID = boolTasks.addTask(task);
    state.scheduleTask.value = { category: 'bool', taskID };
    const outcome = await boolTasks.runTask<{ dPath: string; fillRule: string }>(taskID);
    if (outcome.status === 'cancel') return undefined;
    if (outcome.status === 'fail') throw outcome.res;
    return outcome.res;
  }

  async function boolOperation(type: string): Promise<void> {
    exitCanvasAllEditing();
    const one = canvas();
    if (!one) return;
    const start = performance.now();
    const selection = [...one.selected];
    boolTasks.behaviours = {
      start: task => {
        shownTask = task;
        progressDialogPercent(0);
        progressDialogVisible(true);
      },
      running: ({ percent = 0 }) => progressDialogPercent(percent),
      done: endProgress,
      cancel: endProgress,
    };
    let result: Awaited<ReturnType<typeof combine>>;
    const info = one.getBoolEleInfo(type, selection, { mode: usesClipper() ? 'clipper' : 'skia' });
    try {
      result = await combine(type, info);
    } catch (error) {
      logger.error('boolean operation error: ', error);
      gtmBooleanOperation({ result: 'fail', type });
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'editor.project.shapes_not_combined' });
      return;
    }
    if (!result) {
      gtmUnionCancel();
      return;
    }
    gtmBooleanOperation({ result: 'success', type });
    if (!result.dPath || /^M0,?\s?0$/.test(result.dPath.trim())) {
      const promiseHandler = createPromiseHandler<unknown>();
      updateBoolOpTips({ visible: true, promiseHandler });
      await promiseHandler.promise.catch(() => {});
      return;
    }
    // While the workers were busy, an operand may have gone.
    if (selection.some(({ destroyed }) => destroyed)) return;
    const { isFill, layerColor, layerTag, visible, inheritAttr = {}, selectedIds = [] } = info;
    one.drawBoolResult(type, result.dPath, {
      isFill,
      layerColor,
      layerTag,
      visible,
      inheritAttr,
      selectedIDs: selectedIds,
      ...(result.fillRule && { fillRule: result.fillRule }),
    });
    gtmUnionTime((performance.now() - start) / 1000);
  }

  return { boolOperation };
};
