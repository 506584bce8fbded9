// @vitest-environment happy-dom
import { deviceService, machines } from '../testing/plugged-machines';
import { beforeEach, expect, it, vi } from 'vitest';
import { neighbours } from '@/project/neighbours';
import { CONNECT_TYPE } from '@/protocol/processing';
import { TABS } from './tabs';
import { useConnecting } from './use-connecting';
import { useConnectorStore } from '../connector/connector-store';
import { deviceMessages } from '../messages';

const { getById } = deviceService;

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

it('gives a machine that answers late no place that another one was chosen for since', async () => {
  await choose('usb1');
  const answer = await chooseSlowOne('usb2');
  await choose('usb5');
  await answer();
  expect(current()).toBe('E');
});

it('follows one that answers late though another one was chosen since that can’t be reached', async () => {
  await choose('usb1');
  const answer = await chooseSlowOne('usb2');
  machines.get('usb5')!.isPlugged = false;
  await choose('usb5');
  await answer();
  expect(current()).toBe('B');
});

it('gives one that answers late no place of one that has begun to work, or whose job is prepared', async () => {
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

it('leaves no job that is prepared for another one whose machine answers late', async () => {
  await choose('usb1');
  const { ext } = useConnectorStore();
  const usedDevices = { 'Marlo:B': { connectIdentity: 'usb2', type: CONNECT_TYPE.SERIAL } };
  neighbours.device = { ext, usedDevices } as never;
  const ask = vi.spyOn(deviceService, 'getById').mockImplementation(async id => {
    ext!.reactiveData.processing.visible = true;
    return getById(id);
  });
  const { UpdateCurrentInstanceId } = deviceMessages as Record<string, (message: object) => Promise<void>>;
  const showJob = () => UpdateCurrentInstanceId({ data: { extInstanceId: 'Marlo:B:10' } });
  await showJob();
  expect(ask).toHaveBeenCalled();
  ask.mockRestore();
  expect(current()).toBe('A');
  ext!.reactiveData.processing.visible = false;
  await showJob();
  expect(current()).toBe('B');
});

it('follows one that answers late when nothing else has happened', async () => {
  await choose('usb1');
  await (
    await chooseSlowOne('usb2')
  )();
  expect(current()).toBe('B');
});
