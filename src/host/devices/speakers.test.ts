import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { COMMAND, OK } from '@/protocol/machine-commands';
import { NetworkSide, SerialSide, SimulatedMachine } from '../../../simulator/machine';
import { dataPath, setDataFolder } from '../files/data-paths';
import { buildProcesses } from './testing/build-processes';
import { HeardViews } from './testing/heard-views';
import { registerDevices } from './index';

type Handler = (context: HeardViews['context'], ...args: unknown[]) => Promise<unknown>;

const FILE = 'machinesAtWork.json';

let machine: SimulatedMachine;
let cable: SerialSide;
let handlers: Record<string, Handler>;
let end: () => unknown;
let loadWindow: () => void;
vi.mock('./usb-detection', () => ({ startUsbDetection: () => () => {} }));
/** Messages to the projects. */
let told: string[];

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  machine = new SimulatedMachine();
  setDataFolder(machine.folder);
  cable = await new SerialSide(machine).plug();
  vi.stubEnv('LOOMWORK_SERIAL_PORTS', cable.folder);
  begin();
});
/** Like the application. */
function begin(): void {
  handlers = {};
  const take = (table: object) => void Object.assign(handlers, table);
  const listeners: (() => void)[] = [];
  loadWindow = () => listeners.forEach(listener => listener());
  const on = (_: string, listener: () => void) => {
    listeners.push(listener);
    return () => {};
  };
  const ipc = { on, registerHandlers: take, injectIPCHandler: take, injectSyncIPCHandler: take };
  told = [];
  const viewManager = { setToAllProjectViewWebContent: (message: object) => told.push(JSON.stringify(message)) };
  end = registerDevices({ ipc, winManager: { viewManager } } as never);
}
afterEach(async () => {
  await end();
  await cable.dispose();
  machine.dispose();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

const connect = (...pages: HeardViews[]) =>
  Promise.all(pages.map(({ context }) => handlers.GET_INFO_BY_PORT(context, cable.path)));

it('leaves a machine to the project that it is for when another one has looked for its own there', async () => {
  const [one, other] = [new HeardViews(), new HeardViews()];
  await connect(one, other);
  await handlers.CLOSE_CONNECT(other.context, cable.path, true);
  expect(cable.isOpen).toBe(true);
  await handlers.CLOSE_CONNECT(one.context, cable.path, true);
  expect(cable.isOpen).toBe(false);
});

const { stop, status: report, facts } = COMMAND;
const orders = { stop, report, facts, confirmed: OK, machine: 'Marlo:MARLO0001' };
const aWhile = async () => {
  // Twice as long as it takes, for whatever waits in between.
  for (let i = 0; i < 4; i++) await vi.advanceTimersByTimeAsync(15_000);
};

it('lets go of a port when no page reaches its machine there any more, and the machine rests', async () => {
  const [one, other] = [new HeardViews(), new HeardViews()];
  await connect(one, other);
  for (const { context } of [one, other]) await handlers.ENTRUST_MACHINE(context, cable.path, orders);
  await vi.waitFor(() => expect(machine.commands).toContain(COMMAND.status));
  // It is in the Wi-Fi by now.
  await handlers.ENTRUST_MACHINE(one.context, '127.0.0.9', orders);
  await aWhile();
  expect(cable.isOpen).toBe(true);
  machine.work.begin('START_PROCESS', 'job');
  await vi.waitFor(() => expect(told.at(-1)).toContain('START_PROCESS'));
  other.leave();
  await aWhile();
  expect(cable.isOpen).toBe(true);
  machine.work.end('IDLE');
  await vi.waitFor(async () => {
    await aWhile();
    expect(cable.isOpen).toBe(false);
  });
});

const isNoted = () => existsSync(dataPath(FILE)) && readFileSync(dataPath(FILE), 'utf8').includes('"job"');

it.each([
  ['somebody has disconnected it', { disconnects: true, quits: false }],
  ['the application has ended', { disconnects: false, quits: true }],
  ['both', { disconnects: true, quits: true }],
])('leaves a machine alone that goes on at a cable since %s, until it is asked for', async (_, how) => {
  const { context } = new HeardViews();
  await connect(new HeardViews());
  await handlers.ENTRUST_MACHINE(context, cable.path, orders);
  machine.work.begin('START_PROCESS', 'job');
  await vi.waitFor(() => expect(isNoted()).toBe(true));
  if (how.disconnects) await handlers.CLOSE_CONNECT(context, cable.path);
  if (how.quits) {
    await end();
    begin();
    loadWindow();
  }
  expect(await handlers.GET_INFO_BY_PORT(context, cable.path, true)).toBeUndefined();
  expect(cable.isOpen).toBe(false);
  expect(await handlers.GET_INFO_BY_PORT(context, cable.path)).toMatchObject({ extId: 'Marlo' });
});

it.each([
  ['in the network', false],
  ['in the network and at a cable', true],
])('steers a machine %s that works since before the start, though no project is open', async (_, hasCable) => {
  const removeProcesses = await buildProcesses('socket');
  const address = `127.${process.pid % 250}.${(process.pid >> 8) % 250}.3`;
  const side = await new NetworkSide(machine, address).listen();
  const { context } = new HeardViews();
  try {
    if (hasCable) {
      await connect(new HeardViews());
      await handlers.ENTRUST_MACHINE(context, cable.path, orders);
    }
    await handlers.NET_OPEN(context, { connectIdentity: address, useSocket: true });
    await handlers.ENTRUST_MACHINE(context, address, orders);
    machine.work.begin('START_PROCESS', 'job');
    await vi.waitFor(() => expect(isNoted()).toBe(true));
    await end();
    begin();
    expect(await handlers.ORDER_MACHINE(context, { taskId: 'job' }, 'stop')).toBe(false);
    loadWindow();
    await vi.waitFor(() => expect(told.at(-1)).toContain('START_PROCESS'), 20_000);
    expect(await handlers.ORDER_MACHINE(context, { taskId: 'job' }, 'stop')).toBe(true);
    expect(machine.work.isAt('CANCEL_PROCESS')).toBe(true);
    // Nobody has asked at its port yet.
    await vi.waitFor(() => expect(isNoted()).toBe(hasCable));
  } finally {
    await side.close();
    removeProcesses();
  }
});

it('keeps the port through which a job goes line by line, though its page has gone', async () => {
  const page = new HeardViews();
  await connect(page);
  writeFileSync(dataPath('job.gcode'), 'M3S500\nG1X100F60\nG1X0F60\n');
  const params = { type: 'lines', name: 'job.gcode' };
  const sent = handlers
    .PORT_API_CALL(page.context, {
      connectIdentity: cable.path,
      apiName: 'uploadFile',
      params,
    })
    .catch(() => {});
  await vi.waitFor(() => expect(machine.streamed).toHaveLength(3));
  page.leave();
  await aWhile();
  expect(cable.isOpen).toBe(true);
  await end();
  await sent;
});
