/*
 * Sends requests to two local servers, one as the service and one as a stranger, and checks
 * redirects, limits of size and time, and the turns of large answers. The path picks how the
 * service behaves, and what both servers receive is collected in one list.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { sendServiceRequest } from './service-requests';

/**
 * In order of arrival, from both servers; tests that read it from the start empty it first.
 */
const heard: Pick<IncomingMessage, 'method' | 'headers'>[] = [];
const listen = (answer: (url: string, response: ServerResponse) => void) => {
  const server = createServer((request, response) => {
    heard.push(request);
    answer(request.url!, response);
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  return new Promise<typeof server>(done => server.listen(0, '127.0.0.1', () => done(server)));
};
const addressOf = (server: Awaited<ReturnType<typeof listen>>) =>
  `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

/** Large answers that have all come but for their end. */
const loaded: ServerResponse[] = [];

let stranger: Awaited<ReturnType<typeof listen>>;
let service: Awaited<ReturnType<typeof listen>>;

beforeAll(async () => {
  stranger = await listen((_, response) => response.end('{}'));
  service = await listen((url, response) => {
    if (url === '/endless') {
      // Writes until the buffer is full and `write` gives false; 'drain' then sets it going again.
      const talk = () => response.write(Buffer.alloc(1 << 16)) && setImmediate(talk);
      response.on('drain', talk);
      talk();
    } else if (url === '/slow') {
      // Ten times five letters, 100 ms apart: 50 bytes in about a second.
      let left = 10;
      const talk = () => (left-- ? response.write('photo') && setTimeout(talk, 100) : response.end());
      talk();
    } else if (url === '/silent') response.write('pho');
    else if (url === '/late') setTimeout(() => response.end('{}'), 300);
    else if (url === '/large') response.write(Buffer.alloc(40 << 20), () => loaded.push(response));
    else if (url === '/round') response.writeHead(302, { location: '/round' }).end();
    else if (url === '/here') response.writeHead(307, { location: '/there' }).end();
    else if (url.startsWith('/moved/')) response.writeHead(Number(url.slice(7)), { location: '/there' }).end();
    else if (url === '/away') response.writeHead(302, { location: addressOf(stranger) }).end();
    else response.end('{}');
  });
});
afterAll(() => {
  for (const server of [stranger, service]) {
    // `close` alone would wait for connections that are still open, such as those of answers that
    // never end.
    server.closeAllConnections();
    server.close();
  }
});

const ask = (path: string, longest?: number) =>
  sendServiceRequest(
    { id: path, url: addressOf(service) + path, method: 'POST', headers: { utoken: 'secret' }, body: 'text' },
    longest,
  );

it('takes the login along within the service, and to nobody else', async () => {
  heard.length = 0;
  expect(await ask('/here')).toMatchObject({ status: 200 });
  expect(heard.map(({ method, headers }) => [method, headers.utoken])).toEqual([
    ['POST', 'secret'],
    ['POST', 'secret'],
  ]);
  // The stranger has another port and thus another host, so the token is dropped, and the 302
  // turns the POST into a GET.
  expect(await ask('/away')).toMatchObject({ status: 200 });
  expect([heard.at(-1)!.method, heard.at(-1)!.headers.utoken]).toEqual(['GET', undefined]);
});

it.each([
  ['DELETE', 301, 'DELETE'],
  ['PUT', 302, 'PUT'],
  ['POST', 302, 'GET'],
  ['DELETE', 303, 'GET'],
  ['DELETE', 308, 'DELETE'],
])('goes on from a %s that is answered with %i by a %s', async (method, status, next) => {
  heard.length = 0;
  // The server reads the status back from the path: what follows the seven characters of
  // `/moved/`.
  const url = `${addressOf(service)}/moved/${status}`;
  expect(await sendServiceRequest({ id: url, url, method, headers: {} })).toMatchObject({ status: 200 });
  expect(heard.map(request => request.method)).toEqual([method, next]);
});

it('gives up an answer without end, and one that is always elsewhere', async () => {
  const failure = { code: 'ERR_NETWORK', message: 'Network Error' };
  // The limit is 1 MiB, which sixteen writes of 64 KiB fill exactly; the next byte goes beyond it.
  expect(await ask('/endless', 1 << 20)).toEqual({ failure });
  expect(await ask('/round')).toEqual({ failure });
});

it('waits for an answer as long as it comes, however slowly', async () => {
  // The slow answer takes about twice this timeout but is never silent for so long. The silent one
  // stops after its first letters and runs into it.
  const request = { method: 'GET', headers: {}, timeout: 500 };
  const [slow, silent] = await Promise.all(
    ['/slow', '/silent'].map(path => sendServiceRequest({ ...request, id: path, url: addressOf(service) + path })),
  );
  expect(slow).toMatchObject({ status: 200, body: { length: 50 } });
  expect(silent).toMatchObject({ failure: { code: 'ECONNABORTED' } });
});

it('gives a service time to get a large project over a slow line', async () => {
  // The answer comes after 300 ms. Ten bytes add next to nothing to the timeout of 100 ms, so that
  // request fails; 1 MiB at 64 bytes a millisecond adds 16384 ms, so that one has time enough.
  const send = (size: number) =>
    sendServiceRequest({
      id: String(size),
      url: `${addressOf(service)}/late`,
      method: 'PUT',
      body: new Uint8Array(size),
      timeout: 100,
    });
  expect(await Promise.all([send(10), send(1 << 20)])).toMatchObject([
    { failure: { code: 'ECONNABORTED' } },
    { status: 200 },
  ]);
});

it('takes two large answers at a time, and small ones meanwhile', async () => {
  const answers = ['1', '2', '3', '4'].map(id =>
    sendServiceRequest({ id, url: `${addressOf(service)}/large`, method: 'GET' }),
  );
  for (const _ of ['first two', 'last two']) {
    // An answer counts as loaded once its 40 MiB are written out, which needs a reader that goes
    // on past the first 8 MiB. Only two have a turn to do so. The wait stays below the 30 s after
    // which a turn ends by itself and would let a third one in.
    await vi.waitFor(() => expect(loaded).toHaveLength(2), 20_000);
    expect(await ask('/here')).toMatchObject({ status: 200 });
    expect(loaded).toHaveLength(2);
    // Empties the list for the next round and ends both answers, which passes their turns to the
    // two that wait.
    loaded.splice(0).forEach(response => response.end());
  }
  for (const answer of await Promise.all(answers)) expect(answer).toMatchObject({ status: 200 });
}, 60_000);
