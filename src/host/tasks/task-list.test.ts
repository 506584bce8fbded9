import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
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
