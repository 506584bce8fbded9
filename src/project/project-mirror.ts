import { throttle } from 'lodash-es';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { useDeviceStorage } from '@/recovery/project-storage';

const updateProcessParams = throttle(() => useProcessParamsStorage().handleUpdateCanvasProcessParams(), 1000);

/** Keeps the copy of the processing parameters up to date, at most once a second. */
export function updateProcessParametersSoon(): void {
  void updateProcessParams();
}

export async function flushProcessParameters(): Promise<void> {
  await updateProcessParams.flush();
}

export const useMaterialStorage = () => ({
  async handleUpdateMaterialInfo(): Promise<void> {
    await useProcessParamsStorage().handleUpdateCanvasProcessParams(true, '切换加工材料');
    await useDeviceStorage().handleUpdateDevice();
  },
});
