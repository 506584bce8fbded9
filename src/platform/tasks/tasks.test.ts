/*
 * Runs the task manager and job paths against a real host TaskList, while the bridge and the RPC
 * client are plain globals. Each openPage call loads the modules anew, so its taskManager stands
 * for a separate page, and the pages of one test share one host. Job paths are compared as text;
 * the host's list gets a path in a temporary folder of its own for each test.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { TaskList } from '@/host/tasks/task-list';
import type { TaskRecord } from '@/protocol/tasks';

let folder: string;
let host: TaskList;
const files: string[] = [];
const removed: string[] = [];

const openPage = async () => {
  // Without this a second import would return the first page's taskManager, and two pages would
  // share one list.
  vi.resetModules();
  Object.assign(globalThis, {
    HxApi: {
      appDataPath: '/data',
      isWindows: true,
      fileHelper: { remove: async (folder: string) => void removed.push(folder) },
      logger: { takes: () => false, emit: () => {} },
      fs: {
        isExists: () => true,
        readdirSync: () => files,
        readFileSync: () => {
          throw new Error('none');
        },
      },
    },
    $rpcClient: {
      // The copy keeps page and host from holding the same record objects, so a change crosses
      // over only through a call.
      invoke: async (type: string, change: never) =>
        structuredClone(await (type === 'readTaskList' ? host.read() : host.change(change))),
    },
  });
  return { ...(await import('./task-manager')), ...(await import('./job-task')) };
};

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'tasks-'));
  host = new TaskList(path.join(folder, 'list.json'));
});
afterEach(async () => {
  Reflect.deleteProperty(globalThis, 'HxApi');
  Reflect.deleteProperty(globalThis, '$rpcClient');
  await rm(folder, { recursive: true });
});

const start = (id: string, extra: Partial<TaskRecord> = {}) => ({ id, currentStatus: 'START_PROCESS', ...extra });
const ids = (list: TaskRecord[]) => list.map(({ id }) => id);

describe('taskManager', () => {
  it('adds jobs that start, merges what is known and drops the oldest ended one', async () => {
    const { taskManager } = await openPage();
    for (let index = 0; index < 20; index++) {
      await taskManager.updateTask(start(`t${index}`, { info: { a: 1 } }));
      await taskManager.updateTask({ id: `t${index}`, currentStatus: 'FINISH_PROCESS', info: { b: 2 } });
    }
    // Only a starting job is added, so an unknown one that ends leaves the list as it was.
    await taskManager.updateTask({ id: 'stranger', currentStatus: 'FINISH_PROCESS' });
    await taskManager.updateTask(start('last'));
    // Being beyond reconnection sets manualSet, which makes this the 21st ended job. New jobs go
    // in front, so the last ended one, t0, is dropped and t1 closes the list.
    await taskManager.updateTask({ id: 'last', currentStatus: 'DISCONNECT', cannotReconnect: true });
    const list = await taskManager.readTaskList();
    expect(list).toHaveLength(20);
    expect(list[0]).toMatchObject({ id: 'last', manualSet: true });
    expect(list.at(-1)).toMatchObject({ id: 't1', info: { a: 1, b: 2 } });
  });

  it('keeps changes that come at the same time', async () => {
    const { taskManager } = await openPage();
    // Both updates wait for the first read; the later answer must not replace a list that already
    // holds a job.
    await Promise.all([taskManager.updateTask(start('a')), taskManager.updateTask(start('b'))]);
    await Promise.all([taskManager.updateTask(start('c')), taskManager.updateTask(start('d'))]);
    expect(ids(await taskManager.readTaskList())).toEqual(['d', 'c', 'b', 'a']);
  });

  it('keeps what two pages change at the same time', async () => {
    const [first, second] = [(await openPage()).taskManager, (await openPage()).taskManager];
    // Both pages know the same empty list before they change it, so each sends only its own job as
    // the difference.
    await Promise.all([first.readTaskList(), second.readTaskList()]);
    await Promise.all([first.updateTask(start('a')), second.updateTask(start('b'))]);
    await Promise.all([first.writeTaskList(), second.writeTaskList()]);
    expect(ids(await host.read()).sort()).toEqual(['a', 'b']);
    first.addTaskList([]);
    // Writing directly spares the wait for the throttled write. The second page later sends only
    // its changed b, so a doesn't return.
    await first.writeTaskList();
    await second.updateTask({ id: 'b', currentStatus: 'PAUSE_PROCESS' });
    await second.writeTaskList();
    expect(await host.read()).toEqual([{ id: 'b', currentStatus: 'PAUSE_PROCESS' }]);
  });

  it('knows its folders and files', async () => {
    const { taskManager, JobTask } = await openPage();
    // The first two names pass as job folders: underscores may stand in the serial number, and
    // five parts joined by hyphens fit the print pattern. PC_x lacks the closing run of ten or
    // more digits.
    files.push('PC_KM1_fake_sn_code_1700000000000', 'a-b-c-d-e', 'layerSegment1.txt', 'notes', 'PC_x');
    expect(taskManager.getLocalTaskDirs()).toEqual(files.slice(0, 2));
    expect(taskManager.getGcodeFiles()).toEqual(['layerSegment1.txt']);
    expect([new JobTask().gcode, new JobTask().manifest]).toEqual([
      'task/gcode.txt',
      '/data/task/originalData/manifest.json',
    ]);
    const task = taskManager.createTask('KM1', 'SN');
    expect(taskManager.getTask('SN')).toBe(task);
    // An inherited property name must not count as a machine.
    expect(taskManager.getTask('toString')).toBe(taskManager.tempTask);
    expect(task.border).toMatch(/^task\/PC_KM1_SN_\d+\/border\.txt$/);
    // The seven slashes and dots each become a hyphen, so the serial number stays one folder name.
    expect(taskManager.createTask('KM1', 'a/../../b').gcode).toMatch(/^task\/PC_KM1_a-------b_\d+\/gcode\.txt$/);
    expect(task.prnPath).toBe(`\\data\\task\\${task.id}\\Tj01.prn`);
    expect(taskManager.readHeadAndTailCode('SN', 'head')).toBe('');
    await taskManager.removeTaskDir(task.gcodeRootPath);
    expect(removed).toEqual([`/data/task/${task.id}/`]);
  });
});
