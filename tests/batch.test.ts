/*
 * Takes batch work through the real app along fixed paths, with a simulated machine on the cable.
 * The first test burns a series piece by piece and reloads the page in between; the second imports
 * a table from three kinds of archive, edits it, kills the app and lays the pieces out after a new
 * start; the third measures in the page how contents fit their places. The app and its driver are
 * module variables that are replaced after a reload or restart, so helpers have to read them at
 * each call. The tests build on one app and run in the order in which they stand.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { addVariables, drawBadge, importArchive, readTable } from './helpers/batch-wizard';
import { fillPlaces } from './helpers/fill-places';
import { Maker } from './helpers/maker';
import { rar, sevenZip, sheet, zip, type Packed } from './helpers/pack';

/**
 * Ten names, many with letters beyond ASCII, which have to survive as cells and as file names in
 * the archives. The second one is the row that writeName changes.
 */
const NAMES = ['Anna', 'Björn', 'Chloé', 'Đorđe', 'Ümit', 'Fatou', 'Gwen', 'Hana', 'Íris', 'Jörg'];

const machine = new SimulatedMachine({ speed: 200, name: 'Workshop' });
const cable = new SerialSide(machine);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-batch-'));
/**
 * Kept across the restart, so the app begun after the crash finds the data of the killed one.
 */
const dataFolder = join(folder, 'data');
let app: App;
let maker: Maker;

/**
 * Replaces the app only. A driver made earlier still belongs to the old one, so the caller has to
 * make a new maker afterwards.
 */
async function begin(...args: string[]): Promise<void> {
  app = await App.start({ dataFolder, args });
  await app.resize(1440, 900);
  await app.launched();
}

beforeAll(async () => {
  await cable.plug();
  // Has to be set before the app starts, since a process gets its environment at its start.
  process.env.LOOMWORK_SERIAL_PORTS = cable.folder;
  await begin();
  maker = await Maker.begin(app);
  await maker.connect('Workshop');
}, 180_000);
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Gives the unfinished image, so that the caller picks PNG or JPEG. The red differs with the
 * index, up to 180 for the ten names.
 */
const photoOf = (index: number) =>
  sharp({ create: { width: 60, height: 80, channels: 3, background: { r: index * 20, g: 90, b: 120 } } });

const table = () => readTable(maker);

/**
 * Compares rows and cells in their exact order. If the wait fails, the table is read once more and
 * added to the message, which otherwise wouldn't tell what was there instead.
 */
const rowsAre = (wanted: string[][]) =>
  waitFor(async () => JSON.stringify(await table()) === JSON.stringify(wanted), 'the table').catch(async error => {
    throw new Error(`${error.message} ${JSON.stringify(await table())}`);
  });

/** Of each canvas: its groups, and its texts in the order in which they were made. */
const canvasesNow = () =>
  maker.project.evaluate(() => {
    const { QCanvasManager } = globalThis as any;
    return [...QCanvasManager.canvasList.values()].map((canvas: any) => {
      // Groups are counted by their distinct "g-" tags, so several elements of one piece count
      // once; elements without a text add nothing to the texts.
      const elements: any[] = canvas.getInteractiveElements().sort((one: any, other: any) => one.zOrder - other.zOrder);
      const tags = elements.map(({ groupTag }) => groupTag).filter(tag => tag?.startsWith('g-'));
      return { groups: new Set(tags).size, texts: elements.flatMap(({ text }) => text ?? []) as string[] };
    });
  });

/** The project's page comes back with what it has kept. */
async function reload(): Promise<void> {
  // Each loading of a page has its own time origin, so a changed one proves that the new page
  // answers and not the old one.
  const bornAt = () => maker.project.evaluate(() => performance.timeOrigin);
  const before = await bornAt();
  // The reload can cut off the very call that asks for it; that failure is expected and dropped.
  await maker.project.evaluate(() => location.reload()).catch(() => undefined);
  const isNew = async () => {
    await app.connect();
    maker = await Maker.of(app);
    return (await bornAt()) !== before;
  };
  await waitFor(isNew, 'the new page');
}

/** Into the second row. */
async function writeName(name: string): Promise<void> {
  // The second row after the head, and its last cell: the name's column in both tables used here.
  await maker.doubleClick('.batch-table .is-head + * + * [role=gridcell]:last-child');
  await maker.type(name);
  await maker.keys('Enter');
}

it('makes a piece of each row, one after another, also when the page is loaded anew', async () => {
  await drawBadge(maker, `data:image/png;base64,${(await photoOf(3).png().toBuffer()).toString('base64')}`);
  await maker.press('Laser flatbed');
  await maker.press('Different design – batch processing');
  await maker.press('Associate data');
  await addVariables(maker, ['name']);
  await maker.press('Next');
  await rowsAre([['Name']]);
  await maker.press('Add');
  await rowsAre([['Name'], ['Name']]);
  await writeName('A much longer one');
  await rowsAre([['Name'], ['A much longer one']]);
  // The keys stay in their column, also when the preview shows the template's own text again.
  await maker.keys('ArrowUp');
  await new Promise(done => setTimeout(done, 1000));
  await maker.keys('F2');
  await waitFor(() => maker.project.$('.is-selected .batch-text-field'), 'the field of the first row');
  await maker.keys('Escape');
  await maker.press('Confirm');

  const burns: number[] = [];
  const pictures: string[] = [];
  for (const row of [1, 2]) {
    await maker.sees(`Next piece: row ${row}. Finished: ${row - 1} of 2.`);
    // Slow enough that the first job is still running while the page already offers row 2 with
    // none finished; the speed goes up again below to end it.
    machine.head.speed = 5;
    await maker.start();
    if (row === 1) {
      // Whoever prepares the next piece meanwhile doesn't get the same one again.
      await maker.press('Minimize');
      // A job's first minimising tells where it is found.
      await maker.press('Got it', await app.view('common'));
      await maker.sees('Next piece: row 2. Finished: 0 of 2.');
    }
    machine.head.speed = 200;
    await maker.sees(row === 1 ? 'Next piece: row 2. Finished: 1 of 2.' : 'Processing complete');
    burns.push(machine.head.record.burns().length);
    const picture = await maker.project.evaluate(() => ext.taskManager.getTask(ext.deviceInfo.snCode).preview);
    // Read at once and kept as text, so that the previews of both rows can be compared later.
    pictures.push(readFileSync(join(dataFolder, 'kvx', picture), 'base64'));
    // Reloading after the first piece shows that the count of finished rows outlasts the page.
    if (row === 1) await reload();
    else await maker.press('OK');
  }
  // One more is only that one, and whatever is mended comes again.
  await maker.sees('Next piece: row 1. Finished: 2 of 2.');
  await maker.press('Associate data');
  await maker.press('Next');
  await maker.press('Add');
  // Add made a third row, but this goes into the second, which was burnt already. Changed, it
  // counts as not done: row 1 remains finished, so 1 of 3, and row 2 is next.
  await writeName('Late');
  await maker.press('Confirm');
  await maker.sees('Next piece: row 2. Finished: 1 of 3.');
  // The second text has far more letters than "Name", so it takes clearly more burns; equal
  // numbers would mean that the same piece was made twice.
  expect(burns[1]).toBeGreaterThan(burns[0] * 1.5);
  // What the list of jobs shows of them.
  expect(pictures[1]).not.toBe(pictures[0]);
  // The template itself is as it was.
  expect((await canvasesNow())[0].texts).toEqual(['Name']);
}, 240_000);

it('fills badges from a table, corrects one, and lays them out on three canvases after a crash', async () => {
  maker = await Maker.begin(app);
  const photo = (await photoOf(5).png().toBuffer()).toString('base64');
  await drawBadge(maker, `data:image/png;base64,${photo}`);
  await maker.press('Batch design');
  // The largest element is a variable already; here the other two are wanted.
  await addVariables(maker, ['photo', 'name']);
  await maker.press('Next');
  await waitFor(async () => (await table())[0]?.join() === 'picture,Name', 'the template’s row');

  // Only one of the two tables has the template's headings, and that one has to be taken. Its
  // picture cells say just "Anna", which has to find Fotos/Anna.JPG without folder or ending.
  const files: Packed = {
    'orders.xlsx': sheet([['Price'], ['7,50 €']]),
    'people.xlsx': sheet([['Image_1', 'Text_1'], ...NAMES.map(name => [name, name])]),
  };
  for (const [index, name] of NAMES.entries()) files[`Fotos/${name}.JPG`] = await photoOf(index).jpeg().toBuffer();
  const kinds = { '7z': sevenZip(files), rar: rar(files), zip: await zip(files) };
  for (const [kind, content] of Object.entries(kinds)) {
    // The dot in the name makes sure that only the last part counts as the kind.
    const path = join(folder, `people v1.2.${kind}`);
    writeFileSync(path, content);
    await importArchive(maker, path);
    await rowsAre(NAMES.map(name => ['picture', name]));
    // Without the undo, the rows of the previous archive would satisfy the next check even if
    // nothing was imported. The last import stays for the steps below.
    if (kind !== 'zip') await maker.press('Undo');
  }

  // One press of Escape asks, and the next one leaves everything as it is.
  const asks = () => maker.project.evaluate(() => document.querySelector('.n-dialog')?.checkVisibility() === true);
  await maker.keys('Escape');
  await waitFor(asks, 'the question');
  // The question has to stay: a single press must not both open and dismiss it.
  await new Promise(done => setTimeout(done, 500));
  expect(await asks()).toBe(true);
  await maker.keys('Escape');
  await waitFor(async () => !(await asks()), 'the end of the question');
  expect(await table()).toHaveLength(NAMES.length);

  // A copy, so NAMES still holds what the undo has to bring back.
  const corrected = NAMES.with(1, 'Björk');
  await writeName('Björk');
  await rowsAre(corrected.map(name => ['picture', name]));
  // Whoever types on writes into the next row.
  await maker.type('Zoë');
  await maker.keys('Enter');
  await rowsAre(corrected.with(2, 'Zoë').map(name => ['picture', name]));
  // Each undo takes back one cell, first Zoë and then Björk. The single redo afterwards restores
  // only Björk, which is the table that gets saved.
  await maker.keys('Control+z');
  await rowsAre(corrected.map(name => ['picture', name]));
  await maker.keys('Control+z');
  await rowsAre(NAMES.map(name => ['picture', name]));
  await maker.press('Redo');
  await maker.press('Close');
  // Of the question.
  await maker.press('Save');
  await maker.sees('Process');

  await app.saveInto(folder);
  await maker.project.evaluate(() => kvxStores.project.projectSave());
  const file = await waitFor(() => readdirSync(folder).find(name => name.endsWith('.kvx')), 'the project’s file');
  // Leaves the app no chance to save or tidy up, so what comes back can only be what was written
  // before.
  app.host.kill('SIGKILL');
  await app.exited();
  await app.close();

  await begin(join(folder, file));
  // The other tab was never saved.
  await new Maker(app, await app.view('common')).press('Discard');
  maker = await Maker.of(app);
  await maker.press('Batch design');
  await maker.press('Next');
  await rowsAre(corrected.map(name => ['picture', name]));
  await maker.press('Next');
  await maker.choose('.batch-arrange', 'New canvas');
  await maker.fill('.batch-arrange input[aria-label="Row spacing"]', '300');
  await maker.keys('Enter');
  await maker.sees('outside the processing area');
  await maker.fill('.batch-arrange input[aria-label="Number of canvases"]', '3');
  await maker.keys('Enter');
  await waitFor(
    () => maker.project.evaluate(() => document.querySelectorAll('.batch-sheets img').length === 3),
    'three canvases',
  );
  await maker.press('Save');
  // Both have to hold, the wizard gone and four canvases there: the template's and three new ones.
  // Undefined keeps the wait going.
  const canvases = await waitFor(async () => {
    if (await maker.project.$('.batch-frame')) return undefined;
    const found = await canvasesNow();
    return found.length === 4 ? found : undefined;
  }, 'the new canvases');
  // The template has no groups; ten pieces on three canvases make 4, 3 and 3. Read canvas after
  // canvas, the texts follow the rows.
  expect(canvases.map(({ groups }) => groups)).toEqual([0, 4, 3, 3]);
  expect(canvases.slice(1).flatMap(({ texts }) => texts)).toEqual(corrected);
}, 300_000);

it('puts a picture and a drawing as it is exactly into their place, however it is turned, fitted and masked', async () => {
  const { count, error, looks } = await maker.project.evaluate(fillPlaces);
  // The number guards the other two checks, which would say little if only some of the cases had
  // run.
  expect(count).toBe(180);
  expect(looks).toEqual(['evenodd ff0000 2.000']);
  // Leaves room for rounding in the arithmetic, not for a visible shift.
  expect(error).toBeLessThan(1e-6);
});
