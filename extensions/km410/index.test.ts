import { expect, it, vi } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { COMMAND } from '@/protocol/machine-commands';

it('prints once more what was asked for, though the next print has begun meanwhile', async () => {
  vi.stubGlobal('EXTENSION_VERSION', '1.0.0');
  const tasks: Record<string, Record<string, string>> = {};
  const taskOf = (id: string) => ({ id, gcodePath: `${id}.txt` });
  const taskManager = {
    tempTask: taskOf('prepared'),
    getTask: (key: string) => tasks[key],
    getTaskById: (key: string) => tasks[key],
    setTaskById: (key: string, task: (typeof tasks)[string]) => (tasks[key] = task),
    createTask: (_: string, key: string) => (tasks[key] = taskOf('new')),
  };
  const copied: string[] = [];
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
    },
    deviceContext: {
      makeFilePath: () => 'data:,picture',
      fileHelper: { writeData: async () => {} },
      fs: { ensureDir: async () => {}, isExists: Boolean, copyFile: async (from: string) => void copied.push(from) },
    },
  } as unknown as Contexts;
  const { Ext } = await import('.');
  const printer = new Ext(contexts);
  printer.deviceInfo = { snCode: 'sn' };
  printer.connected = true;
  tasks.sn = taskOf('first');
  printer.begunPicture.value = 'data:,first';
  Object.assign(printer, { waiting: new Map([['second', { task: taskOf('second'), pace: [] }]]) });
  printer.repeatProcess();
  const report = { status: 'START_PROCESS', taskId: 'second', progress: 0, time: 0 };
  printer.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify(report)}`);
  expect(tasks.sn.id).toBe('second');
  await printer.genTaskId();
  expect(copied).toEqual(['first.txt']);
});
