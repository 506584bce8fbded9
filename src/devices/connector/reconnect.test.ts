// @vitest-environment happy-dom
import { connect, deviceService, machines, open } from '../testing/plugged-machines';
import { expect, it, vi } from 'vitest';
import { useEditorStore } from '@/project/stores/editor-store';
import { rectangle } from '@/project/testing/open-editor';
import { CONNECT_TYPE } from '@/protocol/processing';
import { useSwitchExtConfirm } from '../connect/switch-ext-confirm';
import { discover } from '../discovery';
import { deviceMessages } from '../messages';
import { useConnectorStore } from './connector-store';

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

it('opens a port only once where another machine is by now, until something is plugged in', async () => {
  const connector = useConnectorStore();
  const ext = await connect('usb1');
  const own = machines.get('usb1')!;
  open.clear();
  ext.onDisconnect();
  const ask = vi.spyOn(deviceService, 'getConnectInfo').mockClear();
  vi.useFakeTimers();
  try {
    for (const other of [{ ...own, snCode: 'Z' }, machines.get('usb3')!]) {
      machines.set('usb1', other);
      ask.mockClear();
      connector.tryAgainNow();
      await vi.advanceTimersByTimeAsync(20_000);
      expect(ask).toHaveBeenCalledTimes(1);
    }
    machines.set('usb1', own);
    connector.tryAgainNow();
    await vi.advanceTimersByTimeAsync(100);
    expect(ext.connected).toBe(true);
  } finally {
    vi.useRealTimers();
    ask.mockRestore();
  }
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
