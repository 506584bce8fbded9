import { describe, expect, it, vi } from 'vitest';
import { layerByLightness } from './layer-by-lightness';
import { optimizeSvg } from './optimize-svg';
import { processUnlock } from './release-handles';
import { runTask } from './serve-tasks';

vi.spyOn(console, 'log').mockReturnValue();

it('closes file handles in batches and leaves the others', async () => {
  const line = (pid: number, type = 'File') => `explorer.exe   pid: ${pid}   type: ${type}   1A${pid}: C:\\x`;
  const lines = [...Array.from({ length: 30 }, (_, pid) => line(pid)), line(99, 'Section'), 'Nthandle v5'];
  const closed: string[][] = [];
  let open = 0;
  let most = 0;
  await processUnlock({ handle: 'tool', lines, batchSize: 15 }, async (_, args) => {
    closed.push(args);
    most = Math.max(most, ++open);
    await Promise.resolve();
    open--;
  });
  expect(closed).toHaveLength(30);
  expect(closed[7]).toEqual(['-c', '1A7', '-p', '7', '-y']);
  expect(most).toBe(15);
});

it('cuts a picture by lightness and keeps its opacity', () => {
  const originBuffer = Uint8Array.from([0, 0, 0, 9, 255, 1, 1, 8, 255, 255, 255, 7]);
  const layer = (index: number) => [...layerByLightness({ originBuffer, channels: 4, chunk: 0.25 }, index)];
  expect(layer(0)).toEqual([0, 0, 0, 9, 0, 0, 0, 8, 255, 255, 255, 7]);
  expect(layer(3)).toEqual([0, 0, 0, 9, 255, 255, 255, 8, 255, 255, 255, 7]);
});

describe('a task', () => {
  const handlers = {
    add: (values: number[]) => values[0] + values[1],
    fail: () => Promise.reject(new Error('no')),
    odd: () => Promise.reject(7),
  };
  it.each([
    [
      { type: 'add', payload: [1, 2] },
      { success: true, data: 3 },
    ],
    [{ type: 'fail' }, { success: false, error: 'no' }],
    [{ type: 'odd' }, { success: false, error: 'Unknown error' }],
    [{ type: 'toString' }, { success: false, error: 'Unknown request type: toString' }],
  ])('%j', async (task, answer) => expect(await runTask(handlers, task)).toEqual(answer));
});

it('makes a drawing smaller without its names, classes and styles', () => {
  const svg = `<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><title>t</title>
    <g id="a" class="b"><circle id="c" style="fill:red" cx="5" cy="5" r="2"/></g></svg>`;
  const { data } = optimizeSvg(svg);
  expect(data).toContain('<circle');
  expect(data).not.toMatch(/id=|class=|style=|title|\?xml/);
});
