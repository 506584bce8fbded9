// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { loadDevTests } from '.';

// Vitest hoists these mocks above the imports, so the dynamic imports in the loader get plain
// strings and no canvas code runs.
vi.mock('./print-image-test', () => ({ printImageTest: 'print image' }));
vi.mock('@/canvas/formats/print-image', () => ({ getExtraChannelsCanvas: 'ink' }));
vi.mock('./path-test', () => ({ pathTest: 'path' }));

const names = ['debugToPath', 'DebugToPath', '$ExportPrintImg', 'getExtraChannelsCanvas'];
afterEach(() => {
  localStorage.clear();
  // The loader writes to globalThis, which outlives a test, so its names are removed by hand.
  for (const name of names) Reflect.deleteProperty(globalThis, name);
});

it('loads only what is switched on, and a variable of the page decides first', async () => {
  await loadDevTests();
  expect(names.filter(name => name in globalThis)).toEqual([]);
  localStorage.setItem('debugExportPrintImg', 'true');
  localStorage.setItem('debugToPath', 'true');
  // Storage switches both tests on, but false is a set variable and wins, so DebugToPath stays
  // away.
  Object.assign(globalThis, { debugToPath: false });
  await loadDevTests();
  expect(globalThis).toMatchObject({ $ExportPrintImg: 'print image', getExtraChannelsCanvas: 'ink' });
  expect('DebugToPath' in globalThis).toBe(false);
});
