import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import type { TaskRecord } from '@/protocol/tasks';
import { canMount, LyingDrive } from '../../../tests/helpers/lying-drive';
import { TaskList } from './task-list';

it.runIf(canMount)('takes no drive that is away for an empty list', async () => {
  const drive = await LyingDrive.plugIn();
  const file = join(drive.folder, 'tasks.json');
  const list = new TaskList(file);
  const add = (id: string) => list.change({ changed: [{ id } as TaskRecord], removed: [] });
  await add('a');
  await drive.feel('away');
  const adding = add('b');
  await expect(adding).rejects.toThrow('EIO');
  await drive.feel('well');
  await add('c');
  const ids = (JSON.parse(readFileSync(file, 'utf8')) as TaskRecord[]).map(({ id }) => id);
  expect(ids.sort()).toEqual(['a', 'c']);
  await drive.pull();
});

it('keeps an unreadable list beside the new one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tasks-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'list.json');
  writeFileSync(file, '[{ "id": ');
  await new TaskList(file).change({ changed: [{ id: 'a' }], removed: [] });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual([{ id: 'a' }]);
  expect(readdirSync(folder).filter(name => name.includes('damaged'))).toHaveLength(1);
});
