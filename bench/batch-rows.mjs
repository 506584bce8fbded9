// A batch design of 100 rows with photos of 2 MB: how long until the canvas shows the row that was chosen, or edited.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { openTestHelpers } from '../scripts/test-helpers.mjs';
import { median } from './helpers/median.mjs';
import { withMachine } from './helpers/with-machine.mjs';

const ROWS = 100;
/** Milliseconds until the row shows. */
const GOAL = 100;

const helpers = await openTestHelpers();
const { waitFor } = await helpers.load('/tests/app.ts');
const { addVariables, drawBadge, importArchive } = await helpers.load('/tests/helpers/batch-wizard.ts');
const { sheet, zip } = await helpers.load('/tests/helpers/pack.ts');
const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));

/** A picture as cameras take them: 12 megapixels, 2 MB. */
const size = { width: 4000, height: 3000 };
/**
 * Noise keeps the JPEG large: a plain coloured area of this size would shrink to a small fraction
 * of the 2 MB wanted.
 */
const noise = sharp({
  create: { ...size, channels: 3, background: '#7a9', noise: { type: 'gaussian', mean: 128, sigma: 14 } },
});
const photo = await noise.blur(1.2).jpeg({ quality: 80 }).toBuffer();
const names = Array.from({ length: ROWS }, (_, i) => `Guest ${i + 1}`);
/**
 * The first row holds the headings; below it each name stands twice, once to pick the photo and
 * once as the text. "Guest 4" thus belongs to `photos/Guest 4.jpg` and writes "Guest 4" on the
 * badge.
 */
const files = { 'guests.xlsx': sheet([['Image_1', 'Text_1'], ...names.map(name => [name, name])]) };
// What follows a picture's end doesn't belong to it, and makes each file another one.
for (const name of names) files[`photos/${name}.jpg`] = Buffer.concat([photo, Buffer.from(name)]);
const packed = join(folder, 'guests.zip');
writeFileSync(packed, await zip(files));

await withMachine(async maker => {
  const { project } = maker;
  const small = await sharp(photo).resize(60).png().toBuffer();
  await drawBadge(maker, `data:image/png;base64,${small.toString('base64')}`);
  for (const step of ['Laser flatbed', 'Different design – batch processing', 'Associate data'])
    await maker.press(step);
  await addVariables(maker, ['photo', 'name']);
  await maker.press('Next');
  await importArchive(maker, packed);
  // The head row is left out, so the number can be compared with `ROWS` directly.
  const count = () => project.evaluate(() => document.querySelectorAll('.batch-table__row:not(.is-head)').length);
  await waitFor(async () => (await count()) === ROWS, 'the table', 120_000);
  // The table is complete before the work behind it need be; this rest keeps such work out of the
  // first timings.
  await new Promise(done => setTimeout(done, 6000));

  // The function runs in the page, so it declares its own helpers and gives back plain pairs of
  // numbers; `median` is applied afterwards, out here.
  const times = await project.evaluate(async () => {
    const pause = time => new Promise(done => setTimeout(done, time));
    // A frame callback runs before the browser paints, and a timer set in it runs after, so this
    // resolves once the frame is out.
    const frame = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)));
    const table = document.querySelector('.batch-table');
    // Looks the row up anew on each call, since the table may have replaced its elements. Row 0 is
    // the first guest, and cell 1 holds the text.
    const cellsOf = row => [
      ...table.querySelectorAll('.batch-table__row:not(.is-head)')[row].querySelectorAll('[role=gridcell]'),
    ];
    // Compares the whole text, so "Guest 1" isn't taken for "Guest 10".
    const shows = text => globalThis.QCanvasManager.toolCanvas.getInteractiveElements().some(one => one.text === text);
    /** Until a frame with the row's text is painted; the canvas gets it after the photo. */
    async function until(text, act) {
      // The clock starts before `act`, so the handlers it sets off count too. The pair is the time
      // until the canvas holds the text, then the time until it is painted.
      const start = performance.now();
      act();
      while (!shows(text)) await new Promise(done => setTimeout(done, 1));
      const ready = performance.now() - start;
      await frame();
      return [ready, performance.now() - start];
    }
    const press = cell => {
      for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'])
        cell.dispatchEvent(new MouseEvent(type, { bubbles: true }));
    };
    const result = { 'a row in sight': [], 'a row whose photo was never seen': [], 'an edited cell': [] };
    // `Object.values` keeps the order of the keys and gives the same arrays, so what is pushed
    // here lands in `result`.
    const [near, far, edited] = Object.values(result);
    // No row follows itself: its text would already be on the canvas, and `until` would end at
    // once.
    for (const row of [3, 1, 4, 2, 5, 0, 6, 7, 8]) {
      near.push(await until(`Guest ${row + 1}`, () => press(cellsOf(row)[1])));
      await pause(400);
    }
    // Their photos haven't been looked at yet.
    for (const row of [40, 95, 60, 75, 30]) {
      far.push(await until(`Guest ${row + 1}`, () => press(cellsOf(row)[1])));
      await pause(1500);
    }
    // Row 30 was the last one pressed above, so its text is what the canvas shows. Each turn
    // writes a new text, as an old one would be found before the edit arrives.
    for (let turn = 0; turn < 5; turn++) {
      const cell = cellsOf(30)[1];
      cell.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
      await pause(300);
      const field = cell.querySelector('textarea');
      field.value = `Somebody ${turn}`;
      // Setting `value` from script fires no event, so the input event has to be sent by hand.
      field.dispatchEvent(new Event('input', { bubbles: true }));
      await pause(100);
      // Enter would go on to the next row.
      edited.push(await until(field.value, () => field.dispatchEvent(new FocusEvent('blur'))));
      await pause(500);
    }
    return result;
  });
  for (const [what, list] of Object.entries(times)) {
    // Takes the median of each column by itself: [40, 55], [60, 70] and [50, 90] give 50 ready and
    // 70 painted, which needn't come from one pair.
    const [ready, shown] = [0, 1].map(which => median(list.map(pair => pair[which])).toFixed(0));
    console.log(`${what}: on the canvas after ${ready} ms, painted after ${shown} (goal ${GOAL})`);
  }
}).finally(async () => {
  // Runs after a failure as well, so neither the helpers nor the packed photos are left behind.
  await helpers.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
});
