import { contexts, ext } from './testing/networked-machine';
import { expect, it, vi } from 'vitest';
import { HAS_JOB } from '@/protocol/machine-orders';

it.each([
  ['has refused to begin', HAS_JOB, undefined],
  ['has begun', 'send data timeout.', 'COM3'],
])('takes an update for interrupted only when the host has begun with it (%s)', async (_, reason, unfinished) => {
  const updateFirmware = vi.fn().mockRejectedValue(new Error('updateFirmware error', { cause: new Error(reason) }));
  Object.assign(contexts.deviceContext.deviceService, { serial: { updateFirmware } });
  await expect(ext.firmwareUpdates.install(new Uint8Array(), () => {}, 'COM3')).rejects.toThrow();
  expect([updateFirmware.mock.calls.length, ext.reactiveData.unfinishedUpdate]).toEqual([1, unfinished]);
});
