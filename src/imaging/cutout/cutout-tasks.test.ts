// @vitest-environment happy-dom
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { sendServiceRequest } from '@/host/online/service-requests';
import { setLocalUToken } from '@/platform/services/environment';
import { startServices } from '../../../simulator/services';
import { Reply } from '../../../simulator/services/server';
import { checkAutoCutoutStatus, createAutoCutoutTask, type CutoutStatus, uploadImage } from './cutout-tasks';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-cutout-'));
const { simulator, ai: service, accounts } = await startServices(folder);
const { token } = accounts.register('ann@example.com', 'secret');
let stored: Uint8Array;
let key = '';

// Vitest lifts this call above the imports, so the factory may run before the constants above have
// values. That works because `simulator`, `stored` and `key` are touched only inside `upload`,
// which runs later, within a test.
vi.mock('@/platform/services/object-storage', () => ({
  UploaderService: {
    upload: async (_token: string, _configName: string, file: Blob, name: string) => {
      stored = new Uint8Array(await file.arrayBuffer());
      key = name;
      return `${simulator.address}/stored`;
    },
  },
}));

beforeAll(() => {
  // `stored` is read anew at each request, so the address that `upload` returns gives the bytes
  // uploaded last.
  simulator.on('GET', '/stored', () => new Reply(stored, 'image/png'));
  Object.assign(window, {
    $rpcClient: {
      sendSync: () => simulator.settings,
      invoke: (_: string, payload: never) => sendServiceRequest(payload),
    },
    HxApi: {
      logger: { takes: () => false, emit: () => {} },
      postMessageToMain: () => Promise.resolve({ ut: 'token', userInfo: { uid: 'u7' } }),
    },
  });
});
afterAll(async () => {
  await simulator.close();
  rmSync(folder, { recursive: true });
});
// The tests change the outcome and the token, and both outlive a test; without this, one test's
// failure state would leak into the next.
beforeEach(() => {
  service.outcome = 'done';
  setLocalUToken(token);
});

/** A dark square before a light wall. */
const picture = async () => {
  const square = await sharp({ create: { width: 20, height: 20, channels: 3, background: '#204060' } })
    .png()
    .toBuffer();
  const wall = sharp({ create: { width: 60, height: 40, channels: 3, background: '#e0e0d8' } });
  // The square covers columns 20 to 39 and rows 10 to 29 of the 60 by 40 wall.
  const data = await wall
    .composite([{ input: square, left: 20, top: 10 }])
    .png()
    .toBuffer();
  return `data:image/png;base64,${data.toString('base64')}`;
};

const follow = async (url: string) => {
  const seen: CutoutStatus[] = [];
  let mask = '';
  const callback = (status: CutoutStatus, found = '') => {
    seen.push(status);
    // Each call overwrites the mask, so what remains belongs to the last status; a status without
    // an address leaves it empty.
    mask = found;
  };
  await checkAutoCutoutStatus({ taskId: await createAutoCutoutTask(url), callback, interval: 1 }).start();
  return { seen, mask };
};

it('gets the mask of a picture’s subject', async () => {
  const { url } = await uploadImage(await picture());
  expect(key).toMatch(/^upload\/u7\/images\/[\w-]+\.png$/);
  const { seen, mask } = await follow(url!);
  expect(seen).toEqual(['queued', 'processing', 'done']);
  const data = await (await fetch(mask)).arrayBuffer();
  const pixels = await sharp(new Uint8Array(data)).extractChannel(0).raw().toBuffer();
  // One channel is one byte per pixel, so the index is row * 60 + column: 20 * 60 + 30 = 1230 lies
  // inside the square, while 0 is a corner of the wall.
  expect([pixels[0], pixels[20 * 60 + 30]]).toEqual([0, 255]);
});

it('tells why there is none', async () => {
  service.outcome = 'error';
  expect((await follow('')).seen).toEqual(['queued', 'processing', 'error']);
  service.outcome = 'too many';
  await expect(createAutoCutoutTask('')).rejects.toThrow('editor.v1_0.enhance_maxnum_images');
  setLocalUToken('');
  expect(await uploadImage(await picture())).toEqual({});
});

it('ends at once when it is cancelled, and says so to the service', async () => {
  const seen: string[] = [];
  const task = checkAutoCutoutStatus({
    taskId: await createAutoCutoutTask(''),
    callback: status => seen.push(status),
    interval: 60_000,
  });
  const end = task.start();
  // Once a status is seen here, `start` is already in its wait, so `cancel` has a timer to clear.
  while (!seen.length) await new Promise(resolve => setTimeout(resolve, 5));
  await Promise.all([task.cancel(), end]);
  // A second cancel returns early because the task is already stopped, so the service still hears
  // of one.
  await task.cancel();
  expect(seen).toEqual(['queued']);
  expect(service.canceled).toHaveLength(1);
});
