// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { ExtManager } from './ext-manager';

/** As from a host whose first answers break off. What has failed once fails under its address for good. */
const entry = `
  globalThis.asked = (globalThis.asked ?? 0) + 1;
  if (globalThis.asked < 3) throw new Error('broken off');
  export class Ext {}`;
vi.mock('@/platform/bridge', async original => ({
  ...(await original<object>()),
  fs: { readJSON: async () => ({ list: [{ extId: 'Marlo' }] }), readdirSync: () => ['Marlo'] },
  makeFilePath: () => `data:text/javascript,${encodeURIComponent(entry)}`,
}));

it('gets a package whose first answers have broken off, and has the same one later', async () => {
  const load = async () => (await (await ExtManager.getExtFileById('Marlo'))!()).Ext;
  const first = await load();
  expect(first).toBeTypeOf('function');
  expect(await load()).toBe(first);
});
