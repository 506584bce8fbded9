/*
 * Opens the framed map site from a project, picks two maps there and checks that 16 selected
 * elements arrive in the drawing, while the site's frame lives on behind it with its choice kept.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServices } from '../simulator/services';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-maps-'));
let services: Awaited<ReturnType<typeof startServices>>;
let app: App;
let maker: Maker;

beforeAll(async () => {
  services = await startServices(folder);
  app = await App.start({ services: services.simulator.settings });
  maker = await Maker.begin(app);
});
afterAll(async () => {
  await app?.close();
  await services?.simulator.close();
  rmSync(folder, { recursive: true });
});

it('brings maps from their site into the drawing, and leaves the site as it was', async () => {
  const { project } = maker;
  const open = async () => {
    await maker.press('Applications');
    await maker.click('#brennic');
  };
  // It doesn't wait for the maker's answer.
  services.simulator.faults.add({ family: 'all', name: 'stalled', path: '/kvx_ext_application/items' });
  // Looked up again at each use and waited for, as the frame need not be there yet right after
  // open().
  const site = () => waitFor(() => app.page.frames().find(frame => frame.url().includes('/maps')), 'the map site');
  await open();
  for (const map of ['1', '3']) await maker.click(`.map[value="${map}"]`, await site());
  await maker.click('.main', await site());
  await maker.shows({ selected: 16 });
  // $eval throws if the element is missing, so this passes only for a frame that is hidden but not
  // removed. That is why the second opening can find both maps still chosen.
  expect(await project.$eval('#kvx-app-iframe', frame => frame.checkVisibility())).toBe(false);
  await open();
  expect(await (await site()).$$eval('.chosen', chosen => chosen.length)).toBe(2);
});
