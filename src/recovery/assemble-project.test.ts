// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import { fileHelper } from '@/platform/bridge';
import { assembleProject } from './assemble-project';
import type { ProjectRecords } from './copy-records';

const photo = 'data:image/png;base64,AAAA';
const away = Object.assign(new Error('EIO: i/o error'), { code: 'EIO' });
const records = {
  project: { id: 'one' },
  canvasList: [{ id: 'canvas', displays: [{ id: 'photo', type: 'BITMAP', base64: 'one/photo.akvx' }] }],
} as unknown as ProjectRecords;

it('brings a project back with its photos once its drive is back, and not without them', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const read = vi.spyOn(fileHelper, 'read2Str').mockRejectedValueOnce(away);
  read.mockResolvedValue(JSON.stringify({ base64: photo }));
  const { parseData } = await assembleProject(records);
  expect(parseData.canvas[0].displays[0].base64).toBe(photo);

  vi.useFakeTimers();
  read.mockRejectedValue(away);
  const write = vi.spyOn(fileHelper, 'exactWriteFile').mockRejectedValue(away);
  const failure = expect(assembleProject(records)).rejects.toThrow('EIO');
  await vi.runAllTimersAsync();
  await failure;

  // It was back for no longer than one file takes.
  write.mockResolvedValueOnce(undefined as never);
  const second = expect(assembleProject(records)).rejects.toThrow('EIO');
  await vi.runAllTimersAsync();
  await second;

  // The disk is there, and has lost this photo alone.
  write.mockRestore();
  const rest = assembleProject(records);
  await vi.runAllTimersAsync();
  expect((await rest).parseData.canvas[0].displays).toHaveLength(1);
  vi.useRealTimers();
});
