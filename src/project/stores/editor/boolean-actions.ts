/*
 * Combines the selected elements into one path and draws it in their place. `boolOperation`
 * collects the shapes, `combine` has a worker calculate, and the result goes back to the canvas
 * where it began. A global switch chooses between the clipper worker, which runs without progress,
 * and a scheduled task with a dialog, of which one runs at a time. A result, undefined for a
 * cancelled task and a thrown error are the three outcomes, and each is tracked.
 */
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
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
import { boolTasks, type CancellableTask, type TaskBehaviours } from './task-scheduler';

type Shapes = ReturnType<QCanvas['getBoolEleInfo']>;
interface Combined {
  dPath: string;
  fillRule?: string;
}

/** The dialog belongs to the task that has begun last. */
let shownTask: CancellableTask | undefined;
/**
 * When an earlier task ends after a later one has started, the comparison fails and the later one
 * keeps its dialog.
 */
const endProgress = (task: CancellableTask) => {
  if (task === shownTask) progressDialogVisible(false);
};
const showProgress: TaskBehaviours = {
  start(task) {
    shownTask = task;
    // Before the dialog opens, or it would appear with the percentage of the task before.
    progressDialogPercent(0);
    progressDialogVisible(true);
  },
  running: ({ percent = 0 }) => progressDialogPercent(percent),
  done: endProgress,
  cancel: endProgress,
};

/**
 * Any value but `clipper` means skia. `boolOperation` asks twice, for the shapes and in `combine`,
 * with no await between, so both get the same answer.
 */
const usesClipper = () => (globalThis as { BOOL_OP_MODE?: string }).BOOL_OP_MODE === 'clipper';

async function clip(type: string, info: Shapes): Promise<Combined> {
  try {
    return { dPath: await WorkerManager.clipperWorker.boolCalculate({ type: type as ClipTypeName, info }) };
  } finally {
    // Runs after a failure too; the error still reaches the catch in `boolOperation`.
    WorkerManager.destroyClipperHelper();
  }
}

function makeTask(request: BooleanRequest): CancellableTask {
  const client = WorkerManager.getBoolOpHelper();
  client.init(request, () => {});
  return {
    runTask: () => client.runTask(),
    cancelTask: () => client.cancelTask(),
    // A getter, so that each reading gives the client's present progress. A copied value would
    // stay as it was when the task was made.
    get percent() {
      return client.taskInfo.percent;
    },
  };
}

/**
 * A path that only moves to the origin counts as empty: `M0,0` and `M0 0` match, `M0,0L5,5Z` does
 * not.
 */
const isEmpty = ({ dPath }: Combined) => !dPath || /^M0,?\s?0$/.test(dPath.trim());

async function tellNothingLeft(): Promise<void> {
  const promiseHandler = createPromiseHandler<unknown>();
  updateBoolOpTips({ visible: true, promiseHandler });
  // A rejection is swallowed, so the wait ends the same way however the dialog settles the
  // promise.
  await promiseHandler.promise.catch(() => {});
}

function draw(canvas: QCanvas, type: string, info: Shapes, { dPath, fillRule }: Combined): void {
  const { isFill, layerColor, layerTag, visible, inheritAttr = {}, selectedIds: selectedIDs = [] } = info;
  const look = { isFill, layerColor, layerTag, visible, inheritAttr };
  // The canvas expects `selectedIDs`, the shapes carry `selectedIds`. `fillRule` is passed on only
  // if the result has one.
  canvas.drawBoolResult(type, dPath, { ...look, selectedIDs, ...(fillRule && { fillRule }) });
}

/** Unites, subtracts and intersects the selected elements, with their progress and a way to stop. */
export const booleanActions = (state: EditorState) => {
  /** Nothing when the user has cancelled. */
  async function combine(type: string, info: Shapes): Promise<Combined | undefined> {
    if (usesClipper()) return clip(type, info);
    // Nothing to calculate becomes an empty path, which leads to the notice that nothing is left
    // rather than to an error.
    if (!info.skiaData) return { dPath: '' };
    const task = makeTask(info.skiaData as BooleanRequest);
    // One at a time: both would take the same elements away.
    boolTasks.cancelTask(Number(state.scheduleTask.value.taskID));
    boolTasks.behaviours = showProgress;
    const taskID = boolTasks.addTask(task);
    // Kept in the state, where the next call finds the task to cancel.
    state.scheduleTask.value = { category: 'bool', taskID };
    const outcome = await boolTasks.runTask<Combined>(taskID);
    // Thrown on, so that one catch handles the failures of both ways.
    if (outcome.status === 'fail') throw outcome.res;
    return outcome.status === 'cancel' ? undefined : outcome.res;
  }

  async function boolOperation(type: string): Promise<void> {
    exitCanvasAllEditing();
    const { canvas } = QCanvasManager;
    if (!canvas) return;
    const start = performance.now();
    // A copy, because the selection can change during the calculation. `canvas` is held for the
    // same reason: the user may have gone to another one.
    const selection = [...canvas.selected];
    const info = canvas.getBoolEleInfo(type, selection, { mode: usesClipper() ? 'clipper' : 'skia' });
    let result: Combined | undefined;
    try {
      result = await combine(type, info);
    } catch (error) {
      logger.error('boolean operation error: ', error);
      gtmBooleanOperation({ result: 'fail', type });
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'editor.project.shapes_not_combined' });
      return;
    }
    // Undefined stands for cancelled alone; an empty result is still an object and is dealt with
    // further down.
    if (!result) {
      gtmUnionCancel();
      return;
    }
    gtmBooleanOperation({ result: 'success', type });
    if (isEmpty(result)) return tellNothingLeft();
    // While the workers were busy, an operand may have gone.
    if (selection.some(({ destroyed }) => destroyed)) return;
    draw(canvas, type, info, result);
    // In seconds, drawing included: 2500 ms are reported as 2.5.
    gtmUnionTime((performance.now() - start) / 1000);
  }

  return { boolOperation };
};
