// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import type { DeviceExtension } from '@/project/device-extension';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { BaseExtension } from '../extension/base-extension';
import type { ConnectorState } from './connector-state';
import { followingStatus } from './follow-status';

it('goes on offering the last job once more when the machine’s own button has made it meanwhile', async () => {
  const ext: DeviceExtension = new BaseExtension({} as never, { process: { processingStateMap: {} } } as never);
  const state = { data: {}, getExtById: () => ext, currentInstanceId: { value: 'one' } } as unknown as ConnectorState;
  const { updateCurrentData } = followingStatus(state);
  const isOfferedAfterEnd = async (visible: boolean) => {
    Object.assign(ext, { againProcess: true, hasUploadGcode: true });
    ext.reactiveData.processing.visible = visible;
    for (const status of ['START_PROCESS', 'FINISH_PROCESS'] as const)
      await updateCurrentData({ instanceId: 'one', currentStatus: PROCESSING_EVENT[status] } as never);
    return [ext.hasUploadGcode, ext.againProcess];
  };
  expect(await isOfferedAfterEnd(true)).toEqual([false, true]);
  expect(await isOfferedAfterEnd(false)).toEqual([false, false]);
});
