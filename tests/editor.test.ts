import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;

let app: App;
let folder: string;
let maker: Maker;
let project: Frame;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-editor-'));
  app = await App.start();
  await app.saveInto(folder);
  maker = await Maker.begin(app);
  ({ project } = maker);
}, PATIENCE);
afterAll(async () => {
  await app?.close();
  rmSync(folder, { recursive: true, force: true });
});

const drag = (x1: number, y1: number, x2: number, y2: number) => maker.mouse.drag([x1, y1], [x2, y2]);
const press = (keys: string) => maker.keys(keys);
const showsCanvas = (wanted: Parameters<Maker['shows']>[0]) => maker.shows(wanted);

/** Number fields of the design strip, as the user reads them. */
const field = (id: string) =>
  project.evaluate(name => document.querySelector<HTMLInputElement>(`#${name} input`)?.value, id);
const shows = (id: string, value: string) => waitFor(async () => (await field(id)) === value, `${id} = ${value}`);

it(
  'draws, sizes, aligns and saves',
  async () => {
    await maker.mouse.click([900, 700]);
    await press('r');
    await drag(300, 200, 500, 330);
    await waitFor(() => field('width'), 'the design strip');

    await maker.click('#width input');
    await maker.type('50');
    await press('Enter');
    await shows('width', '50');
    await maker.click('#width input');
    await press('ArrowUp');
    await press('ArrowUp');
    await press('Enter');
    await shows('width', '52');
    // Two steps of the field are one step back.
    await press('Control+z');
    await shows('width', '50');

    await press('c');
    await drag(600, 300, 800, 450);
    await press('l');
    await drag(850, 300, 950, 500);
    await press('Control+a');
    await waitFor(() => project.evaluate(() => Boolean(document.getElementById('group_panel'))), 'all three');
    await press('Control+Shift+l');

    await press('Control+s');
    const file = await waitFor(() => readdirSync(folder).find(name => name.endsWith('.kvx')), 'the file', 30_000);
    const read = () => {
      try {
        return JSON.parse(readFileSync(join(folder, file), 'utf8'));
      } catch {
        return undefined;
      }
    };
    const { canvas } = await waitFor(read, 'the whole file');
    const shapes = canvas[0].displays as { type: string; x: number }[];
    expect(shapes.map(({ type }) => type).sort()).toEqual(['CIRCLE', 'LINE', 'RECT']);
    for (const { x } of shapes) expect(x).toBeCloseTo(shapes[0].x, 1);
  },
  PATIENCE,
);

it('types into a text where it stands, also through an input method', async () => {
  await maker.mouse.click([900, 700]);
  await press('t');
  await showsCanvas({ tool: 'TEXT' });
  await drag(250, 600, 250, 600);
  await showsCanvas({ mode: 'TEXT_EDIT', texts: ['HELLO'] });
  await maker.type('Loom');
  // The letters wait for their glyphs and become one step.
  await showsCanvas({ texts: ['Loom'] });
  const input = await app.page.createCDPSession();
  for (const text of ['n', 'ni', '你'])
    await input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await input.send('Input.insertText', { text: '你好' });
  await showsCanvas({ texts: ['Loom你好'] });
  for (let i = 0; i < 2; i++) await press('Shift+ArrowLeft');
  await press('Control+x');
  await showsCanvas({ texts: ['Loom'] });
  await press('Home');
  // Half a second without a change makes the cut a step of its own.
  await new Promise(done => setTimeout(done, 700));
  await press('Control+v');
  await showsCanvas({ texts: ['你好Loom'] });
  await press('Control+z');
  await showsCanvas({ texts: ['Loom'] });
  await press('Escape');
  await showsCanvas({ mode: undefined, texts: ['Loom'] });
}, 60_000);

it('draws a path with the pen, edits its nodes and takes all back', async () => {
  await press('p');
  await showsCanvas({ mode: 'VECTOR_EDITOR' });
  await drag(600, 520, 600, 520);
  await drag(720, 500, 760, 500);
  await drag(760, 620, 760, 620);
  await drag(600, 520, 600, 520);
  await showsCanvas({ commands: 'MQQLZ' });
  await drag(680, 570, 660, 600);
  await showsCanvas({ commands: 'MLQQLZ' });
  await press('Escape');
  await press('Escape');
  await showsCanvas({ mode: undefined, paths: 1 });
  await press('Control+z');
  await showsCanvas({ mode: 'VECTOR_EDITOR', commands: 'MLQQLZ' });
  for (let i = 0; i < 7; i++) await press('Control+z');
  await showsCanvas({ mode: undefined, paths: 0 });
}, 60_000);

it('keeps the drawing when Delete is pressed in a dialog', async () => {
  const count = () => project.evaluate(() => kvxStores.editor.allDisplays.length as number);
  const before = await count();
  await project.evaluate(() => kvxStores.editor.updateProjectRenameData({ visible: true, name: 'A' }));
  await waitFor(() => project.evaluate(() => document.activeElement?.tagName === 'INPUT'), 'the name field');
  await press('Delete');
  await press('Escape');
  expect(await count()).toBe(before);
}, 30_000);

it('moves through an open menu and leaves the drawing where it is', async () => {
  await waitFor(() => project.evaluate(() => !document.querySelector('.n-modal')), 'the end of the dialog');
  await press('r');
  await drag(900, 300, 960, 340);
  await showsCanvas({ selected: 1 });
  const place = await field('y');
  await maker.click('#mainMenu');
  const pending = () =>
    project.evaluate(() => document.querySelector('.n-dropdown-option-body--pending')?.textContent?.trim());
  for (const row of ['File', 'Edit']) {
    await press('ArrowDown');
    await waitFor(async () => (await pending()) === row, row);
  }
  await press('Escape');
  expect(await field('y')).toBe(place);
}, 30_000);

it('keeps what is worked on at the upper edge in sight, and under the second press', async () => {
  await press('Escape');
  await showsCanvas({ selected: 0 });
  /** Where the last element begins on the page, and where the drawing does. */
  const places = () =>
    project.evaluate(() => {
      const { canvas } = QCanvasManager;
      const { left, top } = document.querySelector('#canvasContainer canvas')!.getBoundingClientRect();
      const { x, y } = canvas.viewport.getInteractiveElements().at(-1)!.getBounds();
      return {
        x: left + x,
        y: top + y,
        top: top + 20,
        isStripThere: Boolean(document.querySelector('.design-panel')),
      };
    });
  const isInSight = async () => {
    const { y, top, isStripThere } = await places();
    return isStripThere && y >= top;
  };
  await press('r');
  await drag(500, 90, 620, 200);
  await waitFor(isInSight, 'the new rectangle below the strip');

  await press('Escape');
  await waitFor(async () => !(await places()).isStripThere, 'the end of the strip');
  const { x, y } = await places();
  // It is where it was drawn: with the strip, the view has returned.
  expect(Math.round(y)).toBe(90);
  await maker.mouse.doubleClick([x + 30, y + 1]);
  await showsCanvas({ mode: 'VECTOR_EDITOR' });
  await waitFor(isInSight, 'its nodes below the strip');
}, 60_000);
