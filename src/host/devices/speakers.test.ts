import { expect, it, vi } from 'vitest';
import { SerialSide, SimulatedMachine } from '../../../simulator/machine';
import { setDataFolder } from '../files/data-paths';
import type { RequestContext } from '../request-server';
import { registerDevices } from './index';

it('leaves a machine to the project that it is for when another one has looked for its own there', async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const machine = new SimulatedMachine();
  setDataFolder(machine.folder);
  const cable = await new SerialSide(machine).plug();
  const handlers: Record<string, (context: RequestContext, ...args: unknown[]) => Promise<unknown>> = {};
  const take = (table: object) => void Object.assign(handlers, table);
  const ipc = { on: () => () => {}, registerHandlers: take, injectIPCHandler: take, injectSyncIPCHandler: take };
  const viewManager = { setToAllProjectViewWebContent() {} };
  const end = registerDevices({ ipc, winManager: { viewManager } } as never);
  const [one, other] = ['one', 'other'].map(viewId => ({ viewId }) as RequestContext) as [
    RequestContext,
    RequestContext,
  ];
  try {
    await Promise.all([one, other].map(view => handlers.GET_INFO_BY_PORT(view, cable.path)));
    await handlers.CLOSE_CONNECT(other, cable.path, true);
    expect(cable.isOpen).toBe(true);
    await handlers.CLOSE_CONNECT(one, cable.path, true);
    expect(cable.isOpen).toBe(false);
  } finally {
    await end();
    await cable.dispose();
    machine.dispose();
    vi.restoreAllMocks();
  }
});
