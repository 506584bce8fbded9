// @vitest-environment happy-dom
import { files, host, messages } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { delay } from '@/platform/async';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { useProjectStore } from '../stores/project-store';
import { openEditor, rectangle } from '../testing/open-editor';
import { FILE, beginAfresh, draw, readFile } from '../testing/project-file';

beforeEach(beginAfresh);

it('gives a file another name only when that is free and a name', async () => {
  await openEditor();
  draw(rectangle('a'));
  await useProjectStore().projectSave();
  files.set('/home/other.kvx', 'somebody else’s');
  await expect(useProjectStore().projectUpdateName('other')).rejects.toThrow();
  await expect(useProjectStore().projectUpdateName('../away')).rejects.toThrow();
  const recent = RecentProjectsManager.getInstance();
  await recent.upsertProjectWithLimit({ path: '/home/second.kvx', name: 'gone' });
  await useProjectStore().projectUpdateName('second');
  const named = (await recent.getAllRecentProject()).filter(({ path }) => path === '/home/second.kvx');
  expect(named).toMatchObject([{ name: 'second' }]);
  // The tab bar knows the file by its address.
  expect(messages.at(-1)).toMatchObject({ data: { name: 'second', url: '/home/second.kvx' } });
  expect([...files.keys()].filter(name => name.startsWith('/home'))).toEqual(['/home/other.kvx', '/home/second.kvx']);
});

it('leaves one file, with the latest work, when a project is renamed while it is saved', async () => {
  await openEditor();
  await useProjectStore().projectSave();
  draw(rectangle('a'));
  let wake!: () => void;
  host.beforeWrite = path => path === FILE && new Promise<void>(done => (wake = done));
  const saving = useProjectStore().projectSave();
  await vi.waitUntil(() => wake);
  const renaming = useProjectStore().projectUpdateName('second');
  await delay(50);
  wake();
  await Promise.all([saving, renaming]);
  expect([...files.keys()].filter(name => name.startsWith('/home'))).toEqual(['/home/second.kvx']);
  expect(readFile('/home/second.kvx').canvas[0].displays).toHaveLength(1);
  expect(useProjectStore().projectName).toBe('second');
});
