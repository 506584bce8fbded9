/*
 * Runs the app against simulated services and calls its $rpcClient from inside two views. One test
 * sends a request through the app to the simulator and reads the reply, the other lets both views
 * change the shared job list at once.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ServiceSimulator } from '../simulator/services/server';
import { App } from './app';

interface PageGlobals {
  $rpcClient: { invoke(type: string, payload?: unknown): Promise<any>; sendSync(type: string): any };
}

const simulator = new ServiceSimulator();
let app: App;

beforeAll(async () => {
  // The route only hands back what it gets, and the simulator listens before its settings go to
  // the app.
  await simulator.on('POST', '/echo', ({ body }) => body).listen();
  app = await App.start({ services: simulator.settings });
});
afterAll(async () => {
  await app?.close();
  await simulator.close();
});

it('lets a page ask the services that the deployment names', async () => {
  const home = await app.view('home');
  const answer = await home.evaluate(async () => {
    const { $rpcClient } = window as unknown as PageGlobals;
    const { url } = $rpcClient.sendSync('serviceSettings').environments.production;
    const request = { id: '1', url: `${url}/echo`, method: 'POST', headers: { 'content-type': 'application/json' } };
    const { status, body } = await $rpcClient.invoke('serviceRequest', { ...request, body: '{"a":"ä"}' });
    return [status, JSON.parse(new TextDecoder().decode(body))];
  });
  // The body came as bytes, and the "ä" must survive both directions. The route returned the bare
  // object; the code and message around it were added on the way.
  expect(answer).toEqual([200, { code: 0, data: { a: 'ä' }, msg: 'ok' }]);
});

it('keeps one list of jobs for all views', async () => {
  const add = (id: string) =>
    (window as unknown as PageGlobals).$rpcClient.invoke('changeTaskList', { changed: [{ id }], removed: [] });
  const [home, bar] = [await app.view('home'), await app.view('common')];
  // Neither change may overwrite the other. Their order is open, hence the sorting below.
  await Promise.all([home.evaluate(add, 'a'), bar.evaluate(add, 'b')]);
  const list = await home.evaluate(() => (window as unknown as PageGlobals).$rpcClient.invoke('readTaskList'));
  expect(list.map(({ id }: { id: string }) => id).sort()).toEqual(['a', 'b']);
});
