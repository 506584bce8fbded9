import path from 'node:path';
import { CHANGE_TASK_LIST, READ_TASK_LIST, TASK_LIST_FILE } from '@/protocol/tasks';
import type { AppManager } from '../app-manager';
import { paths } from '../paths';
import { TaskList } from './task-list';

type Host = Pick<AppManager, 'ipc' | 'disposeBeforeQuitHandlers'>;

/** Keeps the list of jobs for all pages. */
export function registerTaskList({ ipc, disposeBeforeQuitHandlers }: Host): void {
  const list = new TaskList(path.join(paths.data, TASK_LIST_FILE));
  ipc.registerHandlers({
    [READ_TASK_LIST]: () => list.read(),
    [CHANGE_TASK_LIST]: (_, change) => list.change(change),
  });
  // What is still being written ends before the host does.
  disposeBeforeQuitHandlers.add(() => list.read().catch(() => {}));
}
