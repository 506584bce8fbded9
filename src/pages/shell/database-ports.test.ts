// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { openSharedDatabase } from '@/platform/shared-database';
import { SHELL_ORIGIN } from '@/protocol/shell-page';
import { handOutDatabasePorts } from './database-ports';

const tell = (init: MessageEventInit) => window.dispatchEvent(new MessageEvent('message', init));
const view = { postMessage: (data: unknown) => tell({ data, origin: SHELL_ORIGIN }) } as unknown as Window;

it('ends what waits for a worker that can’t be loaded, and starts another for the next request', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(window, 'postMessage').mockImplementation(((data: unknown, _: string, ports: MessagePort[]) =>
    tell({ data, ports, origin: 'http://home.loomwork.localhost', source: view })) as never);
  const started: FakeWorker[] = [];
  class FakeWorker extends EventTarget {
    terminate = vi.fn();
    constructor() {
      super();
      started.push(this);
    }
    postMessage(_: null, [port]: MessagePort[]) {
      if (started.length > 1) port.onmessage = ({ data }) => port.postMessage({ id: data.id, results: [] });
    }
  }
  vi.stubGlobal('Worker', FakeWorker);
  handOutDatabasePorts();
  const schema = { version: 1, stores: {} };
  const waiting = openSharedDatabase('one', schema);
  started[0].dispatchEvent(new Event('error'));
  await expect(waiting).rejects.toThrow('can’t be reached');
  expect(started[0].terminate).toHaveBeenCalled();
  await expect(openSharedDatabase('one', schema)).resolves.toBeDefined();
  expect(started).toHaveLength(2);
});
