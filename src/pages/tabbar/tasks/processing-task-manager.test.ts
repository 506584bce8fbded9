import { beforeEach, expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import { taskManager } from '@/platform/tasks/task-manager';
import type { JobReport } from '@/protocol/machine-report';
import { type TaskRecord } from '@/protocol/tasks';
import { ProcessingTaskManager } from './processing-task-manager';

const task = (id: string, currentStatus: string, more: object = {}): TaskRecord => ({ id, currentStatus, ...more });
/** What the host says of a machine's job. */
const report = (id: string, currentStatus: string, worked = 0, progress = 0.5): JobReport => ({
  id,
  currentStatus,
  worked,
  progress,
});
let list: TaskRecord[] = [];
const removed: string[] = [];

beforeEach(() => {
  vi.stubGlobal('sessionStorage', { getItem: () => '2000000000000', setItem: () => undefined });
  removed.length = 0;
  vi.spyOn(taskManager, 'readTaskList').mockImplementation(async () => list);
  vi.spyOn(taskManager, 'updateTask').mockImplementation(async () => undefined);
  vi.spyOn(taskManager, 'getGcodeFiles').mockReturnValue([]);
  vi.spyOn(taskManager, 'removeLeft').mockImplementation(async name => void removed.push(name));
  vi.spyOn(taskManager, 'getLocalTaskDirs').mockReturnValue([
    'PC_Marlo_1_1900000000000',
    'PC_Marlo_1_1900000000001',
    'page_x_1900000000000',
    'PC_Marlo_1_2000000000001',
  ]);
});

it('deletes only folders of earlier runs that no job needs, and no jobs when the list can’t be read', async () => {
  list = [task('PC_Marlo_1_1900000000000', 'FINISH_PROCESS')];
  await new ProcessingTaskManager().ready;
  expect(removed).toEqual(['PC_Marlo_1_1900000000001', 'page_x_1900000000000']);
  removed.length = 0;
  list = [];
  await new ProcessingTaskManager().ready;
  expect(removed).toEqual(['page_x_1900000000000']);
});

it('moves a job to the history when it has ended, and keeps one whose machine was lost', async () => {
  list = [task('lost', 'DISCONNECT', { manualSet: false }), task('given up', 'DISCONNECT', { manualSet: true })];
  const manager = new ProcessingTaskManager();
  await manager.ready;
  manager.receiveProcessInfo(task('new', 'START_PROCESS'));
  manager.receiveProcessInfo({ id: 'new', timeUse: 5 });
  const running = () => manager.GetLocalTasks().processingTasks.map(({ id }) => id);
  expect(running()).toEqual(['new', 'lost']);
  expect(manager.getTaskDetail('new')).toMatchObject({ timeUse: 5 });
  manager.receiveProcessInfo(task('new', 'CANCEL_PROCESS'));
  expect(running()).toEqual(['lost']);
  expect(manager.getHistoryTasks().map(({ id }) => id)).toEqual(['new', 'given up']);
  // A late report starts nothing again.
  manager.receiveProcessInfo(task('new', 'START_PROCESS'));
  expect(running()).toEqual(['lost']);
});

it('takes up a job again that a machine still works on after a restart', async () => {
  list = [task('running', 'START_PROCESS'), task('done', 'FINISH_PROCESS')];
  const manager = new ProcessingTaskManager();
  await manager.ready;
  manager.receiveProcessInfo(report('running', 'PAUSE_PROCESS'));
  expect(manager.GetLocalTasks()).toMatchObject({
    processingTasks: [{ id: 'running' }],
    historyTasks: [{ id: 'done' }],
  });
});

it('notes how a job has ended while the application was closed', async () => {
  list = [task('newer', 'FINISH_PROCESS'), task('left', 'START_PROCESS'), task('given up', 'DISCONNECT')];
  const manager = new ProcessingTaskManager();
  await manager.ready;
  manager.receiveProcessInfo(report('left', 'FINISH_PROCESS', 90, 1));
  manager.receiveProcessInfo(report('given up', 'CANCEL_PROCESS', 9));
  // Once it has ended, its machine only repeats that.
  manager.receiveProcessInfo(report('newer', 'CANCEL_PROCESS'));
  expect(manager.GetLocalTasks()).toMatchObject({
    processingTasks: [],
    historyTasks: [
      { id: 'given up', currentStatus: 'CANCEL_PROCESS' },
      { id: 'left', currentStatus: 'FINISH_PROCESS', worked: 90, finishTime: expect.any(String) },
      { id: 'newer', currentStatus: 'FINISH_PROCESS' },
    ],
  });
});

it('follows no job whose page has crashed, until the machine tells that it goes on', async () => {
  list = [];
  const manager = new ProcessingTaskManager();
  await manager.ready;
  manager.receiveProcessInfo(task('mine', 'START_PROCESS', { projectId: 'crashed' }));
  manager.receiveProcessInfo(task('other', 'START_PROCESS', { projectId: 'fine' }));
  const running = () => manager.GetLocalTasks().processingTasks.map(({ id }) => id);
  manager.releaseJobs('crashed');
  expect(running()).toEqual(['other']);
  manager.receiveProcessInfo(report('mine', 'START_PROCESS'));
  expect(running()).toEqual(['mine', 'other']);
});

it('hears from pages what a job is, and from the host what becomes of it, also when the page has crashed', async () => {
  list = [];
  const manager = new ProcessingTaskManager();
  await manager.ready;
  const tell = (...what: Parameters<typeof report>) => manager.receiveProcessInfo(report(...what));
  const running = () => manager.GetLocalTasks().processingTasks;
  const job = { id: 'job', projectId: 'crashed', fileName: 'Box' };
  manager.receiveProcessInfo(job);
  expect(running()).toEqual([]);
  tell('job', 'START_PROCESS', 2);
  tell('someone else’s', 'START_PROCESS');
  expect(running()).toMatchObject([{ ...job, currentStatus: 'START_PROCESS', timeUse: 2000 }]);
  // From now on its time is the time left.
  manager.receiveProcessInfo({ id: 'job', countTime: true, totalTime: 60, timeUse: 58_000 });
  expect(running()).toMatchObject([{ timeUse: 58_000 }]);
  manager.receiveProcessInfo({ id: 'job', countTime: false, totalTime: -1, timeUse: 1000 });
  tell('job', 'PAUSE_PROCESS', 3);
  manager.receiveProcessInfo({ ...job, totalTime: 60 });
  manager.releaseJobs('crashed');
  expect(running()).toMatchObject([{ currentStatus: 'PAUSE_PROCESS', totalTime: 60, timeUse: 3000 }]);
  expect(manager.isAnyAtWork.value).toBe(true);

  tell('job', 'DISCONNECT', 3);
  expect(running()).toMatchObject([{ currentStatus: 'DISCONNECT', finishTime: expect.any(String) }]);
  expect(manager.isAnyAtWork.value).toBe(false);
  // Given up, it can still be stopped when its machine is found again.
  await manager.setCurrentTaskToHistory('job');
  expect(running()).toEqual([]);
  tell('job', 'START_PROCESS', 4);
  expect(running()).toMatchObject([{ id: 'job', manualSet: false }]);
  tell('job', 'CANCEL_PROCESS', 4);
  expect(running()).toEqual([]);
  expect(manager.getHistoryTasks()).toMatchObject([{ id: 'job', currentStatus: 'CANCEL_PROCESS' }]);
  // Somebody presses the machine's own button, which begins its last job anew, and again to hold it.
  manager.receiveProcessInfo(job);
  expect(running()).toEqual([]);
  tell('job', 'PAUSE_PROCESS', 1);
  expect(running()).toMatchObject([{ id: 'job', currentStatus: 'PAUSE_PROCESS', fileName: 'Box' }]);
  expect(manager.getHistoryTasks()).toEqual([]);
});

it('lists prints as their printer tells, and counts them as interrupted until it speaks', async () => {
  const print = (id: string, currentStatus: string, more: object = {}) =>
    task(id, currentStatus, { isTjTask: true, ...more });
  list = [print('c', 'WAIT_PRINT'), print('b', 'WAIT_PRINT', { manualSet: true }), print('a', 'PRINTING')];
  vi.spyOn(taskManager, 'addTaskList').mockImplementation(changed => void (list = changed));
  const manager = new ProcessingTaskManager();
  await manager.ready;
  const shown = () => manager.GetLocalTasks().processingTasks.map(({ id, currentStatus }) => `${id} ${currentStatus}`);
  const tell = async (currentStatus: string, ...states: string[]) => {
    const prints = states.map((status, index) => ({
      taskId: 'abc'[index],
      status: status as 'PRINTING',
      time: 5,
      ...(/FINISH|CANCEL/.test(status) && { ended: 1 }),
    }));
    manager.receiveProcessInfo({ id: 'a', currentStatus, worked: 5, progress: 0, prints });
    await new Promise(done => setTimeout(done));
  };
  expect(shown()).toEqual(['a DISCONNECT', 'c DISCONNECT']);
  expect(manager.isAnyAtWork.value).toBe(false);
  expect(manager.getHistoryTasks()).toMatchObject([{ id: 'b', currentStatus: 'DISCONNECT' }]);

  // One that was given up goes on all the same, at its place.
  await tell('START_PROCESS', 'PRINTING', 'WAIT_PRINT', 'WAIT_PRINT');
  expect(shown()).toEqual(['a PRINTING', 'b WAIT_PRINT', 'c WAIT_PRINT']);
  expect(manager.GetLocalTasks().processingTasks[1]).toMatchObject({ index: 1, total: 2, manualSet: false });
  expect(manager.isAnyAtWork.value).toBe(true);

  await tell('DISCONNECT', 'FINISH_PROCESS', 'PRINTING', 'WAIT_PRINT');
  expect(shown()).toEqual(['b DISCONNECT', 'c DISCONNECT']);
  expect(manager.getHistoryTasks()).toMatchObject([{ id: 'a', currentStatus: 'FINISH_PROCESS', timeUse: 5000 }]);
  expect(list).toMatchObject([{ currentStatus: 'DISCONNECT' }, { manualSet: false }, { heatStatus: 2 }]);
});

it('removes during a day what nobody can make once more', async () => {
  list = [];
  const manager = new ProcessingTaskManager();
  await manager.ready;
  removed.length = 0;
  const open = new Set(['a', 'b']);
  manager.hasTab = id => open.has(id);
  const work = (machine: string, projectId: string, times: number[]) =>
    times.forEach(time => {
      const id = `PC_Marlo_${machine}_${1_900_000_000_000 + time}`;
      manager.receiveProcessInfo(task(id, 'START_PROCESS', { projectId }));
      manager.receiveProcessInfo(task(id, 'FINISH_PROCESS'));
    });
  work('1', 'b', [0]);
  work('1', 'a', [1, 2]);
  work(
    '2',
    'a',
    Array.from({ length: 20 }, (_, index) => 3 + index),
  );
  // The last ones of both projects on the first machine stay.
  expect(removed).toEqual(['PC_Marlo_1_1900000000001']);
  open.delete('b');
  manager.leaveProject('page_b_1900000000000');
  expect(removed.slice(1)).toEqual(['page_b_1900000000000', 'PC_Marlo_1_1900000000000']);
});
