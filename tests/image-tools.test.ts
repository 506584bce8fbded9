import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import type { Place } from './helpers/hand';
import { Maker } from './helpers/maker';
import { handFiles } from './helpers/hand-files';

let app: App;
let maker: Maker;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-image-tools-'));

/** 100 × 50 mm: a red square on the left, a blue one on the right, white between them. */
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="400"><rect width="800" height="400" fill="#fff"/>
  <rect x="50" y="100" width="200" height="200" fill="#e02020"/><rect x="550" y="100" width="200" height="200" fill="#2040e0"/></svg>`;

beforeAll(async () => {
  await sharp(Buffer.from(drawing)).png().withMetadata({ density: 203.2 }).toFile(join(folder, 'squares.png'));
  app = await App.start();
  maker = await Maker.begin(app);
  await handFiles(maker.project, 'drop', join(folder, 'squares.png'));
  await maker.shows({ types: 'BITMAP', selected: 1 });
});
afterAll(async () => {
  await app?.close();
  rmSync(folder, { recursive: true });
});

const run = <T>(code: string) => maker.project.evaluate(code) as Promise<T>;
/** A tool of the strip goes by its id, a button of a dialog by what it says. */
const press = (name: string) => (/^[a-z]/.test(name) ? maker.click(`#${name}`) : maker.press(name));
const openTool = async (id: string) => {
  await press(id);
  await waitFor(() => run(`Boolean(document.querySelector('.studio canvas'))`), 'the picture in the dialog');
};
const save = async () => {
  await press('Save');
  await waitFor(() => run(`!document.querySelector('.studio canvas')`), 'the end of the dialog');
};
/** Where a pixel of the picture in the dialog lies on the page. */
const placeOf = async (x: number, y: number): Promise<Place> => {
  const box = await run<{ left: number; top: number; width: number }>(
    `(({ left, top, width }) => ({ left, top, width }))(document.querySelector('.studio canvas').getBoundingClientRect())`,
  );
  return [box.left + (x * box.width) / 800, box.top + (y * box.width) / 800];
};
const sizes = () =>
  run<string[]>(`QCanvasManager.canvas.getInteractiveElements().map(element => {
    const { type, width, height } = element.toJSON(QCanvasManager.canvas.viewport);
    return type + ' ' + Math.round(width) + ' × ' + Math.round(height);
  })`);
const undo = async (wanted: string[]) => {
  await maker.keys('Control+z');
  await waitFor(async () => JSON.stringify(await sizes()) === JSON.stringify(wanted), `${wanted}`);
};

/** White of its own, as a file may bring it along: 8 × 4 dots, of which the first in each row have some. */
const giveInk = (dots: number) => {
  const bytes = Buffer.from(Array.from({ length: 32 }, (_, i) => (i % 8 < dots ? 0 : 255)));
  return run(`QCanvasManager.canvas.updateDisplayObjectsAttributes({
    extraChannels: { id: 'ink', value: [{ name: 'W1', data: 'data:application/octet-stream;base64,${bytes.toString('base64')}' }] },
  })`);
};
/** The part of the picture that has some. */
const inked = async () => {
  const address = await run<string>(`QCanvasManager.canvas.getInteractiveElements()[0].extraChannels.value[0].data`);
  const bytes = Buffer.from(address.split(',')[1], 'base64');
  return bytes.filter(value => value < 128).length / bytes.length;
};

it('crops a picture in a ratio, its own ink as well, in one step', async () => {
  await giveInk(3);
  await openTool('imageCrop');
  await press('1:1');
  await save();
  expect(await sizes()).toEqual(['BITMAP 50 × 50']);
  expect(await inked()).toBeCloseTo(1 / 4);
  await undo(['BITMAP 100 × 50']);
  expect(await inked()).toBe(3 / 8);
});

it('leaves a picture as it is from which nothing was cropped', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await run(`void (globalThis.uncropped = QCanvasManager.canvas.selected[0])`);
  await openTool('imageCrop');
  await save();
  expect(await run(`QCanvasManager.canvas.getInteractiveElements()[0] === globalThis.uncropped`)).toBe(true);
});

it('gives a cropped picture the size that was typed', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await openTool('imageCrop');
  await maker.fill('.studio__panel input', '33.3');
  await maker.keys('Enter');
  await save();
  expect(await run(`QCanvasManager.canvas.selected[0].toJSON(QCanvasManager.canvas.viewport).width`)).toBeCloseTo(33.3);
  await undo(['BITMAP 100 × 50']);
});

it('lets a machine ask for a part of a picture', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await run(`void pinia._s.get('bitmapStore').handleSelectBitmapArea({
    resolve: area => (globalThis.framed = area), resolveText: 'v2_4.confirm', defaultArea: [[100, 100], [300, 300]],
  })`);
  await waitFor(() => run(`Boolean(document.querySelector('.picture-frame'))`), 'the frame');
  await maker.mouse.drag(await placeOf(200, 200), await placeOf(250, 200));
  await maker.mouse.drag(await placeOf(350, 300), await placeOf(450, 350));
  await app.look('frame an area');
  await press('Confirm');
  const framed = await run<[number, number][]>('framed');
  expect(framed.flat().map(Math.round)).toEqual([150, 100, 450, 350]);
});

it('leaves the picture selected when Escape closes a tool', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await openTool('imageCrop');
  await maker.keys('Escape');
  await waitFor(() => run(`!document.querySelector('.studio canvas')`), 'the end of the dialog');
  await maker.shows({ selected: 1 });
});

it('erases by colour and by hand, step by step, and leaves out what is empty', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await giveInk(4);
  await openTool('imageProcess_new');
  const colourAt = (x: number, y: number) =>
    run<number>(`document.querySelector('.studio canvas').getContext('2d').getImageData(${x}, ${y}, 1, 1).data[3]`);
  await maker.mouse.click(await placeOf(400, 50));
  await waitFor(async () => (await colourAt(10, 10)) === 0, 'the white to go');
  await press('Eraser');
  await maker.mouse.drag(await placeOf(650, 200), await placeOf(660, 210));
  await waitFor(async () => (await colourAt(650, 200)) === 0, 'the hole');
  await maker.keys('Control+z');
  await waitFor(async () => (await colourAt(650, 200)) === 255, 'the hole to close');
  await save();
  expect(await sizes()).toEqual(['BITMAP 88 × 25']);
  // Only below the red square.
  expect(await inked()).toBeCloseTo(200 / 700);
  await undo(['BITMAP 100 × 50']);
  expect(await inked()).toBe(1 / 2);
});

it('frees a subject from its background by hand, also its own ink, and can go on with it later', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await giveInk(8);
  await openTool('Cutout');
  // Without online services there is no AI to log in to.
  expect(await run(`document.querySelectorAll('.studio [role=tab]').length`)).toBe(0);
  const staysAt = (x: number, y: number) =>
    run<boolean>(
      `document.querySelector('.studio canvas').getContext('2d').getImageData(${x}, ${y}, 1, 1).data[3] > 0`,
    );
  await maker.mouse.click(await placeOf(400, 50));
  await waitFor(async () => !(await staysAt(10, 10)), 'the white to go');
  expect(await staysAt(150, 200)).toBe(true);
  await press('Confirm');
  await waitFor(() => run(`!document.querySelector('.studio canvas')`), 'the end of the dialog');
  expect(await sizes()).toEqual(['BITMAP 100 × 50']);
  const left = await inked();
  expect(left).toBeGreaterThan(0);
  expect(left).toBeLessThan(0.6);

  await openTool('Cutout');
  expect([await staysAt(10, 10), await staysAt(150, 200)]).toEqual([false, true]);
  await press('Eraser');
  await maker.mouse.drag(await placeOf(150, 200), await placeOf(160, 200));
  await waitFor(async () => !(await staysAt(150, 200)), 'the hole');
  await press('Cancel');
  await undo(['BITMAP 100 × 50']);
  await waitFor(
    () => run(`!QCanvasManager.canvas.getInteractiveElements()[0].modifyData.name`),
    'the picture as it was',
  );
  expect(await inked()).toBe(1);
});

it('traces a picture in the colours of the layers', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await openTool('imageTracing_new');
  await waitFor(() => run(`document.querySelectorAll('.trace-lines path').length === 2`), 'two outlines');
  await app.look('trace a picture');
  await save();
  expect((await sizes()).sort()).toEqual(['BITMAP 100 × 50', 'PATH 25 × 25', 'PATH 25 × 25']);
  expect(await run(`QCanvasManager.canvas.selected.map(({ layerTag }) => layerTag).sort()`)).toEqual([
    '#2366ff',
    '#fe0002',
  ]);
  await undo(['BITMAP 100 × 50']);
});

it('shows a picture through an effect, in one step, and sets how strong it is', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  const effect = () =>
    run<string>(`(({ filterList, filterAttrsMap }) => [...filterList, filterAttrsMap.emboss.strength].join(' '))(
      QCanvasManager.canvas.getInteractiveElements()[0])`);
  await press('filter');
  await maker.click('.picture-tile[data-value=emboss]');
  await waitFor(async () => (await effect()) === 'emboss 5', 'the effect');
  await maker.fill('.edit-panel .x-slider__number input', '9');
  await maker.keys('Enter');
  await waitFor(async () => (await effect()) === 'emboss 9', 'a stronger effect');
  await maker.keys('Escape');
  await waitFor(() => run(`!document.querySelector('.edit-panel')`), 'the end of the panel');
  await maker.keys('Control+z');
  await waitFor(async () => (await effect()) === 'emboss 5', 'the weaker effect');
  await maker.keys('Control+z');
  await waitFor(async () => (await effect()) === '5', 'the picture as it was');
});

it('adjusts a picture, and splits it into inks that lie on each other', async () => {
  await run(`QCanvasManager.canvas.selectAll()`);
  await press('imageAdjust');
  await maker.click('.edit-panel [role=checkbox]');
  const isInverted = () => run<boolean>(`QCanvasManager.canvas.getInteractiveElements()[0].colorInverted`);
  await waitFor(isInverted, 'the inversion');
  await waitFor(() => run(`QCanvasManager.canvas.canUndo`), 'the step');
  await maker.keys('Escape');
  await waitFor(() => run(`!document.querySelector('.edit-panel')`), 'the end of the panel');
  await undo(['BITMAP 100 × 50']);
  // Its size is the same before and after, and the step takes a moment.
  await waitFor(async () => !(await isInverted()), 'the picture as it was');

  // Without a machine in its mode only developers see the tool; who has seen the guide isn't led again.
  await run(`localStorage.setItem('debugAllEditor', 'true')`);
  await run(`localStorage.setItem('screenImageProcessingGuideFinished', 'true')`);
  await run(`QCanvasManager.canvas.clearSelected()`);
  await run(`QCanvasManager.canvas.selectAll()`);
  await press('screenImageProcessing');
  const isPreviewed = () =>
    run<boolean>(`(picture => picture.getTextureImageSource() !== picture.source)(
      QCanvasManager.canvas.getInteractiveElements()[0])`);
  const stored = () =>
    run<string>(`(({ filterList, filterList_V2 }) => String([...filterList, ...filterList_V2]))(
      QCanvasManager.canvas.exportCanvasProjectJSON().displays[0])`);
  await waitFor(isPreviewed, 'the preview');
  expect(await stored()).toBe('');
  await maker.keys('Escape');
  await waitFor(async () => !(await isPreviewed()), 'the picture without dots');
  await press('screenImageProcessing');
  await waitFor(isPreviewed, 'the preview');
  await press('cmykSplit');
  await waitFor(async () => (await sizes()).length === 4, 'four pictures');
  expect(new Set(await sizes())).toEqual(new Set(['BITMAP 100 × 50']));
  expect(await run(`QCanvasManager.canvas.selectedGroupTags.length`)).toBe(1);
  await undo(['BITMAP 100 × 50']);
  expect(await isPreviewed()).toBe(false);
});

it('cuts a picture out with a shape, and gives both back', async () => {
  await run(`(canvas => {
    const { x, y } = canvas.getInteractiveElements()[0].toJSON(canvas.viewport);
    canvas.importDisplayJSON([{ type: 'CIRCLE', x: x + 10, y: y + 15, width: 20, height: 20, scale: { x: 1, y: 1 } }]);
    canvas.selectAll();
  })(QCanvasManager.canvas)`);
  await press('makeClippingMask');
  await press('Done');
  await maker.shows({ types: 'BITMAP', selected: 1 });
  const bounds = await run<{ width: number }>(`QCanvasManager.canvas.getDisplaysBounds('selected')`);
  expect(bounds.width).toBeCloseTo(20, 0);

  // A double click on the picture goes on with the mask, one beside it ends that.
  const middle = await run<Place>(`(({ viewport, view }) => {
    const { x, y, width, height } = QCanvasManager.canvas.getDisplaysBounds('selected');
    const point = viewport.toGlobal({ x: x + width / 2, y: y + height / 2 });
    const { left, top } = view.getBoundingClientRect();
    return [left + point.x, top + point.y];
  })(QCanvasManager.canvas)`);
  const mode = (wanted: string) =>
    waitFor(async () => (await run('QCanvasManager.canvas.editMode')) === wanted, wanted);
  await maker.mouse.doubleClick(middle);
  await mode('BITMAP_MASK');
  await maker.mouse.doubleClick([middle[0], middle[1] + 250]);
  await mode('SELECT');
  // Its tools are in the strip whenever it is selected.
  await maker.keys('Control+a');
  await waitFor(() => run(`Boolean(document.querySelector('.design-panel #maskRelease_panel'))`), 'its tools');
  await undo(['BITMAP 100 × 50', 'CIRCLE 20 × 20']);
  await maker.keys('Control+y');
  await maker.shows({ types: 'BITMAP' });
  await run(`QCanvasManager.canvas.selectAll()`);
  await run(`QCanvasManager.canvas.selectedReleaseMaskAction()`);
  expect(await sizes()).toEqual(['BITMAP 100 × 50', 'CIRCLE 20 × 20']);
  await undo(['BITMAP 100 × 50']);
});
