// @vitest-environment happy-dom
import { host } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { keepBlocks } from '@/project/document/opened-document';
import { neighbours } from '@/project/neighbours';
import type { Contexts } from '@/devices/extension/contexts';
import type { DeviceExtension, ExtensionConfig } from '@/project/device-extension';
import { useEditorStore } from '@/project/stores/editor-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { CONNECT_TYPE, MachineType, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { BaseExtension } from '../extension/base-extension';
import { ExtManager } from '../extension/ext-manager';
import { isBusy } from '../connect/choose-machine';
import { useSwitchExtConfirm } from '../connect/switch-ext-confirm';
import { TABS } from '../connect/tabs';
import { useConnecting } from '../connect/use-connecting';
import { discover } from '../discovery';
import { deviceMessages } from '../messages';
import { useConnectorStore } from './connector-store';
import { inRandomRounds } from '../../../tests/helpers/random';

interface Machine {
  extId: string;
  snCode: string;
  power: number;
  isPlugged?: boolean;
  isMute?: boolean;
}

const { machines, open, deviceService } = vi.hoisted(() => {
  const machines = new Map<string, Machine>();
  const open = new Set<string>();
  const there = (path: string) => {
    const machine = machines.get(path);
    if (!machine?.isPlugged) throw new Error('No such port.');
    open.add(path);
    return machine;
  };
  const deviceService = {
    getConnectInfo: async (path: string) => ({ connectIdentity: path, version: 'V1', extId: there(path).extId }),
    async getById(path: string) {
      const { snCode, power, isMute } = there(path);
      const snPower = async () => {
        if (isMute) throw new Error('No answer.');
        return { snCode, power };
      };
      return { connectIdentity: path, apis: { snPower } };
    },
    getUsingConnectById: (path: string) => (open.has(path) ? { connectIdentity: path } : undefined),
    closeConnect: async (path: string) => void open.delete(path),
    checkExtShouldUpdate: async () => ({}),
    net: { stopDiscovery: async () => {} },
    serial: { list: async () => [...machines].flatMap(([path, { isPlugged }]) => (isPlugged ? { path } : [])) },
  };
  return { machines, open, deviceService };
});
const { getById } = deviceService;
vi.mock('../discovery', async original => ({ ...(await original<object>()), discover: vi.fn() }));
vi.mock('@/platform/bridge', async original => ({ ...(await original<object>()), deviceService }));

const bound: { ext?: DeviceExtension } = {};
const config = (id: string) =>
  ({
    id,
    productID: id,
    machineType: MachineType.LASER,
    defaultPower: 10,
    defaultDeviceMode: PROCESSING_MODE.LASER_PLANE,
    processingArea: { base: { width: 400, height: 300 } },
    supportUrls: { guide: '' },
    process: { processingStateMap: {} },
    guideConfig: false,
  }) as unknown as ExtensionConfig;

beforeEach(async () => {
  await openEditor();
  host.answer = () => undefined;
  ExtManager.exts.clear();
  machines.clear();
  open.clear();
  machines.set('usb1', { extId: 'Marlo', snCode: 'A', power: 10, isPlugged: true });
  machines.set('usb2', { extId: 'Marlo', snCode: 'B', power: 20, isPlugged: true });
  machines.set('usb3', { extId: 'KM610', snCode: 'C', power: 1200, isPlugged: true });
  machines.set('usb4', { extId: 'KM610', snCode: 'D', power: 1200, isPlugged: true, isMute: true });
  vi.spyOn(ExtManager, 'load').mockImplementation(async (extId, info) => {
    const ext = new BaseExtension({} as Contexts, config(extId));
    ext.deviceInfo = info;
    ExtManager.exts.add(ext);
    return ext;
  });
  const bind = (ext: DeviceExtension) => (bound.ext = ext);
  neighbours.job = { DataSourceManage: { dataSource: undefined, init: bind, update: bind, clear() {} } } as never;
});

const connect = async (path: string) => {
  const connector = useConnectorStore();
  const { extId } = machines.get(path)!;
  const ext = await connector.connectExt({
    connectIdentity: path,
    type: CONNECT_TYPE.SERIAL,
    extId,
    version: 'V1',
    from: 'connect',
  });
  await connector.updateCurrentInstanceId(ext);
  return ext;
};

it('knows one current machine and leaves no port open, whatever happens in which order', () =>
  inRandomRounds({ seed: 7, rounds: 1 }, async random => {
    const connector = useConnectorStore();
    const paths = [...machines.keys()];
    for (let round = 0; round < 150; round++) {
      const before = connector.currentInstanceId;
      const { ext: current } = connector;
      let declined = false;
      if (random.chance(1 / 4) && current?.connected) {
        const path = current.deviceInfo.connectIdentity;
        open.delete(path);
        current.onDisconnect();
        await connector.tryToConnectExt(current, 'disConnect');
        expect(current.connected, `round ${round}: back`).toBe(true);
      } else {
        await connect(random.pick(paths)).catch(() => {});
        if (useSwitchExtConfirm().question) {
          declined = random.chance();
          if (declined) useSwitchExtConfirm().answer(false);
          else useSwitchExtConfirm().answer(true);
          await vi.waitFor(() => expect(useSwitchExtConfirm().question).toBeUndefined());
        }
      }
      if (declined) expect(connector.currentInstanceId, `round ${round}: declined`).toBe(before);
      const ids = ExtManager.getInstanceIds();
      expect(new Set(ids).size, `round ${round}: ${ids.join()}`).toBe(ids.length);
      if (connector.ext) expect(bound.ext, `round ${round}: parameters`).toBe(connector.ext);
      const used = [...ExtManager.exts].filter(({ connected }) => connected);
      expect([...open].sort(), `round ${round}: ports`).toEqual(
        used.map(({ deviceInfo }) => deviceInfo.connectIdentity).sort(),
      );
    }
  }));

it('gives parameters back to the kind of machine that they were left with', async () => {
  const resetData = vi.fn();
  const dataSource = { projectData: new Map(), resetData, whatIsLeft: () => useConnectorStore().currentInstanceId };
  Object.assign(neighbours.job.DataSourceManage!, { dataSource });
  const changeTo = async (path: string) => {
    await connect(path);
    if (useSwitchExtConfirm().question) useSwitchExtConfirm().answer(true);
    await vi.waitFor(() => expect(useConnectorStore().ext?.deviceInfo.connectIdentity).toBe(path));
    return resetData.mock.lastCall?.[3];
  };
  await changeTo('usb1');
  expect(await changeTo('usb3')).toBeUndefined();
  expect(await changeTo('usb2')).toBeUndefined();
  expect(await changeTo('usb3')).toBe('KM610:C:1200');
  expect(await changeTo('usb1')).toBe('Marlo:A:10');
  expect(await changeTo('usb2')).toBe('Marlo:B:20');
});

it.each([
  ['its settings to the machine of a project', 'usb1', 'setProjectData'],
  ['the usual ones to a stronger machine', 'usb2', 'resetData'],
  ['the usual ones to another machine', 'usb3', 'resetData'],
] as const)('gives %s whose package has come after the project was opened', async (_, path, wanted) => {
  const source = { setProjectData: vi.fn(), resetData: vi.fn(), emit() {} };
  const manage = neighbours.job.DataSourceManage!;
  manage.init = () => Object.assign(manage, { dataSource: source });
  neighbours.device = useConnectorStore() as never;
  const data = new Map([['canvas', { mode: 'LASER_PLANE' }]]);
  const device = { id: 'Marlo', power: 10, data, materialList: [], materialTypeList: [] };
  keepBlocks({ extId: 'Marlo', device } as never);
  await connect(path);
  const { setProjectData, resetData } = source;
  const taken = {
    setProjectData: setProjectData.mock.calls.map(([given]) => given === data),
    resetData: resetData.mock.calls.map(() => true),
  };
  expect(taken).toEqual({ setProjectData: [], resetData: [], [wanted]: [true] });
});

it.each([
  ['its own', 'usb1'],
  ['another', 'usb3'],
])('tells %s machine, which comes late, what a project cuts, also where that was deleted', async (_, path) => {
  const source = { setProjectData: vi.fn(), resetData: vi.fn(), emit() {} };
  const manage = neighbours.job.DataSourceManage!;
  manage.init = () => Object.assign(manage, { dataSource: source });
  neighbours.device = useConnectorStore() as never;
  const { canvas } = useEditorStore();
  canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  const cut = { type: 'RECT', processingType: PROCESSING_TYPE.VECTOR_CUTTING, data: {} };
  const displays = new Map(['a', 'gone'].map(id => [id, cut]));
  const device = { id: 'Marlo', power: 10, data: new Map([[canvas!.id, { mode: 'LASER_PLANE', displays }]]) };
  keepBlocks({ extId: 'Marlo', device } as never);
  await connect(path);
  if (path === 'usb1') {
    const [, [{ displays: known }]] = source.setProjectData.mock.lastCall!;
    expect(known).toMatchObject([{ id: 'a' }, { id: 'gone', type: 'RECT' }]);
  } else
    expect(source.resetData.mock.lastCall![0]).toMatchObject([{ displays: [{ ...cut, id: 'a', data: undefined }] }]);
});

it('closes the screens of a job before another machine takes its place', async () => {
  const connector = useConnectorStore();
  const left: unknown[] = [];
  const leaveScreens = () => left.push(connector.ext);
  Object.assign(neighbours.job, { useProcessingStore: () => ({ leaveScreens, addState() {}, updateTaskId() {} }) });
  const first = await connect('usb1');
  await connector.updateCurrentInstanceId(first);
  left.length = 0;
  await connect('usb3');
  useSwitchExtConfirm().answer(true);
  await vi.waitFor(() => expect(connector.ext?.id).toBe('KM610'));
  expect(left).toEqual([first]);
});

it('leaves the way to call a job off where it is when another project is opened', async () => {
  const left = vi.fn();
  Object.assign(neighbours.job, {
    useProcessingStore: () => ({ leaveScreens: left, addState() {}, updateTaskId() {} }),
  });
  const { reactiveData } = await connect('usb1');
  left.mockClear();
  const { AddNewViewProject } = deviceMessages as Record<string, () => void>;
  reactiveData.processing.isUploadingGCode = true;
  AddNewViewProject();
  expect(left).not.toHaveBeenCalled();
  reactiveData.processing.isUploadingGCode = false;
  AddNewViewProject();
  expect(left).toHaveBeenCalled();
});

it('works with no machine of another power that the user has declined', async () => {
  const connector = useConnectorStore();
  await connector.updateCurrentInstanceId(await connector.loadExt('Marlo', { power: 10 }));
  await connect('usb2');
  expect(useSwitchExtConfirm().question?.type).toBe('power');
  useSwitchExtConfirm().answer(false);
  expect(connector.ext).toMatchObject({ connected: false, deviceInfo: { power: 10 } });
  // The first one of its own power takes the place that was kept for it.
  const { ext } = connector;
  expect(await connect('usb1')).toBe(ext);
  expect(connector.ext).toBe(ext);
});

it('takes no other model for the one that a list remembers at a port', async () => {
  const given = { connectIdentity: 'usb3', type: CONNECT_TYPE.SERIAL, extId: 'Marlo', from: 'connect' as const };
  await expect(useConnectorStore().connectExt(given)).rejects.toThrow('KM610');
  expect([...open]).toEqual([]);
});

it('takes no other machine for the one that was lost', async () => {
  const connector = useConnectorStore();
  const ext = await connect('usb1');
  machines.set('usb1', { extId: 'Marlo', snCode: 'Z', power: 10, isPlugged: true });
  open.clear();
  ext.onDisconnect();
  const ask = vi.spyOn(deviceService, 'getById');
  void connector.tryToConnectExt(ext, 'disConnect');
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  await vi.waitFor(() => expect(open.size).toBe(0));
  expect(ext.connected).toBe(false);
  connector.stopReconnecting();
});

it('keeps a machine that works, unless it was lost', async () => {
  const ext = await connect('usb1');
  const { isCurrentExtProcessing } = deviceMessages as Record<string, (message: object) => boolean>;
  const isOtherBusy = () => isCurrentExtProcessing({ data: { instanceId: 'KM610:C:1200' } });
  ext.hasUploadGcode = ext.reactiveData.isInProcessing = true;
  expect([isBusy(), isOtherBusy()]).toEqual([true, true]);
  ext.reactiveData.isInProcessing = false;
  expect(isOtherBusy()).toBe(false);
  // The screens from which it can be called off must not be left.
  ext.reactiveData.processing.isUploadingGCode = true;
  expect(isOtherBusy()).toBe(true);
  ext.reactiveData.isInProcessing = true;
  ext.onDisconnect();
  expect([isBusy(), isOtherBusy()]).toEqual([false, false]);
});

describe('a machine that answers late', () => {
  /** A click on a row of the connect dialog. */
  const choose = (path: string) => {
    const { extId } = machines.get(path)!;
    const machine = { connectIdentity: path, type: CONNECT_TYPE.SERIAL, extId, version: 'V1' };
    return useConnecting(() => TABS.WIFI).connect(machine);
  };
  async function chooseSlowOne(path: string) {
    let wake = () => {};
    const isAwake = new Promise<void>(resolve => (wake = resolve));
    const ask = vi.spyOn(deviceService, 'getById').mockImplementation(async id => {
      if (id === path) await isAwake;
      return getById(id);
    });
    const chosen = choose(path);
    await vi.waitFor(() => expect(ask).toHaveBeenCalled());
    return async () => {
      wake();
      await chosen;
      ask.mockRestore();
    };
  }
  const current = () => useConnectorStore().deviceInfo.snCode;
  beforeEach(() => {
    machines.get('usb2')!.power = 10;
    machines.set('usb5', { extId: 'Marlo', snCode: 'E', power: 10, isPlugged: true });
  });

  it('takes no place from one that was chosen since', async () => {
    await choose('usb1');
    const answer = await chooseSlowOne('usb2');
    await choose('usb5');
    await answer();
    expect(current()).toBe('E');
  });

  it('is followed though another one was chosen since that can’t be reached', async () => {
    await choose('usb1');
    const answer = await chooseSlowOne('usb2');
    machines.get('usb5')!.isPlugged = false;
    await choose('usb5');
    await answer();
    expect(current()).toBe('B');
  });

  it('takes no place from one that has begun to work, or whose job is prepared', async () => {
    await choose('usb1');
    const { reactiveData } = useConnectorStore().ext!;
    neighbours.device = { ext: useConnectorStore().ext } as never;
    let answer = await chooseSlowOne('usb2');
    reactiveData.processing.visible = true;
    await answer();
    expect(current()).toBe('A');
    reactiveData.processing.visible = false;
    answer = await chooseSlowOne('usb5');
    useConnectorStore().ext!.hasUploadGcode = reactiveData.isInProcessing = true;
    await answer();
    expect(current()).toBe('A');
  });

  it('comes as soon as it answers when nothing else has happened', async () => {
    await choose('usb1');
    await (
      await chooseSlowOne('usb2')
    )();
    expect(current()).toBe('B');
  });
});

it('looks for a lost machine when something is plugged in, unless the user has disconnected it', async () => {
  const connector = useConnectorStore();
  const ext = await connect('usb1');
  const lose = () => {
    open.clear();
    ext.onDisconnect();
  };
  // The search for it has ended long ago.
  lose();
  connector.tryAgainNow();
  await vi.waitFor(() => expect(ext.connected).toBe(true));

  lose();
  connector.data[ext.instanceId].shouldTryConnect = false;
  const ask = vi.spyOn(deviceService, 'getConnectInfo');
  connector.tryAgainNow();
  await new Promise(setImmediate);
  expect(ask).not.toHaveBeenCalled();
});

it('hears of its job again whose machine the host has found, while it works with another one', async () => {
  const connector = useConnectorStore();
  const lost = await connect('usb1');
  lost.hasUploadGcode = lost.reactiveData.isInProcessing = true;
  open.clear();
  lost.onDisconnect();
  const other = await connect('usb3');
  useSwitchExtConfirm().answer(true);
  await vi.waitFor(() => expect(connector.ext).toBe(other));
  open.add('usb1');
  const { DeviceMessage } = deviceMessages as Record<string, (message: object) => void>;
  DeviceMessage({ data: { connectIdentity: 'usb1', msg: 'M2007 {}' } });
  await vi.waitFor(() => expect(lost.connected).toBe(true));
  expect(connector.ext).toBe(other);
});

it('offers the brakes of its job again, however late the host has found the machine', async () => {
  const ext = await connect('usb1');
  ext.hasUploadGcode = ext.reactiveData.isInProcessing = true;
  open.clear();
  ext.onDisconnect();
  // The search for it has ended long ago.
  open.add('usb1');
  const { DeviceMessage } = deviceMessages as Record<string, (message: object) => void>;
  DeviceMessage({ data: { connectIdentity: 'usb1', msg: 'M2007 {}' } });
  await vi.waitFor(() => expect(ext.connected).toBe(true));
});

it('goes on asking about another machine while the one before is found again', async () => {
  const connector = useConnectorStore();
  const before = await connect('usb1');
  open.clear();
  before.onDisconnect();
  const other = await connect('usb3');
  await connector.tryToConnectExt(before, 'disConnect');
  expect(before.connected).toBe(true);
  expect(useSwitchExtConfirm().question).toBeDefined();
  useSwitchExtConfirm().answer(true);
  await vi.waitFor(() => expect(connector.ext).toBe(other));
  expect(useSwitchExtConfirm().question).toBeUndefined();
});

it('tries again at once when the first try has waited long enough for a machine that was out of reach', async () => {
  const connector = useConnectorStore();
  const ext = await connect('usb1');
  open.clear();
  ext.onDisconnect();
  vi.useFakeTimers();
  try {
    const late = () => new Promise<never>((_, fail) => setTimeout(fail, 6000, new Error('No answer.')));
    vi.spyOn(deviceService, 'getConnectInfo').mockImplementationOnce(late);
    void connector.tryToConnectExt(ext, 'disConnect');
    await vi.advanceTimersByTimeAsync(6100);
    expect(ext.connected).toBe(true);
  } finally {
    vi.useRealTimers();
  }
});

it('asks a machine like the one that was lost at work now and then whether it is that, not without a pause', async () => {
  const place = { extId: 'Marlo', power: 10, isPlugged: true };
  machines.set('127.0.0.2', { ...place, snCode: 'E' }).set('127.0.0.3', { ...place, snCode: 'F' });
  const ext = await connect('127.0.0.2');
  ext.hasUploadGcode = ext.reactiveData.isInProcessing = true;
  open.clear();
  ext.onDisconnect();
  machines.get('127.0.0.2')!.isPlugged = false;
  vi.mocked(discover).mockImplementation(async ({ receive }) => {
    await new Promise(done => setTimeout(done, 100));
    receive?.({ id: '127.0.0.3', extId: 'Marlo' });
    return [];
  });
  const ask = vi.spyOn(deviceService, 'getById').mockClear();
  vi.useFakeTimers();
  try {
    void useConnectorStore().tryToConnectExt(ext, 'disConnect');
    await vi.advanceTimersByTimeAsync(5000);
    expect(ask.mock.calls.map(([address]) => address)).toEqual(['127.0.0.3']);
    machines.get('127.0.0.2')!.isPlugged = true;
    await vi.advanceTimersByTimeAsync(50_000);
    expect(useConnectorStore().ext?.connected).toBe(true);
  } finally {
    vi.useRealTimers();
  }
});

it('finds its machine at another port, when its user asks for it and its own one is gone', async () => {
  const { instanceId } = await connect('usb1');
  open.clear();
  const [extId, from] = ['Marlo', 'list' as const];
  const ways = [{ id: 'usb1', type: CONNECT_TYPE.SERIAL }];
  const search = vi.mocked(discover).mockReset();
  search.mockImplementation(async ({ receive }) => {
    for (const id of ['usb2', 'usb3', 'usb5']) receive?.({ id, extId: machines.get(id)!.extId, type: 'serial' });
    return [];
  });
  const press = (by: 'list' | 'disConnect' = from) =>
    useConnectorStore().connectExtByList(ways, { extId, instanceId, from: by });

  const machine = machines.get('usb1')!;
  machine.isMute = true;
  await expect(press()).rejects.toThrow();
  machines.set('usb5', { ...machine, isMute: false });
  machine.isPlugged = false;
  await expect(press('disConnect')).rejects.toThrow();
  expect(search).not.toHaveBeenCalled();

  expect((await press()).deviceInfo).toMatchObject({ snCode: 'A', connectIdentity: 'usb5' });
  expect([...open]).toEqual(['usb5']);
});

it('leaves alone what is selected when the same machine comes back', async () => {
  const canvas = useEditorStore().canvas!;
  const ext = await connect('usb1');
  canvas.importDisplayJSON([rectangle('a')]);
  expect(canvas.selected).toHaveLength(1);
  open.clear();
  ext.onDisconnect();
  await useConnectorStore().tryToConnectExt(ext, 'disConnect');
  expect(ext.connected).toBe(true);
  expect(canvas.selected).toHaveLength(1);
  await connect('usb3');
  useSwitchExtConfirm().answer(true);
  await vi.waitFor(() => expect(canvas.selected).toHaveLength(0));
});
