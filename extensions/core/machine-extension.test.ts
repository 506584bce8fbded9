import { expect, it, vi } from 'vitest';
import { CONNECT_TYPE } from '@/protocol/processing';
import { contexts, ext, openPage } from './testing/networked-machine';

it('keeps the ways to the machine that another project has found', async () => {
  const network = { id: '127.0.0.2', type: CONNECT_TYPE.WIFI };
  const cable = { id: 'usb1', type: CONNECT_TYPE.SERIAL };
  const add = vi.fn(async (_: { connectList?: object[] }) => {});
  await openPage({ indexedDBWrapper: { add, get: async () => ({ connectList: [network] }) } });
  ext.deviceInfo = { snCode: 'A', connectIdentity: cable.id, type: cable.type };
  await ext.onConnected();
  expect(add.mock.calls[0][0].connectList).toEqual([cable, network]);
});

it('tells the list of jobs the time of its own job while another machine is the current one', async () => {
  const tell = vi.spyOn(contexts.deviceContext, 'postMessageToMain');
  const own = { data: { [ext.instanceId]: { hasGenerateTotalTime: 3600 } } };
  Object.assign(contexts.appContext, { processingStore: own, generateTotalTime: -1 });
  await ext.genTaskId();
  await ext.generateProcessingTask();
  expect(tell.mock.lastCall![1]).toMatchObject({ id: 'job', totalTime: 3600 });
});
