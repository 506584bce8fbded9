/*
 * Tests colours, styles, templates and a picture's resolution in one drawing, with a simulated
 * shirt printer and simulated services. The setup makes three squares and paints them inside the
 * page; the tests then use the visible controls and read the paints back from the canvas. Undo
 * restores the colours after the first test, because the second one depends on two squares still
 * being red. Elements that later tests add come after the squares.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { startServices } from '../simulator/services';
import { App, waitFor } from './app';
import { handFiles } from './helpers/hand-files';
import { Maker } from './helpers/maker';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-colours-'));
const printer = new SimulatedMachine({ model: 'KM410', speed: 200, name: 'Shirt printer' });
const cable = new SerialSide(printer);
let services: Awaited<ReturnType<typeof startServices>>;
let app: App;
let maker: Maker;

const [RED, BLUE] = [0xff0000, 0x0000ff];
/**
 * One string for each square, as painted() returns them. Colours are hexadecimal without leading
 * zeros, so blue is "ff".
 */
const RED_AND_BLUE = ['ff0000 -', 'ff0000 -', 'ff ff0000'];

beforeAll(async () => {
  // The services come first, as the application is started with their settings.
  services = await startServices(join(folder, 'services'));
  maker = await Maker.start({ cable, services: services.simulator.settings });
  ({ app } = maker);
  await maker.connect('Shirt printer');
  // Two red fills, one blue fill with a red stroke.
  await maker.draw('M50 50H110V110H50Z', 'M130 50H190V110H130Z', 'M210 50H270V110H210Z');
  await maker.project.evaluate(
    (red, blue) => {
      const { canvas } = QCanvasManager;
      // The paints are given out by position, so this relies on the elements coming in the order
      // in which they were drawn.
      const ids = canvas.getInteractiveElements().map(({ id }) => id);
      const paint = (color: number, visible = true) => ({ paintType: 'color' as const, visible, color, alpha: 1 });
      canvas.updateMultiObjDisplayStyle({
        data: [
          { query: ids.slice(0, 2), attr: { fill: paint(red), stroke: paint(0, false) } },
          { query: ids.slice(2), attr: { fill: paint(blue), stroke: { ...paint(red), width: 4 } } },
        ],
      });
    },
    RED,
    BLUE,
  );
}, 180_000);
// The question marks let the cleanup run to its end even if the setup stopped halfway.
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  printer.dispose();
  await services?.simulator.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Fill and stroke of each element, "-" for what isn't there. */
const painted = () =>
  maker.project.evaluate(() =>
    QCanvasManager.canvas
      .getInteractiveElements()
      .map(({ displayStyle }: any) =>
        [displayStyle.fill, displayStyle.stroke]
          .map(paint =>
            !paint?.visible ? '-' : paint.paintType === 'gradient' ? 'gradient' : paint.color.toString(16),
          )
          .join(' '),
      ),
  ) as Promise<string[]>;
/**
 * Builds the label by which the colour's button is found. For red, 0xff0000, the shifts by 16, 8
 * and 0 give "rgba(255, 0, 0, 1)".
 */
const swatch = (colour: number) => `rgba(${[16, 8, 0].map(shift => (colour >> shift) & 255).join(', ')}, 1)`;

it('replaces a colour in the whole drawing in one step, and looks at others without a trace', async () => {
  await maker.select(false);
  // Only the whole drawing has paints that are switched off: the bar no longer shows the last element alone.
  await maker.project.waitForSelector('.color-collector [aria-label="Knock out"]');
  await maker.press(swatch(RED));
  const [x, y] = await maker.point('.color-picker__area');
  await app.look('batch-colour');
  // The mouse button stays down after the move, so the colour is only being looked at and not yet
  // chosen.
  await maker.mouse.hold([x - 20, y - 20], [x, y]);
  const isRed = async () => (await painted()).join().includes('ff0000');
  // On a timeout the current paints are added to the message, as the description alone wouldn't
  // tell what the drawing looked like.
  await waitFor(async () => !(await isRed()), 'the colour that is looked at').catch(async error => {
    throw new Error(`${error.message} ${(await painted()).join()}`);
  });
  // After an introduction the main menu shows itself for a while; the key isn't meant for it.
  await maker.project.evaluate(() => pinia._s.get('leftPanelStore').showGuideLearning());
  await maker.project.waitForSelector('.editor-menu');
  // Escape comes while the mouse is still held. It has to take the colour back, and the later
  // release mustn't apply it after all.
  await maker.keys('Escape');
  await waitFor(async () => !(await maker.project.$('.color-palette__input')), 'the end of the panel');
  await maker.mouse.release();
  expect(await painted()).toEqual(RED_AND_BLUE);

  await maker.press(swatch(RED));
  await maker.fill('.color-palette__input input', '00AA00');
  await maker.keys('Enter');
  // The red stroke of the blue square changes too, not just the fills. 00AA00 reads "aa00" here.
  await waitFor(async () => (await painted()).join() === 'aa00 -,aa00 -,ff aa00', 'green in place of red');
  await maker.keys('Escape');
  // A single undo has to restore all three elements.
  await maker.press('Undo');
  await waitFor(async () => (await painted()).join() === RED_AND_BLUE.join(), 'red again');
});

it('selects all that looks alike by a right-click', async () => {
  const ids = await maker.project.evaluate(() => {
    const { canvas } = QCanvasManager;
    const all = canvas.getInteractiveElements().map(({ id }: { id: string }) => id) as string[];
    // Only one square is selected beforehand, so the second can come only from the menu.
    canvas.updateSelectedByIds([all[0]]);
    return all;
  });
  const place = await maker.project.evaluate(() => {
    const { viewport, view } = QCanvasManager.canvas;
    const { left, top } = view.getBoundingClientRect();
    // The point 80, 80 lies inside the first square, which reaches from 50 to 110. toGlobal turns
    // it into a place on the canvas, and the canvas's own position is added for the mouse.
    const { x, y } = viewport.toGlobal({ x: 80, y: 80 });
    return [left + x, top + y] as const;
  });
  await maker.mouse.rightClick(place);
  await maker.press('Select same');
  await maker.sees('All the same');
  await app.look('select-same');
  await maker.press('Fill');
  const selected = () =>
    maker.project.evaluate(() => QCanvasManager.canvas.selected.map(({ id }: any) => id) as string[]);
  // Two, not three: the third square has red only in its stroke, and the comparison is by fill.
  await waitFor(async () => (await selected()).length === 2, 'both red squares');
  expect((await selected()).sort()).toEqual(ids.slice(0, 2).sort());
});

it('gives a text a ready-made style in one step', async () => {
  await maker.select(false);
  await maker.keys('t');
  await maker.mouse.click([370, 550]);
  const isTyping = () => maker.project.evaluate(() => QCanvasManager.canvas.subEditMode === 'TEXT_EDIT');
  // Letters typed before the text is being edited would act as shortcuts.
  await waitFor(isTyping, 'the text’s cursor');
  await maker.type('Sea');
  await maker.keys('Escape');
  await maker.press('Styles');
  await maker.press('ocean');
  // The text was added last, so it is the last entry. Its fill is a gradient and its stroke
  // 0x032b43, again without the leading zero.
  await waitFor(async () => (await painted()).at(-1) === 'gradient 32b43', 'the style');
  await app.look('styles');
  await maker.keys('Escape');
  await maker.press('Undo');
  await waitFor(async () => (await painted()).at(-1) !== 'gradient 32b43', 'the style before');
});

it('brings a template into the drawing', async () => {
  await maker.select(false);
  await maker.press('Templates');
  await maker.press('Filter');
  await maker.press('Animals');
  await maker.press('Bear');
  await waitFor(async () => (await painted()).length > 3, 'the bear', 30_000);
  await app.look('template');
});

it('names a picture that is too coarse for a garment, and leads to its enhancement', async () => {
  const file = join(folder, 'coarse.png');
  // 300 pixels on a width of 100 mm, about 3.94 inches, make 76 dpi, the number in the message
  // below.
  await sharp({ create: { width: 300, height: 200, channels: 3, background: 'red' } })
    .png()
    .toFile(file);
  await maker.select(false);
  await handFiles(maker.project, 'drop', file);
  const isSelected = () => maker.project.evaluate(() => QCanvasManager.canvas.selected[0]?.type === 'BITMAP');
  // The width set next applies to the selection, so the picture has to be there and selected
  // first.
  await waitFor(isSelected, 'the picture');
  await maker.project.evaluate(() => kvxStores.editor.updateDisplayAttr({ width: 100 }));
  // The hint is expected with nothing selected.
  await maker.select(false);
  await maker.point('.image-dpi');
  await maker.sees('76 dpi. Consider resizing the image or using Enhance.');
  await app.look('coarse-picture');
  await maker.press('Enhance');
  await maker.project.waitForSelector('.edit-panel');
  await app.look('coarse-picture-enhance');
});
