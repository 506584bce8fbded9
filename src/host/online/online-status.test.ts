/*
 * Runs the client against simulated services and watches the order of its reports. Each test gets
 * fresh services and a fresh client, while the list of reports is shared and emptied in between.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startServices } from '../../../simulator/services';
import { OnlineStatusClient } from './online-status-client';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-online-status-'));
let services: Awaited<ReturnType<typeof startServices>>;
let client: OnlineStatusClient;
const reports: boolean[] = [];

beforeEach(async () => {
  reports.length = 0;
  services = await startServices(folder);
  const { appKey, secureKey, areas } = services.simulator.settings.messages!.prod!;
  client = new OnlineStatusClient({ api: areas.us!.api, appKey, secureKey }, isOnline => reports.push(isOnline));
});
afterEach(async () => {
  client.stop();
  await services.simulator.close();
  rmSync(folder, { recursive: true, force: true });
});

it('registers until it succeeds, and then tells that the computer is online', async () => {
  // The first registration fails, which gives the `false`; the one repeated after a second
  // succeeds, and the connection gives the `true`.
  services.simulator.faults.add({ family: 'messages', name: 'lost', times: 1 });
  await client.start();
  await vi.waitFor(() => expect(reports).toEqual([false, true]), 5000);
});

it('comes back with a new password when the old one has run out', async () => {
  services.messages.broker.passwordLife = 4;
  await client.start();
  // Only the first three reports count, since the next password may run out during the wait as
  // well.
  await vi.waitFor(() => expect(reports.slice(0, 3)).toEqual([true, false, true]), 12_000);
  const asked = services.simulator.requests.filter(({ path }) => path.endsWith('/client/mqtt'));
  // A second request for credentials proves that the client didn't just reconnect with the old
  // password.
  expect(asked.length).toBeGreaterThan(1);
});
