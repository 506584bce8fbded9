import { expect, it, onTestFinished, vi } from 'vitest';
import { watch } from 'vue';
import { OK } from '@/protocol/machine-commands';
import {
  answers,
  contexts,
  ext,
  handle,
  jobs,
  openPage,
  say,
  sendJob,
  sendWhile,
  takeOrders,
  task,
  transferOf,
} from './testing/networked-machine';

it('steers the job that the machine’s own button begins when the next one was called off on its way', async () => {
  const order = takeOrders();
  await sendWhile(async () => OK);
  say('FINISH_PROCESS');
  jobs.nextId = 'next';
  const next = sendJob();
  await transferOf(2);
  await ext.cancelUploadGCode();
  await expect(next).rejects.toBe('CANCEL');
  say('START_PROCESS');
  await ext.cancelProcessing();
  expect(order).toHaveBeenLastCalledWith({ connectIdentity: handle.connectIdentity, taskId: 'job' }, 'stop');
});

it('steers the job that the machine’s own button begins though its page was loaded anew', async () => {
  let current = { ...task, id: '' };
  Object.assign(contexts.appContext.utils.taskManager, {
    getTask: () => current,
    readTaskList: async () => [{ id: 'job', projectId: 'p-1', totalTime: 90, pace: [5, 90] }],
    resumeTask: (_: string, id: string) => (current = { ...task, id }),
  });
  const data: Record<string, { totalTime: number }> = {};
  const processingStore = {
    data,
    addState: (id: string) => (data[id] ??= { totalTime: -1 }),
    getCountTime: () => true,
    resetTimeUse() {},
    updateTaskId() {},
  };
  await openPage({ projectId: 'p-1', processingStore });
  const report = (status: string, taskId: string) => {
    answers.status = JSON.stringify({ status, taskId, progress: 0.1, time: 9 });
    say(status, taskId, { progress: 0.1 });
  };
  report('IDLE', 'job');
  report('START_PROCESS', 'theirs');
  await new Promise(setImmediate);
  expect([current.id, ext.hasUploadGcode]).toEqual(['', false]);
  report('START_PROCESS', 'job');
  await vi.waitFor(() => expect(ext.hasUploadGcode).toBe(true));
  expect(current.id).toBe('job');
  expect(data[ext.instanceId]).toMatchObject({ taskId: 'job', hasGenerateTotalTime: 90 });
});

it('takes the end of the last job for no end of the one that it begins', async () => {
  say('FINISH_PROCESS', 'last');
  const heard: string[] = [];
  ext.on('UPDATE_DEVICE_INFO', ({ currentStatus }) => heard.push(currentStatus));
  await sendWhile(async () => {
    say('IDLE', 'last');
    say('START_PROCESS');
    return OK;
  });
  expect(heard).toEqual(['BEFORE_START', 'START_PROCESS']);
  say('IDLE');
  expect(ext.isInProcessing).toBe(false);
});

it('doesn’t take what another machine says at its last port for its own', () => {
  say('START_PROCESS');
  expect(ext.isInProcessing).toBe(true);
  ext.onDisconnect();
  say('IDLE', '');
  expect(ext.deviceInfo).toMatchObject({ currentStatus: 'DISCONNECT', taskId: 'job' });
});

it('calls no job complete whose machine was switched off', () => {
  ext.hasUploadGcode = true;
  say('START_PROCESS');
  ext.onDisconnect();
  Object.assign(ext, { connected: true });
  say('IDLE', '', { progress: 0 });
  expect(ext.deviceInfo).toMatchObject({ currentStatus: 'CANCEL_PROCESS', taskId: 'job' });
});

it('ends a job with the alarm that is left after a Stop, and takes none for a job of before', () => {
  ext.hasUploadGcode = true;
  say('START_PROCESS');
  // So the host reads an alarm in the middle of a job.
  say('PAUSE_PROCESS');
  say('error');
  expect([ext.deviceInfo.currentStatus, ext.isInProcessing]).toEqual(['CANCEL_PROCESS', false]);
  say('error');
  expect([ext.deviceInfo.currentStatus, ext.isInProcessing]).toEqual(['error', false]);
});

it('follows its last job again when the machine’s own button begins it anew', () => {
  const record = { taskId: '', hasGenerateTotalTime: -1 };
  const processingStore = { data: { [ext.instanceId]: record }, getCountTime: () => true };
  Object.assign(contexts.appContext, { processingStore });
  ext.jobs.create({ task: task as never, pace: [90, 600] });
  say('IDLE');
  say('START_PROCESS', 'theirs');
  expect(ext.hasUploadGcode).toBe(false);
  say('START_PROCESS');
  expect(ext.hasUploadGcode).toBe(true);
  expect(record).toEqual({ taskId: 'job', hasGenerateTotalTime: 600 });
  // Whoever leaves the screens of a machine that was lost finds its job's time again, too.
  ext.onDisconnect();
  Object.assign(record, { taskId: '', hasGenerateTotalTime: -1 });
  ext.connected = true;
  say('START_PROCESS');
  expect(record).toEqual({ taskId: 'job', hasGenerateTotalTime: 600 });
});

it('lets a new clock begin with its next job, though the end of the one before was never heard', () => {
  const processingStore = { data: {}, resetTimeUse() {}, updateTaskId() {}, getCountTime: () => true };
  Object.assign(contexts.appContext, { processingStore });
  const [first, next] = ['job', 'next'].map(id => {
    jobs.nextId = id;
    return ext.jobs.create({ task: task as never, pace: [] });
  });
  ext.jobs.show(first);
  say('START_PROCESS');
  // The clock follows that.
  const heard: boolean[] = [];
  onTestFinished(
    watch(
      () => ext.hasUploadGcode,
      isSent => heard.push(isSent),
      { flush: 'sync' },
    ),
  );
  say('START_PROCESS', 'next');
  say('START_PROCESS', 'next');
  expect([ext.jobs.current, heard]).toEqual([next, [false, true]]);
});
