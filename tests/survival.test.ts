import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CDPSession } from 'puppeteer-core';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { hasUnsavedCopy } from './helpers/recovery-copy';

const PATIENCE = 120_000;

let dataFolder: string;
let app: App;
let maker: Maker;

beforeEach(() => {
  dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-test-'));
});
afterEach(async () => {
  await app.close();
  rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});

const begin = async () => {
  app = await App.start({ dataFolder, ownGroup: true });
  maker = await Maker.begin(app);
};

const draw = async () => {
  await maker.keys('r');
  await maker.mouse.drag([500, 300], [600, 400]);
  await maker.shows({ types: 'RECT' });
};

const pause = (delay: number) => new Promise(done => setTimeout(done, delay));

/** The recovery folders of projects. */
const copies = () => readdirSync(join(dataFolder, 'kvx/temp_project'));

/** Starts again and says whether the lost work is wanted. */
const startAgain = async (answer: 'Recover' | 'Discard') => {
  app = await App.start({ dataFolder });
  await app.launched();
  const bar = await app.view('common');
  const click = () =>
    bar.evaluate(label => {
      const buttons = [...document.querySelectorAll<HTMLElement>('.n-dialog__action button')];
      const button = buttons.find(({ innerText }) => innerText.trim() === label);
      button?.click();
      return Boolean(button);
    }, answer);
  await waitFor(click, 'the question', PATIENCE);
};

/** What the project's page has, whichever it is by now. The driver may have lost it meanwhile. */
const inProject = async <T>(read: () => T): Promise<T | undefined> => {
  const answer = await Promise.race([
    app
      .projects()[0]
      ?.evaluate(read)
      .catch(() => undefined),
    pause(1000),
  ]);
  if (answer === undefined) await app.connect();
  return answer as T | undefined;
};
const pageTime = () => inProject(() => performance.timeOrigin);
const isWritten = () => hasUnsavedCopy(app);

const comesBack = () =>
  waitFor(
    () => inProject(() => globalThis.QCanvasManager?.canvas?.viewport.getInteractiveElements().length === 1),
    'the drawing',
    60_000,
  );

const ends: Record<string, () => unknown> = {
  'a request to end': () => app.host.kill('SIGTERM'),
  'Ctrl+C in the terminal': () => process.kill(-app.host.pid!, 'SIGINT'),
};

it.each(Object.keys(ends))('has everything again after %s', { timeout: PATIENCE }, async name => {
  await begin();
  await draw();
  await ends[name]!();
  await app.exited();
  await startAgain('Recover');
  await comesBack();
});

const starts: Record<string, () => unknown> = {
  'the window’s own page has crashed': async () => {
    const { client } = app.page.mainFrame() as unknown as { client: CDPSession };
    client.send('Page.crash').catch(() => {});
  },
  'the project’s page is loaded anew': () => maker.project.evaluate(() => location.reload()),
  'the project’s page has crashed, also after a press on the mouse’s back button': async () => {
    await app.crash(await maker.project.evaluate(() => location.hostname.split('.')[0]!.slice(2)));
    const crashPage = await app.frame(frame => frame.url().includes('/crash-page/'), 'the crash page');
    await crashPage.waitForSelector('button').then(button => button!.click());
    await comesBack();
    await app.page.evaluate(() => history.back());
    await pause(1000);
  },
};

it.each(Object.keys(starts))('has everything again when %s', { timeout: PATIENCE }, async name => {
  await begin();
  await draw();
  await waitFor(isWritten, 'the copy');
  const page = await maker.project.evaluate(() => performance.timeOrigin);
  await starts[name]!();
  await waitFor(async () => (await pageTime()) !== page, 'the new page');
  await comesBack();
  await waitFor(() => inProject(() => document.hasFocus()), 'the keyboard');
});

it('asks about lost work only, and removes what nobody wants', { timeout: PATIENCE }, async () => {
  await begin();
  expect(copies()).toHaveLength(1);
  app.host.kill('SIGKILL');
  await app.exited();
  app = await App.start({ dataFolder });
  await waitFor(() => copies().length === 0, 'the end of the untouched project', 60_000);
  const bar = await app.view('common');
  expect(await bar.evaluate(() => document.querySelector('.n-dialog'))).toBeNull();

  maker = await Maker.begin(app);
  await draw();
  await waitFor(isWritten, 'the copy');
  app.host.kill('SIGKILL');
  await app.exited();
  await startAgain('Discard');
  await waitFor(() => copies().length === 0, 'the end of the copy');
  expect(app.projects()).toEqual([]);
});
