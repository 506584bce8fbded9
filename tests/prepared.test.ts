/*
 * Checks the page that the app loads ahead of time for the next project: what it leaves on disk,
 * what it knows by the time it is taken, and what happens when it crashes. The tests share one
 * data folder and rely on their order, as the file saved in the second is the one opened in the
 * fourth. The id read from the app's output ties a waiting page to the project that later opens.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 90_000;
const dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-test-'));

let app: App;
const start = async () => {
  app = await App.start({ dataFolder });
  await app.resize(1440, 900);
  await app.launched();
};
beforeAll(start, PATIENCE);
afterAll(async () => {
  await app.close();
  rmSync(dataFolder, { recursive: true, force: true });
});

/** The view that waits for its tab, once its page has come as far as it can without one. */
const waiting = () =>
  waitFor(
    async () => {
      // Takes the last id announced, since the lookahead rejects a match that has another
      // announcement after it: of a, then b, it yields b.
      const [id] = /(?<==> prepare view )\S+(?![^]*=> prepare view )/.exec(app.output) ?? [];
      // A page that was given to a tab or discarded no longer counts, so polling goes on until its
      // successor is announced.
      const isOver = !id || new RegExp(`=> (view has its tab|discard prepared view) ${id}`).test(app.output);
      const page = isOver ? undefined : app.frames().find(frame => frame.url().startsWith(`http://p-${id}.`));
      const isThere = await app.ask(page, () => Boolean(document.querySelector('#editorContainer')));
      return isThere ? id : undefined;
    },
    'a prepared view',
    PATIENCE,
  );
/** What is kept of projects that are open. */
const copies = () => {
  const folder = join(dataFolder, 'kvx/temp_project');
  // Reading a folder that doesn't exist would throw; creating one that exists changes nothing.
  mkdirSync(folder, { recursive: true });
  return readdirSync(folder);
};

it('leaves nothing of a project that nobody has begun', async () => {
  await waiting();
  expect([copies(), app.projects()]).toEqual([[], []]);
  // SIGKILL gives the host no chance to tidy up, so the restart meets the folder just as it was.
  // The exit is awaited before that folder is used again.
  app.host.kill('SIGKILL');
  await app.exited();
  await start();
  await waiting();
  const bar = await app.view('common');
  expect(await bar.evaluate(() => document.querySelectorAll('.n-dialog').length)).toBe(0);
  expect([copies(), app.projects()]).toEqual([[], []]);
});

it('has the page of a new project ready, in the language that was chosen meanwhile', async () => {
  const id = await waiting();
  const home = await app.view('home');
  // The page is already waiting by now, so German text under the same id shows that it took up the
  // change without being replaced.
  await home.evaluate(() => localStorage.setItem('LANG_KEY', 'de'));
  const maker = await Maker.begin(app);
  expect(maker.id).toBe(id);
  await maker.sees('Verbinden');
  await home.evaluate(() => localStorage.setItem('LANG_KEY', 'en-US'));
  await maker.keys('r');
  await maker.mouse.drag([300, 300], [500, 430]);
  await maker.shows({ types: 'RECT' });
  const file = join(dataFolder, 'plan.kvx');
  writeFileSync(file, '');
  await maker.project.evaluate(path => {
    kvxStores.project.updatePath(path);
    return kvxStores.project.projectSave();
  }, file);
  const bar = await app.view('common');
  await bar.evaluate(tab => HxApi.postMessageToMain('COMMON_VIEW:PrepareDeleteTab', tab), id);
  await waitFor(() => copies().length === 0, 'the end of the copy');
});

it('knows all that others have kept while it was loading', async () => {
  const home = await app.view('home');
  await home.evaluate(() => {
    // Writes kept-0 to kept-999 over about ten seconds at least, so that the writing can overlap
    // the loading of the next page.
    let count = 0;
    setInterval(() => count < 1000 && localStorage.setItem(`kept-${count++}`, 'yes'), 10);
  });
  const taken = await waiting();
  await Maker.begin(app);
  await waitFor(async () => (await waiting()) !== taken, 'the next page');
  const id = await waiting();
  const page = app.frames().find(frame => frame.url().startsWith(`http://p-${id}.`))!;
  const keptIn = (frame: typeof page) =>
    frame.evaluate(() => Object.keys(localStorage).filter(key => key.startsWith('kept-')).length);
  await waitFor(async () => (await keptIn(home)) === 1000, 'all of it');
  await waitFor(async () => (await keptIn(page)) === 1000, 'all of it in the page that waits');
});

it('shows the file of a second start in the page that waits', async () => {
  const id = await waiting();
  // Projects of earlier tests may still be open, so their frames are noted to tell the new one
  // apart.
  const before = new Set(app.projects().map(frame => frame.url()));
  App.spawn(dataFolder, ['--headless', join(dataFolder, 'plan.kvx')]);
  const maker = await Maker.of(app, before);
  expect(maker.id).toBe(id);
  await maker.shows({ types: 'RECT' });
});

it('opens a project all the same when the page that waits has crashed', async () => {
  const id = await waiting();
  await app.crash(id);
  // Waits until the app has noticed the crash, so that the project begins with its prepared view
  // already gone.
  await waitFor(() => app.output.includes(`discard prepared view ${id}`), 'the crash');
  const maker = await Maker.begin(app);
  expect(maker.id).toBe(id);
  await maker.keys('r');
  await maker.mouse.drag([300, 300], [500, 430]);
  await maker.shows({ types: 'RECT' });
});
