import type { Ref } from 'vue';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { createPromiseHandler } from '@/platform/async';
import { neighbours } from '../../neighbours';
import type { EditorState, ModalWithAnswer } from './state';
import { boolTasks } from './task-scheduler';

const QUEUE_SIZE = 5;
export const SUPERSEDED = 'canceled by a new call';

const setterOf =
  <Value>(member: Ref<Value>) =>
  (value: Value): void => {
    member.value = value;
  };

/** Questions and progress that the editor's dialogs show. */
export const dialogActions = (state: EditorState) => {
  const replace =
    (member: Ref<ModalWithAnswer>) =>
    (options: Partial<ModalWithAnswer>): void => {
      const { promiseHandler } = member.value;
      if (promiseHandler && options.promiseHandler !== promiseHandler) promiseHandler.reject(SUPERSEDED);
      member.value = { ...member.value, ...options };
    };

  function updateFitSizeVisible(visible: boolean): Promise<boolean> {
    // Whoever still waits gets an answer; one that was given already stays.
    state.fitSizeModal.value.promiseHandler?.resolve(false);
    const promiseHandler = visible ? createPromiseHandler<boolean>() : null;
    state.fitSizeModal.value = { visible, promiseHandler };
    return promiseHandler?.promise ?? Promise.resolve(false);
  }

  function updateProgress(change: Partial<EditorState['progressDialogOptions']['value']>): void {
    state.progressDialogOptions.value = { ...state.progressDialogOptions.value, ...change };
  }

  return {
    updateFitSizeVisible,
    exportSvgTextOption: replace(state.exportSvgAlertTextModalOptions),
    updateBoolOpTips: replace(state.boolOpTipsModalOptions),
    setExportSvgState: setterOf(state.exportSvgState),
    updateExportSVGModal: setterOf(state.exportSvgModalVisible),
    updateInsertGraphicVisible: setterOf(state.insertGraphicVisible),
    updateProjectRenameData: setterOf(state.projectRenameData),
    editorSetMarkStatus: setterOf(state.isMarking),
    updateOutlineLoading: setterOf(state.outlineLoading),
    updateOutlineVisible: setterOf(state.outlineVisible),
    setEnhanceAdviceModalVisible: setterOf(state.enhanceAdviceModalVisible),
    updateRulerGuideActive: setterOf(state.rulerGuideActive),

    progressDialogVisible(visible: boolean, cancelFunc?: () => void, title = 'v2_1.bool_processing'): void {
      updateProgress({ visible, cancelFunc, title });
    },
    progressDialogPercent: (percent: number): void => updateProgress({ percent }),
    progressDialogCancel(): void {
      state.progressDialogOptions.value.cancelFunc?.();
      const { taskID } = state.scheduleTask.value;
      if (taskID !== '') boolTasks.cancelTask(Number(taskID));
    },

    buildEnhanceImageQueue(): void {
      state.enhanceImageQueue.value = neighbours.aiImages.useEnhanceTaskQueue?.(QUEUE_SIZE) ?? null;
    },
    buildAiFilterQueue(): void {
      state.aiFilterQueue.value = neighbours.aiImages.useAiFilterQueue?.(QUEUE_SIZE) ?? null;
    },
    async checkImageQuality(file: File): Promise<void> {
      if (await neighbours.aiImages.enableEnhance?.(file)) state.enhanceAdviceModalVisible.value = true;
    },
    cancelOutlineGeneral(): void {
      WorkerManager.destroyClipperHelper();
      WorkerManager.destroyOutlineHelper();
    },
  };
};
