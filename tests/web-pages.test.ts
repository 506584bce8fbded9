import { afterAll, beforeAll, expect, it } from 'vitest';
import { Reply, ServiceSimulator } from '../simulator/services/server';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;
const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAEElEQVR4nGP4z8AARAwQCgAf7gP9i18U1AAAAABJRU5ErkJggg==';

const simulator = new ServiceSimulator();
let app: App;

/** A site of designs that asks for a picture as soon as it is shown, and a page of the assistant. */
beforeAll(async () => {
  const command = JSON.stringify({ type: 'webCommandOpenImage', name: 'Dot', payload: { url: PICTURE } });
  await simulator
    .on('GET', '/designs', () => new Reply(`<script>parent.postMessage(${command}, '*')</script>`, 'text/html'))
    .on('GET', '/design.kvx', () => new Reply(JSON.stringify({ canvas: [{ displays: [] }] }), 'application/json'))
    .on('GET', '/imagora/home', () => new Reply('<h1>Design with us</h1>', 'text/html'))
    .on('GET', '/assistant', () => new Reply('<h1>Ask me</h1>', 'text/html'))
    .on('GET', '/efficacy/v1/data/type/kvx_ext_application/items', () => [{ code: 'AIDORA' }])
    .listen();
  const { environments, ...settings } = simulator.settings;
  const production = { ...environments!.production, assistant: `${simulator.address}/assistant?from=app` };
  const site = { projects: simulator.address };
  app = await App.start({ services: { ...settings, environments: { production }, site } });
  await app.launched();
}, PATIENCE);
afterAll(async () => {
  await app?.close();
  await simulator.close();
});

const frameAt = (path: string) => app.page.frames().find(frame => frame.url().includes(path));

it('opens what a web page in a tab asks for in a project', { timeout: 200_000 }, async () => {
  const home = await app.view('home');
  const query = `?${new URLSearchParams({ u: `${simulator.address}/designs` })}`;
  await home.evaluate(
    wanted => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddEmbedTab', { pageKey: 'embedPage', query: wanted }),
    query,
  );
  const project = await waitFor(
    () => app.projects().find(frame => !frame.url().includes('embed-page')),
    'the project',
    PATIENCE,
  );
  const hasPicture = () => {
    const { canvas } = globalThis.QCanvasManager ?? {};
    return canvas?.viewport.getInteractiveElements().some(({ type }: { type: string }) => type === 'BITMAP');
  };
  await waitFor(() => project.evaluate(hasPicture).catch(() => false), 'the picture', PATIENCE);
});

it('lets nobody who offers a design say which of the user’s files it is saved over', async () => {
  const home = await app.view('home');
  const url = `${simulator.address}/design.kvx`;
  const before = new Set(app.projects().map(frame => frame.url()));
  await home.evaluate(
    serializedUrl => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', { type: 'oss', serializedUrl }),
    JSON.stringify({ name: '/home/ann/Work.kvx', file: url, path: url }),
  );
  const project = await app.editor(before);
  expect(await project.evaluate(() => kvxStores.project.path)).toBe('_home_ann_Work.kvx');
});

it('shows the design service over the project that was opened for it, and keeps it alive', async () => {
  const home = await app.view('home');
  await home.evaluate(() =>
    HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', { type: 'oss', payload: { openVivra: true } }),
  );
  const page = await waitFor(() => frameAt('/imagora/home'), 'the design service', PATIENCE);
  await page.waitForSelector('h1');
  const project = page.parentFrame()!;
  const isShown = () => project.evaluate(() => document.querySelector('.embed-page')!.checkVisibility());
  expect(await isShown()).toBe(true);
  await app.look('design-service');
  await new Maker(app, project).click('.embed-page [aria-label="Close"]');
  await waitFor(async () => !(await isShown()), 'the drawing');
  expect(frameAt('/imagora/home')).toBe(page);
});

it('shows and hides the assistant, which knows the user’s language', async () => {
  const bar = await app.view('common');
  const press = () => new Maker(app, bar).click('#assistantButton');
  await press();
  const page = await waitFor(() => frameAt('/assistant'), 'the assistant');
  const { searchParams } = new URL(page.url());
  expect(Object.fromEntries(searchParams)).toEqual({ from: 'app', lang: 'en-US', platform: 'kvx' });
  const isOpen = () => bar.evaluate(() => document.querySelector('#assistantButton')!.ariaPressed);
  await waitFor(async () => (await isOpen()) === 'true', 'the open assistant');
  await press();
  await waitFor(async () => (await isOpen()) === 'false', 'the hidden assistant');
  expect(app.output).not.toContain('platform=kvx');
});
