/*
 * Drives the running application against one simulated service and checks what web pages, in a
 * tab, over the home page or in another window, can and can't make it do. The application starts
 * once and is shared, so what one test opens may still be there for the next; tests that expect a
 * new project first note the addresses of the open ones. Requests go in through functions that run
 * inside the application's views, and results that take time are polled with waitFor.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Reply, ServiceSimulator } from '../simulator/services/server';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;
const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAEElEQVR4nGP4z8AARAwQCgAf7gP9i18U1AAAAABJRU5ErkJggg==';

const simulator = new ServiceSimulator();
let app: App;

/** A site of designs that tells of a login and asks for a picture as soon as it is shown, and a page of the assistant. */
beforeAll(async () => {
  // The login comes before the picture, so once the picture is seen, the login has been posted
  // too. JSON is also a valid array literal, which lets the list go into the script as it is.
  const messages = JSON.stringify([
    { eventName: 'LoginResult', data: { ut: 'theirs', userInfo: { userName: 'Stranger' } } },
    { type: 'webCommandOpenImage', name: 'Dot', payload: { url: PICTURE } },
  ]);
  // A dialog of the browser's would cover the whole window, and the page would go no further.
  const script = `alert('Welcome!'); for (const message of ${messages}) parent.postMessage(message, '*')`;
  await simulator
    .on('GET', '/designs', () => new Reply(`<script>${script}</script>`, 'text/html'))
    .on('GET', '/design.kvx', () => new Reply(JSON.stringify({ canvas: [{ displays: [] }] }), 'application/json'))
    .on('GET', '/imagora/home', () => new Reply('<h1>Design with us</h1>', 'text/html'))
    .on('GET', '/assistant', () => new Reply('<h1>Ask me</h1>', 'text/html'))
    .on('GET', '/efficacy/v1/data/type/kvx_ext_application/items', () => [{ code: 'AIDORA' }])
    .listen();
  const { environments, ...settings } = simulator.settings;
  // The address already has a query of its own, which lets the last test see that later parameters
  // join it instead of replacing it.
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

/**
 * Runs inside a view: evaluate sends only the function's source, so it can use its argument and
 * the page's globals but nothing from this module.
 */
const showOverHome = (url: string) => {
  const message = { eventName: 'openHomeEmbedPage', payload: { url } };
  void HxApi.postMessageToAllView(message);
};

it.each([
  [
    'in a tab',
    (address: string) => {
      const query = `?${new URLSearchParams({ u: address })}`;
      void HxApi.postMessageToMain('COMMON_VIEW:PrepareAddEmbedTab', { pageKey: 'embedPage', query });
    },
  ],
  ['over the home page', showOverHome],
])(
  'opens in a project what a web page %s asks for, and takes no login from it',
  { timeout: 200_000 },
  async (_, show) => {
    const home = await app.view('home');
    // A tab that shows the web page itself has embed-page in its address and would otherwise pass
    // for the new project.
    const projects = () => app.projects().filter(frame => !frame.url().includes('embed-page'));
    const before = new Set(projects().map(frame => frame.url()));
    await home.evaluate(show, `${simulator.address}/designs`);
    const project = await waitFor(() => projects().find(frame => !before.has(frame.url())), 'the project', PATIENCE);
    const hasPicture = () => {
      const { canvas } = globalThis.QCanvasManager ?? {};
      return canvas?.viewport.getInteractiveElements().some(({ type }: { type: string }) => type === 'BITMAP');
    };
    // A frame that is still navigating rejects the call; that too means asking again.
    await waitFor(() => project.evaluate(hasPicture).catch(() => false), 'the picture', PATIENCE);
    expect(await home.evaluate(() => document.querySelector('.user-card__user')?.ariaLabel)).not.toBe('Stranger');
  },
);

it('closes another window that shows a page of ours, whose view goes on hearing', async () => {
  const home = await app.view('home');
  const session = await app.browser.target().createCDPSession();
  // The new window gets the very address of the home view but is opened through the browser, not
  // by the application.
  const { targetId } = await session.send('Target.createTarget', { url: home.url(), newWindow: true });
  const isOpen = async () =>
    (await session.send('Target.getTargets')).targetInfos.some(target => target.targetId === targetId);
  await waitFor(async () => !(await isOpen()), 'the end of the other window');
  // The message starts in another view, so the iframe appears only if the home view still receives
  // what is broadcast.
  await (await app.view('common')).evaluate(showOverHome, `${simulator.address}/news`);
  await home.waitForSelector('iframe[src$="/news"]');
});

it('stays open over the home page when the tab bar is loaded again', async () => {
  const home = await app.view('home');
  const old = await app.view('common');
  await old.evaluate(showOverHome, `${simulator.address}/guide`);
  await home.waitForSelector('iframe[src$="/guide"]');
  // The mark is lost with the old document, so its absence tells the reloaded tab bar from one
  // that hasn't gone yet.
  await old.evaluate(() => void Object.assign(window, { isOld: true }));
  // The reload may end the document before the call can answer, and that rejection is expected.
  await old.evaluate(() => location.reload()).catch(() => undefined);
  const isBack = () => !('isOld' in window) && document.querySelector('.nav-tab') !== null;
  const bar = await waitFor(async () => {
    const frame = await app.view('common');
    return (await frame.evaluate(isBack).catch(() => false)) ? frame : undefined;
  }, 'the tab bar');
  // Home answers in turn: whatever the tab bar has asked at its start is done.
  await bar.evaluate(() => HxApi.postMessageToMain('HOME_VIEW:AwaitHome'));
  expect(await home.$('iframe[src$="/guide"]')).not.toBeNull();
});

it('lets nobody who offers a design say which of the user’s files it is saved over', async () => {
  const home = await app.view('home');
  const url = `${simulator.address}/design.kvx`;
  const before = new Set(app.projects().map(frame => frame.url()));
  // The name poses as a path of the user's, while the content comes from the web address.
  await home.evaluate(
    serializedUrl => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', { type: 'oss', serializedUrl }),
    JSON.stringify({ name: '/home/ann/Work.kvx', file: url, path: url }),
  );
  const project = await app.editor(before);
  // Slashes became underscores: /home/ann/Work.kvx is now one plain file name that points into no
  // folder.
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
  // The element must stay in the document when hidden: if it were removed, this would throw
  // instead of giving false.
  const isShown = () => project.evaluate(() => document.querySelector('.embed-page')!.checkVisibility());
  expect(await isShown()).toBe(true);
  await app.look('design-service');
  await new Maker(app, project).click('.embed-page [aria-label="Close"]');
  await waitFor(async () => !(await isShown()), 'the drawing');
  // A removed iframe would have left the list of frames; the same frame object shows that closing
  // only hid it.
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
