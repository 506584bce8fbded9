/*
 * Acts faster than the editor's panels can settle: it types and at once selects something else,
 * saves, undoes or closes a dialog. One application with a simulated machine serves all tests, and
 * before each test the canvas is emptied and gets two squares of 50 by 50, the first one selected.
 * What the panels should say is therefore given as a pair, for the first and the second square.
 * Reading such a pair changes the selection.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { type App, waitFor } from './app';
import { handFiles } from './helpers/hand-files';
import { Maker } from './helpers/maker';

const LEFT = { x: 60, y: 60, width: 50, height: 50 };
const RIGHT = { ...LEFT, x: 200 };

const machine = new SimulatedMachine({ power: 20, name: 'Workshop' });
const cable = new SerialSide(machine);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-haste-'));
const drawing = join(folder, 'leaf.svg');
let app: App;
let maker: Maker;

beforeAll(async () => {
  writeFileSync(
    drawing,
    '<svg xmlns="http://www.w3.org/2000/svg" width="9mm" height="9mm"><path d="M0 0Q20 -10 20 10Z" stroke="red"/></svg>',
  );
  maker = await Maker.start({ cable });
  ({ app } = maker);
  // Has to come before the test that saves, which looks for the project file in this folder.
  await app.saveInto(folder);
  await maker.connect('Workshop');
}, 180_000);
// The application goes first, as it is still connected to the machine through the cable.
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
  rmSync(folder, { recursive: true, force: true });
});

const WIDTH = '.transform-section [aria-label="W"]';
const HEIGHT = '.transform-section [aria-label="H"]';
const SPEED = '[data-name="speed"] input';

/**
 * The index counts in the canvas's own order, where the square at 60 is 0 and the one at 200 is 1.
 * It is passed as an argument because the function runs in the page.
 */
const select = (index: number) =>
  maker.project.evaluate(wanted => {
    const { canvas } = QCanvasManager;
    canvas.clearSelected();
    canvas.selectSpecDisplays([canvas.getInteractiveElements()[wanted].id]);
  }, index);

const valueOf = (field: string) => maker.project.$eval(field, input => (input as HTMLInputElement).value);

/** What the panels say of the two shapes, as soon as they say that. */
const shows = async (field: string, wanted: [string, string]) => {
  // A panel that is just being rebuilt may have no such field. That counts as not yet, and the
  // wait goes on.
  const read = () => valueOf(field).catch(() => undefined);
  // Afterwards the second square is selected. Who needs the first one has to select it again, as
  // the preparation of each test does.
  for (const index of [0, 1]) {
    await select(index);
    await waitFor(async () => (await read()) === wanted[index], `${field} ${wanted[index]}`).catch(async error => {
      throw new Error(`${error.message} It is ${await read()}.`);
    });
  }
};

/** Two squares, the first one selected. */
beforeEach(async () => {
  await maker.project.evaluate(
    async records => {
      const { canvas } = QCanvasManager;
      canvas.selectAll();
      canvas.removeSelected();
      await canvas.importDisplayJSON(records.map(record => ({ type: 'RECT', scale: { x: 1, y: 1 }, ...record })));
    },
    [LEFT, RIGHT],
  );
  // Waits until the panels have caught up, so that a value typed in the test before can't be taken
  // for one of the new squares.
  await shows(SPEED, ['80', '80']);
  await shows(WIDTH, ['50', '50']);
  await select(0);
  // Both squares have the same size and speed. Only X tells that the panel has really gone back to
  // the first one.
  await waitFor(async () => (await valueOf('.transform-section [aria-label="X"]')) === '60', 'X');
});

/**
 * Three clicks select the whole content, so the text replaces it. Nothing confirms the value: it
 * is still being typed when the caller does the next thing, which is what these tests are about.
 */
const type = async (field: string, text: string) => {
  await (await maker.project.$(field))!.click({ count: 3 });
  await app.page.keyboard.type(text);
};
/**
 * Adds the shape's bounds to the canvas's corner and aims one pixel inside the left edge, half way
 * down.
 */
const pressOther = async () => {
  const [x, y] = await maker.project.evaluate(() => {
    const { canvas } = QCanvasManager;
    const view = document.querySelector('#canvasContainer canvas')!.getBoundingClientRect();
    const place = canvas.getInteractiveElements()[1].getBounds();
    // Squares without a filling are taken by their outline.
    return [view.x + place.x + 1, view.y + place.y + place.height / 2] as const;
  });
  await maker.mouse.click([x, y]);
};
/**
 * Enter comes first because Control+a in a text field would select the text there, not the shapes.
 */
const selectAll = async () => {
  await maker.keys('Enter');
  await maker.keys('Control+a');
};

it.each([
  ['another shape is pressed', pressOther],
  ['all are selected', selectAll],
])('gives a typed speed to the shape that it was typed for, though %s at once', async (_what, act) => {
  await type(SPEED, '55');
  await act();
  // The second square must keep 80. If the value were applied to whatever is selected by then, it
  // would have 55 as well.
  await shows(SPEED, ['55', '80']);
});

it('saves a width in the middle of its field', async () => {
  await type(WIDTH, '33');
  await maker.keys('Control+s');
  const file = await waitFor(() => readdirSync(folder).find(name => name.endsWith('.kvx')), 'the file');
  const { canvas } = JSON.parse(readFileSync(join(folder, file), 'utf8'));
  // Pairs of x and width become an object with x as its key, so the order of the shapes in the
  // file doesn't matter. Rounding takes away small fractions.
  const widths = canvas[0].displays.map(({ x, width }: { x: number; width: number }) => [
    Math.round(x),
    Math.round(width),
  ]);
  expect(Object.fromEntries(widths)).toEqual({ 60: 33, 200: 50 });
});

it('takes what is typed after a click as the whole number, also where one has just been entered', async () => {
  // The second round is the point: if the click only placed the caret beside the 3 that was
  // entered before, 25 would become part of a longer number such as 325.
  for (const text of ['3', '25']) {
    await maker.click(WIDTH);
    await maker.type(text);
    await maker.keys('Enter');
  }
  await shows(WIDTH, ['25', '50']);
});

// The width is not confirmed before Undo is pressed. It has to become a step at that moment, or
// Redo would have nothing to bring back.
it('makes a typed width one step, which can be taken back and made again at once', async () => {
  await type(WIDTH, '33');
  await maker.press('Undo');
  await maker.press('Redo');
  await shows(WIDTH, ['33', '50']);
});

it('takes back a width after Tab, also when the height has followed it into the next field', async () => {
  await type(WIDTH, '33');
  await maker.keys('Tab');
  // The square keeps its proportions, so a width of 33 makes the height 33 too. By now the
  // keyboard is in the height's field, and Control+z there has to take back the change of the
  // shape, not edit the text.
  await waitFor(async () => (await valueOf(HEIGHT)) === '33', 'the height');
  await maker.keys('Control+z');
  await waitFor(async () => (await valueOf(HEIGHT)) === '50', 'the height from before');
  await shows(WIDTH, ['50', '50']);
});

it('takes a height typed after Tab as the whole number, though it has just followed the width', async () => {
  await type(WIDTH, '33');
  await maker.keys('Tab');
  await waitFor(async () => (await valueOf(HEIGHT)) === '33', 'the height');
  // Tab has selected the 50 that stood there, and the 33 came in afterwards. The typed 20 must
  // still replace it all and not be added to it.
  await maker.type('20');
  await maker.keys('Enter');
  await shows(HEIGHT, ['20', '50']);
});

it.each([
  ['the materials', '#btn-material', '.material-library'],
  ['the applications', '#externalAppList, [data-id="externalAppList"]', '.applications'],
])('keeps %s open that a double click has opened', async (_what, button, opened) => {
  const isOpen = () => maker.project.evaluate(selector => document.querySelector(selector) !== null, opened);
  await maker.doubleClick(button);
  await waitFor(isOpen, 'what it opens');
  // Longer than any way to fade out.
  await new Promise(done => setTimeout(done, 700));
  // The second click must not have closed again what the first one opened, which would show only
  // after the fading.
  expect(await isOpen()).toBe(true);
  if (button === '#btn-material') await maker.closeDialogs();
  else await maker.click(button);
  await waitFor(async () => !(await isOpen()), 'its end');
});

it('keeps the selection from the keys that are pressed in a dialog below the last one', async () => {
  await maker.click('#deviceSwitch');
  await maker.press('Connect device');
  await maker.sees('Ethernet');
  await maker.click('#connect-device .kvx-modal__close');
  const isGone = () => maker.project.evaluate(() => !document.getElementById('connect-device'));
  // Delete has to be pressed when only the lower dialog is left, so the upper one must be gone
  // first.
  await waitFor(isGone, 'the end of the upper dialog');
  await maker.keys('Delete');
  await maker.closeDialogs();
  await maker.shows({ types: 'RECT RECT', selected: 1 });
});

it('keeps what is selected when Escape closes a list', async () => {
  // A closed list may stay in the document. One that isn't displayed has no client rectangles, so
  // these tell whether it is open.
  const isOpen = () =>
    maker.project.evaluate(() =>
      [...document.querySelectorAll('.n-base-select-menu')].some(list => list.getClientRects().length > 0),
    );
  await maker.click('[data-name="processingType"] .n-base-selection');
  await waitFor(isOpen, 'the list');
  await maker.keys('Escape');
  await waitFor(async () => !(await isOpen()), 'the end of the list');
  await maker.shows({ selected: 1 });
  // The first Escape belongs to the list alone; only the second one clears the selection.
  await maker.keys('Escape');
  await maker.shows({ selected: 0 });
});

it('hears what is pressed while a panel that had the keys fades away', async () => {
  await maker.press('Offset');
  await maker.fill('.kvx-modal .n-input input', '5');
  await maker.keys('Escape');
  // Follows Escape without a pause, while the panel is still fading. The key has to reach the
  // canvas and remove the selected square, which leaves one.
  await maker.keys('Delete');
  await maker.shows({ types: 'RECT' });
});

it('takes a distance that is typed while the first outline is being drawn', async () => {
  await maker.press('Offset');
  await maker.fill('.kvx-modal .n-input input', '1');
  // The panel draws what it opens with half a second later.
  await new Promise(done => setTimeout(done, 800));
  // Added to the 1 that is already in the field, which makes 1.5.
  await maker.type('.5');
  await maker.press('Confirm');
  await maker.shows({ types: 'RECT RECT PATH' });
  const width = () => maker.project.evaluate(() => QCanvasManager.canvas.transformer.selected[0].width);
  // The outline lies 1.5 outside on either side: 50 + 2 × 1.5 = 53. With the first distance alone
  // it would be 52.
  expect(await width()).toBeCloseTo(LEFT.width + 3, 1);
});

it.each<[string, string, () => Promise<unknown>]>([
  [
    'an outline',
    'PATH',
    async () => {
      await maker.press('Offset');
      await maker.fill('.kvx-modal .n-input input', '5');
      await maker.press('Confirm');
    },
  ],
  ['a dropped drawing', 'PATH', () => handFiles(maker.project, 'drop', drawing)],
])('takes back %s that is still on its way, and nothing before it', async (_what, type, add) => {
  // Nothing waits for the new shape to appear before Control+z. If that took back the step before,
  // the squares would be affected; instead Redo has to bring the new shape and find both of them
  // still there.
  await add();
  await maker.keys('Control+z');
  await maker.press('Redo');
  await maker.shows({ types: `RECT RECT ${type}` });
});
