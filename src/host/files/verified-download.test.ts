import { createHash } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { buildProcesses } from '../devices/testing/build-processes';
import { downloadVerified } from './verified-download';

const md5 = createHash('md5').update('right').digest('hex');
const folder = mkdtempSync(join(tmpdir(), 'loomwork-verified-'));
const path = join(folder, 'package.ext');
let server: Server;
let base = '';
let requests = 0;
let removeWorker: () => void;

beforeAll(async () => {
  removeWorker = await buildProcesses('file.worker');
  server = createServer(({ url }, response) => {
    requests++;
    if (url === '/silent') return;
    if (url === '/stalls') return void response.writeHead(200, { 'content-length': 5 }).write('ri');
    if (url === '/away') return void response.writeHead(302, { location: 'http://example.com/right' }).end();
    if (url === '/moved') return void response.writeHead(302, { location: '/right' }).end();
    response.end(url?.slice(1));
  });
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
  removeWorker();
  rmSync(folder, { recursive: true });
});
beforeEach(() => writeFileSync(path, 'old'));

it('brings what was announced, and only once', async () => {
  expect(await downloadVerified({ url: `${base}/moved`, md5: md5.toUpperCase(), path })).toBe(path);
  const before = requests;
  await downloadVerified({ url: `${base}/right`, md5, path });
  expect([readFileSync(path, 'utf8'), requests - before]).toEqual(['right', 0]);
});

it('brings it to all who want it at once', async () => {
  const file = { url: `${base}/right`, md5, path };
  expect(await Promise.all([file, file, file].map(one => downloadVerified(one)))).toEqual([path, path, path]);
  expect([readFileSync(path, 'utf8'), readdirSync(folder)]).toEqual(['right', ['package.ext']]);
});

it.each([
  ['another file', '/wrong', md5, 'not the file that was announced'],
  ['one that nobody vouches for', '/right', '', 'Nobody says'],
  ['one from an open road', 'http://example.com/right', md5, 'Nothing is fetched from'],
  ['one that leads there', '/away', md5, 'Nothing is fetched from'],
  ['one that never begins', '/silent', md5, '请求超时'],
  ['one that never ends', '/stalls', md5, '请求超时'],
])('leaves what is there alone instead of %s', async (_, url, digest, message) => {
  const file = { url: url.startsWith('/') ? base + url : url, md5: digest, path };
  await expect(downloadVerified(file, { idleLimit: 1000 })).rejects.toThrow(message);
  expect(readdirSync(folder)).toEqual(['package.ext']);
  expect(readFileSync(path, 'utf8')).toBe('old');
});
