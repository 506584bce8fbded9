/*
 * Runs the whole reporting module against a local HTTP server that records each request. The
 * settings file and a dump are written to a temporary folder before the module is loaded, and the
 * test then reads back what arrived.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-reports-'));
/**
 * With `folder` as the user data folder, this lies one level below `paths.logs`, so it is found
 * only by a recursive search.
 */
const dump = join(folder, 'kvx/logs/pending/1.dmp');
const received: { url: string; body: string }[] = [];

const server = createServer(async (request, response) => {
  let body = '';
  for await (const chunk of request) body += chunk;
  received.push({ url: request.url!, body });
  // The default status 200 counts as arrival, which lets the uploader delete the dump.
  response.end('{}');
});

beforeAll(async () => {
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const settings = join(folder, 'services.json');
  mkdirSync(dirname(dump), { recursive: true });
  writeFileSync(dump, 'MDMP');
  writeFileSync(settings, JSON.stringify({ errorReports: { address, publicKey: 'key', project: '2' } }));
  vi.stubEnv('LOOMWORK_SERVICES', settings);
  vi.stubEnv('LOOMWORK_USER_DATA', folder);
});

afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

/** The last line of each report that arrived, by the kind that the line before it names. */
const reports = () =>
  received.flatMap(({ url, body }) => {
    // Dumps are posted to the same server but are no envelopes, so they are left out here.
    if (!url.startsWith('/api/2/envelope/')) return [];
    const [kind, content] = body.split('\n').slice(-2);
    return { kind: JSON.parse(kind).type as string, content: JSON.parse(content) };
  });

it('sends errors with what pages told of the user, the spans below one root, and the dumps of crashes', async () => {
  // Imported only now because `paths` reads the environment while its module loads; a static
  // import would run before `beforeAll` sets the variables.
  const reporting = await import('.');
  await reporting.startReporting();
  reporting.setSentryTags({ deviceName: 'cutter' });
  reporting.setSentryUser({ id: '7' });
  reporting.startChildSpan({ name: 'app:main:createWindow' }).end();
  reporting.reportError(new Error('no machine'));
  // Ends the root span and flushes, so the envelopes are there to be read below.
  await reporting.finishReporting();

  const find = (kind: string) => reports().find(report => report.kind === kind)?.content;
  expect(find('event')).toMatchObject({ environment: 'production', tags: { deviceName: 'cutter' }, user: { id: '7' } });
  // Both spans arrive in one item, the child first because it ended first.
  const [child, root] = find('span').items;
  expect([root.name, child.name]).toEqual(['app:main:events', 'app:main:createWindow']);
  expect(child.parent_span_id).toBe(root.span_id);
  // `startReporting` doesn't wait for the upload, so the deletion may come later than the flush.
  await vi.waitFor(() => expect(existsSync(dump)).toBe(false));
  expect(received.map(({ url }) => url)).toContain('/api/2/minidump/?sentry_key=key');
});
