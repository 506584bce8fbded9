import { expect, it, vi } from 'vitest';
import { startFake } from '@/workers/fake-worker.test-helper';
import { ActionSyncCloudHelper } from './pending-tasks';

vi.spyOn(console, 'error').mockImplementation(() => {});

it('puts pending tasks back when they could not be sent', async () => {
  let isBroken = true;
  const fetchCloudSyncUpdateInfo = (list: unknown[]) => {
    if (isBroken) throw new Error('broken');
    return list;
  };
  const helper = new ActionSyncCloudHelper(startFake({ fetchCloudSyncUpdateInfo }));
  helper.appendTask({ eventName: 'A', data: 1 });
  const first = expect(helper.fetchCloudSyncUpdateInfo()).rejects.toThrow('broken');
  helper.appendTask({ eventName: 'B', data: 2 });
  await first;
  isBroken = false;
  await expect(helper.fetchCloudSyncUpdateInfo()).resolves.toEqual([
    { eventName: 'A', data: 1 },
    { eventName: 'B', data: 2 },
  ]);
  await expect(helper.fetchCloudSyncUpdateInfo()).resolves.toEqual([]);
});
