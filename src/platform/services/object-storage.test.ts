// @vitest-environment happy-dom
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { sendServiceRequest } from '@/host/online/service-requests';
import { cancelUpload, uploadObject } from '@/host/online/uploads';
import { startServices } from '../../../simulator/services';
import { Reply } from '../../../simulator/services/server';
import { delay } from '../async';
import { UploaderService } from './object-storage';

/**
 * A folder of its own for each run, handed to the simulated services and deleted at the end.
 */
const folder = mkdtempSync(join(tmpdir(), 'loomwork-uploads-'));
let services: Awaited<ReturnType<typeof startServices>>;
let token = '';

// Joins page and host in one process: `invoke` looks up the real host function by message type, so
// an upload passes through both sides to the simulator. A message type that isn't among the
// handlers makes the call reject.
beforeAll(async () => {
  services = await startServices(folder);
  ({ token } = services.accounts.register('ann@example.com', 'secret'));
  const handlers: Record<string, (payload: any) => unknown> = {
    serviceRequest: sendServiceRequest,
    uploadObject,
    cancelUpload,
  };
  Object.assign(window, {
    $rpcClient: {
      sendSync: () => services.simulator.settings,
      invoke: async (type: string, payload: unknown) => handlers[type](payload),
    },
  });
});
// The simulator is closed before its folder is deleted.
afterAll(async () => {
  await services.simulator.close();
  rmSync(folder, { recursive: true });
});

const upload = async (key: string, size: number, storage: string) => {
  // The bytes count from 0 to 250 and start again. As 251 is prime, the pattern doesn't line up
  // with parts whose size is a power of two, so swapped or repeated parts show in the comparison.
  const bytes = Uint8Array.from({ length: size }, (_, at) => at % 251);
  const file = new Blob([bytes], { type: 'image/webp' });
  return { url: await UploaderService.upload(token, storage, file, key), bytes };
};

it.each([
  ['kvx-cloud-storage', 1000],
  ['kvx-cloud-storage', 2_500_000],
  ['kvx-storage', 1024 ** 2],
  ['kvx-storage', 9_000_000],
])('puts a file into %s: %i bytes', async (configName, size) => {
  // The returned address is read back through the host, which checks the address, the stored type
  // and each byte.
  const { url, bytes } = await upload(`a-${size}`, size, configName);
  const reply = await sendServiceRequest({ id: '1', url, method: 'GET' });
  if (!('status' in reply)) throw new Error('no answer');
  expect(reply.headers['content-type']).toBe('image/webp');
  expect(Buffer.compare(reply.body, bytes)).toBe(0);
});

// The first upload creates the object while that is still allowed, so the second meets the ban.
// The switch is shared by the tests and is turned back on for those that follow.
it('replaces no object where that is forbidden', async () => {
  await upload('b', 10, 'kvx-cloud-storage');
  services.storage.overwrite = false;
  await expect(upload('b', 20, 'kvx-cloud-storage')).rejects.toThrow();
  services.storage.overwrite = true;
});

// Page storage holds no such token, so the notice that would log the user out isn't sent here.
it('ends with an error where the login has run out', async () => {
  await expect(UploaderService.getToken('old', 'kvx-storage')).rejects.toMatchObject({
    message: 'auth error',
    code: 20101,
  });
});

it.each(['kvx-cloud-storage', 'kvx-storage'])(
  'has little on its way to %s at a time, for slow lines',
  async storage => {
    // `underWay` sums the bodies being answered at this moment, and `most` keeps its peak. Two
    // parts of 262144 bytes at once would make 524288, below the limit of 1048576.
    let [underWay, most] = [0, 0];
    for (const path of ['/oss/:name*', '/azure/:name*'])
      services.simulator.on('PUT', path, async ({ bytes }) => {
        most = Math.max(most, (underWay += bytes.length));
        // The wait makes requests that are sent together overlap, so that the sum can see them.
        await delay(50);
        underWay -= bytes.length;
        return new Reply('', 'application/xml', path.startsWith('/oss') ? 200 : 201, { etag: '"1"' });
      });
    // Nothing is stored, so it may end as it likes.
    await upload('c', 5_000_000, storage).catch(() => undefined);
    // Errors of the upload are swallowed above, so this proves that data arrived at all; otherwise
    // an upload that never began would pass.
    expect(most).toBeGreaterThan(0);
    expect(most).toBeLessThan(1024 ** 2);
  },
);
