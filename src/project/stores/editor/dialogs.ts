/*
 * Holds the state changes behind the editor's dialogs: plain setters, questions that somebody
 * awaits an answer to, the progress display and the queues for pictures. What is shown lives in
 * the editor state, and the functions here replace its members. A question keeps its promise
 * handler there, so asking the next one can settle the one before. Cancelling reaches work that
 * runs elsewhere, through a stored function, a task number or the worker manager.
 */
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { createPromiseHandler } from '@/platform/async';
import { neighbours } from '../../neighbours';
import { useEditorState } from '../editor-state';
import { SUPERSEDED, type ModalWithAnswer } from './state';
import { boolTasks } from './task-scheduler';

// Questions and progress that the editor's dialogs show.

type State = ReturnType<typeof useEditorState>;

const QUEUE_SIZE = 5;

/**
 * The store is looked up at each call, so the setters can be created while the module loads.
 */
const setterOf =
  <Member extends keyof State>(member: Member) =>
  (value: State[Member]): void => {
    useEditorState()[member] = value;
  };

export const setExportSvgState = setterOf('exportSvgState');
export const updateExportSVGModal = setterOf('exportSvgModalVisible');
export const updateInsertGraphicVisible = setterOf('insertGraphicVisible');
export const updateProjectRenameData = setterOf('projectRenameData');
export const editorSetMarkStatus = setterOf('isMarking');
export const updateOutlineLoading = setterOf('outlineLoading');
export const updateOutlineVisible = setterOf('outlineVisible');
export const setEnhanceAdviceModalVisible = setterOf('enhanceAdviceModalVisible');
export const updateRulerGuideActive = setterOf('rulerGuideActive');

/** Whoever still waits for an answer hears that another question has taken the place of his. */
const asking =
  (member: 'exportSvgAlertTextModalOptions' | 'boolOpTipsModalOptions') =>
  (options: Partial<ModalWithAnswer>): void => {
    const state = useEditorState();
    const { promiseHandler } = state[member];
    // Options without the same promiseHandler reject the waiting one, even if they change only
    // some other member. A promise that is already settled ignores this.
    if (promiseHandler && options.promiseHandler !== promiseHandler) promiseHandler.reject(SUPERSEDED);
    // Members that the options leave out keep their values, the old promiseHandler included.
    state[member] = { ...state[member], ...options };
  };

export const exportSvgTextOption = asking('exportSvgAlertTextModalOptions');
export const updateBoolOpTips = asking('boolOpTipsModalOptions');

/**
 * The promise belongs to this one showing of the dialog: it is settled through the handler in the
 * state. Hiding creates no handler and answers false at once.
 */
export function updateFitSizeVisible(visible: boolean): Promise<boolean> {
  const state = useEditorState();
  // Whoever still waits gets an answer; one that was given already stays.
  state.fitSizeModal.promiseHandler?.resolve(false);
  const promiseHandler = visible ? createPromiseHandler<boolean>() : null;
  state.fitSizeModal = { visible, promiseHandler };
  return promiseHandler?.promise ?? Promise.resolve(false);
}

// ---- progress

function updateProgress(change: Partial<State['progressDialogOptions']>): void {
  const state = useEditorState();
  state.progressDialogOptions = { ...state.progressDialogOptions, ...change };
}

/**
 * Leaving out cancelFunc clears the one from the previous run, since undefined overwrites it in
 * the merge. The percentage stays as it was.
 */
export function progressDialogVisible(visible: boolean, cancelFunc?: () => void, title = 'v2_1.bool_processing'): void {
  updateProgress({ visible, cancelFunc, title });
}
export const progressDialogPercent = (percent: number): void => updateProgress({ percent });
export function progressDialogCancel(): void {
  const { progressDialogOptions, scheduleTask } = useEditorState();
  progressDialogOptions.cancelFunc?.();
  // The state keeps the task's number as text, while the scheduler is given a number.
  if (scheduleTask.taskID !== '') boolTasks.cancelTask(Number(scheduleTask.taskID));
}
export function cancelOutlineGeneral(): void {
  WorkerManager.destroyClipperHelper();
  WorkerManager.destroyOutlineHelper();
}

// ---- pictures

export function buildEnhanceImageQueue(): void {
  // Null where the neighbour offers no such queue.
  useEditorState().enhanceImageQueue = neighbours.aiImages.useEnhanceTaskQueue?.(QUEUE_SIZE) ?? null;
}
export function buildAiFilterQueue(): void {
  useEditorState().aiFilterQueue = neighbours.aiImages.useAiFilterQueue?.(QUEUE_SIZE) ?? null;
}
export async function checkImageQuality(file: File): Promise<void> {
  // Only ever opens the dialog: a negative answer doesn't close one that is already showing.
  if (await neighbours.aiImages.enableEnhance?.(file)) useEditorState().enhanceAdviceModalVisible = true;
}
