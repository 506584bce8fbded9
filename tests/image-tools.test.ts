/*
 * Drives the picture tools of the editor in the running app by mouse and keys, and reads the
 * results back from the canvas of the project's page. One app, one project and one picture serve
 * all the tests, so they run in order: a test that changes the picture takes its change back with
 * Control+z, and the next one finds 100 × 50 mm again. Ink set by giveInk stays until another call
 * replaces it. Work inside a dialog is aimed in pixels of the picture through placeOf and checked
 * through opacityAt, while results are judged by sizes in millimetres and by the share that is
 * inked.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import type { Place } from './helpers/hand';
import { Maker } from './helpers/maker';
import { handFiles } from './helpers/hand-files';

let app: App;
let maker: Maker;
/**
 * Made while the module loads, so that it exists before beforeAll writes the picture into it.
 */
const folder = mkdtempSync(join(tmpdir(), 'loomwork-image-tools-'));

/** 100 × 50 mm: a red square on the left, a blue one on the right, white between them. */
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="400"><rect width="800" height="400" fill="#fff"/>
  <rect x="50" y="100" width="200" height="200" fill="#e02020"/><rect x="550" y="100" width="200" height="200" fill="#2040e0"/></svg>`;

beforeAll(async () => {
  // 203.2 dots per inch are 8 per millimetre, so 800 × 400 pixels come in as 100 × 50 mm. The
  // sizes expected below rest on this density.
  await sharp(Buffer.from(drawing)).png().withMetadata({ density: 203.2 }).toFile(join(folder, 'squares.png'));
  app = await App.start();
  maker = await Maker.begin(app);
  await handFiles(maker.project, 'drop', join(folder, 'squares.png'));
  // Waits until the picture is there and selected. The first test relies on that and selects
  // nothing itself.
  await maker.shows({ types: 'BITMAP', selected: 1 });
});
afterAll(async () => {
  // If the start failed there is no app to close, and the folder must still go.
  await app?.close();
  rmSync(folder, { recursive: true });
});

/** In the project's page. */
const run: Frame['evaluate'] = (code, ...given) => maker.project.evaluate(code, ...given);
const has = async (selector: string) => (await maker.project.$(selector)) !== null;
const selectAll = () => run(() => QCanvasManager.canvas.selectAll());
/** A tool of the strip goes by its id, a button of a dialog by what it says. */
const press = (name: string) => (/^[a-z]/.test(name) ? maker.click(`#${name}`) : maker.press(name));
/**
 * Only for tools that open a dialog with a canvas. Without the wait, placeOf and opacityAt would
 * look for a canvas that isn't there yet.
 */
const openTool = async (id: string) => {
  await press(id);
  await waitFor(() => has('.studio canvas'), 'the picture in the dialog');
};
/**
 * The dialog counts as closed once its canvas has left the page. Results on the project's canvas
 * are read after that.
 */
const isClosed = () => waitFor(async () => !(await has('.studio canvas')), 'the end of the dialog');
const save = async () => {
  await press('Save');
  await isClosed();
};
/** Where a pixel of the picture in the dialog lies on the page. */
const placeOf = async (x: number, y: number): Promise<Place> => {
  // The canvas may be shown smaller or larger than its 800 pixels. Shown 400 wide with its left
  // edge at 100, pixel 200 lies at 100 + 200 × 400 / 800 = 200. Both axes share one scale, so y is
  // scaled by the width too.
  const { left, top, width } = await run(() => {
    const box = document.querySelector('.studio canvas')!.getBoundingClientRect();
    return { left: box.left, top: box.top, width: box.width };
  });
  return [left + (x * width) / 800, top + (y * width) / 800];
};
/** How opaque a pixel of it is. */
const opacityAt = (x: number, y: number) =>
  run(
    (...place) => {
      // Reads the canvas's own pixels, not places on the screen, so no scaling is needed. The
      // fourth byte is alpha, from 0 for clear to 255 for solid.
      const canvas = document.querySelector<HTMLCanvasElement>('.studio canvas')!;
      return canvas.getContext('2d')!.getImageData(...place, 1, 1).data[3];
    },
    x,
    y,
  );
const sizes = () =>
  run(() => {
    // Whole millimetres, in the order in which the canvas lists its elements. That order counts
    // where a test compares without sorting.
    const { canvas } = QCanvasManager;
    return canvas.getInteractiveElements().map((element: any) => {
      const { type, width, height } = element.toJSON(canvas.viewport);
      return `${type} ${Math.round(width)} × ${Math.round(height)}`;
    });
  });
/** The first element. */
const picture = <Result>(read: (picture: any) => Result) =>
  maker.project.evaluate(`(${read.toString()})(QCanvasManager.canvas.getInteractiveElements()[0])`) as Promise<Result>;
const undo = async (wanted: string[]) => {
  // One press takes back one step. The wait compares sizes only, so it ends at once if the step
  // didn't change them; such callers have to wait for something else as well.
  await maker.keys('Control+z');
  await waitFor(async () => JSON.stringify(await sizes()) === JSON.stringify(wanted), `${wanted}`);
};

/** White of its own, as a file may bring it along: 8 × 4 dots, of which the first in each row have some. */
const giveInk = (dots: number) => {
  // 0 is ink and 255 is none. With 3 dots each row starts 0, 0, 0, 255, which inks 12 of 32 bytes,
  // or 3/8. One dot stands for 100 × 100 pixels of the picture.
  const bytes = Buffer.from(Array.from({ length: 32 }, (_, i) => (i % 8 < dots ? 0 : 255)));
  const data = `data:application/octet-stream;base64,${bytes.toString('base64')}`;
  return run(
    channel => QCanvasManager.canvas.updateDisplayObjectsAttributes({ extraChannels: { id: 'ink', value: [channel] } }),
    { name: 'W1', data },
  );
};
/** The part of the picture that has some. */
const inked = async () => {
  // The function given to picture travels as text, so it can use nothing from outside itself, and
  // its result must survive the way back from the page.
  const address = await picture(({ extraChannels }): string => extraChannels.value[0].data);
  const bytes = Buffer.from(address.split(',')[1], 'base64');
  // A share rather than a count, as a tool may store the channel in another resolution. The limit
  // of 128 sorts blended values at an edge to the nearer side.
  return bytes.filter(value => value < 128).length / bytes.length;
};

it('crops a picture in a ratio, its own ink as well, in one step', async () => {
  // Ink under columns 0 to 300 of 800.
  await giveInk(3);
  await openTool('imageCrop');
  await press('1:1');
  await save();
  expect(await sizes()).toEqual(['BITMAP 50 × 50']);
  // The square keeps columns 200 to 600 from the middle. Ink reaches up to 300, which is 100 of
  // 400 columns.
  expect(await inked()).toBeCloseTo(1 / 4);
  await undo(['BITMAP 100 × 50']);
  // A single Control+z has brought back both the size and the ink, so the crop was one step.
  expect(await inked()).toBe(3 / 8);
});

it('leaves a picture as it is from which nothing was cropped', async () => {
  await selectAll();
  // Keeps the element itself in the page, as only there can it be compared by identity. The void
  // keeps the global object from becoming the result.
  await run(() => void Object.assign(globalThis, { uncropped: QCanvasManager.canvas.selected[0] }));
  await openTool('imageCrop');
  await save();
  // The same object, not merely an equal one: saving an untouched crop mustn't replace the
  // element.
  expect(await picture(element => element === (globalThis as any).uncropped)).toBe(true);
});

it('gives a cropped picture the size that was typed', async () => {
  await selectAll();
  await openTool('imageCrop');
  await maker.fill('.studio__panel input', '33.3');
  // Enter hands the typed number over before Save is pressed.
  await maker.keys('Enter');
  await save();
  expect(await picture((element): number => element.toJSON(QCanvasManager.canvas.viewport).width)).toBeCloseTo(33.3);
  await undo(['BITMAP 100 × 50']);
});

it('lets a machine ask for a part of a picture', async () => {
  await selectAll();
  await run(() => {
    // The answer arrives by callback inside the page, so it is parked in a global until the test
    // fetches it.
    const resolve = (framed: unknown) => Object.assign(globalThis, { framed });
    // Two opposite corners, in pixels of the picture.
    const defaultArea = [
      [100, 100],
      [300, 300],
    ];
    void pinia._s.get('bitmapStore').handleSelectBitmapArea({ resolve, resolveText: 'v2_4.confirm', defaultArea });
  });
  await waitFor(() => has('.picture-frame'), 'the frame');
  // From inside the frame this moves it by 50 to the right: 100 to 300 becomes 150 to 350, and the
  // height stays.
  await maker.mouse.drag(await placeOf(200, 200), await placeOf(250, 200));
  // Now the lower right corner lies at 350, 300. Pulling it to 450, 350 leaves the upper left one
  // at 150, 100.
  await maker.mouse.drag(await placeOf(350, 300), await placeOf(450, 350));
  await app.look('frame an area');
  await press('Confirm');
  const framed = await run(() => (globalThis as any).framed as [number, number][]);
  // The way over screen coordinates costs fractions of a pixel, hence the rounding.
  expect(framed.flat().map(Math.round)).toEqual([150, 100, 450, 350]);
});

it('leaves the picture selected when Escape closes a tool', async () => {
  await selectAll();
  await openTool('imageCrop');
  await maker.keys('Escape');
  await isClosed();
  // Escape has to end the tool alone and not drop the selection along with it.
  await maker.shows({ selected: 1 });
});

it('erases by colour and by hand, step by step, and leaves out what is empty', async () => {
  await selectAll();
  await giveInk(4);
  await openTool('imageProcess_new');
  // A click into the white between the squares. The corner at 10, 10, far from the click, shows
  // that the colour went and not just a spot.
  await maker.mouse.click(await placeOf(400, 50));
  await waitFor(async () => (await opacityAt(10, 10)) === 0, 'the white to go');
  await press('Eraser');
  await maker.mouse.drag(await placeOf(650, 200), await placeOf(660, 210));
  await waitFor(async () => (await opacityAt(650, 200)) === 0, 'the hole');
  // Inside the dialog this takes back the stroke alone. The white stays away, or the saved picture
  // wouldn't be trimmed below.
  await maker.keys('Control+z');
  await waitFor(async () => (await opacityAt(650, 200)) === 255, 'the hole to close');
  await save();
  // What is left reaches from column 50 to 750 and from row 100 to 300: 700 × 200 pixels, or 87.5
  // × 25 mm, rounded to 88 × 25.
  expect(await sizes()).toEqual(['BITMAP 88 × 25']);
  // Only below the red square.
  expect(await inked()).toBeCloseTo(200 / 700);
  await undo(['BITMAP 100 × 50']);
  expect(await inked()).toBe(1 / 2);
});

it('frees a subject from its background by hand, also its own ink, and can go on with it later', async () => {
  await selectAll();
  await giveInk(8);
  await openTool('Cutout');
  // Without online services there is no AI to log in to.
  expect(await has('.studio [role=tab]')).toBe(false);
  const staysAt = async (x: number, y: number) => (await opacityAt(x, y)) > 0;
  await maker.mouse.click(await placeOf(400, 50));
  await waitFor(async () => !(await staysAt(10, 10)), 'the white to go');
  expect(await staysAt(150, 200)).toBe(true);
  await press('Confirm');
  await isClosed();
  // Unlike the eraser tool above, this one keeps the full size and only makes the background
  // clear.
  expect(await sizes()).toEqual(['BITMAP 100 × 50']);
  const left = await inked();
  // All of it was inked before. The squares cover 80,000 of 320,000 pixels, a quarter, so the
  // share must drop well below the whole without reaching zero.
  expect(left).toBeGreaterThan(0);
  expect(left).toBeLessThan(0.6);

  await openTool('Cutout');
  // Opened again, the tool starts from the earlier cutout and not from the full picture.
  expect([await staysAt(10, 10), await staysAt(150, 200)]).toEqual([false, true]);
  await press('Eraser');
  await maker.mouse.drag(await placeOf(150, 200), await placeOf(160, 200));
  await waitFor(async () => !(await staysAt(150, 200)), 'the hole');
  // Cancel drops the new hole, so the one undo that follows takes back the first cutout.
  await press('Cancel');
  await undo(['BITMAP 100 × 50']);
  // The cutout didn't change the size, so undo has waited for nothing. The emptied modifyData
  // tells when the step is really back.
  await waitFor(() => picture(({ modifyData }) => !modifyData.name), 'the picture as it was');
  expect(await inked()).toBe(1);
});

it('traces a picture in the colours of the layers', async () => {
  await selectAll();
  await openTool('imageTracing_new');
  await waitFor(() => run(() => document.querySelectorAll('.trace-lines path').length === 2), 'two outlines');
  await app.look('trace a picture');
  await save();
  // Each square is 200 pixels wide, which makes 25 mm. The picture stays beside its outlines.
  expect((await sizes()).sort()).toEqual(['BITMAP 100 × 50', 'PATH 25 × 25', 'PATH 25 × 25']);
  // Just two entries: the new outlines are selected after saving, the picture isn't.
  const layers = await run(() => QCanvasManager.canvas.selected.map(({ layerTag }) => layerTag));
  // The squares are #2040e0 and #e02020, so these are colours of layers and not those of the
  // picture.
  expect(layers.sort()).toEqual(['#2366ff', '#fe0002']);
  await undo(['BITMAP 100 × 50']);
});

it('shows a picture through an effect, in one step, and sets how strong it is', async () => {
  await selectAll();
  // Gives the names of the effects followed by the strength of emboss, as in “emboss 5”. The
  // strength is there without the effect too, so a bare “5” means that none is set.
  const effect = () =>
    picture(({ filterList, filterAttrsMap }): string => [...filterList, filterAttrsMap.emboss.strength].join(' '));
  await press('filter');
  await maker.click('.picture-tile[data-value=emboss]');
  await waitFor(async () => (await effect()) === 'emboss 5', 'the effect');
  await maker.fill('.edit-panel .x-slider__number input', '9');
  await maker.keys('Enter');
  await waitFor(async () => (await effect()) === 'emboss 9', 'a stronger effect');
  // While the panel is open, Control+z could go to its number field instead of the canvas.
  await maker.keys('Escape');
  await waitFor(async () => !(await has('.edit-panel')), 'the end of the panel');
  await maker.keys('Control+z');
  await waitFor(async () => (await effect()) === 'emboss 5', 'the weaker effect');
  await maker.keys('Control+z');
  await waitFor(async () => (await effect()) === '5', 'the picture as it was');
});

it('adjusts a picture, and splits it into inks that lie on each other', async () => {
  await selectAll();
  await press('filter');
  await waitFor(() => has('.edit-panel .picture-tile'), 'the effects');
  // The second half of a double click doesn't count beside it.
  await new Promise(done => setTimeout(done, 700));
  // Any other click there closes the panel, and still reaches the strip.
  const place = await run((): Place => {
    const { x, y, width, height } = document.querySelector('#imageAdjust')!.getBoundingClientRect();
    return [x + width / 2, y + height / 2];
  });
  await maker.mouse.click(place);
  await maker.click('.edit-panel [role=checkbox]');
  const isInverted = () => picture(({ colorInverted }): boolean => colorInverted);
  await waitFor(isInverted, 'the inversion');
  // The inversion may be visible before there is a step that Control+z can take back.
  await waitFor(() => run(() => QCanvasManager.canvas.canUndo), 'the step');
  await maker.keys('Escape');
  await waitFor(async () => !(await has('.edit-panel')), 'the end of the panel');
  await undo(['BITMAP 100 × 50']);
  // Its size is the same before and after, and the step takes a moment.
  await waitFor(async () => !(await isInverted()), 'the picture as it was');

  // Without a machine in its mode only developers see the tool; who has seen the guide isn't led again.
  await run(() => {
    localStorage.setItem('debugAllEditor', 'true');
    localStorage.setItem('screenImageProcessingGuideFinished', 'true');
    QCanvasManager.canvas.clearSelected();
  });
  await selectAll();
  await press('screenImageProcessing');
  // A preview swaps the image that is drawn and leaves the source alone, so the two differ only
  // while one is shown.
  const isPreviewed = () => picture((element): boolean => element.getTextureImageSource() !== element.source);
  const stored = () =>
    run(() => {
      // Joins both lists of filters from the exported project, so a filter in either of them would
      // show. The preview must leave no trace there.
      const { filterList, filterList_V2 } = QCanvasManager.canvas.exportCanvasProjectJSON().displays[0];
      return String([...filterList, ...filterList_V2]);
    });
  await waitFor(isPreviewed, 'the preview');
  expect(await stored()).toBe('');
  await maker.keys('Escape');
  await waitFor(async () => !(await isPreviewed()), 'the picture without dots');
  await press('screenImageProcessing');
  await waitFor(isPreviewed, 'the preview');
  await press('cmykSplit');
  await waitFor(async () => (await sizes()).length === 4, 'four pictures');
  // A set folds equal entries into one, so this holds only if all four have the full size.
  expect(new Set(await sizes())).toEqual(new Set(['BITMAP 100 × 50']));
  // The four inks form one group, which keeps them on each other when moved.
  expect(await run(() => QCanvasManager.canvas.selectedGroupTags.length)).toBe(1);
  await undo(['BITMAP 100 × 50']);
  expect(await isPreviewed()).toBe(false);
});

it('cuts a picture out with a shape, and gives both back', async () => {
  await run(() => {
    const { canvas } = QCanvasManager;
    // The circle covers 10 to 30 mm across and 15 to 35 mm down from the picture's corner, which
    // lies within the red square.
    const { x, y } = (canvas.getInteractiveElements()[0] as any).toJSON(canvas.viewport);
    canvas.importDisplayJSON([{ type: 'CIRCLE', x: x + 10, y: y + 15, width: 20, height: 20, scale: { x: 1, y: 1 } }]);
    canvas.selectAll();
  });
  await press('makeClippingMask');
  await press('Done');
  await maker.shows({ types: 'BITMAP', selected: 1 });
  // The visible part is as wide as the circle; the 0 allows for half a millimetre.
  expect(await run(() => QCanvasManager.canvas.getDisplaysBounds('selected').width)).toBeCloseTo(20, 0);

  // A double click on the picture goes on with the mask, one beside it ends that.
  const middle = await run((): Place => {
    const { canvas } = QCanvasManager;
    const { x, y, width, height } = canvas.getDisplaysBounds('selected');
    // The bounds are in the canvas's own units. The viewport turns them into pixels from the
    // canvas's corner, and adding that corner gives a place on the page.
    const point = canvas.viewport.toGlobal({ x: x + width / 2, y: y + height / 2 });
    const { left, top } = canvas.view.getBoundingClientRect();
    return [left + point.x, top + point.y];
  });
  const mode = (wanted: string) =>
    waitFor(async () => (await run(() => QCanvasManager.canvas.editMode)) === wanted, wanted);
  await maker.mouse.doubleClick(middle);
  await mode('BITMAP_MASK');
  // 250 pixels further down is well off the circle.
  await maker.mouse.doubleClick([middle[0], middle[1] + 250]);
  await mode('SELECT');
  // Its tools are in the strip whenever it is selected.
  await maker.keys('Control+a');
  await waitFor(() => has('.design-panel #maskRelease_panel'), 'its tools');
  // One step back separates the two, and Control+y joins them again for the release below.
  await undo(['BITMAP 100 × 50', 'CIRCLE 20 × 20']);
  await maker.keys('Control+y');
  await maker.shows({ types: 'BITMAP' });
  await selectAll();
  await run(() => QCanvasManager.canvas.selectedReleaseMaskAction());
  expect(await sizes()).toEqual(['BITMAP 100 × 50', 'CIRCLE 20 × 20']);
  // Takes back the release, so the picture is clipped again. Its own size is still 100 × 50,
  // although its visible bounds are those of the circle.
  await undo(['BITMAP 100 × 50']);
});
