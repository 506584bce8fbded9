/*
 * Writes a word on the canvas and tries fonts from the list on it. font reads three things at
 * once: the look on the canvas, the record made of it and the depth of the undo stack. A preview
 * may change the look alone, while a choice changes the record too and adds one step.
 */
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;

let app: App;
let maker: Maker;
let project: Frame;

beforeAll(async () => {
  app = await App.start();
  maker = await Maker.begin(app);
  ({ project } = maker);
  const hasFonts = () => project.evaluate(() => Boolean((globalThis as any).fontManager.loaded));
  await waitFor(hasFonts, 'the fonts', PATIENCE);
}, PATIENCE * 2);
afterAll(() => app?.close());

/** The font that is seen, the one that a file would get, and whether there is a step to take back. */
const font = () =>
  project.evaluate(() => {
    const { canvas } = QCanvasManager;
    // Takes the first element for the text, which holds while the word is alone on the canvas.
    const [text] = canvas.getInteractiveElements() as any[];
    const [record] = canvas.recordsOf([text]) as any[];
    const steps = canvas.operationStack.undoStack.length as number;
    return { seen: text.style.fontFamily as string, kept: record.style.fontFamily as string, steps };
  });
const sees = (family: string) => waitFor(async () => (await font()).seen === family, `${family} on the canvas`);

it(
  'previews fonts without a trace, and takes one that is found by three letters',
  async () => {
    await maker.mouse.click([900, 700]);
    await maker.keys('t');
    await maker.mouse.click([400, 500]);
    await maker.shows({ mode: 'TEXT_EDIT' });
    await app.page.keyboard.type('Loom');
    await maker.shows({ texts: ['Loom'] });
    await maker.keys('Escape');
    await waitFor(() => project.$('#btn-font-family'), 'the font button');
    const before = await font();

    await maker.click('#btn-font-family');
    await waitFor(() => project.$('.fonts-panel__font'), 'the list');
    // It hears keys once its field has the focus.
    const isListening = () => project.evaluate(() => document.activeElement?.closest('.fonts-panel'));
    await waitFor(isListening, 'the search');
    for (let i = 0; i < 6; i++) await maker.keys('ArrowUp');
    await waitFor(async () => (await font()).seen !== before.kept, 'a preview');
    expect(await font()).toMatchObject({ kept: before.kept, steps: before.steps });
    await maker.keys('Escape');
    await sees(before.seen);
    // Comparing the whole result shows that the cancelled preview left neither a changed record
    // nor an undo step.
    expect(await font()).toEqual(before);

    // isListening would also be true for the old list while it is closing, and the letters could
    // be lost.
    await waitFor(async () => !(await project.$('.fonts-panel')), 'the closed list');
    await maker.click('#btn-font-family');
    await waitFor(isListening, 'the search');
    await app.page.keyboard.type('lob');
    await maker.keys('Enter');
    await sees('Lobster');
    await waitFor(async () => (await font()).kept === 'Lobster', 'the record');
    // One choice is one step, so a single Control+z has to bring the earlier font back.
    expect((await font()).steps).toBe(before.steps + 1);
    await maker.mouse.click([900, 700]);
    await maker.keys('Control+z');
    await sees(before.seen);
  },
  PATIENCE,
);
