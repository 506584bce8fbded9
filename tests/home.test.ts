import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServices } from '../simulator/services';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { signIn } from './helpers/sign-in';

let services: Awaited<ReturnType<typeof startServices>>;
let app: App;
let home: Frame;
let maker: Maker;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-home-'));

/** The web page that lies over the home page. */
const webPage = () =>
  waitFor(() => app.page.frames().find(frame => frame.url().startsWith(services.simulator.address)), 'the web page');

beforeAll(async () => {
  services = await startServices(folder);
  app = await App.start({ services: services.simulator.settings });
  await app.launched();
  home = await app.view('home');
  maker = new Maker(app, home);
  const { token } = services.accounts.register('mira@example.com', 'secret');
  await signIn(app, token);
  await waitFor(() => home.evaluate(() => document.body.innerText.includes('mira')), 'the user’s name', 30_000);
});
afterAll(async () => {
  await app?.close();
  await services.simulator.close();
  rmSync(folder, { recursive: true });
});

it('gives a badge for a finished training', async () => {
  await maker.click('.user-badges button:not(.is-learned)');
  await maker.click('button', await webPage());
  await waitFor(() => home.$('.user-badges .is-learned'), 'the badge');
  await maker.click('.embed-page__group:last-child button:last-child');
  await waitFor(async () => !(await home.$('.embed-page iframe')), 'the home page');
});

it('opens a shared design as a project', async () => {
  await maker.click('.design-card:nth-child(2) .card-menu__more');
  await maker.click('.card-menu__list button:last-child');
  const project = await waitFor(() => app.projects()[0], 'the project', 30_000);
  const count = () =>
    project.evaluate(() => globalThis.QCanvasManager?.canvas?.getInteractiveElements().length as number);
  await waitFor(async () => (await count().catch(() => 0)) > 10, 'the honeycomb', 60_000);
  expect(services.simulator.requests.some(({ path }) => path === '/designs/files/comb.kvx')).toBe(true);
});
