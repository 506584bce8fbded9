/*
 * Drives the real app with random designs and tables and checks the outcome against a table known
 * beforehand. The first test draws a template, fills the batch wizard from an archive and compares
 * the pieces on the canvases with the rows. The second one burns a series row by row on the
 * simulated machine, disturbs each job while it is prepared, and counts the outlines burnt at each
 * power. Both share one app, one machine and one folder, set up once, so each test first brings
 * the canvases into the state it needs. A round draws its choices from one random source, while
 * pauses and polling keep the presses close to those of a hasty person.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { type App, waitFor } from './app';
import { addVariables, importArchive, readTable } from './helpers/batch-wizard';
import { Maker } from './helpers/maker';
import { sheet, zip, type Packed } from './helpers/pack';
import { inRandomRounds, limitOf, type Random } from './helpers/random';
import { beginSeries, countOutlines, goToCanvas, newPower, setPowers, TEXTS } from './helpers/series';
import { makeTable, writeAsPeopleDo, writeText } from './helpers/tables';

/** Random designs and tables, filled by somebody in haste, and the pieces read back against the table. */

const machine = new SimulatedMachine({ speed: 500, name: 'Workshop' });
const cable = new SerialSide(machine);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-tables-'));
let app: App;
let maker: Maker;
/** The data address of each photo. */
const photos: string[] = [];

// Red and width differ from photo to photo, so each has a data address of its own and a picture in
// the wrong piece shows up. With twelve photos red ends at 11 * 20 = 220, within the 255 that a
// channel can hold; more than thirteen would leave that range.
beforeAll(async () => {
  for (let i = 0; i < 12; i++) {
    const background = { r: i * 20, g: 90, b: 120 };
    const photo = sharp({ create: { width: 20 + i, height: 30, channels: 3, background } });
    photos.push(`data:image/png;base64,${(await photo.png().toBuffer()).toString('base64')}`);
  }
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Workshop');
}, 180_000);
// The app is missing if the start failed, hence the question mark; cable, machine and folder exist
// from the moment the module is loaded.
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
  rmSync(folder, { recursive: true, force: true });
});

// ---- designs

interface Design {
  /**
   * Ids of the text variables. Each id is also the text that the template shows, which is how the
   * test recognises the template's row.
   */
  texts: string[];
  pictures: string[];
  /**
   * Ids of plain rectangles that are no variables. Only their number matters later: each piece has
   * to hold as many.
   */
  shapes: string[];
}
/**
 * Texts come before pictures here, in namesOf and in the table's columns. expectPieces pairs cell
 * i with variable i, so a different order in one place would mix up the columns.
 */
const variablesOf = ({ texts, pictures }: Design) => [...texts, ...pictures];
/**
 * Numbers start at 1 for each kind: two texts and one picture give Text_1, Text_2, Image_1.
 */
const namesOf = ({ texts, pictures }: Design) => [
  ...texts.map((_, i) => `Text_${i + 1}`),
  ...pictures.map((_, i) => `Image_${i + 1}`),
];

/** On an empty canvas, the only one. */
async function draw(random: Random): Promise<Design> {
  // No variable of an earlier round comes back.
  const name = (kind: string) => `${kind}${random.below(1e9)}`;
  // One text at least, because the first cell of the table is compared with it.
  const design: Design = { texts: [name('text')], pictures: [], shapes: [] };
  while (random.chance()) design.texts.push(name('text'));
  while (random.chance()) design.pictures.push(name('photo'));
  // A function and not an object, so that each element gets a place and an angle of its own.
  const shared = () => ({ x: random.between(0, 90), y: random.between(0, 90), angle: random.pick([0, 0, 30, 90]) });
  const records: object[] = [
    ...design.texts.map(id => ({ ...shared(), id, type: 'TEXT', text: id, style: { fontSize: 20 } })),
    ...design.pictures.map(id => ({ ...shared(), id, type: 'BITMAP', base64: photos[0] })),
  ];
  // This function runs inside the page and sees nothing of the test's variables, so the records go
  // in as an argument. Fonts are awaited before the import, which needs them for the texts.
  await maker.project.evaluate(async added => {
    const { QCanvasManager, fontManager, kvxStores } = globalThis as any;
    const { editor } = kvxStores;
    // All visible canvases but the first go. The filtered list is a copy, so removing canvases
    // doesn't disturb the loop over it.
    const others = editor.canvasList.filter((entry: any) => !entry.hidden).slice(1);
    for (const { id } of others) await editor.editorRemoveCanvas({ id });
    const { canvas } = QCanvasManager;
    canvas.removeElements('all', true);
    await fontManager.preloadFontAndGlyphsForObjs(added);
    const look = { layerTag: '#00befe', layerColor: '#00befe', scale: { x: 1, y: 1 } };
    // The record is spread last, so its own fields win over the common look and size.
    canvas.importDisplayJSON(added.map(record => ({ ...look, originWidth: 20, originHeight: 30, ...record })));
    canvas.clearSelected();
  }, records);
  return design;
}

/** Another shape, or one less. */
async function change(design: Design, random: Random): Promise<void> {
  // The oldest shape goes, if there is one. With an empty list shift() gives undefined and a shape
  // is added instead, so the first call of a round always adds.
  const gone = random.chance() ? design.shapes.shift() : undefined;
  const id = `shape${random.below(1e9)}`;
  if (!gone) design.shapes.push(id);
  const shape = { id, type: 'RECT', x: random.between(0, 90), y: random.between(0, 90), width: 20, height: 9 };
  // The list in the design is changed already; the page has to follow with the same removal or
  // addition, or the expected number of shapes would be wrong.
  await maker.project.evaluate(
    (old, added) => {
      const { canvas } = QCanvasManager;
      const look = { layerTag: '#00befe', layerColor: '#00befe', scale: { x: 1, y: 1 } };
      if (old) canvas.removeElements([old], true);
      else canvas.importDisplayJSON([{ ...look, ...added }]);
      canvas.clearSelected();
    },
    gone,
    shape,
  );
}

// ---- tables

async function pack(design: Design, rows: readonly string[][], random: Random): Promise<string> {
  const table = writeAsPeopleDo(namesOf(design), rows, random);
  const files: Packed = random.chance() ? { 'table.xlsx': sheet(table) } : { 'table.csv': writeText(table, random) };
  // The part after the comma is the picture itself. The name has to match the cells: a cell that
  // says "photo 3" means photos[3].
  for (const [i, photo] of photos.entries()) files[`photo ${i}.png`] = Buffer.from(photo.split(',')[1], 'base64');
  const path = join(folder, `${random.seed}.zip`);
  writeFileSync(path, await zip(files));
  return path;
}

// ---- pieces

interface Piece {
  /** By the variable's id: the text, or the picture's address. */
  contents: Record<string, string>;
  shapes: number;
}

/** In the order in which they were made. */
const readPieces = () =>
  maker.project.evaluate(() => {
    const { canvasList } = QCanvasManager;
    return [...canvasList.values()].flatMap(canvas => {
      const pieces = new Map<string, Piece>();
      // Sorting by zOrder gives the order of making within a canvas, and the Map keeps its keys in
      // the order of first insertion, so the pieces come out in the order of the rows.
      const records: any[] = canvas.exportCanvasJSON().sort((one: any, other: any) => one.zOrder - other.zOrder);
      for (const { id, groupTag, sourceId, text, base64 } of records) {
        // Elements without a sourceId, such as those drawn for the template, are not part of a
        // piece.
        if (!sourceId) continue;
        // An element that stands alone has no group and is a piece by itself.
        const key = groupTag || id;
        const piece = pieces.get(key) ?? { contents: {}, shapes: 0 };
        pieces.set(key, piece);
        if (text ?? base64) piece.contents[sourceId] = text ?? base64;
        else piece.shapes++;
      }
      return [...pieces.values()];
    });
  });

/**
 * An empty cell leaves its variable out altogether. For the variables a and b, the row "Ann", ""
 * gives only a: "Ann", and "photo 3" becomes the address in photos[3].
 */
function expectPieces(design: Design, rows: readonly string[][]): Piece[] {
  const contentOf = (cell: string) => (cell.startsWith('photo ') ? photos[Number(cell.slice(6))] : cell);
  return rows.map(row => {
    const contents = variablesOf(design).flatMap((id, i) => (row[i] ? [[id, contentOf(row[i])]] : []));
    return { contents: Object.fromEntries(contents), shapes: design.shapes.length };
  });
}

// ---- haste

const isOpen = () => maker.project.evaluate(() => Boolean(document.querySelector('.batch-frame')));
const stepNow = () =>
  maker.project.evaluate(() => document.querySelector('.batch-steps [aria-selected=true] span')?.textContent);

/** The button at the right end, with the mouse: once, twice or thrice. */
async function pressMain(random: Random): Promise<void> {
  // The place is looked up once. Later presses land there whatever the wizard shows by then, and
  // so may hit the button of the next step.
  const place = await maker.point('.batch-footer button:last-child:not(:disabled)');
  const presses = 1 + random.below(3);
  for (let count = 1; count <= presses; count++) {
    await maker.mouse.click(place, count);
    await new Promise(done => setTimeout(done, random.below(200)));
  }
}

async function close(): Promise<void> {
  await maker.press('Close');
  // Asked again and again: a question that comes up is answered, and only a later look finds the
  // wizard gone.
  const answer = async () => {
    if (!(await isOpen())) return true;
    await maker.clickIfThere('.n-dialog .n-button--primary-type');
    return false;
  };
  await waitFor(answer, 'the wizard’s end');
}

it(
  'makes of each row the piece that it tells, whatever happens in between',
  async () => {
    await inRandomRounds({ rounds: 4 }, async random => {
      const design = await draw(random);
      await change(design, random);
      await maker.press('Batch design');
      await addVariables(maker, variablesOf(design));
      await pressMain(random);
      // The step alone is not enough, since the table may still be on its way. Before the import
      // the first cell is the template's text, afterwards that of the first row.
      const startsWith = async (text: string) => (await stepNow()) === '2' && (await readTable(maker))[0]?.[0] === text;
      await waitFor(() => startsWith(design.texts[0]), 'the template’s row');
      const columns = { texts: design.texts.length, pictures: design.pictures.length, photos: photos.length };
      const rows = makeTable(columns, random);
      await importArchive(maker, await pack(design, rows, random));
      await waitFor(() => startsWith(rows[0][0]), 'the table');
      await pressMain(random);
      await waitFor(async () => (await stepNow()) === '3', 'the last step');
      // The wizard may be left and opened several times, with the template changed in between.
      // What follows goes straight to the last step's choices, so the wizard has to come back
      // there with its table.
      while (random.chance()) {
        await close();
        if (random.chance()) await change(design, random);
        await maker.press('Batch design');
      }
      if (random.chance()) await maker.choose('.batch-arrange', random.pick(['New canvas', 'Canvas selected']));
      await pressMain(random);
      await waitFor(async () => !(await isOpen()), 'the pieces');
      // The pieces are read from all canvases, so the comparison is the same for either
      // arrangement.
      expect(await readPieces()).toEqual(expectPieces(design, rows));
    });
  },
  limitOf(300_000),
);

// ---- each row a job of its own

/** The head may still go round what is to be made: that has to end before. */
async function isMade(): Promise<boolean> {
  if (await maker.project.evaluate(() => document.body.innerText.includes('Processing complete'))) return true;
  if (await maker.pressIfThere('Stop framing')) return false;
  if (await maker.project.evaluate(() => document.body.innerText.includes('Start processing'))) {
    // Emptied right before the press, so that what the head did while framing isn't counted as
    // part of the piece.
    machine.head.record.clear();
    await maker.pressIfThere('Start processing');
  }
  return false;
}

it(
  'burns of each row its piece, whatever happens while its job is prepared',
  async () => {
    // A second canvas, for the event that switches to another one; the series itself runs on the
    // first.
    await maker.project.evaluate(() => kvxStores.editor.editorAddCanvas());
    await maker.draw('M0 0H50V50H0Z');
    await goToCanvas(maker, 0);
    await maker.press('Laser flatbed');
    await maker.press('Different design – batch processing');
    await inRandomRounds({ rounds: 1 }, async random => {
      const { rows, powers } = await beginSeries(maker, random);
      for (const [index, letters] of rows.entries()) {
        await maker.sees(`Next piece: row ${index + 1}. Finished: ${index} of ${rows.length}.`);
        // Looked up before the start, so that the click meanwhile needs no search and goes to its
        // place even if something covers it.
        const places = {
          table: await maker.point('#batch-var-editor'),
          wizard: await maker.point('.batch-design'),
          frame: await maker.point('#walkBorderBtn'),
          start: await maker.point('.row-jobs .is-main'),
        };
        // Outlines by power: one at the first power, then the counts of the row's letters. Letters
        // 2 and 3 with powers 10, 20 and 30 give 10: 1, 20: 2, 30: 3. Equal powers would fall into
        // one entry, so they have to differ.
        const wanted = Object.fromEntries([1, ...letters].map((count, i) => [powers[i], count]));
        const meanwhile: Record<string, () => unknown> = {
          nothing: () => {},
          'the table': () => maker.mouse.click(places.table),
          'a batch design': () => maker.mouse.click(places.wizard),
          framing: () => maker.mouse.click(places.frame),
          'a second press': () => maker.mouse.click(places.start),
          'another canvas': () => goToCanvas(maker, 1),
          'another power': () => {
            // Wanted is already worked out with the old powers, so this row must still burn with
            // them; the new power counts from the next row on.
            powers[random.below(3)] = newPower(random, powers);
            return setPowers(maker, powers);
          },
          'no text': () =>
            maker.project.evaluate(id => QCanvasManager.canvas.removeElements([id], true), random.pick(TEXTS)),
        };
        const event = random.pick(Object.keys(meanwhile));
        await maker.mouse.click(places.start);
        // Up to 399 milliseconds, so that the event meets the preparation at a different stage
        // each time.
        await new Promise(done => setTimeout(done, random.below(400)));
        await meanwhile[event]();
        await maker.jobStands();
        await waitFor(isMade, `the piece of row ${index + 1}, meanwhile ${event}`, 60_000);
        expect(countOutlines(machine), `row ${index + 1}, meanwhile ${event}`).toEqual(wanted);
        await maker.press('OK');
        // The next row needs the removed text and the first canvas again.
        if (event === 'no text') await maker.keys('Control+z');
        if (event === 'another canvas') await goToCanvas(maker, 0);
      }
    });
  },
  limitOf(300_000),
);
