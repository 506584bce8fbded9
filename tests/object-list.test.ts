/*
 * Checks that the object list and the canvas show the same drawing, and that a command has the
 * same result from the keyboard, a button, the main menu or a context menu. Both tests work in one
 * open project; the second clears the canvas first. They rest on drawing(), which writes the
 * elements as lines of text, so that a change, an undo or two results can be told by comparing
 * text.
 */
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import type { Place } from './helpers/hand';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;

let app: App;
let maker: Maker;
let project: Frame;

beforeAll(async () => {
  app = await App.start();
  maker = await Maker.begin(app);
  ({ project } = maker);
}, PATIENCE);
afterAll(() => app?.close());

const press = (keys: string) => maker.keys(keys);

/** The drawing from the front to the back: kind, group, name, visibility and lock of each element. */
const drawing = () =>
  project.evaluate(() => {
    const { canvas } = QCanvasManager;
    const groups: string[] = [];
    // Groups are numbered in the order in which they are met, because the tags themselves may
    // differ from one grouping to the next. The first tag found gives " in 0" for all its members,
    // and elements outside a group get no such part.
    const groupOf = ({ groupTag }: any) => {
      if (!groupTag.startsWith('g-')) return '';
      if (!groups.includes(groupTag)) groups.push(groupTag);
      return ` in ${groups.indexOf(groupTag)}`;
    };
    // The list is copied before sorting, since sort() reorders in place. The highest zOrder comes
    // first, and the group numbers follow that order.
    const elements = [...canvas.getInteractiveElements()].sort((one: any, other: any) => other.zOrder - one.zOrder);
    return elements.map(
      (element: any) =>
        `${element.type}${groupOf(element)} ${element.name ?? ''} ${Math.round(element.x)} ${element.visible} ${element.enableTransform}`,
    );
  });
const rows = () =>
  project.evaluate(() => [...document.querySelectorAll('.object-item')].map(row => row.textContent.trim()));
const selected = () =>
  project.evaluate(() => [...document.querySelectorAll('.object-item.is-selected')].map(row => row.textContent.trim()));

const click = (selector: string) => maker.click(selector);
/**
 * Turns the text of a row into a selector by its key. With two rows of the same text the first one
 * is taken; with none the key is undefined and the selector finds nothing.
 */
const row = (name: string) =>
  project
    .evaluate(
      text =>
        [...document.querySelectorAll<HTMLElement>('.object-item')].find(one => one.textContent.trim() === text)
          ?.dataset.key,
      name,
    )
    .then(key => `[data-key="${key}"]`);

/** Chooses in the main menu, by pointing at one list after the other. */
async function chooseInMainMenu(...path: string[]): Promise<void> {
  // For 'object', 'compoundPath', 'compoundPathCreate' it points at the first two, which opens
  // their lists, and clicks the third.
  await click('#mainMenu');
  for (const id of path.slice(0, -1)) await maker.point(`.n-dropdown-menu #${id}`);
  await click(`.n-dropdown-menu #${path.at(-1)}`);
}

/** Until the drawing is another one. */
async function change(act: () => Promise<unknown>, what: string): Promise<void> {
  // The drawing is read before the act, or a quick change would be missed. Only what drawing()
  // writes counts: a move straight up or down, or one that leaves the rounded x alone, would let
  // the wait run out.
  const before = String(await drawing());
  await act();
  await waitFor(async () => String(await drawing()) !== before, what);
}

async function draw(key: string, from: Place, to: Place): Promise<void> {
  await press(key);
  await change(() => maker.mouse.drag(from, to), 'the shape');
}

it(
  'makes a tag with a hole, names it in the list and moves it behind another shape; undo leads back to nothing',
  async () => {
    await maker.mouse.click([900, 700]);
    await draw('r', [400, 250], [700, 400]);
    await draw('c', [430, 300], [470, 340]);
    await press('Control+a');
    // The circle lies wholly inside the rectangle, so the difference leaves one path with a hole.
    await click('#difference');
    await maker.shows({ types: 'PATH' });
    // While the dialog is there it keeps the keys, and the key that chooses the next tool would be
    // lost.
    await waitFor(async () => !(await project.$('.n-modal-mask')), 'the end of the progress dialog');
    await draw('c', [750, 450], [850, 550]);
    // The bottom bar shows the layers' colours before anybody has seen their list.
    await waitFor(() => project.$('.layer-list .layer-dot'), 'the colours');
    await click('#layer-object');
    // The front element comes first, and the circle was drawn after the plate.
    await waitFor(async () => (await rows()).join() === 'Circle,Compound vector', 'the list');

    const plate = await row('Compound vector');
    await maker.doubleClick(`${plate} .editable-text`);
    await waitFor(() => project.$('.editable-text__field'), 'the field');
    await maker.type('Plate');
    await press('Enter');
    await waitFor(async () => (await rows()).join() === 'Circle,Plate', 'the name');

    // What is selected in the list is selected on the canvas, and the other way round.
    await click(await row('Circle'));
    await maker.shows({ selected: 1 });
    await waitFor(async () => (await selected()).join() === 'Circle', 'the circle');
    await change(() => press('Shift+ArrowRight'), 'the circle a millimetre further');
    expect(await selected()).toEqual(['Circle']);

    // Only the height of the row is needed; the drag runs straight down at x 200, far enough to
    // pass the row below.
    const [, circle] = await maker.point(await row('Circle'));
    await maker.mouse.drag([200, circle], [200, circle + 52]);
    await waitFor(async () => (await rows()).join() === 'Plate,Circle', 'the order');

    await maker.rightClick('[data-layer]');
    await waitFor(() => project.$('.context-menu'), 'the menu');
    await press('Escape');
    await click('[data-layer] .object-item__toggle');
    // Each line ends with visibility and lock, so a hidden element has "false" in it.
    await waitFor(async () => (await drawing()).every(one => one.includes('false')), 'the hidden layer');

    const finished = await drawing();
    // Each step back must change the drawing, or change() fails instead of looping for ever. The
    // way forward then stops as soon as the finished drawing is reached again.
    while ((await drawing()).length) await change(() => press('Control+z'), 'a step back');
    while (String(await drawing()) !== String(finished)) await change(() => press('Control+Shift+z'), 'a step on');
    // It takes back what it shows, and the list follows a moment later.
    await click('[data-layer] .object-item__toggle[aria-pressed=true]');
    await waitFor(async () => (await drawing()).every(one => !one.includes('false')), 'the shown layer');
  },
  2 * PATIENCE,
);

it(
  'does the same whichever way a command is started',
  async () => {
    await press('Control+a');
    await press('Delete');
    await draw('r', [420, 250], [560, 400]);
    await draw('c', [600, 250], [700, 350]);
    await draw('r', [720, 300], [800, 400]);
    // The state that each way starts from and that one undo must restore.
    const start = await drawing();
    const rightClick = async (act: () => Promise<unknown>) => {
      await act();
      await waitFor(() => project.$('.context-menu'), 'the menu');
    };
    const selectTwo = () =>
      project.evaluate(() => {
        const { canvas } = QCanvasManager;
        // The two leftmost shapes are chosen. The third was drawn last and lies in front of them,
        // so bringing the two to the front does change the order.
        const [first, second] = canvas.getInteractiveElements().sort((one: any, other: any) => one.x - other.x);
        canvas.updateSelectedByIds([first.id, second.id]);
      });
    const inList = async (id: string) => {
      await rightClick(() => maker.rightClick('.object-item.is-selected'));
      await click(`#${id}`);
    };
    const inCanvas = async (id: string, list?: string) => {
      // The point is on the left edge of the first rectangle, which was drawn from x 420 and from
      // y 250 to 400.
      await rightClick(() => maker.mouse.rightClick([420, 330]));
      if (list) await maker.point(`#${list}`);
      await click(`#${id}`);
    };
    // The ids differ from place to place even for the same command, so each way names its own. A
    // command belongs here only if it changes what drawing() writes and can be taken back in one
    // step.
    const ways: Record<string, (() => Promise<unknown>)[]> = {
      group: [
        () => press('Control+g'),
        () => click('#group_panel'),
        () => chooseInMainMenu('object', 'group'),
        () => inCanvas('group_context'),
        () => inList('group_layer'),
      ],
      'bring to front': [
        () => press('Control+Shift+]'),
        () => chooseInMainMenu('arrange', 'bringTofront'),
        () => inCanvas('frontLayer_context', 'layer_zorder'),
      ],
      lock: [() => press('Control+Alt+l'), () => inCanvas('lock_context'), () => inList('lock_layer')],
      hide: [() => press('Control+Alt+h'), () => inCanvas('visible_panel'), () => inList('visible_layer')],
      'make a compound vector': [
        () => click('#compoundPathCreate'),
        () => chooseInMainMenu('object', 'compoundPath', 'compoundPathCreate'),
        () => inCanvas('compoundPathCreate'),
      ],
      unite: [() => click('#union'), () => chooseInMainMenu('object', 'object_bool', 'union')],
      delete: [
        () => press('Delete'),
        () => chooseInMainMenu('edit', 'delete_fileMenu'),
        () => inCanvas('delete_context'),
      ],
    };
    for (const [name, all] of Object.entries(ways)) {
      const results: string[][] = [];
      for (const [index, start_] of all.entries()) {
        await selectTwo();
        // The list follows the canvas a moment later. Starting before both rows are selected could
        // catch an older selection.
        await waitFor(async () => (await selected()).length === 2, `both for ${name}, way ${index}`);
        await start_();
        await waitFor(async () => String(await drawing()) !== String(start), `${name}, way ${index}`);
        results.push(await drawing());
        // The progress dialog keeps the keys to itself until it has faded away.
        await waitFor(
          async () => !(await project.$('.n-modal-mask, .n-modal-body-wrapper')),
          `no dialog after ${name}`,
        );
        // The undo comes after the dialog has gone, and the next way begins only when the start is
        // back; otherwise the results would build on each other.
        await press('Control+z');
        await waitFor(async () => String(await drawing()) === String(start), `${name}, taken back ${index}`);
      }
      // The first way is the measure for the others, so a result that is wrong in every way alike
      // isn't noticed here.
      for (const result of results) expect(result, name).toEqual(results[0]);
    }
  },
  2 * PATIENCE,
);
