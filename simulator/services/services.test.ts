/*
 * Runs the services for real and talks to them over HTTP, checking stored projects, a restart and
 * faults on demand. Each test has its own start and a freshly registered account, whose token
 * `ask` sends unless given another.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startServices } from '.';

/**
 * Made once but deleted after each test, so from the second test on the services start without an
 * existing folder.
 */
const folder = mkdtempSync(join(tmpdir(), 'loomwork-services-'));
let services: Awaited<ReturnType<typeof startServices>>;
let token = '';

const ask = async (method: string, path: string, body?: object, utoken = token) => {
  const headers = { utoken, 'content-type': 'application/json' };
  const reply = await fetch(services.simulator.address + path, { method, headers, body: JSON.stringify(body) });
  return (await reply.json()) as { code: number; data: any };
};
const PROJECT = '/kvx-cloud/v1/front/project';

beforeEach(async () => {
  services = await startServices(folder);
  ({ token } = services.accounts.register('ann@example.com', 'secret'));
});
afterEach(async () => {
  await services.simulator.close();
  rmSync(folder, { recursive: true });
});

it('takes a change only from who knows the last state, and keeps it over a restart', async () => {
  const project = { name: 'Box', size: 10 };
  const { data: created } = await ask('POST', PROJECT, { project, canvasList: [{ canvasId: 'a' }] });
  const path = `${PROJECT}/${created.cloudProjectId}`;
  const change = { project: { ...project, cloudSyncTime: created.cloudSyncTime }, canvas: { canvasId: 'b' } };
  const { data: changed } = await ask('PUT', `${path}/canvas`, change);
  expect(changed.cloudSyncTime).toBeGreaterThan(created.cloudSyncTime);
  // The first change moved `cloudSyncTime` on, so the same change sent again carries an outdated
  // time and is refused.
  expect(await ask('PUT', `${path}/canvas`, change)).toMatchObject({ code: 90007 });
  const { token: other } = services.accounts.register('bob@example.com', 'secret');
  expect(await ask('GET', path, undefined, other)).toMatchObject({ code: 90005 });

  await services.simulator.close();
  services = await startServices(folder);
  // Uses the token from before the restart, so the login has to survive along with the project.
  const { data } = await ask('GET', path);
  expect(data).toMatchObject({ project: { name: 'Box' }, canvasList: [{ canvasId: 'a' }, { canvasId: 'b' }] });
});

it('fails as it is asked to, and only then', async () => {
  const { faults } = services.simulator;
  // With `every: 2` and `times: 1` the first create passes, the second loses its connection, and
  // the list request after it gets through.
  faults.add({ family: 'cloud', name: 'lost', every: 2, times: 1 });
  const create = () => ask('POST', PROJECT, { project: { size: 1 }, canvasList: [] });
  await create();
  await expect(create()).rejects.toThrow();
  // The work was done all the same.
  expect((await ask('GET', PROJECT)).data.totalCount).toBe(2);
  faults.add({ family: 'cloud', name: 'full', times: 1 });
  expect(await create()).toMatchObject({ code: 90002 });
  expect(await create()).toMatchObject({ code: 0 });
  // No `times` here, so the fault stays; the project request below passes because it belongs to
  // another family.
  faults.add({ family: 'account', name: 'expired' });
  expect(await ask('GET', '/user/basic')).toMatchObject({ code: 20101 });
  expect(await ask('GET', PROJECT)).toMatchObject({ code: 0 });
});
