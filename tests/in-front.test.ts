/*
 * Checks which of the window's views gets keys and clicks when the tab bar, a message, a menu or
 * another tab comes to the front. The views are iframes, and one that is out of reach is marked
 * inert, which reached reads from the window. Messages are posted through the tab bar's view and
 * take effect in their own time, so most checks wait for the outcome. One app serves all the
 * tests, and projects opened by earlier ones may still be there.
 */
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { TOP } from './helpers/hand';
import { Maker } from './helpers/maker';

let app: App;
/** At the tab bar. */
let maker: Maker;
beforeAll(async () => {
  app = await App.start();
  await app.launched();
  // Built on the tab bar's view instead of a new project, so maker.project is the tab bar
  // throughout.
  maker = new Maker(app, await app.view('common'));
});
afterAll(() => app.close());

/** The views that keys and clicks can reach. */
const reached = () =>
  app.page.evaluate(() => [...document.querySelectorAll('iframe')].filter(({ inert }) => !inert).map(({ id }) => id));

const tell = async (name: string, data: object) =>
  (await app.view('common')).evaluate((to, what) => HxApi.postMessageToMain(to, what), name, data);
/** The tab bar has the whole window while it asks something. */
const toggle = (type: 'max' | 'min') => tell('MAIN_PROCESS:ToggleCommonView', { type });

it('keeps all else from keys and clicks while the tab bar asks something', async () => {
  const bar = await app.view('common');
  await toggle('max');
  // A page that comes to the front of its like stays behind the question.
  await bar.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:ChangeView', { id: 'home' }));
  expect(await reached()).toEqual(['common']);
  // Being the only one not inert isn't enough: the tab bar must also be what a click in the middle
  // of the window hits.
  expect(await app.page.evaluate(() => document.elementFromPoint(600, 400)?.id)).toBe('common');
  await toggle('min');
  await waitFor(async () => (await reached()).includes('home'), 'the home page');
});

it('marks nothing in the window itself, which would tint all views for good', async () => {
  // With nothing focused, the keys go to the window's own document, where Control+a would
  // otherwise mark the iframes.
  await app.page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await maker.keys('Control+a');
  expect(await app.page.evaluate(() => getSelection()?.type)).toBe('None');
});

it('keeps keys away from a project that nobody sees', async () => {
  const bar = await app.view('common');
  await bar.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', {}));
  // The id of a new project isn't known beforehand, so it is whatever can be reached besides the
  // two fixed views.
  const id = await waitFor(async () => (await reached()).find(name => !['common', 'home'].includes(name)), 'it');
  expect((await reached()).sort()).toEqual([id, 'common'].sort());
  await bar.evaluate(() => HxApi.postMessageToMain('MAIN_PROCESS:ChangeView', { id: 'home' }));
  await waitFor(async () => !(await reached()).includes(id), 'the home page in front');

  const focused = new Set<string | undefined>();
  // Thirty presses walk the focus through what can be reached. While it is inside a view, the
  // window's active element is that iframe.
  for (let press = 0; press < 30; press++) {
    await maker.keys('Tab');
    focused.add(await app.page.evaluate(() => document.activeElement?.id));
  }
  // Shows that the focus really went into a view; without this, the next check would pass even if
  // Tab did nothing.
  expect([...focused]).toContain('home');
  expect([...focused]).not.toContain(id);
}, 120_000);

it('brings back the newest tab when a dialog of the tab bar closes', async () => {
  const project = () => reached().then(names => names.find(name => !['common', 'home'].includes(name)));
  await tell('COMMON_VIEW:PrepareAddNewTab', {});
  const first = await waitFor(project, 'a project');
  await tell('MAIN_PROCESS:ChangeView', { id: first });
  await tell('COMMON_VIEW:PrepareAddNewTab', {});
  // Gives undefined as long as the first project is still the one in front, which keeps the wait
  // going.
  const second = await waitFor(async () => ((await project()) === first ? undefined : project()), 'another one');
  await toggle('max');
  await toggle('min');
  // The keyboard has to come back to the newest tab, not to the first project.
  await waitFor(() => app.page.evaluate(id => document.activeElement?.id === id, second), 'the keyboard in it');
  expect(await project()).toBe(second);
}, 120_000);

it.each([
  [
    'a press beside a message',
    async () => {
      const notice = { uuid: 'done', title: 'The job is done', category: 'device', isNotify: true };
      await tell('MESSAGE_VIEW:SendToMessageCenter', notice);
      await waitFor(async () => (await reached()).includes('message'), 'the message');
      const [x, y] = await app.page.evaluate(() => {
        const strip = document.getElementById('message')!.getBoundingClientRect();
        // A point inside the message's view but off the message, close to its left edge.
        return [strip.x + 4, strip.y + 100] as const;
      });
      // Measured in the window, while the mouse of maker takes its y without the part above TOP.
      await maker.mouse.click([x, y - TOP]);
      await waitFor(async () => !(await reached()).includes('message'), 'the message to go');
    },
  ],
  [
    'a press beside a menu',
    async project => {
      await maker.press('Main Menu');
      await app.page.waitForSelector('.menu');
      // Until it is drawn, the browser gives a press to the project below it.
      await waitFor(async () => !(await project.evaluate(() => document.hasFocus())), 'the keyboard in the menu');
      await maker.mouse.click([700, 460]);
      await waitFor(async () => !(await app.page.$('.menu')), 'the menu to go');
    },
  ],
  [
    'Escape in the list of jobs',
    async () => {
      await maker.click('#taskListButton');
      // The list belongs to the tab bar, which then is the only view in reach.
      await waitFor(async () => (await reached()).join() === 'common', 'the list');
      // Here maker.project is the tab bar. Escape sent before it has the keyboard would go to the
      // project.
      await waitFor(() => maker.project.evaluate(() => document.hasFocus()), 'the keyboard in it');
      await maker.keys('Escape');
      await waitFor(async () => (await reached()).length > 1, 'the list to go');
    },
  ],
] as [string, (project: Frame) => Promise<void>][])(
  'leaves the keyboard to the project after %s',
  async (_what, act) => {
    // Projects of earlier tests may be in reach already, so the new one is recognised by not being
    // in this list.
    const before = await reached();
    await tell('COMMON_VIEW:PrepareAddNewTab', {});
    const find = async () => (await reached()).find(id => ![...before, 'common', 'home'].includes(id));
    const project = await app.view(await waitFor(find, 'a project'));
    const hasKeyboard = () => project.evaluate(() => document.hasFocus());
    // The project must have had the keyboard first, or getting it back would prove nothing.
    await waitFor(hasKeyboard, 'the keyboard in it');
    await act(project);
    await waitFor(hasKeyboard, 'the keyboard back in it');
  },
  120_000,
);
