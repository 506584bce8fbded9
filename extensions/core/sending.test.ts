import { expect, it, onTestFinished, vi } from 'vitest';
import { OK } from '@/protocol/machine-commands';
import { JobSending } from './sending';
import { digestOf, noteMeasured } from './surface/measured-here';
import {
  answers,
  begin,
  commands,
  connect,
  contexts,
  ext,
  handle,
  manifests,
  openPage,
  say,
  sendJob,
  sendWhile,
  show,
  task,
  transferOf,
  transfers,
} from './testing/networked-machine';

it('lets a job be cancelled while the end of one is still awaited that was given up', async () => {
  let giveUp = () => {};
  const givenUp = new Promise<void>((_, fail) => (giveUp = () => fail(new Error('given up'))));
  const first = sendJob(() => givenUp);
  await Promise.resolve();
  const second = sendJob();
  const file = await transferOf();
  giveUp();
  await expect(first).rejects.toThrow('given up');
  await ext.cancelUploadGCode();
  expect(file.isStopped).toBe(true);
  await expect(second).rejects.toBe('CANCEL');
  expect(commands).not.toContain('start');
});

it('sends no job to a head that was changed while the cable held the connection', async () => {
  const tryToConnectExt = vi.fn();
  Object.assign(contexts.appContext, { tryToConnectExt });
  ext.deviceInfo = { power: 10 };
  answers.facts = '{"power":20}';
  const onCheckFail = vi.fn();
  await ext.uploadGCode(begin, onCheckFail, {});
  expect([onCheckFail.mock.calls.length, tryToConnectExt.mock.calls.length, ext.connected]).toEqual([1, 1, false]);
  expect(transfers).toEqual([]);
});

it('gives each file from elsewhere a name of its own, since orders go by the name of a job', async () => {
  for (const gcode of ['a.gcode', 'b.gcode']) void new JobSending(contexts, ext.connection).send({ id: '', gcode });
  await vi.waitFor(() => expect(new Set(transfers.map(({ name }) => name)).size).toBe(2));
});

it('sends a file from elsewhere, and leaves the job that is prepared as it is', async () => {
  const copyFile = vi.fn(async (_from: string, _to: string) => {});
  Object.assign(contexts.deviceContext.fs, { copyFile });
  const file = { gcode: '/home/logo.nc', isFullPath: true, isImportGcode: true };
  const sent = ext.uploadGCode(begin, () => {}, file);
  const transfer = await transferOf();
  expect(copyFile).toHaveBeenCalledWith(file.gcode, expect.stringMatching('^/data/task/'));
  expect(copyFile).not.toHaveBeenCalledWith(file.gcode, `/data/${task.gcode}`);
  transfer.arrive();
  await sent;
});

it('ends a transfer with the connection, and moves no head that nobody waits for', async () => {
  show();
  const job = sendJob();
  const frame = ext.startWalkBorder('G0X1');
  await transferOf(2);
  ext.onDisconnect();
  await expect(job).rejects.toBe('CANCEL');
  expect(transfers.find(({ name }) => name === 'job.gcode')!.isStopped).toBe(true);
  await connect();
  transfers.find(({ name }) => name === 'frame.gcode')!.arrive();
  await frame.catch(() => {});
  expect(commands).not.toContain('frame');
});

it('sends nothing of a job that was called off while its files were copied', async () => {
  const sent = sendJob(async write => {
    await ext.cancelUploadGCode();
    await begin(write);
  });
  await expect(sent).rejects.toBe('CANCEL');
  expect(transfers).toEqual([]);
});

it('stops a job that was called off at the moment at which the machine was told to begin', async () => {
  await sendWhile(async () => {
    await ext.cancelUploadGCode();
    return OK;
  });
  expect(commands.at(-1)).toBe('stop');
});

it('stops a job that was called off, also when nobody knows whether it has begun', async () => {
  vi.spyOn(handle.apis, 'status').mockRejectedValue(new Error('no answer'));
  const sent = sendWhile(async () => {
    await ext.cancelUploadGCode();
    throw new Error('no answer');
  });
  await expect(sent).rejects.toThrow('no answer');
  expect(commands.at(-1)).toBe('stop');
});

it('lets a job go on that begins while the connection is lost for a moment', async () => {
  vi.spyOn(handle.apis, 'status').mockResolvedValue('{"status":"START_PROCESS","taskId":"job"}');
  await sendWhile(async () => {
    ext.onDisconnect();
    await connect();
    throw new Error('no answer');
  });
  expect(commands).not.toContain('stop');
});

it.each(['copied', 'on its way'])('begins no job when the computer has slept while that was %s', async when => {
  const now = vi.spyOn(Date, 'now');
  onTestFinished(() => now.mockRestore());
  const sleep = () => now.mockReturnValue(Date.now() + 600_000);
  const sent = sendJob(async write => {
    if (when === 'copied') sleep();
    await begin(write);
  });
  const file = await transferOf();
  if (when === 'on its way') sleep();
  file.arrive();
  await expect(sent).rejects.toThrow('slept');
  expect(commands).not.toContain('start');
});

/** Sends the job; another computer does something while that is on its way. */
async function sendBeside(other: () => void): Promise<void> {
  transfers.length = 0;
  const sent = sendJob();
  const file = await transferOf();
  other();
  file.arrive();
  await sent;
}

it('begins no job where another computer shows the way round its own', async () => {
  const showMessage = vi.fn();
  await openPage({ showMessage });
  await expect(sendBeside(() => say('FRAME_WORKING', 'frame'))).rejects.toThrow('CANCEL');
  say('IDLE', 'frame');
  // It takes a while to ask other computers for the row.
  vi.spyOn(ext.rowJobs, 'isFree').mockImplementation(async () => {
    say('FRAME_WORKING', 'frame');
    return true;
  });
  await expect(sendBeside(() => {})).rejects.toThrow('CANCEL');
  expect(commands).not.toContain('start');
  const isFramed = { contentI18nKey: 'device.process.in_walk_border_status' };
  expect(showMessage.mock.calls).toMatchObject([[isFramed], [isFramed]]);
});

it('begins no job on heights that another computer has since put a piece on', async () => {
  const showMessage = vi.fn();
  await openPage({ showMessage });
  ext.deviceInfo = { snCode: 'one' };
  const measure = async () => {
    const surface = { points: [{ x: 0, y: 0, z: 7 }], area: { x: 0, y: 0, width: 9, height: 9 } };
    await noteMeasured(surface, 'one', ext.bed.lastJob);
    manifests['/job.json'] = { params: { measured: await digestOf(surface) } };
  };
  await measure();
  const makePiece = () => ['START_PROCESS', 'FINISH_PROCESS', 'IDLE'].forEach(status => say(status, 'theirs'));
  await expect(sendBeside(makePiece)).rejects.toThrow('CANCEL');
  expect(commands).not.toContain('start');
  expect(showMessage.mock.calls).toMatchObject([[{ contentI18nKey: 'v2_2.measure_surface_revolution' }]]);

  await measure();
  await sendBeside(() => say('IDLE', 'theirs'));
  say('IDLE');
  // The same once more.
  await sendBeside(() => {});
  expect(commands.filter(name => name === 'start')).toHaveLength(2);
});
