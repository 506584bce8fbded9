import { expect, it, vi } from 'vitest';
import {
  answers,
  commands,
  connect,
  ext,
  handle,
  openPage,
  say,
  show,
  takeOrders,
  transferOf,
} from './testing/networked-machine';

it('ends also when somebody goes to another machine while this one is just away', async () => {
  const order = takeOrders();
  const { connectIdentity } = handle;
  show();
  const frame = ext.startWalkBorder('G0X1');
  (await transferOf()).arrive();
  await frame;
  expect(order).toHaveBeenLastCalledWith({ connectIdentity, file: 'md5' }, 'frame');
  say('FRAME_WORKING', 'frame');
  ext.onDisconnect();
  ext.onInactivate();
  expect(order).toHaveBeenLastCalledWith(expect.objectContaining({ connectIdentity }), 'stop');

  // A job that is lost later goes on.
  order.mockClear();
  await connect();
  say('IDLE');
  say('START_PROCESS');
  ext.onDisconnect();
  ext.onInactivate();
  expect(order).not.toHaveBeenCalled();
});

it('stops the head that was sent round a job for another machine, also when nobody knows whether it moves', async () => {
  show();
  vi.spyOn(handle.apis, 'frame').mockImplementation(async () => {
    Object.assign(ext, { isActive: false });
    throw new Error('no answer');
  });
  const framing = ext.startWalkBorder('G0X1');
  (await transferOf()).arrive();
  await expect(framing).rejects.toThrow('no answer');
  expect(commands.at(-1)).toBe('stop');
});

it('leaves it to show their way to whoever was quicker at another computer', async () => {
  const showMessage = vi.fn();
  await openPage({ showMessage });
  show();
  const framing = ext.startWalkBorder('G0X1');
  const file = await transferOf();
  answers.status = '{"status":"FRAME_WORKING","taskId":"frame"}';
  file.arrive();
  await expect(framing).rejects.toMatchObject({ code: -1 });
  expect(showMessage.mock.calls).toMatchObject([[{ contentI18nKey: 'device.process.in_walk_border_status' }]]);
  expect(commands).not.toContain('frame');
});

it.each([
  ['starts their own', (): Promise<unknown> => ext.makeRoom()],
  ['goes to another machine', async (): Promise<unknown> => ext.onInactivate()],
])('leaves the way of another computer alone that has taken its place, when somebody here %s', async (_, act) => {
  show();
  vi.spyOn(handle.apis, 'frame').mockResolvedValue('error other file');
  const framing = ext.startWalkBorder('G0X1');
  (await transferOf()).arrive();
  await expect(framing).rejects.toThrow('refuses');
  say('FRAME_WORKING', 'frame');
  await act();
  expect(commands).not.toContain('stop');
});

it('ends before the machine gets new firmware', async () => {
  say('FRAME_WORKING', '');
  const updated = ext.updateFirmware(new Uint8Array(), () => {});
  const file = await transferOf();
  expect(commands.at(-1)).toBe('stop');
  file.arrive();
  await updated;
});
