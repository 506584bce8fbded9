import { throttle } from 'lodash-es';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { projectSource } from '@/recovery/project-source';
import { useDeviceStorage } from '@/recovery/project-storage';

/** Canvases whose parameters have changed. Another one may be shown when it is their turn. */
const waiting = new Set<string>();
const updateProcessParams = throttle(async () => {
  const canvasIds = [...waiting];
  waiting.clear();
  await useProcessParamsStorage().handleBatchUpdateProcessParams(canvasIds);
}, 1000);

/** Keeps the copy of the processing parameters up to date, at most once a second. */
export function handleUpdateCanvasProcessParamsThrottle(canvasId = projectSource().currentCanvasId): void {
  waiting.add(canvasId);
  void updateProcessParams();
}

export async function flushProcessParameters(): Promise<void> {
  await updateProcessParams.flush();
}

export const useMaterialStorage = () => ({
  async handleUpdateMaterialInfo(): Promise<void> {
    const { currentCanvasId } = projectSource();
    await useProcessParamsStorage().handleUpdateCanvasProcessParams(currentCanvasId, { sentAs: '切换加工材料' });
    await useDeviceStorage().handleUpdateDevice();
  },
});
