import { until } from '@vueuse/core';
import { ref, shallowRef } from 'vue';
import type { PointLike } from '@/geometry/point';
import { createPromiseHandler } from '@/platform/async';
import { nearlyEqual as isEqualNum } from '@/geometry/numbers';
import { areJobScreensShown } from '@/project/job-screens';
import { useEditorStore } from '@/project/stores/editor-store';
import { getMockupService } from './mockup-service';

interface Session {
  /** The elements that are shown. */
  ids: string[];
  /** Pixels of the design for each millimetre of the canvas. */
  baseScale: number;
}

interface Question {
  visible: boolean;
  promiseHandler: ReturnType<typeof createPromiseHandler<boolean>> | null;
}

/** Whoever has resized a design on its product may have the elements of the canvas in that size, too. */
export function useDesignSize() {
  const currentSession = shallowRef<Session | null>(null);
  const isScaleUnsaved = ref(false);
  const mockupApplyScaleDialogOptions = shallowRef<Question>({ visible: false, promiseHandler: null });

  function applyScaling(scale: PointLike): void {
    const { canvas } = useEditorStore();
    const { ids } = currentSession.value ?? {};
    if (!canvas || !ids) return;
    const displays = canvas.scaleDisplayObjects({ query: ids, scale, scaleStroke: true, anchor: 'center-center' });
    canvas.reportCommit({ type: 'matrix', displays });
  }

  function saveUserScale(): void {
    const infos = getMockupService().saveUserScale();
    if (infos) applyScaling(infos.diffScale);
  }

  function listenUserScaleUnsavedChange(): void {
    getMockupService().listenUserScaleUnsavedChange(isUnsaved => (isScaleUnsaved.value = isUnsaved));
  }

  function updateApplyMockupScaleDialogOpts({ visible }: { visible: boolean }): Promise<boolean> | null {
    mockupApplyScaleDialogOptions.value.promiseHandler?.reject('canceled by a new call');
    const promiseHandler = visible ? createPromiseHandler<boolean>() : null;
    mockupApplyScaleDialogOptions.value = { visible, promiseHandler };
    return promiseHandler?.promise ?? null;
  }

  /** Asks after the mock-up, unless another one has begun by then. */
  async function offerScaling(scale: PointLike): Promise<void> {
    if (isEqualNum(scale.x, 1) && isEqualNum(scale.y, 1)) return;
    const session = currentSession.value;
    // A print ends the mock-up, too, and nothing may lie over its brakes.
    await until(areJobScreensShown).toBe(false);
    if (currentSession.value !== session) return;
    const applies = await updateApplyMockupScaleDialogOpts({ visible: true })!.catch(() => false);
    if (applies && currentSession.value === session) applyScaling(scale);
  }

  return {
    currentSession,
    offerScaling,
    members: {
      currentSession,
      isScaleUnsaved,
      mockupApplyScaleDialogOptions,
      applyScaling,
      saveUserScale,
      listenUserScaleUnsavedChange,
      updateApplyMockupScaleDialogOpts,
    },
  };
}
