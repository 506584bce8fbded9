// @vitest-environment happy-dom
import { bound, connect, deviceService, machines, open } from '../testing/plugged-machines';
import { expect, it, vi } from 'vitest';
import { neighbours } from '@/project/neighbours';
import { CONNECT_TYPE } from '@/protocol/processing';
import { ExtManager } from '../extension/ext-manager';
import { isBusy } from '../connect/choose-machine';
import { useSwitchExtConfirm } from '../connect/switch-ext-confirm';
import { deviceMessages } from '../messages';
import { useConnectorStore } from './connector-store';
import { inRandomRounds } from '../../../tests/helpers/random';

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

it('knows a machine also when its first answer gets lost', async () => {
  const machine = await deviceService.getById('usb1');
  const snPower = vi.fn(machine.apis.snPower).mockResolvedValueOnce({} as never);
  const getById = vi.spyOn(deviceService, 'getById').mockResolvedValue({ ...machine, apis: { snPower } });
  await connect('usb1');
  getById.mockRestore();
  expect(useConnectorStore().currentInstanceId).toBe('Marlo:A:10');
});

it('has one object for a machine, however many ask for it while its package loads', async () => {
  const { loadExt } = useConnectorStore();
  const load = vi.mocked(ExtManager.load);
  const make = load.getMockImplementation()!;
  load.mockImplementation(async (...machine) => {
    await new Promise(done => setTimeout(done, 5));
    return make(...machine);
  });
  const [first, ...others] = await Promise.all(
    ['A', 'B', 'B', 'B'].map(snCode => loadExt(`Marlo:${snCode}`, { snCode })),
  );
  expect(new Set(others).size).toBe(1);
  expect(ExtManager.exts).toEqual(new Set([first, others[0]]));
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
