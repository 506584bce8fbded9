/*
 * Runs the table of used devices against the test database: first how additions are merged and
 * removed, then how the records of the host's file are taken over.
 */
import { messages } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { ExtIndexDBWrapper } from './used-devices';

/**
 * One key carries a power as its third part, the other has none. Both are expected to end up as
 * extension id and serial number only.
 */
const former = { 'Marlo:A1:10': { name: 'Workshop', type: 'WIFI' }, 'KM610:B2': { name: 'Cellar' } };
vi.mock('@/platform/bridge', async original => ({
  ...(await original<object>()),
  deviceService: { getUsedDevices: async () => former },
}));

it('keeps what quick additions know together, and drops the record without a serial number', async () => {
  const table = ExtIndexDBWrapper.getInstance();
  messages.length = 0;
  // Has no serial number, so the first addition of `Marlo:A1` deletes it.
  await table.add({ instanceId: 'Marlo', name: 'old' });
  // Started together on purpose: the second addition must read what the first has written, or the
  // name would be lost. The third has no extension id and is skipped.
  await Promise.all([
    table.add({ instanceId: 'Marlo:A1', name: 'Workshop', power: 10 }),
    table.add({ instanceId: 'Marlo:A1', power: 20 }),
    table.add({ instanceId: ':A1' }),
  ]);
  const all = await table.getAllData();
  expect(all).toEqual([expect.objectContaining({ instanceId: 'Marlo:A1', name: 'Workshop', power: 20 })]);
  expect(await table.getCount()).toBe(1);
  await table.remove('Marlo:A1');
  expect(await table.get('Marlo:A1')).toBeUndefined();
});

it('takes over once what an earlier version knew, if nothing is known yet', async () => {
  // The first test has removed its record, so the count is 0, which the taking over requires.
  const table = ExtIndexDBWrapper.getInstance();
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  const names = async () => (await table.getAllData()).map(({ instanceId, name }) => `${instanceId} ${name}`).sort();
  await table.takeOverFormer();
  expect(await names()).toEqual(['KM610:B2 Cellar', 'Marlo:A1 Workshop']);
  // Whoever forgets all of them meets none of them again.
  await Promise.all([table.remove('KM610:B2'), table.remove('Marlo:A1')]);
  // The table is empty again, yet the mark in `localStorage` keeps the old records out.
  await table.takeOverFormer();
  expect(await names()).toEqual([]);
  vi.unstubAllGlobals();
});
