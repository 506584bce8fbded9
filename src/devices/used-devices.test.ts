import { host, messages } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it } from 'vitest';
import { ExtIndexDBWrapper } from './used-devices';

void host;

it('keeps what quick additions know together, and drops the record without a serial number', async () => {
  const table = ExtIndexDBWrapper.getInstance();
  messages.length = 0;
  await table.add({ instanceId: 'Marlo', name: 'old' });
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
