import { beforeEach, expect, it, vi } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { COMMAND } from '@/protocol/machine-commands';
import type { Ext } from '.';

const taskOf = (id: string) => ({ id, gcodePath: `${id}.txt` });
let tasks: Record<string, ReturnType<typeof taskOf>>;
let copied: string[];
let told: string[];
let printer: Ext;

const taskManager = {
  tempTask: taskOf('prepared'),
  getTask: (key: string) => tasks[key],
  getTaskById: (key: string) => tasks[key],
  setTaskById: (key: string, task: ReturnType<typeof taskOf>) => (tasks[key] = task),
  createTask: (_: string, key: string) => (tasks[key] = taskOf('new')),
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
    fileHelper: { writeData: async () => {} },
    fs: { ensureDir: async () => {}, isExists: Boolean, copyFile: async (from: string) => void copied.push(from) },
  },
} as unknown as Contexts;

beforeEach(async () => {
  vi.stubGlobal('EXTENSION_VERSION', '1.0.0');
  [tasks, copied, told] = [{ sn: taskOf('first') }, [], []];
  const { Ext: Printer } = await import('.');
  printer = new Printer(contexts);
  printer.deviceInfo = { snCode: 'sn' };
  printer.connected = true;
});

const says = (status: string, taskId: string) =>
  printer.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify({ status, taskId, progress: 0, time: 0 })}`);

it('prints once more what was asked for, though the next print has begun meanwhile', async () => {
  printer.begunPicture.value = 'data:,first';
  Object.assign(printer, { waiting: new Map([['second', { task: taskOf('second'), pace: [] }]]) });
  printer.repeatProcess();
  says('START_PROCESS', 'second');
  expect(tasks.sn.id).toBe('second');
  await printer.genTaskId();
  expect(copied).toEqual(['first.txt']);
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
