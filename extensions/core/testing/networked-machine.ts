import { beforeAll, beforeEach, expect, vi } from 'vitest';
import type { MachineHandle } from '@/bridge/device-types';
import type { Contexts } from '@/devices/extension/contexts';
import { COMMAND, OK } from '@/protocol/machine-commands';
import { CONNECT_TYPE } from '@/protocol/processing';
import type { MachineExtension } from '../machine-extension';

// A machine in the network, new for each test of a file that imports this.

/** A file on its way to the machine. */
interface Transfer {
  name: string;
  isStopped: boolean;
  arrive(): void;
}

export const task = { id: 'job', gcode: 'task/job.gcode', gcodeRoot: 'task/', manifest: '/job.json', preparing: {} };
const ANSWERS = { job: '{"md5":"md5"}', facts: '{}', status: '{"status":"IDLE","taskId":""}' };

export let transfers: Transfer[];
/** What the machine was asked and told, by name. */
export let commands: string[];
export let answers: Record<string, string>;
/** The job that the page follows, and the id of the next one. */
export let jobs: { current: typeof task; nextId: string };
/** Descriptions of jobs, by their paths. */
export let manifests: Record<string, object>;
export let contexts: Contexts;
export let handle: MachineHandle;
export let ext: MachineExtension;

const createContexts = () =>
  ({
    appContext: {
      indexedDBWrapper: { add: async () => {} },
      batchTemplateService: {},
      utils: {
        taskManager: {
          tempTask: { ...task, id: '', manifest: '/prepared.json' },
          getTask: () => jobs.current,
          getTaskById: () => jobs.current,
          createTask: () => (jobs.current = { ...task, id: jobs.nextId }),
          setTaskById: (_: string, one: typeof task) => (jobs.current = one),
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
  }) as unknown as Contexts;

const createHandle = () => {
  const answer = async (name: string) => {
    commands.push(name);
    return answers[name] ?? OK;
  };
  const apis = Object.fromEntries(Object.keys(COMMAND).map(name => [name, () => answer(name)]));
  return { connectIdentity: '127.0.0.2', apis } as MachineHandle;
};

beforeAll(() => {
  const stored = new Map<string, string>();
  vi.stubGlobal('EXTENSION_VERSION', '1.0.0');
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key), setItem: stored.set.bind(stored) });
});
beforeEach(async () => {
  [transfers, commands, manifests, answers] = [[], [], {}, { ...ANSWERS }];
  jobs = { current: task, nextId: task.id };
  [contexts, handle] = [createContexts(), createHandle()];
  await openPage();
});

/** The extension as a page with other things at hand has it, connected. */
export async function openPage(appContext: object = {}): Promise<void> {
  const { Ext } = await import('../../marlo');
  ext = new Ext({ ...contexts, appContext: Object.assign(contexts.appContext, appContext) });
  ext.deviceInfo = { connectIdentity: handle.connectIdentity };
  await connect();
}

export async function connect(): Promise<void> {
  await ext.init(handle, CONNECT_TYPE.WIFI);
  ext.connected = true;
}

/** Makes the machine the one whose settings the page shows. */
export function show(): void {
  ext.onActive = () => {};
  Object.assign(ext, { isActive: true });
}

/** Lets the host steer the machine, as it does where it knows how. */
export function takeOrders() {
  const order = vi.fn(async () => true);
  Object.assign(contexts.deviceContext.deviceService, { order });
  return order;
}

/** What the machine says of itself. */
export function say(status: string, taskId = 'job', more: { progress?: number; lastJob?: string } = {}): void {
  const report = { status, taskId, progress: 0.5, time: 9, ...more };
  ext.deviceCmdParsing(`${COMMAND.status} ${JSON.stringify(report)}`);
}

type Write = () => Promise<void>;
/** As when somebody presses Start. */
export async function begin(write: Write): Promise<void> {
  await ext.genTaskId();
  await write();
}
export const sendJob = (prepare: (write: Write) => Promise<void> = begin): Promise<unknown> =>
  ext.uploadGCode(prepare, () => {}, {});

/** The last of so many files that were sent. */
export async function transferOf(count = 1): Promise<Transfer> {
  await vi.waitFor(() => expect(transfers).toHaveLength(count));
  return transfers[count - 1];
}

/** Sends the job, and answers the order to begin with it. */
export async function sendWhile(answer: () => Promise<string>): Promise<void> {
  vi.spyOn(handle.apis, 'start').mockImplementation(answer);
  const sent = sendJob();
  (await transferOf()).arrive();
  await sent;
}
