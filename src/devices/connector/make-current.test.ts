// @vitest-environment happy-dom
import { connect } from '../testing/plugged-machines';
import { expect, it, vi } from 'vitest';
import { neighbours } from '@/project/neighbours';
import { useSwitchExtConfirm } from '../connect/switch-ext-confirm';
import { useConnectorStore } from './connector-store';

const disk = vi.hoisted(() => ({ write: async () => {} }));
vi.mock('@/recovery/process-params-storage', () => ({
  useProcessParamsStorage: () => ({ handleInitProcessParams: () => disk.write() }),
}));

it('makes nothing ready for a machine that the project has left while the disk was slow', async () => {
  const connector = useConnectorStore();
  const dataSource = { projectData: new Map(), whatIsLeft: () => ({}), resetData() {} };
  neighbours.job = { DataSourceManage: { dataSource, update() {} } } as never;
  const first = await connect('usb1');
  let finish = () => {};
  disk.write = () => new Promise(done => (finish = done));
  const passing = await connect('usb3');
  const [activate, onDone] = [vi.spyOn(passing, 'onActive'), vi.fn()];
  await connector.updateCurrentInstanceId(passing, { onDone });
  useSwitchExtConfirm().answer(true);
  expect(connector.ext?.id).toBe('KM610');
  const finishPassing = finish;
  disk.write = async () => {};
  await connector.updateCurrentInstanceId(first);
  useSwitchExtConfirm().answer(true);
  finishPassing();
  await new Promise(done => setTimeout(done));
  expect(connector.ext?.id).toBe('Marlo');
  expect(activate).not.toHaveBeenCalled();
  expect(onDone).not.toHaveBeenCalled();
});
