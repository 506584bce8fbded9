/*
 * Opens, switches, reloads and closes project tabs in one running application. The tests build on
 * each other: the first leaves one project, the file test adds a second, the closing test takes
 * the first away, the next fills up to the limit and the last ends the process. Orders go as
 * clicks or as messages sent from the tab bar's page, and tabs reads the outcome back through the
 * same page, whose frame in bar is replaced after its reload.
 */
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 90_000;

let app: App;
let bar: Frame;
let maker: Maker;
beforeAll(async () => {
  app = await App.start();
  await app.launched();
  bar = await app.view('common');
  maker = new Maker(app, bar);
}, PATIENCE);
afterAll(() => app?.close());

interface Tab {
  id: string;
  name: string;
  status: string;
  isCurrent: boolean;
}

/** The project tabs as the tab bar knows them. */
const tabs = () =>
  bar.evaluate(async () => {
    const ask = (name: string, data?: unknown) => HxApi.postMessageToMain(`COMMON_VIEW:${name}`, data, 60_000);
    const current = await ask('GetCurrentTabId');
    const ids = (await ask('GetAllTabId')) as string[];
    const all = await Promise.all(ids.map(id => ask('GetTabInfo', id)));
    // One may have gone between the questions.
    return all
      .filter(Boolean)
      .map(({ id, name, status }) => ({ id, name, status, isCurrent: id === current })) as Tab[];
  });
const send = (target: string, data?: unknown) =>
  bar.evaluate((...message) => HxApi.postMessageToMain(...message, 60_000), target, data);
/**
 * Gives undefined until the number fits exactly and none is still loading; waitFor then hands on
 * the list itself.
 */
const loaded = (count: number) =>
  waitFor(
    async () => {
      const open = await tabs();
      return open.length === count && open.every(({ status }) => status === 'loaded') ? open : undefined;
    },
    `${count} loaded projects`,
    PATIENCE,
  );
/**
 * An attribute selector takes any id, while the # form would need escaping for one that begins
 * with a digit.
 */
const click = (id: string, part = '') => maker.click(`[id="${id}"]${part}`);

/** What the application's menu offers now. */
const menu = async () => {
  await send('MAIN_PROCESS:ShowAppContextMenu');
  await app.page.waitForSelector('.menu');
  const labels = await app.page.$$eval('.menu button', buttons => buttons.map(({ textContent }) => textContent));
  await app.page.keyboard.press('Escape');
  // An open menu could catch the next click, so its end is awaited.
  await waitFor(async () => !(await app.page.$('.menu')), 'the end of the menu');
  return labels;
};

it(
  'opens projects in tabs of their own and switches between them',
  async () => {
    await click('addProject');
    const [first] = await loaded(1);
    expect(first).toMatchObject({ name: 'Untitled', isCurrent: true });

    await click('home');
    await waitFor(async () => !(await tabs())[0].isCurrent, 'the home page');
    expect(await menu()).not.toContain('Undo');
    await click(first.id);
    await waitFor(async () => (await tabs())[0].isCurrent, 'the project');
    expect(await menu()).toContain('Undo');
  },
  PATIENCE,
);

it(
  'finds its tabs again when the tab bar is loaded again',
  async () => {
    const before = await tabs();
    // The reload can tear down the page before the call is answered, which is no failure here.
    await bar.evaluate(() => location.reload()).catch(() => undefined);
    const isBack = () => document.querySelectorAll('.nav-tab').length === 3;
    await waitFor(async () => {
      // The frame is fetched anew on each try, because the one from before the reload may be gone.
      bar = await app.view('common');
      return bar.evaluate(isBack).catch(() => false);
    }, 'the tabs');
    expect(await tabs()).toEqual(before);
  },
  PATIENCE,
);

it(
  'opens a file once, whichever way leads to it',
  async () => {
    const open = (path: string) =>
      send('COMMON_VIEW:PrepareAddNewTab', {
        serializedUrl: JSON.stringify({ path, name: 'box.kvx' }),
        type: 'local',
      });
    // Three requests at once, so the later ones can come before the first has its tab. The next
    // path is spelled differently but also resolves to /nowhere/box.kvx.
    await Promise.all([1, 2, 3].map(() => open('/nowhere/box.kvx')));
    await open('/nowhere//there/../box.kvx');
    const names = async () => (await tabs()).map(({ name }) => name);
    await expect.poll(names).toEqual(['Untitled', 'box']);
    // Nor does another one come later.
    await new Promise(done => setTimeout(done, 1000));
    expect(await names()).toEqual(['Untitled', 'box']);
  },
  PATIENCE,
);

it(
  'asks about changes before it closes a tab',
  async () => {
    const [{ id }] = (await tabs()) as [Tab];
    const project = await app.view(id);
    const draw = () => {
      const record = { type: 'RECT', x: 10, y: 10, width: 30, height: 20, scale: { x: 1, y: 1 } };
      // Does nothing until the canvas exists. The try that finds it adds the rectangle and returns
      // true, which ends the waiting, so one change is made.
      globalThis.QCanvasManager?.canvas?.importDisplayJSON([record]);
      return Boolean(globalThis.QCanvasManager?.canvas);
    };
    await waitFor(() => project.evaluate(draw), 'the project');
    await click(id, ' .nav-tab__mark');
    const isAsking = () =>
      bar.evaluate(
        () => document.hasFocus() && document.activeElement!.closest('#closeProjectModal, .n-modal') !== null,
      );
    // The focus has to be inside the dialog first, or Escape would go elsewhere.
    await waitFor(isAsking, 'the question', PATIENCE);
    await app.page.keyboard.press('Escape');
    await waitFor(() => project.evaluate(() => document.hasFocus()), 'the keyboard in the project again', PATIENCE);
    await click(id, ' .nav-tab__mark');
    await maker.press("Don't save");
    await waitFor(async () => (await tabs()).length === 1, 'the tab’s end', PATIENCE);
  },
  PATIENCE,
);

it(
  'keeps to six projects',
  async () => {
    // One tab is open, so seven more would make eight. The limit of six turns two away, hence two
    // notices to confirm.
    await Promise.all(Array.from({ length: 7 }, () => send('COMMON_VIEW:PrepareAddNewTab', { source: 'newTab' })));
    await maker.press('Confirm');
    const isOver = async () => {
      await maker.pressIfThere('Confirm');
      return !(await bar.$('.n-modal-mask'));
    };
    await waitFor(isOver, 'the end of both notices');
    expect(await tabs()).toHaveLength(6);
  },
  PATIENCE,
);

it('closes all tabs and quits when the window is closed', async () => {
  await waitFor(async () => (await tabs()).every(({ status }) => status !== 'loading'), 'the projects', 240_000);
  // The answer isn't awaited, since the application may be gone before it could come.
  await bar.evaluate(() => void HxApi.postMessageToMain('MAIN_PROCESS:CloseWindow')).catch(() => undefined);
  expect(await app.exited()).toBe(0);
}, 300_000);
