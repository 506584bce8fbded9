// @vitest-environment happy-dom
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { sendServiceRequest } from '@/host/online/service-requests';
import { cancelUpload, uploadObject } from '@/host/online/uploads';
import { setUploader } from '@/platform/services/uploader';
import { startServices } from '../../../simulator/services';
import { CloudStaticUploader } from './cloud-static-uploader';
import { Uploader } from './uploader';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-uploads-'));
let services: Awaited<ReturnType<typeof startServices>>;
let token = '';

beforeAll(async () => {
  services = await startServices(folder);
  ({ token } = services.accounts.register('ann@example.com', 'secret'));
  const listeners = new Set<(...args: unknown[]) => void>();
  const report = (id: string) => (percent: number) => listeners.forEach(listen => listen({}, id, percent));
  const handlers: Record<string, (payload: any) => unknown> = {
    serviceRequest: sendServiceRequest,
    uploadObject: request => uploadObject(request, report(request.id)),
    cancelUpload,
  };
  Object.assign(window, {
    $rpcClient: {
      sendSync: () => services.simulator.settings,
      invoke: async (type: string, payload: unknown) => handlers[type](payload),
      on: (_: string, listen: () => void) => listeners.add(listen),
      off: (_: string, listen: () => void) => listeners.delete(listen),
    },
  });
  setUploader(base => new Uploader(base));
});
afterAll(async () => {
  await services.simulator.close();
  rmSync(folder, { recursive: true });
});

const upload = async (name: string, size: number, configName: string) => {
  const percents: number[] = [];
  const uploader = new CloudStaticUploader('ann', configName, { onProgress: percent => percents.push(percent) });
  const config = await uploader.getUploadConfig(services.simulator.address, token);
  const bytes = Uint8Array.from({ length: size }, (_, at) => at % 251);
  const file = new Blob([bytes], { type: 'image/webp' });
  return { url: await uploader.uploadFile(config, file, name, 'fileAbort', true), bytes, percents };
};

it.each([
  ['kvx-cloud-storage', 1000],
  ['kvx-cloud-storage', 2_500_000],
  ['kvx-storage', 1024 ** 2],
  ['kvx-storage', 9_000_000],
])('puts a file into %s: %i bytes', async (configName, size) => {
  const { url, bytes, percents } = await upload(`a-${size}`, size, configName);
  expect(percents.at(-1)).toBe(100);
  const reply = await sendServiceRequest({ id: '1', url, method: 'GET' });
  if (!('status' in reply)) throw new Error('no answer');
  expect(reply.headers['content-type']).toBe('image/webp');
  expect(Buffer.compare(reply.body, bytes)).toBe(0);
});

it('replaces no object where that is forbidden', async () => {
  await upload('b', 10, 'kvx-cloud-storage');
  services.storage.overwrite = false;
  await expect(upload('b', 20, 'kvx-cloud-storage')).rejects.toThrow();
  services.storage.overwrite = true;
});

it('ends with an error where the login has run out', async () => {
  const failed = await new Promise(onError =>
    new Uploader(services.simulator.address).upload('old', 'kvx-storage', new Blob(['a']), 'a', {
      callback: { onError },
    }),
  );
  expect(failed).toMatchObject({ message: 'auth error', code: 20101 });
});
