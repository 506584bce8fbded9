/*
 * Checks that a project's drawing survives undo, saving, dropping, copying, closing, a full disk
 * and the sudden end of all processes. The helpers act through the stores of the project's page;
 * `places` and `placesIn` turn what the page holds and what the file holds into the same short
 * strings, so that one can be compared with the other. The cases share one app and one data folder
 * and run in order: the second copies the file that the first saved, and two of them replace `app`
 * with a new one on the same data.
 */
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statfsSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { hasUnsavedCopy } from './helpers/recovery-copy';

const PATIENCE = 90_000;

/** The stores that a project's page offers to machine packages. */
const stores = () => kvxStores;

/** Waits for the page of a project that wasn't open before. */
async function nextProject(app: App, begin: () => unknown): Promise<Frame> {
  // Taken before `begin` runs, because a project counts as new when its address isn't among these.
  // Two projects that open at the same time couldn't be told apart.
  const before = new Set(app.projects().map(frame => frame.url()));
  await begin();
  const isNew = () => app.projects().find(frame => !before.has(frame.url()));
  const project = await waitFor(isNew, 'the project’s page', PATIENCE);
  // The frame can be there before its scripts have run. Until `kvxStores` exists, evaluating
  // throws, and the `catch` turns that into another try.
  await waitFor(() => project.evaluate(stores).catch(() => undefined), 'the project', PATIENCE);
  return project;
}

/** Opens a project tab as the tab bar does. */
async function openTab(app: App, request: object = {}): Promise<Frame> {
  const home = await app.view('home');
  return nextProject(app, () =>
    home.evaluate(data => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', data), request),
  );
}
const openFile = (app: App, path: string) =>
  openTab(app, { serializedUrl: JSON.stringify({ path, name: 'plan.kvx' }), type: 'local', addNewTab: true });

const draw = (project: Frame, x: number) =>
  project.evaluate(async left => {
    const record = { type: 'RECT', x: left, y: 20, width: 30, height: 20, scale: { x: 1, y: 1 } };
    QCanvasManager.canvas.importDisplayJSON([record]);
  }, x);

/**
 * 800 × 800 pixels of three bytes are 1 920 000 bytes, or 2 560 000 characters as base64: more
 * than the 2 097 152 bytes of the small disk.
 */
const SIDE = 800;
/** Noise, which no format makes smaller: two megabytes. */
const noise = await sharp(randomBytes(SIDE * SIDE * 3), { raw: { width: SIDE, height: SIDE, channels: 3 } })
  .png()
  .toBuffer();
const drawPicture = (project: Frame, x: number) =>
  project.evaluate(
    (left, base64) => {
      const record = { type: 'BITMAP', x: left, y: 20, width: 30, height: 20, scale: { x: 1, y: 1 }, base64 };
      QCanvasManager.canvas.importDisplayJSON([record]);
    },
    x,
    `data:image/png;base64,${noise.toString('base64')}`,
  );

/**
 * Rounded, so that a tiny error in a stored number doesn't count: an `x` of 29.98 becomes 30.
 */
const placeOf = ({ type, x, y, width, height }: Record<string, any>) =>
  [type, ...[x, y, width, height].map(value => Math.round(value))].join(' ');
const places = async (project: Frame) =>
  (await project.evaluate(() => kvxStores.editor.canvas!.exportCanvasJSON({ texture: false }))).map(
    placeOf,
  ) as string[];
/** The open project with these elements. */
async function findProject(app: App, wanted: string[]): Promise<Frame | undefined> {
  for (const frame of app.projects()) {
    // A lost frame may never answer, so each is given three seconds. An error counts as an empty
    // drawing and silence as undefined, and only silence leads to a new connection.
    const silence = new Promise<undefined>(done => setTimeout(done, 3000));
    const found = await Promise.race([places(frame).catch(() => []), silence]);
    if (found?.join() === wanted.join()) return frame;
    // The driver sometimes loses a frame that changes its process; a new connection knows it.
    if (!found) {
      await app.connect();
      return undefined;
    }
  }
  return undefined;
}
/**
 * What `draw(project, 10)` leaves is `RECT 10 20 30 20`. The lists put the newest element first,
 * so a rectangle at 20 and then one at 70 read as 70, 20.
 */
const rectangle = (x: number) => `RECT ${x} 20 30 20`;
const picture = (x: number) => `BITMAP ${x} 20 30 20`;
/**
 * Throws when the file is empty or cut off, so each use also proves that the file is whole JSON.
 */
const placesIn = (file: string): string[] => JSON.parse(readFileSync(file, 'utf8')).canvas[0].displays.map(placeOf);

const save = (project: Frame) => project.evaluate(() => kvxStores.project.projectSave());
/** Saves where the user would have chosen in the dialog. */
async function saveAs(project: Frame, file: string): Promise<void> {
  writeFileSync(file, '');
  await project.evaluate(path => kvxStores.project.updatePath(path), file);
  // Success is part of this helper; cases that expect a failure call `save` themselves.
  expect(await save(project)).toBe(true);
}

/** A disk of two megabytes, where this user may make one. */
function makeSmallDisk(): string | undefined {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-disk-'));
  try {
    // `mount` ends with an error for a user who lacks the right to it, and that throws here. The
    // folder is then removed, and the case that needs the disk is skipped.
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=2m', 'tmpfs', folder], { stdio: 'ignore' });
    return folder;
  } catch {
    rmSync(folder, { recursive: true });
    return undefined;
  }
}

describe('a project', () => {
  let smallDisk: string | undefined;
  let dataFolder: string;
  let folder: string;
  let app: App;

  beforeAll(async () => {
    dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-project-'));
    folder = join(dataFolder, 'designs');
    mkdirSync(folder);
    // Node reads this variable when a process starts, so it has to be set before `App.start`. The
    // path is absolute, so it holds whatever folder a process runs in.
    vi.stubEnv('NODE_OPTIONS', `--import=${resolve('tests/helpers/hold-saves.mjs')}`);
    app = await App.start({ dataFolder });
    await app.resize(1440, 900);
    await app.launched();
  });
  afterAll(async () => {
    vi.unstubAllEnvs();
    await app.close();
    rmSync(dataFolder, { recursive: true, force: true });
    if (!smallDisk) return;
    // The app is closed before this, since a disk in use can't be unmounted, and the folder can go
    // only once nothing is mounted on it.
    execFileSync('umount', [smallDisk]);
    rmSync(smallDisk, { recursive: true });
  });

  it('is drawn, undone, saved and opened again', async () => {
    const project = await openTab(app);
    await draw(project, 10);
    await draw(project, 90);
    await project.evaluate(() => kvxStores.operation.undo());
    expect(await places(project)).toEqual([rectangle(10)]);
    const file = join(folder, 'plan.kvx');
    await saveAs(project, file);
    expect(placesIn(file)).toEqual([rectangle(10)]);
    expect(await places(await openFile(app, file))).toEqual([rectangle(10)]);
  });

  it('opens where it lies when its file is dropped on another one', async () => {
    const file = join(folder, 'dropped.kvx');
    copyFileSync(join(folder, 'plan.kvx'), file);
    const input = await app.page.createCDPSession();
    const data = { items: [], files: [file], dragOperationsMask: 1 };
    const dropped = await nextProject(app, async () => {
      for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
        await input.send('Input.dispatchDragEvent', { type, x: 900, y: 500, data });
    });
    // The stores may exist before the drawing is loaded, so the first element is waited for before
    // the comparison.
    await waitFor(async () => (await places(dropped).catch(() => [])).length, 'the drawing', PATIENCE);
    expect(await places(dropped)).toEqual([rectangle(10)]);
    expect(await dropped.evaluate(() => kvxStores.project.path)).toBe(file);
  }, 180_000);

  it('gives copies to another one, which lie where they were', async () => {
    const from = await openTab(app);
    const maker = new Maker(app, from);
    await draw(from, 30);
    await drawPicture(from, 150);
    await maker.mouse.click([900, 700]);
    await maker.keys('Control+a');
    await maker.keys('Control+c');
    // Reading the clipboard fails while the page has no focus, and that counts as not yet copied.
    // Pasting has to wait until the HTML is there.
    const isCopied = async () => (await navigator.clipboard.read())[0]?.types.includes('text/html');
    await waitFor(() => from.evaluate(isCopied).catch(() => false), 'the copy', PATIENCE);

    const to = await openTab(app);
    await maker.mouse.click([900, 700]);
    await maker.keys('Control+v');
    await waitFor(async () => (await places(to)).length === 2, 'the copies', PATIENCE);
    expect(await places(to)).toEqual([picture(150), rectangle(30)]);
  }, 240_000);

  it('is saved when its tab is closed, and opens after the next start', async () => {
    const file = join(folder, 'closed.kvx');
    const project = await openTab(app);
    await draw(project, 20);
    await saveAs(project, file);
    // Drawn after the save, so that closing the tab meets a change that isn't in the file yet.
    await draw(project, 70);
    const id: string = await project.evaluate(() => kvxStores.project.projectID);
    const bar = await app.view('common');
    const maker = new Maker(app, bar);
    // An attribute selector, because an id that begins with a digit can't simply be written after
    // `#`.
    await maker.click(`[id="${id}"] .nav-tab__mark`);
    await maker.press('Save to computer');
    const address = project.url();
    await waitFor(() => !app.projects().some(frame => frame.url() === address), 'the end of the tab', PATIENCE);
    expect(placesIn(file)).toEqual([rectangle(70), rectangle(20)]);
    expect(readdirSync(join(dataFolder, 'kvx/temp_project'))).not.toContain(id);

    await app.close();
    app = await App.start({ dataFolder, args: [file] });
    await app.launched();
    // Projects of other tests were open until now.
    await new Maker(app, await app.view('common')).press('Discard');
    await waitFor(() => findProject(app, [rectangle(70), rectangle(20)]), 'the project', PATIENCE);
  }, 300_000);

  it('loses nothing when the disk is full', async ({ skip }) => {
    smallDisk = makeSmallDisk();
    if (!smallDisk) return skip('Only an administrator can make a small disk.');
    const file = join(smallDisk, 'plan.kvx');
    const filler = join(smallDisk, 'filler');
    const project = await openTab(app);
    await draw(project, 20);
    await saveAs(project, file);
    const { bavail, bsize } = statfsSync(smallDisk);
    writeFileSync(filler, Buffer.alloc(bavail * bsize));
    await draw(project, 70);
    expect(await save(project)).toBe(false);
    // The beginning of the file would find room.
    truncateSync(filler, (bavail - 1) * bsize);
    expect(await save(project)).toBe(false);
    await drawPicture(project, 120);
    expect(await save(project)).toBe(false);
    // The failed saves must leave the old file whole, no half-written one beside it, and the
    // drawing in the page as it was.
    expect(placesIn(file)).toEqual([rectangle(20)]);
    expect(readdirSync(smallDisk).sort()).toEqual(['filler', 'plan.kvx']);
    const all = [picture(120), rectangle(70), rectangle(20)];
    expect(await places(project)).toEqual(all);

    const elsewhere = join(folder, 'rescued.kvx');
    await saveAs(project, elsewhere);
    expect(placesIn(elsewhere)).toEqual(all);

    await app.saveInto(smallDisk);
    const another = await openTab(app);
    await draw(another, 20);
    expect(await save(another)).toBe(false);
    const isTold = () => document.body.innerText.includes('could not be saved');
    await waitFor(() => another.evaluate(isTold), 'the message');
  }, 240_000);

  it('comes back with its last edit when everything is killed in the middle of a save', async () => {
    const project = await openTab(app);
    const file = join(folder, 'killed.kvx');
    await draw(project, 40);
    await drawPicture(project, 200);
    await saveAs(project, file);
    const before = placesIn(file);
    await draw(project, 120);
    const after = await places(project);
    const id = await project.evaluate(() => kvxStores.project.projectID);
    // Killing sooner would prove nothing: the last edit can only come back once it is in the
    // recovery copy.
    await waitFor(() => hasUnsavedCopy(app, id), 'the recovery copy', PATIENCE);
    const processes = await app.processes();
    writeFileSync(`${file}.held`, '');
    // Not awaited here, since the kill is meant to interrupt it. The `catch` is attached at once,
    // or the rejection that follows would go unhandled and fail the run.
    const saving = save(project).catch(() => undefined);
    // The `.part` file shows that writing has begun, while `killed.kvx` must still hold what was
    // saved last.
    await waitFor(() => readdirSync(folder).some(name => name.endsWith('.part')), 'the middle of the save', PATIENCE);
    // The list was fetched earlier, as a dead app can't be asked. `SIGKILL` gives a process no
    // time to tidy up and doesn't reach its children, so each one is killed by itself.
    for (const pid of [app.host.pid!, ...processes]) {
      try {
        process.kill(pid, 'SIGKILL');
      } catch {
        // It went with another one.
      }
    }
    await app.exited();
    await app.browser.disconnect();
    await saving;
    expect(placesIn(file)).toEqual(before);

    app = await App.start({ dataFolder });
    await new Maker(app, await app.view('common')).press('Recover');
    // `after` holds the rectangle at 120, which never got into the file.
    const restored = await waitFor(() => findProject(app, after), 'the restored project', 2 * PATIENCE);
    const state = await restored.evaluate(() => {
      const { project: store } = kvxStores;
      return { name: store.projectName, type: store.fileType };
    });
    expect(state).toEqual({ name: expect.stringContaining('_recovered'), type: 'cache' });
  }, 300_000);
});
