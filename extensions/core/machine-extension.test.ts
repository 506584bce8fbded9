import { beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { watch } from 'vue';
import type { MachineHandle } from '@/bridge/device-types';
import type { Contexts } from '@/devices/extension/contexts';
import { COMMAND, OK } from '@/protocol/machine-commands';
import { CONNECT_TYPE } from '@/protocol/processing';
import type { MachineExtension } from './machine-extension';
import { JobSending } from './sending';
import { digestOf, isMeasuredLast, noteMeasured } from './surface/measured-here';

/** Files on their way to a machine in the network. */
let transfers: { name: string; isStopped: boolean; arrive(): void }[];
let commands: string[];
let ext: MachineExtension;

const task = { id: 'job', gcode: 'task/job.gcode', gcodeRoot: 'task/', manifest: '/job.json', preparing: {} };
/** The job that the page follows, and the id of the next one. */
let [current, nextId] = [task, task.id];
/** Descriptions of jobs, by their paths. */
let manifests: Record<string, object> = {};
const stored = new Map<string, string>();
const contexts = {
  appContext: {
    indexedDBWrapper: { add: async () => {} },
    batchTemplateService: {},
    utils: {
      taskManager: {
        tempTask: { ...task, id: '', manifest: '/prepared.json' },
        getTask: () => current,
        getTaskById: () => current,
        createTask: () => (current = { ...task, id: nextId }),
        setTaskById: (_: string, one: typeof task) => (current = one),
      },
    },
  },
  deviceContext: {
    appDataPath: '/data',
    commonEventNames: {},
    deviceService: {},
    fs: {
      ensureDir: async () => {},
      isExists: (path: string) => path in manifests,
      readJSON: async (path: string) => manifests[path],
    },
    fileHelper: { calculateMd5: async () => 'md5', exactWriteFile: async () => {}, removeFile: async () => {} },
    postMessageToMain: async () => {},
    uploadGcode: ({ url, onCancel }: { url: string; onCancel?: (stop: () => void) => void }) =>
      new Promise<void>((arrive, fail) => {
        const transfer = { name: new URL(url).searchParams.get('name')!, isStopped: false, arrive };
        transfers.push(transfer);
        onCancel?.(() => {
          transfer.isStopped = true;
          fail(new Error('canceled'));
        });
      }),
  },
} as unknown as Contexts;

const answers: Record<string, string> = { job: '{"md5":"md5"}', facts: '{}', status: '{"status":"IDLE","taskId":""}' };
const handle = {
  connectIdentity: '127.0.0.2',
  apis: Object.fromEntries(
    Object.keys(COMMAND).map(name => [
      name,
      async () => {
        commands.push(name);
        return answers[name] ?? OK;
      },
    ]),
  ),
} as MachineHandle;
const connect = async () => {
  await ext.init(handle, CONNECT_TYPE.WIFI);
  ext.connected = true;
};

/** As when somebody presses Start. */
const begin = async (write: () => Promise<void>) => {
  await ext.genTaskId();
  await write();
};

/** Sends the job, and answers the order to begin with it. */
const sendWhile = async (answer: () => Promise<string>) => {
  const start = vi.spyOn(handle.apis, 'start').mockImplementation(answer);
  const sent = ext.uploadGCode(begin, () => {}, {});
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  transfers[0].arrive();
  await sent.finally(() => start.mockRestore());
};

beforeAll(() => {
  vi.stubGlobal('EXTENSION_VERSION', '1.0.0');
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key), setItem: stored.set.bind(stored) });
});
beforeEach(async () => {
  [transfers, commands, manifests] = [[], [], {}];
  [current, nextId] = [task, task.id];
  const { Ext } = await import('../marlo');
  ext = new Ext(contexts);
  ext.deviceInfo = { connectIdentity: handle.connectIdentity };
  await connect();
});

it('lets a job be cancelled while the end of one is still awaited that was given up', async () => {
  let giveUp = () => {};
  const givenUp = new Promise<void>((_, fail) => (giveUp = () => fail(new Error('given up'))));
  const first = ext.uploadGCode(
    () => givenUp,
    () => {},
    {},
  );
  await Promise.resolve();
  const second = ext.uploadGCode(begin, () => {}, {});
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  giveUp();
  await expect(first).rejects.toThrow('given up');
  await ext.cancelUploadGCode();
  expect(transfers[0].isStopped).toBe(true);
  await expect(second).rejects.toBe('CANCEL');
  expect(commands).not.toContain('start');
});

it('sends no job to a head that was changed while the cable held the connection', async () => {
  const tryToConnectExt = vi.fn();
  Object.assign(contexts.appContext, { tryToConnectExt });
  const { facts } = answers;
  onTestFinished(() => void (answers.facts = facts));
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
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  expect(copyFile).toHaveBeenCalledWith(file.gcode, expect.stringMatching('^/data/task/'));
  expect(copyFile).not.toHaveBeenCalledWith(file.gcode, `/data/${task.gcode}`);
  transfers[0].arrive();
  await sent;
});

it('ends a transfer with the connection, and moves no head that nobody waits for', async () => {
  ext.onActive = () => {};
  Object.assign(ext, { isActive: true });
  const job = ext.uploadGCode(begin, () => {}, {});
  const frame = ext.startWalkBorder('G0X1');
  await vi.waitFor(() => expect(transfers).toHaveLength(2));
  ext.onDisconnect();
  await expect(job).rejects.toBe('CANCEL');
  expect(transfers.find(({ name }) => name === 'job.gcode')!.isStopped).toBe(true);
  await connect();
  transfers.find(({ name }) => name === 'frame.gcode')!.arrive();
  await frame.catch(() => {});
  expect(commands).not.toContain('frame');
});

it('ends its framing also when somebody goes to another machine while this one is just away', async () => {
  const order = vi.fn(async () => true);
  const { deviceService } = contexts.deviceContext;
  Object.assign(deviceService, { order });
  onTestFinished(() => void Object.assign(deviceService, { order: undefined }));
  ext.onActive = () => {};
  Object.assign(ext, { isActive: true });
  const frame = ext.startWalkBorder('G0X1');
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  transfers[0].arrive();
  await frame;
  expect(order).toHaveBeenLastCalledWith({ connectIdentity: handle.connectIdentity, file: 'md5' }, 'frame');
  ext.deviceCmdParsing(`${COMMAND.status} {"status":"FRAME_WORKING","taskId":"frame","progress":0,"time":0}`);
  ext.onDisconnect();
  ext.onInactivate();
  expect(order).toHaveBeenLastCalledWith(expect.objectContaining({ connectIdentity: handle.connectIdentity }), 'stop');

  // A job that is lost later goes on.
  order.mockClear();
  await connect();
  for (const status of ['IDLE', 'START_PROCESS'])
    ext.deviceCmdParsing(`${COMMAND.status} {"status":"${status}","taskId":"job","progress":0,"time":0}`);
  ext.onDisconnect();
  ext.onInactivate();
  expect(order).not.toHaveBeenCalled();
});

it('stops a job that was called off at the moment at which the machine was told to begin', async () => {
  await sendWhile(async () => {
    await ext.cancelUploadGCode();
    return OK;
  });
  expect(commands.at(-1)).toBe('stop');
});

it('stops a job that was called off, also when nobody knows whether it has begun', async () => {
  const status = vi.spyOn(handle.apis, 'status').mockRejectedValue(new Error('no answer'));
  const sent = sendWhile(async () => {
    await ext.cancelUploadGCode();
    throw new Error('no answer');
  });
  await expect(sent).rejects.toThrow('no answer');
  status.mockRestore();
  expect(commands.at(-1)).toBe('stop');
});

it('lets a job go on that begins while the connection is lost for a moment', async () => {
  const status = vi.spyOn(handle.apis, 'status').mockResolvedValue('{"status":"START_PROCESS","taskId":"job"}');
  await sendWhile(async () => {
    ext.onDisconnect();
    await connect();
    throw new Error('no answer');
  });
  status.mockRestore();
  expect(commands).not.toContain('stop');
});

it('steers the job that the machine’s own button begins when the next one was called off on its way', async () => {
  const { deviceService } = contexts.deviceContext;
  const order = vi.fn(async () => true);
  Object.assign(deviceService, { order });
  onTestFinished(() => void Object.assign(deviceService, { order: undefined }));
  await sendWhile(async () => OK);
  const say = (status: string) =>
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId: 'job', progress: 1, time: 9 })}`);
  say('FINISH_PROCESS');
  nextId = 'next';
  const next = ext.uploadGCode(begin, () => {}, {});
  await vi.waitFor(() => expect(transfers).toHaveLength(2));
  await ext.cancelUploadGCode();
  await expect(next).rejects.toBe('CANCEL');
  say('START_PROCESS');
  await ext.cancelProcessing();
  expect(order).toHaveBeenLastCalledWith({ connectIdentity: handle.connectIdentity, taskId: 'job' }, 'stop');
});

it('begins no job where another computer has a hand in the machine, or has left something else', async () => {
  const told: string[] = [];
  const showMessage = ({ contentI18nKey }: { contentI18nKey: string }) => void told.push(contentI18nKey);
  Object.assign(contexts.appContext, { showMessage });
  ext.deviceInfo = { snCode: 'one' };
  const say = (status: string, taskId: string) =>
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId, progress: 0, time: 0 })}`);
  const measure = async () => {
    const surface = { points: [{ x: 0, y: 0, z: 7 }], area: { x: 0, y: 0, width: 9, height: 9 } };
    await noteMeasured(surface, 'one', ext.bed.lastJob);
    manifests['/job.json'] = { params: { measured: await digestOf(surface) } };
  };
  /** What the other one does while the job is on its way. */
  const sendBeside = async (other: () => void) => {
    transfers = [];
    const sent = ext.uploadGCode(begin, () => {}, {});
    await vi.waitFor(() => expect(transfers).toHaveLength(1));
    other();
    transfers[0].arrive();
    await sent;
  };
  await expect(sendBeside(() => say('FRAME_WORKING', 'frame'))).rejects.toThrow('CANCEL');
  say('IDLE', 'frame');
  // It takes a while to ask other computers for the row.
  const isFree = vi.spyOn(ext.rowJobs, 'isFree').mockImplementation(async () => {
    say('FRAME_WORKING', 'frame');
    return true;
  });
  await expect(sendBeside(() => {})).rejects.toThrow('CANCEL');
  isFree.mockRestore();
  say('IDLE', 'frame');
  await measure();
  const makePiece = () => ['START_PROCESS', 'FINISH_PROCESS', 'IDLE'].forEach(status => say(status, 'theirs'));
  await expect(sendBeside(makePiece)).rejects.toThrow('CANCEL');
  expect(commands).not.toContain('start');
  const isFramed = 'device.process.in_walk_border_status';
  expect(told).toEqual([isFramed, isFramed, 'v2_2.measure_surface_revolution']);

  await measure();
  await sendBeside(() => say('IDLE', 'theirs'));
  say('IDLE', 'job');
  // The same once more.
  await sendBeside(() => {});
  expect(commands.filter(name => name === 'start')).toHaveLength(2);
});

it('trusts no heights when a piece was made unheard before somebody framed', async () => {
  ext.deviceInfo = { snCode: 'one' };
  const surface = { points: [{ x: 0, y: 0, z: 7 }], area: { x: 0, y: 0, width: 9, height: 9 } };
  await noteMeasured(surface, 'one', 'own');
  const digest = await digestOf(surface);
  const isTrustedAfter = (lastJob: string) => {
    const report = { status: 'IDLE', taskId: 'frame', lastJob, progress: 0, time: 0 };
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify(report)}`);
    return isMeasuredLast(digest, 'one');
  };
  expect(['own', 'theirs'].map(isTrustedAfter)).toEqual([true, false]);
});

it('trusts no heights either when the firmware doesn’t name the piece, but the machine has another job', async () => {
  const { Ext } = await import('../marlo');
  const indexedDBWrapper = { add: async () => {}, get: async () => undefined };
  ext = new Ext({ ...contexts, appContext: { ...contexts.appContext, indexedDBWrapper } } as unknown as Contexts);
  await connect();
  ext.deviceInfo = { snCode: 'one', connectIdentity: handle.connectIdentity };
  const surface = { points: [{ x: 0, y: 0, z: 7 }], area: { x: 0, y: 0, width: 9, height: 9 } };
  const before = { ...answers };
  onTestFinished(() => void Object.assign(answers, before));
  answers.status = '{"status":"IDLE","taskId":"frame","progress":0,"time":0}';
  const isTrustedWith = async (job: string) => {
    await noteMeasured(surface, 'one', 'own');
    answers.job = `{"name":"${job}.gcode"}`;
    await ext.onConnected();
    return isMeasuredLast(await digestOf(surface), 'one');
  };
  expect([await isTrustedWith('own'), await isTrustedWith('theirs')]).toEqual([true, false]);
});

it('keeps what was measured when the machine refuses the job', async () => {
  Object.assign(contexts.appContext, { showMessage: () => {} });
  ext.deviceInfo = { snCode: 'one' };
  const surface = { points: [{ x: 0, y: 0, z: 7 }], area: { x: 0, y: 0, width: 9, height: 9 } };
  const measured = await digestOf(surface);
  manifests['/job.json'] = { params: { measured } };
  await noteMeasured(surface, 'one', '');
  await expect(sendWhile(async () => 'error other file')).rejects.toThrow('refuses');
  expect(isMeasuredLast(measured, 'one')).toBe(true);
});

it('sends nothing of a job that was called off while its files were copied', async () => {
  const sent = ext.uploadGCode(
    async write => {
      await ext.cancelUploadGCode();
      await begin(write);
    },
    () => {},
    {},
  );
  await expect(sent).rejects.toBe('CANCEL');
  expect(transfers).toEqual([]);
});

it.each(['copied', 'on its way'])('begins no job when the computer has slept while that was %s', async when => {
  const now = vi.spyOn(Date, 'now');
  onTestFinished(() => now.mockRestore());
  const sleep = () => now.mockReturnValue(Date.now() + 600_000);
  const sent = ext.uploadGCode(
    async write => {
      if (when === 'copied') sleep();
      await begin(write);
    },
    () => {},
    {},
  );
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  if (when === 'on its way') sleep();
  transfers[0].arrive();
  await expect(sent).rejects.toThrow('slept');
  expect(commands).not.toContain('start');
});

it('steers the job that the machine’s own button begins though its page was loaded anew', async () => {
  const { taskManager } = contexts.appContext.utils;
  let current = { ...task, id: '' };
  const jobs = [{ id: 'job', projectId: 'p-1', totalTime: 90, pace: [5, 90] }];
  const utils = {
    taskManager: {
      ...taskManager,
      getTask: () => current,
      readTaskList: async () => jobs,
      resumeTask: (_: string, id: string) => (current = { ...task, id }),
    },
  };
  const data: Record<string, { totalTime: number }> = {};
  const processingStore = {
    data,
    addState: (id: string) => (data[id] ??= { totalTime: -1 }),
    getCountTime: () => true,
    resetTimeUse() {},
    updateTaskId() {},
  };
  const { Ext } = await import('../marlo');
  const appContext = { ...contexts.appContext, projectId: 'p-1', processingStore, utils };
  ext = new Ext({ ...contexts, appContext } as unknown as Contexts);
  await connect();
  const status = vi.spyOn(handle.apis, 'status');
  onTestFinished(() => status.mockRestore());
  const say = (state: string, taskId: string) => {
    const report = JSON.stringify({ status: state, taskId, progress: 0.1, time: 9 });
    status.mockResolvedValue(report);
    ext.deviceCmdParsing(`${COMMAND.status} ${report}`);
  };
  say('IDLE', 'job');
  say('START_PROCESS', 'theirs');
  await new Promise(setImmediate);
  expect([current.id, ext.hasUploadGcode]).toEqual(['', false]);
  say('START_PROCESS', 'job');
  await vi.waitFor(() => expect(ext.hasUploadGcode).toBe(true));
  expect(current.id).toBe('job');
  expect(data[ext.instanceId]).toMatchObject({ taskId: 'job', hasGenerateTotalTime: 90 });
});

it('stops the head that was sent round a job for another machine, also when nobody knows whether it moves', async () => {
  ext.onActive = () => {};
  Object.assign(ext, { isActive: true });
  const frame = vi.spyOn(handle.apis, 'frame').mockImplementation(async () => {
    Object.assign(ext, { isActive: false });
    throw new Error('no answer');
  });
  onTestFinished(() => frame.mockRestore());
  const framing = ext.startWalkBorder('G0X1');
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  transfers[0].arrive();
  await expect(framing).rejects.toThrow('no answer');
  expect(commands.at(-1)).toBe('stop');
});

it('leaves it to show their way to whoever was quicker at another computer', async () => {
  const told: string[] = [];
  Object.assign(contexts.appContext, {
    showMessage: (one: { contentI18nKey: string }) => told.push(one.contentI18nKey),
  });
  ext.onActive = () => {};
  Object.assign(ext, { isActive: true });
  const framing = ext.startWalkBorder('G0X1');
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  const { status } = answers;
  onTestFinished(() => void (answers.status = status));
  answers.status = '{"status":"FRAME_WORKING","taskId":"frame"}';
  transfers[0].arrive();
  await expect(framing).rejects.toMatchObject({ code: -1 });
  expect([told, commands.includes('frame')]).toEqual([['device.process.in_walk_border_status'], false]);
});

it.each([
  ['starts their own', (): Promise<unknown> => ext.makeRoom()],
  ['goes to another machine', async (): Promise<unknown> => ext.onInactivate()],
])('leaves the way of another computer alone that has taken its place, when somebody here %s', async (_, act) => {
  ext.onActive = () => {};
  Object.assign(ext, { isActive: true });
  const frame = vi.spyOn(handle.apis, 'frame').mockResolvedValue('error other file');
  onTestFinished(() => frame.mockRestore());
  const framing = ext.startWalkBorder('G0X1');
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  transfers[0].arrive();
  await expect(framing).rejects.toThrow('refuses');
  ext.deviceCmdParsing(`${COMMAND.status} {"status":"FRAME_WORKING","taskId":"frame","progress":0,"time":0}`);
  await act();
  expect(commands).not.toContain('stop');
});

it('takes the end of the last job for no end of the one that it begins', async () => {
  const say = (status: string, taskId: string) =>
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId, progress: 1, time: 9 })}`);
  say('FINISH_PROCESS', 'last');
  const heard: string[] = [];
  ext.on('UPDATE_DEVICE_INFO', ({ currentStatus }) => heard.push(currentStatus));
  await sendWhile(async () => {
    say('IDLE', 'last');
    say('START_PROCESS', 'job');
    return OK;
  });
  expect(heard).toEqual(['BEFORE_START', 'START_PROCESS']);
  say('IDLE', 'job');
  expect(ext.isInProcessing).toBe(false);
});

it('doesn’t take what another machine says at its last port for its own', () => {
  const say = (status: string, taskId: string) =>
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId, progress: 0.5, time: 9 })}`);
  say('START_PROCESS', 'job');
  expect(ext.isInProcessing).toBe(true);
  ext.onDisconnect();
  say('IDLE', '');
  expect(ext.deviceInfo).toMatchObject({ currentStatus: 'DISCONNECT', taskId: 'job' });
});

it('calls no job complete whose machine was switched off', () => {
  const say = (status: string, taskId: string, progress: number) =>
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId, progress, time: 9 })}`);
  ext.hasUploadGcode = true;
  say('START_PROCESS', 'job', 0.5);
  ext.onDisconnect();
  Object.assign(ext, { connected: true });
  say('IDLE', '', 0);
  expect(ext.deviceInfo).toMatchObject({ currentStatus: 'CANCEL_PROCESS', taskId: 'job' });
});

it('ends a job with the alarm that is left after a Stop, and takes none for a job of before', () => {
  const say = (status: string) =>
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId: 'job', progress: 0.5, time: 9 })}`);
  ext.hasUploadGcode = true;
  say('START_PROCESS');
  // So the host reads an alarm in the middle of a job.
  say('PAUSE_PROCESS');
  say('error');
  expect([ext.deviceInfo.currentStatus, ext.isInProcessing]).toEqual(['CANCEL_PROCESS', false]);
  say('error');
  expect([ext.deviceInfo.currentStatus, ext.isInProcessing]).toEqual(['error', false]);
});

it('keeps the ways to the machine that another project has found', async () => {
  const network = { id: '127.0.0.2', type: CONNECT_TYPE.WIFI };
  const add = vi.fn(async (_: { connectList?: object[] }) => {});
  const indexedDBWrapper = { add, get: async () => ({ connectList: [network] }) };
  const appContext = { ...contexts.appContext, indexedDBWrapper } as unknown as Contexts['appContext'];
  const { Ext } = await import('../marlo');
  ext = new Ext({ ...contexts, appContext });
  await connect();
  const cable = { id: 'usb1', type: CONNECT_TYPE.SERIAL };
  ext.deviceInfo = { snCode: 'A', connectIdentity: cable.id, type: cable.type };
  await ext.onConnected();
  expect(add.mock.calls[0][0].connectList).toEqual([cable, network]);
});

it('ends framing before the machine gets new firmware', async () => {
  ext.deviceCmdParsing(`${COMMAND.status} {"status":"FRAME_WORKING","taskId":"","progress":0,"time":0}`);
  const updated = ext.updateFirmware(new Uint8Array(), () => {});
  await vi.waitFor(() => expect(transfers).toHaveLength(1));
  expect(commands.at(-1)).toBe('stop');
  transfers[0].arrive();
  await updated;
});

it('tells the list of jobs the time of its own job while another machine is the current one', async () => {
  const tell = vi.spyOn(contexts.deviceContext, 'postMessageToMain');
  const own = { data: { [ext.instanceId]: { hasGenerateTotalTime: 3600 } } };
  Object.assign(contexts.appContext, { processingStore: own, generateTotalTime: -1 });
  await ext.genTaskId();
  await ext.generateProcessingTask();
  expect(tell.mock.lastCall![1]).toMatchObject({ id: 'job', totalTime: 3600 });
});

it('lets machines of one page prepare their jobs one after the other', async () => {
  const deeds: string[] = [];
  const { Ext } = await import('../marlo');
  const item = { id: 'a', path: 'M0 0H9', x: 0, y: 0, width: 9, height: 9 };
  const machineWith = (power: number) => {
    const canvas = { finishCurMode() {}, getInteractiveElements: () => [], getCanvasData: async () => [item] };
    const record = { processingType: 'VECTOR_CUTTING', data: { VECTOR_CUTTING: { power, speed: 1 } } };
    const dataSource = {
      canvasId: 'c',
      currentDeviceModeData: {},
      getDeviceFormValues: () => ({ mode: 'LASER_PLANE' }),
      currentDeviceData: { displays: new Map([['a', record]]) },
    };
    const fs = { ensureDir: async () => {}, emptyDirSync: () => deeds.push(`begin ${power}`) };
    const exactWriteFile = async (path: string) => {
      await new Promise(setImmediate);
      if (path.endsWith('manifest.json')) deeds.push(`end ${power}`);
    };
    const machine = new Ext({
      appContext: { ...contexts.appContext, editorStore: { canvas }, batchTemplateService: {} },
      deviceContext: { ...contexts.deviceContext, fs, fileHelper: { exactWriteFile }, kvq: { killSomeWorker() {} } },
    } as unknown as Contexts);
    return Object.assign(machine, { dataSource }) as unknown as MachineExtension;
  };
  await Promise.all([10, 20].map(power => machineWith(power).parseData({ isWalkBorder: false })));
  expect(deeds).toEqual(['begin 10', 'end 10', 'begin 20', 'end 20']);
});

/** Prepares a job of one filled shape on a workpiece that isn't flat. */
async function prepareOn(workpiece: object, [x, y, width, height]: number[]) {
  const item = { id: 'a', path: `M${x} ${y}h${width}v${height}h${-width}Z`, x, y, width, height };
  const canvas = { finishCurMode() {}, getInteractiveElements: () => [], getCanvasData: async () => [item] };
  const customize = { power: 50, speed: 400 };
  const record = {
    processingType: 'FILL_VECTOR_ENGRAVING',
    data: { FILL_VECTOR_ENGRAVING: { parameter: { customize } } },
  };
  const dataSource = {
    canvasId: 'c',
    currentDeviceModeData: {},
    getDeviceFormValues: () => workpiece,
    currentDeviceData: { displays: new Map([['a', record]]) },
  };
  const written = new Map<string, string>();
  const fileHelper = { exactWriteFile: async (path: string, text: string) => void written.set(path, text) };
  const fs = { ensureDir: async () => {}, emptyDirSync() {} };
  const showMessage = vi.fn();
  const { Ext } = await import('../marlo');
  const machine = new Ext({
    appContext: { ...contexts.appContext, showMessage, editorStore: { canvas }, batchTemplateService: {} },
    deviceContext: { ...contexts.deviceContext, fs, fileHelper, kvq: { killSomeWorker() {} } },
  } as unknown as Contexts);
  machine.deviceInfo = { snCode: 'one' };
  Object.assign(machine, { dataSource });
  await (machine as unknown as MachineExtension).parseData({ isWalkBorder: false });
  const [manifest] = [...written].filter(([path]) => path.endsWith('manifest.json')).map(([, text]) => text);
  return { manifest: JSON.parse(manifest) as object, messages: showMessage.mock.calls.map(([message]) => message) };
}

it('tells when a drawing is longer than the way round its workpiece, and would burn over itself', async () => {
  const cup = { mode: 'LASER_CYLINDER', diameter: 31.8 };
  // The user has measured 100 mm.
  expect((await prepareOn(cup, [0, 0, 20, 100])).messages).toEqual([]);
  expect((await prepareOn(cup, [0, 0, 20, 101])).messages).toMatchObject([
    { type: 'warning', contentI18nKey: 'v2_2.objects_outside_processing' },
  ]);
});

it('leads the head nowhere beyond the heights that were measured, also where it only gains its speed', async () => {
  const surface = { points: [{ x: 10, y: 10, z: 7 }], area: { x: 10, y: 10, width: 60, height: 40 } };
  ext.deviceInfo = { snCode: 'one' };
  await noteMeasured(surface, 'one', '');
  const { manifest } = await prepareOn({ mode: 'CURVE_PROCESS', curve: surface }, [20, 20, 20, 10]);
  expect(manifest).toMatchObject({ params: { area: surface.area, surfacePath: 'surface.json' } });
});

it('follows its last job again when the machine’s own button begins it anew', () => {
  const record = { taskId: '', hasGenerateTotalTime: -1 };
  const processingStore = { data: { [ext.instanceId]: record }, getCountTime: () => true };
  Object.assign(contexts.appContext, { processingStore });
  ext.jobs.create({ task: task as never, pace: [90, 600] });
  const say = (status: string, taskId: string) =>
    ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId, progress: 0, time: 0 })}`);
  say('IDLE', 'job');
  say('START_PROCESS', 'theirs');
  expect(ext.hasUploadGcode).toBe(false);
  say('START_PROCESS', 'job');
  expect(ext.hasUploadGcode).toBe(true);
  expect(record).toEqual({ taskId: 'job', hasGenerateTotalTime: 600 });
  // Whoever leaves the screens of a machine that was lost finds its job's time again, too.
  ext.onDisconnect();
  Object.assign(record, { taskId: '', hasGenerateTotalTime: -1 });
  ext.connected = true;
  say('START_PROCESS', 'job');
  expect(record).toEqual({ taskId: 'job', hasGenerateTotalTime: 600 });
});

it('lets a new clock begin with its next job, though the end of the one before was never heard', () => {
  const processingStore = { data: {}, resetTimeUse() {}, updateTaskId() {}, getCountTime: () => true };
  Object.assign(contexts.appContext, { processingStore });
  const [first, next] = ['job', 'next'].map(id => {
    nextId = id;
    return ext.jobs.create({ task: task as never, pace: [] });
  });
  ext.jobs.show(first);
  const say = (taskId: string) =>
    ext.deviceCmdParsing(
      `${COMMAND.status} ${JSON.stringify({ status: 'START_PROCESS', taskId, progress: 0, time: 0 })}`,
    );
  say('job');
  // The clock follows that.
  const heard: boolean[] = [];
  onTestFinished(
    watch(
      () => ext.hasUploadGcode,
      isSent => heard.push(isSent),
      { flush: 'sync' },
    ),
  );
  say('next');
  say('next');
  expect([ext.jobs.current, heard]).toEqual([next, [false, true]]);
});
