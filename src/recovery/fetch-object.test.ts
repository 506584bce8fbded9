import { expect, it, vi } from 'vitest';
import { sendHttp, TransportError, type HttpConfig } from '@/platform/services/http';
import { fetchJsonObject } from './fetch-object';

vi.mock('@/platform/services/http', async load => ({ ...(await load<object>()), sendHttp: vi.fn() }));

it('waits for one picture of a silent storage, not for each', async () => {
  let isSilent = true;
  const waits: number[] = [];
  vi.mocked(sendHttp).mockImplementation(async ({ timeout = 0 }: HttpConfig) => {
    waits.push(timeout / 1000);
    if (isSilent) throw new TransportError('timeout', 'ECONNABORTED');
    return { status: 200, headers: {}, data: new Blob(['{}']) };
  });
  const ask = (host = 'storage.example') => fetchJsonObject(`https://${host}/photo.akvx`).catch(() => undefined);
  for (let count = 3; count; count--) await ask();
  await ask('other.example');
  isSilent = false;
  await ask();
  await ask();
  expect(waits).toEqual([60, 5, 5, 60, 5, 60]);
});
