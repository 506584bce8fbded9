import { readdirSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { download } from './download';
import { request } from './http-client';
import { operationsFor } from './operations';
import { file, text, useTestFolder } from './testing/test-folder';
import { cancellable, cancelTransfer } from './transfers';
import { upload } from './upload-file';

useTestFolder();

let server: Server;
let base: string;
let requests = 0;
const received: { headers: NodeJS.Dict<string | string[]>; body: string }[] = [];

beforeAll(async () => {
  server = createServer(async (request, response) => {
    requests++;
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk as Buffer);
    received.push({ headers: request.headers, body: Buffer.concat(chunks).toString() });
    if (request.url === '/file') return void response.end('x'.repeat(100_000));
    if (request.url === '/moved') return void response.writeHead(302, { location: '/file' }).end();
    if (request.url === '/short') {
      response.writeHead(200, { 'content-length': 100 }).write('only this');
      return void setTimeout(() => response.destroy(), 20);
    }
    if (request.url === '/slow') return void response.writeHead(200, { 'content-length': 100 }).write('a');
    response.writeHead(request.url === '/fail' ? 500 : 200).end('{"code":0,"data":"ok"}');
  });
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

it('fetches a file once for two who ask, and not at all when it is there', async () => {
  const before = requests;
  const progress: number[] = [];
  const target = file('d/file');
  const results = await Promise.all([
    download(`${base}/file`, target, { onProgress: fraction => progress.push(fraction) }),
    download(`${base}/file`, target),
  ]);
  await download(`${base}/file`, target);
  expect(results).toEqual([target, target]);
  expect(requests - before).toBe(1);
  expect(text(target)).toHaveLength(100_000);
});

it.each([
  ['/short', undefined, /./],
  ['/moved', undefined, /Found/],
  ['/fail', undefined, /Internal Server Error/],
  ['/slow', 50, /^Download timeout /],
])('leaves nothing behind when %s fails', async (url, timeout, message) => {
  const target = file('d/part');
  await expect(download(base + url, target, { timeout })).rejects.toThrow(message);
  expect(readdirSync(file('d'))).toEqual([]);
});

it('ends a download that is cancelled', async () => {
  const onProgress = () => cancelTransfer('mine');
  const running = cancellable('mine', signal => download(`${base}/slow`, file('d/slow'), { signal, onProgress }));
  await expect(running).rejects.toThrow(/^Download cancelled /);
  expect(readdirSync(file('d'))).toEqual([]);
});

it('begins anew for whoever asks while a cancelled download is still being cleared away', async () => {
  const target = file('d/again');
  const again = new Promise<string>((resolve, reject) => {
    const onProgress = () => {
      cancelTransfer('mine');
      setImmediate(() => download(`${base}/file`, target).then(resolve, reject));
    };
    cancellable('mine', signal => download(`${base}/file`, target, { signal, onProgress })).catch(() => {});
  });
  expect(text(await again)).toHaveLength(100_000);
});

it('announces the true length of what it sends', async () => {
  const path = file('job.gcode', 'G1 X1 ;é\n');
  const progress: [number, number][] = [];
  const options = { url: `${base}/up`, path, headCode: 'ü', tailCode: 'end' };
  for (const mode of ['text', 'stream', 'formData'] as const) {
    const answer = await upload({ ...options, mode }, (...step) => progress.push(step));
    expect(answer.data).toEqual({ code: 0, data: 'ok' });
    const { headers, body } = received.at(-1)!;
    expect(Number(headers['content-length'])).toBe(Buffer.byteLength(body));
    expect(progress.at(-1)).toEqual([Buffer.byteLength(body), Buffer.byteLength(body)]);
    expect(body).toContain('G1 X1 ;é');
  }
  expect(received.at(-1)!.body).toContain('\r\n\r\nüG1 X1 ;é\nend\r\n--');
});

it('ends what a page has begun when the page goes', async () => {
  let leave = () => {};
  const page = { viewId: '', viewName: '', send: () => {}, onGone: (listener: () => void) => (leave = listener) };
  const { upload, download } = operationsFor(page);
  const sending = upload({ url: `${base}/slow`, path: file('a', 'G1'), mode: 'stream', ticket: 'up' });
  leave();
  await expect(sending).rejects.toThrow('aborted');
  const fetching = download(`${base}/slow`, file('b'), { ticket: 'down' });
  leave();
  await expect(fetching).rejects.toThrow('Download cancelled');
});

it('sends a machine no more of a file once the computer has slept', async () => {
  const sent = upload({ url: `${base}/slow`, path: file('a', 'G1'), mode: 'stream' }, () => {});
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  await expect(sent).rejects.toThrow('slept');
  clock.mockRestore();
});

it('tells a failure with its answer', async () => {
  await expect(request({ url: `${base}/fail` })).rejects.toMatchObject({ response: { status: 500 } });
});
