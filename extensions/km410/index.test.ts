import { beforeEach, expect, it, vi } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { COMMAND } from '@/protocol/machine-commands';
import { CONNECT_TYPE } from '@/protocol/processing';
import type { Ext } from '.';

const taskOf = (id: string) => ({ id, gcodePath: `${id}.txt` });
let tasks: Record<string, ReturnType<typeof taskOf>>;
let copied: string[];
let told: string[];
let printer: Ext;
let newId: string;

const taskManager = {
  tempTask: taskOf('prepared'),
  getTask: (key: string) => tasks[key],
  getTaskById: (key: string) => tasks[key],
  setTaskById: (key: string, task: ReturnType<typeof taskOf>) => (tasks[key] = task),
  createTask: (_: string, key: string) => (tasks[key] = taskOf(newId)),
};
const contexts = {
  appContext: {
    utils: { taskManager },
    indexedDBWrapper: { add: async () => {} },
    batchTemplateService: {},
    processingStore: {
      data: {},
      repeatProcess: () => (printer.againProcess = true),
      resetTimeUse() {},
      updateTaskId() {},
    },
    showMessage: ({ contentI18nKey }: { contentI18nKey: string }) => void told.push(contentI18nKey),
  },
  deviceContext: {
    makeFilePath: () => 'data:,picture',
    commonEventNames: {},
    deviceService: {},
    postMessageToMain: async () => {},
    uploadGcode: async () => {},
    fileHelper: { writeData: async () => {}, calculateMd5: async () => 'md5' },
    fs: { ensureDir: async () => {}, isExists: Boolean, copyFile: async (from: string) => void copied.push(from) },
  },
} as unknown as Contexts;

beforeEach(async () => {
  vi.stubGlobal('EXTENSION_VERSION', '1.0.0');
  vi.stubGlobal('localStorage', { getItem: () => null });
  [tasks, copied, told, newId] = [{ sn: taskOf('first') }, [], [], 'new'];
  const { Ext: Printer } = await import('.');
  printer = new Printer(contexts);
  printer.deviceInfo = { snCode: 'sn' };
  await printer.init({ connectIdentity: 'usb', apis: { facts: async () => '{}' } } as never, CONNECT_TYPE.SERIAL);
  printer.connected = true;
});

const says = (status: string, taskId: string) =>
  printer.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId, progress: 0, time: 0 })}`);

it('prints once more what was asked for, though the next print has begun meanwhile', async () => {
  printer.begunPicture.value = 'data:,first';
  for (const id of ['second', 'first']) {
    newId = id;
    printer.jobs.create({ task: taskOf('') as never, pace: [] });
  }
  printer.repeatProcess();
  says('START_PROCESS', 'second');
  expect(tasks.sn.id).toBe('second');
  await printer.genTaskId();
  expect(copied).toEqual(['first.txt']);
});

it('shows a print no longer that was withdrawn while the printer lacks paper', () => {
  says('START_PROCESS', 'first');
  const jam = { taskId: 'first', progress: 0.5, time: 9 };
  const print = { taskId: 'first', time: 9 };
  const tell = (status: string, ...prints: object[]) =>
    printer.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ ...jam, status, prints })}`);
  tell('PAUSE_PROCESS', { ...print, status: 'PAUSED' });
  expect(printer.isInProcessing).toBe(true);
  tell('error', { ...print, status: 'CANCEL_PROCESS', ended: 1 });
  expect(printer.isInProcessing).toBe(false);
});

it('withdraws a print that was called off as the printer was asked to take it, though no answer comes', async () => {
  says('START_PROCESS', 'first');
  printer.picture.value = 'data:,next';
  const commands: string[] = [];
  const answer = (name: string, reply: () => string) => async (argument: string) => {
    commands.push(`${name} ${argument}`.trim());
    return reply();
  };
  const silence = () => {
    throw new Error('no answer');
  };
  const start = () => {
    void printer.cancelUploadGCode();
    return silence();
  };
  const apis = {
    start: answer('start', start),
    status: answer('status', silence),
    job: answer('job', () => '{"md5":"md5"}'),
    withdraw: answer('withdraw', () => 'ok'),
  };
  await printer.init({ connectIdentity: '127.0.0.2', apis }, CONNECT_TYPE.WIFI).catch(() => {});
  const sent = printer.uploadGCode(
    async () => {},
    () => {},
    {},
  );
  await expect(sent).rejects.toThrow('no answer');
  expect(commands.slice(-1)).toEqual(['withdraw "new"']);
});

it('leaves the preview of a print that is made once more when it waits for another one', async () => {
  const minimizePreview = vi.fn(async () => {});
  Object.assign(contexts.appContext.processingStore!, { currentState: { stepName: '' }, minimizePreview });
  const apis = { facts: async () => '{}', job: async () => '{"md5":"md5"}', start: async () => 'ok' };
  await printer.init({ connectIdentity: '127.0.0.2', apis } as never, CONNECT_TYPE.WIFI);
  printer.begunPicture.value = 'data:,first';
  printer.repeatProcess();
  printer.reactiveData.processing.visible = true;
  says('START_PROCESS', 'theirs');
  await printer.uploadGCode(
    async () => {},
    () => {},
    {},
  );
  expect([told, minimizePreview.mock.calls.length]).toEqual([['ext.print.queued'], 1]);
});

/** A printer beside a canvas that is drawn as `image` tells, and the computation that makes the jobs. */
async function openPrinter(
  image: object,
  inkJetMdb = async (_request: { inputDir: string; area: object }) => ({ code: 0 }),
) {
  const surface = (name: string) => ({ toDataURL: () => `data:,${name}` });
  const exportPrintImg = vi.fn(async (_options: object) => ({
    ...image,
    canvas: surface('film'),
    binaryCanvas: surface('white ink'),
    shotRes: { canvas: surface('drawing') },
  }));
  const emptied: string[] = [];
  const written: Record<string, string> = {};
  const { deviceContext, appContext } = contexts;
  const fs = { ...deviceContext.fs, emptyDirSync: (path: string) => emptied.push(path) };
  const fileHelper = {
    ...deviceContext.fileHelper,
    exactWriteFile: async () => {},
    writeData: async (path: string, data: string) => void (written[path.split('/').at(-1)!] = data),
  };
  const editorStore = { canvas: { getInteractiveElements: () => [], exportPrintImg } };
  const { Ext: Printer } = await import('.');
  const ext = new Printer({
    appContext: { ...appContext, editorStore },
    deviceContext: { ...deviceContext, fs, fileHelper, kvq: { inkJetMdb, killSomeWorker: async () => {} } },
  } as unknown as Contexts);
  Object.assign(ext, { dataSource: { currentDeviceModeData: { frameWidth: 356, frameHeight: 460 } } });
  return { ext, exportPrintImg, emptied, written };
}

it('prints film and white ink mirrored, for the press, and shows the drawing as it will be read', async () => {
  const { ext, exportPrintImg, written } = await openPrinter({ x: 0, y: 0, width: 9, height: 9 });
  await ext.parseData({ isWalkBorder: false });
  expect(exportPrintImg).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ mirrorFlip: 'x' }));
  expect(written).toEqual({ 'colour.png': 'data:,film', 'white.png': 'data:,white ink' });
  expect(ext.picture.value).toBe('data:,drawing');
});

it('leaves the print that is being built alone while another drawing is exported', async () => {
  const drawn = { x: 1, y: 0, width: 9, height: 9 };
  const built: { inputDir: string; area: object }[] = [];
  const { ext, emptied } = await openPrinter(drawn, async request => {
    built.push(request);
    return { code: 0 };
  });
  await ext.parseData({ isWalkBorder: false });
  drawn.x = 2;
  await ext.parseData({ isWalkBorder: false, isExportGcode: true });
  for (const isExportGcode of [false, true]) await ext.gcodeBuilder.processGcode({ isExportGcode });
  expect(built.map(({ area }) => area)).toEqual([1, 2].map(x => ({ ...drawn, x })));
  expect(new Set(emptied).size).toBe(2);
  expect(emptied.map(path => built.findIndex(({ inputDir }) => path.endsWith(inputDir)))).toEqual([0, 1]);
});

it('says why it takes no print when it was lost in the middle of one', async () => {
  says('START_PROCESS', 'first');
  printer.connected = false;
  await printer.uploadGCode(
    async () => {},
    () => {},
    {},
  );
  expect(told).toEqual(['device.status.please_connect_device']);
});
