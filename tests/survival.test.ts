/*
 * Crashes, kills and starves a running application and checks that the drawing comes back. The
 * first tests share one application and one data folder: withDrawing hands on the one that still
 * runs with its single shape, or clears it away and builds another, and start closes what is there
 * before it opens the next on the same folder. After a kill, a new start answers the question
 * about the lost work. The last group ends that application, gives another one a drive whose mood
 * changes at random while a machine works on a job, and compares the files with what is drawn.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CDPSession } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { canMount, LyingDrive, type Mood } from './helpers/lying-drive';
import { Maker } from './helpers/maker';
import { inRandomRounds, type Random } from './helpers/random';
import { hasUnsavedCopy } from './helpers/recovery-copy';
import { timeToPause } from './helpers/time-to-pause';

const PATIENCE = 240_000;
/** How soon a machine hears an order, also while tests keep the processors busy. */
const SOON = 1000;

let dataFolder = '';
let app: App | undefined;
const end = async () => {
  await app?.close();
  app = undefined;
  // The name stays set after the removal, so a second call meets a folder that is gone; force lets
  // that pass.
  if (dataFolder) rmSync(dataFolder, { recursive: true, force: true });
};
afterAll(end);

/** The recovery folders of projects. */
const copies = () => readdirSync(join(dataFolder, 'kvx/temp_project'));

const start = async () => {
  await app?.close();
  // The Ctrl+C case signals a process group by the application's number, and such a group exists
  // only if the application leads one of its own.
  app = await App.start({ dataFolder, ownGroup: true });
  await app.launched();
  return app;
};

/** Starts again and says whether the lost work is wanted. */
const startAgain = async (answer: 'Recover' | 'Discard') => {
  const next = await start();
  await new Maker(next, await next.view('common')).press(answer);
};

/** What the project's page has, whichever it is by now. */
const inProject = <T>(read: () => T) => app!.ask(app!.projects()[0], read);
/**
 * Exactly one element counts, so a drawing that came back twice fails like an empty one. A page
 * that has no stores or canvas yet gives false instead of an error.
 */
const isDrawn = () =>
  inProject(
    () =>
      globalThis.kvxStores?.project.projectLoading === false &&
      QCanvasManager.canvas?.viewport.getInteractiveElements().length === 1,
  );
const comesBack = () => waitFor(isDrawn, 'the drawing', 60_000);

/** An application with a project that has one shape: that of the test before, unless it has broken that. */
const withDrawing = async (): Promise<App> => {
  // Both codes are null while the process runs; an exit sets the first and a deadly signal the
  // second. They come before isDrawn, so no question goes to an application that has ended.
  if (app && app.host.exitCode === null && app.host.signalCode === null && (await isDrawn())) return app;
  await end();
  dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-survival-'));
  const maker = await Maker.begin(await start());
  await maker.keys('r');
  await maker.mouse.drag([500, 300], [600, 400]);
  await maker.shows({ types: 'RECT' });
  // Tests may kill the application as soon as they get it, so the copy they count on must exist by
  // then.
  await waitFor(() => hasUnsavedCopy(maker.app), 'the copy');
  return maker.app;
};

const crashes: Record<string, (app: App) => unknown> = {
  'the window’s own page has crashed': ({ page }) => {
    const { client } = page.mainFrame() as unknown as { client: CDPSession };
    // The page dies of this command and may not answer it, so nobody waits for the answer and a
    // rejection is swallowed.
    client.send('Page.crash').catch(() => {});
  },
  'the project’s page is loaded anew': now => now.projects()[0].evaluate(() => location.reload()),
  'the project’s page has crashed, also after a press on the mouse’s back button': async now => {
    await now.crash(new Maker(now, now.projects()[0]).id);
    const crashPage = await now.frame(frame => frame.url().includes('/crash-page/'), 'the crash page');
    await new Maker(now, crashPage).click('button');
    await comesBack();
    await now.page.evaluate(() => history.back());
    // Nothing may come of it.
    await new Promise(done => setTimeout(done, 1000));
  },
};

it.each(Object.keys(crashes))('has everything again when %s', { timeout: PATIENCE }, async name => {
  const now = await withDrawing();
  // The time origin belongs to one load of a page. Without comparing it, the old page, still
  // showing its shape, could pass for the recovered one.
  const pageTime = () => inProject(() => performance.timeOrigin);
  const before = await pageTime();
  await crashes[name](now);
  await waitFor(async () => ![before, undefined].includes(await pageTime()), 'the new page', 60_000);
  await comesBack();
  await waitFor(() => inProject(() => document.hasFocus()), 'the keyboard');
});

const ends: Record<string, (app: App) => unknown> = {
  'a request to end': ({ host }) => host.kill('SIGTERM'),
  'Ctrl+C in the terminal': ({ host }) => process.kill(-host.pid!, 'SIGINT'),
};

it.each(Object.keys(ends))('has everything again after %s', { timeout: PATIENCE }, async name => {
  const now = await withDrawing();
  await ends[name](now);
  await now.exited();
  await startAgain('Recover');
  await comesBack();
});

it('has what came last, also when a busy page needs long to write it', { timeout: PATIENCE }, async () => {
  const now = await withDrawing();
  // Not awaited: the page adds a second shape and then blocks its own thread for eight seconds, in
  // which no other script of that page can run.
  const isBusy = now.projects()[0].evaluate(() => {
    QCanvasManager.canvas.addPathToViewport('M0 0H20V20Z', '#00befe', '#00befe');
    const end = performance.now() + 8000;
    while (performance.now() < end);
  });
  // Gives the loop time to begin, so that the request to end arrives with about seven and a half
  // seconds of it left.
  await new Promise(done => setTimeout(done, 500));
  now.host.kill('SIGTERM');
  await isBusy.catch(() => {});
  await now.exited();
  await startAgain('Recover');
  const hasBoth = () => QCanvasManager.canvas?.viewport.getInteractiveElements().length === 2;
  await waitFor(() => inProject(hasBoth), 'both shapes', 60_000);
});

it('asks about lost work only, and removes what nobody wants', { timeout: PATIENCE }, async () => {
  const kill = async (now: App) => {
    // SIGKILL can't be caught, so the application gets no chance to write or tidy up on its way
    // out.
    now.host.kill('SIGKILL');
    await now.exited();
  };
  // The two shapes of the test before don't satisfy isDrawn, so after it this begins with a new
  // folder.
  await kill(await withDrawing());
  await startAgain('Discard');
  await waitFor(() => copies().length === 0, 'the end of the copy');
  expect(app!.projects()).toEqual([]);

  await Maker.begin(app!);
  // An untouched project has a folder too, but holds nothing to ask about; the next start has to
  // remove it without a dialog.
  expect(copies()).toHaveLength(1);
  await kill(app!);
  const next = await start();
  await waitFor(() => copies().length === 0, 'the end of the untouched project', 60_000);
  const bar = await next.view('common');
  expect(await bar.evaluate(() => document.querySelector('.n-dialog'))).toBeNull();
});

describe.runIf(canMount)('With drives that lie', () => {
  const machine = new SimulatedMachine({ speed: 200, power: 20, name: 'Workshop' });
  const cable = new SerialSide(machine);
  let drive: LyingDrive;
  let maker: Maker;
  const mood = (random: Random) =>
    random.pick<Mood>(['well', 'silent', 'away', 'locked', 'full', 'read-only', Math.round(random.between(20, 400))]);

  /** What a page of the application may want of a drive. */
  const wishes: ((folder: string) => unknown)[] = [
    () => {
      const { canvas } = QCanvasManager;
      // Keeps the new squares apart: with one shape present the next spans 10 to 19, and the one
      // after it begins at 20.
      const x = 10 * canvas.getInteractiveElements().length;
      canvas.addPathToViewport(`M${x} 50h9v9h-9Z`, '#00befe', '#00befe');
      // Chains the saves into one promise that the test can await later. It is kept on the page
      // and not returned, so evaluate doesn't wait for a drive that may hang.
      const { saving } = globalThis as { saving?: Promise<unknown> };
      Object.assign(globalThis, { saving: Promise.all([saving, kvxStores.project.projectSave()]) });
    },
    folder => void HxApi.fs.stat(`${folder}/work.kvx`).catch(() => {}),
    folder => void HxApi.imageOptimize(`${folder}/photo.png`).catch(() => {}),
    folder => void HxApi.fs.copy(`${folder}/photo.png`, `${folder}/copy.png`).catch(() => {}),
  ];

  beforeAll(async () => {
    await end();
    drive = await LyingDrive.plugIn();
    maker = await Maker.start({ cable });
    // Puts this application into the shared variable, so that end closes it.
    ({ app } = maker);
    await maker.connect('Workshop');
    await maker.draw('M50 50H110V110H50Z');
    // Slows the head so far that the job is still running when the rounds try to pause it.
    machine.head.speed = 0.0005;
    await maker.start();
    await waitFor(() => machine.work.isAt('START_PROCESS'), 'the job');
    // Noise hardly compresses, so the picture remains megabytes large and a copy of it can be
    // caught halfway.
    const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
    const photo = sharp({ create: { width: 1500, height: 1000, channels: 3, background: '#888', noise } });
    await drive.put({ 'work.kvx': '', 'photo.png': await photo.png().toBuffer() });
    await maker.project.evaluate(path => kvxStores.project.updatePath(path), `${drive.folder}/work.kvx`);
  }, PATIENCE);
  afterAll(async () => {
    await end();
    await drive.pull();
    await cable.dispose();
    machine.dispose();
  });

  it('keeps files whole, a machine in hand, and says what isn’t saved', { timeout: PATIENCE }, async () => {
    const { project, id } = maker;
    const bar = await app!.view('common');
    const photo = (await drive.files()).get('photo.png');
    await inRandomRounds({ rounds: 3 }, async random => {
      for (let wish = random.below(5) + 2; wish > 0; wish--) {
        await drive.feel(mood(random));
        await project.evaluate(random.pick(wishes), drive.folder);
        // The wait may be shorter than the request takes, so the next mood can hit it in the
        // middle.
        await new Promise(done => setTimeout(done, random.between(0, 1500)));
      }
      // Measured before the drive is well again, because a stuck drive must not delay the order to
      // the machine.
      expect(await timeToPause(maker, machine)).toBeLessThan(SOON);

      await drive.feel('well');
      await project.evaluate(() => (globalThis as { saving?: Promise<unknown> }).saving);
      const files = await drive.files();
      const text = new TextDecoder().decode(files.get('work.kvx'));
      // An empty or absent file counts as no saved shapes. One that was cut off halfway makes
      // JSON.parse throw, which fails the test.
      const saved = text ? (JSON.parse(text) as { canvas: { displays: unknown[] }[] }).canvas[0].displays.length : 0;
      const drawn = await project.evaluate(() => QCanvasManager.canvas.getInteractiveElements().length);
      const tab = await bar.evaluate(tabId => HxApi.postMessageToMain('COMMON_VIEW:GetTabInfo', { id: tabId }), id);
      // A save may fail as long as the tab admits it: 3 of 4 shapes on the drive pass only with
      // isChanged set.
      if (saved !== drawn) expect(tab, `${saved} of ${drawn} shapes are saved`).toMatchObject({ isChanged: true });
      const copy = files.get('copy.png');
      if (copy) expect(Buffer.compare(copy, photo!)).toBe(0);
    });
  });
});
