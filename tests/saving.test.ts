import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { waitFor } from './app';
import { handFiles } from './helpers/hand-files';
import { canMount, LyingDrive } from './helpers/lying-drive';
import { Maker } from './helpers/maker';
import { hasDrawingInCopy, hasUnsavedCopy } from './helpers/recovery-copy';

const NAME = 'Untitled.kvx';
const folder = mkdtempSync(join(tmpdir(), 'loomwork-saving-'));
let maker: Maker;
let shapes = 0;

beforeAll(async () => {
  maker = await Maker.start();
}, 180_000);
afterAll(async () => {
  await maker?.app.close();
  rmSync(folder, { recursive: true, force: true });
});

const draw = () => maker.draw(`M${++shapes * 30} 0h20v20z`);
const shapesIn = (text: string) => {
  try {
    const { canvas } = JSON.parse(text) as { canvas: { displays: unknown[] }[] };
    return canvas[0].displays.length;
  } catch {
    return 0;
  }
};
/** Answers the dialog with this folder. */
const saveInto = async (target: string) => {
  await maker.app.saveInto(target);
  await maker.keys('Control+Shift+s');
};
const isSaved = async (read: () => Promise<string>) => {
  await waitFor(async () => shapesIn(await read().catch(() => '')) === shapes, `${shapes} shapes in the file`);
  await waitFor(() => maker.project.evaluate(() => kvxStores.project.status !== 'saving'), 'the end of the save');
};

it('asks before it replaces what another program has written', async () => {
  const [first, second] = ['first', 'second'].map(name => join(folder, name));
  for (const place of [first, second]) mkdirSync(place);
  await draw();
  await saveInto(first);
  const file = join(first, NAME);
  await isSaved(() => readFile(file, 'utf8'));
  writeFileSync(file, 'of another program');
  await draw();
  await maker.app.saveInto(second);
  await maker.keys('Control+s');
  await maker.sees('has been changed elsewhere');
  await maker.app.look('changed elsewhere');
  await maker.press('Save as…');
  await isSaved(() => readFile(join(second, NAME), 'utf8'));
  expect(readFileSync(file, 'utf8')).toBe('of another program');
});

it('opens what the next stick has in the place of the one before, and each once', { timeout: 180_000 }, async () => {
  const { app } = maker;
  const tag = JSON.parse(readFileSync(join(folder, 'second', NAME), 'utf8')) as {
    canvas: { displays: unknown[] }[];
  };
  const stick = join(folder, 'stick');
  const path = join(stick, 'keyring.kvx');
  const plugIn = (count: number) => {
    rmSync(stick, { recursive: true, force: true });
    mkdirSync(stick);
    tag.canvas[0].displays.length = count;
    writeFileSync(path, JSON.stringify(tag));
  };
  const home = await app.view('home');
  const open = () =>
    home.evaluate(
      serializedUrl => HxApi.postMessageToMain('COMMON_VIEW:PrepareAddNewTab', { serializedUrl, type: 'local' }),
      JSON.stringify({ path, name: 'keyring.kvx' }),
    );
  const pupils: Maker[] = [];
  for (const paths of [2, 1]) {
    plugIn(paths);
    const before = new Set(app.projects().map(frame => frame.url()));
    await open();
    const pupil = await Maker.of(app, before);
    await pupil.shows({ paths });
    const status = () => pupil.project.evaluate(() => HxApi.postMessageToMain('COMMON_VIEW:GetTabInfo'));
    await waitFor(async () => (await status()).status === 'loaded', 'the end of loading');
    pupils.push(pupil);
  }
  const count = app.projects().length;
  await pupils[0].show();
  await open();
  const isInFront = () => pupils[1].project.evaluate(() => document.hasFocus());
  await waitFor(isInFront, 'the project of this stick');
  expect(app.projects()).toHaveLength(count);
  await maker.show();
});

describe.runIf(canMount)('On a drive of its own moods', () => {
  let drive: LyingDrive;
  beforeAll(async () => {
    drive = await LyingDrive.plugIn();
    await saveInto(drive.folder);
    await isSaved(onDrive);
  });
  afterAll(() => drive.pull());
  const onDrive = async () => Buffer.from((await drive.files()).get(NAME) ?? []).toString();

  it.each([
    ['full', 'The disk is full.'],
    ['read-only', 'Nothing may be written there.'],
  ] as const)('says that it is %s, and leaves the file as it was', async (mood, reason) => {
    await draw();
    await drive.feel(mood);
    await maker.keys('Control+s');
    await maker.sees(reason);
    await maker.app.look(mood);
    expect(shapesIn(await onDrive())).toBe(shapes - 1);
    await drive.feel('well');
    await maker.keys('Control+s');
    await isSaved(onDrive);
  });

  it('saves in another place while it doesn’t answer, and stays there', async () => {
    const place = join(folder, 'awake');
    mkdirSync(place);
    await draw();
    await drive.feel('silent');
    await maker.keys('Control+s');
    await maker.sees('does not answer yet');
    await maker.app.look('silent');
    await saveInto(place);
    const inPlace = () => readFile(join(place, NAME), 'utf8');
    await isSaved(inPlace);
    await drive.feel('well');
    await draw();
    await maker.keys('Control+s');
    await isSaved(inPlace);
  });

  it('saves again while the place that was chosen doesn’t answer', async () => {
    await draw();
    await drive.feel('silent');
    await saveInto(drive.folder);
    // Nobody has answered a dialog sooner.
    await new Promise(done => setTimeout(done, 5000));
    await maker.keys('Control+s');
    const inPlace = () => readFile(join(folder, 'awake', NAME), 'utf8');
    await isSaved(inPlace);
    await drive.feel('well');
  });

  it('closes a project whose drive doesn’t answer, and offers its changes again', { timeout: 180_000 }, async () => {
    const { app } = maker;
    await saveInto(drive.folder);
    await isSaved(onDrive);
    await draw();
    await drive.feel('silent');
    await maker.keys('Control+w');
    await maker.press('Save to computer', await app.view('common'));
    await maker.sees('Close the project anyway?');
    await app.look('closing waits');
    await maker.press('Close');
    const { id } = maker;
    const url = maker.project.url();
    await waitFor(() => !app.frames().some(frame => frame.url() === url), 'the end of the tab');
    expect(await hasUnsavedCopy(app, id)).toBe(true);
    expect(await hasDrawingInCopy(app, id)).toBe(true);
    maker = await Maker.begin(app);
  });
});

it('names a dropped project that is damaged', async () => {
  const file = join(folder, 'Broken box.kvx');
  writeFileSync(file, '{"canvas": [');
  const known = new Set(maker.app.projects().map(frame => frame.url()));
  await handFiles(maker.project, 'drop', file);
  const opened = await waitFor(() => maker.app.projects().find(frame => !known.has(frame.url())), 'its tab');
  const page = await maker.app.view(new URL(opened.url()).hostname.split('.')[0]);
  await new Maker(maker.app, page).sees('Broken box.kvx\nIt is damaged, or no project.');
});
