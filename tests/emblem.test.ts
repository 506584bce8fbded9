import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { App, waitFor } from './app';
import type { Place } from './helpers/hand';
import { Maker } from './helpers/maker';

let app: App;
let maker: Maker;
/** Icons and cursors that the page asked for in vain. */
const missing: string[] = [];

beforeAll(async () => {
  app = await App.start();
  app.page.on('response', response => {
    if (response.status() >= 400 && response.url().includes('/images/')) missing.push(response.url());
  });
  maker = await Maker.begin(app);
}, 120_000);
afterAll(() => app?.close());
beforeEach(async () => {
  await maker.mouse.click([900, 700]);
  await maker.keys('Control+a');
  await maker.keys('Delete');
  await maker.shows({ types: '', tool: 'SELECT' });
});

/** A place on the page: of an element's box, by its type and shares of its width and height. */
const placeIn = (type: string, across: number, down: number): Promise<Place> =>
  maker.project.evaluate(
    (wanted, dx, dy) => {
      const { canvas } = QCanvasManager;
      const element = canvas.viewport.getInteractiveElements().find(other => other.type === wanted)!;
      const { x, y, width, height } = canvas.viewport.getGroupBounds([element]);
      const { left, top } = canvas.view.getBoundingClientRect();
      return [left + x + width * dx, top + y + height * dy] as const;
    },
    type,
    across,
    down,
  );
const curveHandle = (): Promise<Place> =>
  maker.project.evaluate(() => {
    const { canvas } = QCanvasManager;
    const { x, y } = canvas.textCurve!.handle.toGlobal({ x: 0, y: 0 });
    const { left, top } = canvas.view.getBoundingClientRect();
    return [left + x, top + y] as const;
  });

/** Every element with its box, in the work area's units. */
const boxes = () =>
  maker.project.evaluate(() => {
    const { canvas } = QCanvasManager;
    return (canvas.viewport.getInteractiveElements() as any[]).map(element => {
      const { x, y, width, height } = canvas.viewport.getGroupBounds([element], true);
      const rounded = [x, y, width, height].map(value => Math.round(value * 100) / 100);
      return { type: element.type as string, middle: rounded[0] + rounded[2] / 2, box: rounded.join() };
    });
  });
const steps = () => maker.project.evaluate(() => QCanvasManager.canvas.operationStack.undoStack.length as number);

it.each(['mouse', 'finger'] as const)(
  'draws, edits and aligns an emblem by %s, and takes all back',
  async kind => {
    const hand = maker[kind];
    const begin = await steps();

    // A shield: a rectangle whose upper edge is pulled out and rounded.
    await maker.keys('r');
    await hand.drag([300, 420], [460, 560]);
    await maker.shows({ types: 'RECT', selected: 1 });
    await hand.doubleClick(await placeIn('RECT', 0.3, 0.3));
    await maker.shows({ mode: 'VECTOR_EDITOR', commands: 'MLLLLZ' });
    await hand.drag([380, 420], [380, 370]);
    await maker.shows({ commands: 'MLLLLLZ' });
    await hand.doubleClick([380, 370]);
    await maker.shows({ commands: 'MQQLLLZ' });
    await hand.doubleClick([800, 700]);
    await maker.shows({ mode: undefined, types: 'PATH' });

    await hand.click([800, 700]);
    await maker.keys('c');
    await hand.drag([600, 300], [680, 380]);
    await maker.shows({ types: 'PATH CIRCLE', selected: 1 });

    // A ribbon with the pen, closed where it began.
    await maker.keys('p');
    await maker.shows({ mode: 'VECTOR_EDITOR', tool: 'PEN' });
    await hand.click([560, 600]);
    await maker.shows({ commands: '' });
    await hand.drag([640, 580], [680, 580]);
    await maker.shows({ commands: 'MQ' });
    await hand.click([720, 640]);
    await maker.shows({ commands: 'MQQ' });
    await hand.click([560, 600]);
    await maker.shows({ commands: 'MQQLZ', tool: 'SELECT' });
    await hand.doubleClick([800, 700]);
    await maker.shows({ mode: undefined, types: 'PATH CIRCLE PATH' });

    // The name runs along an arc.
    await hand.click([800, 700]);
    await maker.keys('t');
    await maker.shows({ tool: 'TEXT' });
    await hand.click([500, 200]);
    await maker.shows({ mode: 'TEXT_EDIT', texts: ['HELLO'] });
    await app.page.keyboard.type('Loomwork');
    await maker.shows({ texts: ['Loomwork'] });
    await hand.click([800, 700]);
    await maker.shows({ mode: undefined, selected: 1 });
    const straight = (await boxes()).at(-1)!;
    const [x, y] = await curveHandle();
    await hand.drag([x, y], [x, y + 30]);
    await waitFor(async () => (await boxes()).at(-1)!.box !== straight.box, 'the bent text');

    await maker.keys('Control+a');
    await maker.shows({ selected: 4 });
    await maker.keys('Control+Shift+e');
    await waitFor(async () => {
      const middles = (await boxes()).map(({ middle }) => middle);
      return Math.max(...middles) - Math.min(...middles) < 0.02;
    }, 'one middle line');
    const before = (await boxes())[0].box;
    await maker.keys('ArrowRight');
    await waitFor(async () => (await boxes())[0].box !== before, 'the nudge');

    const emblem = await boxes();
    const count = (await steps()) - begin;
    for (let i = 0; i < count; i++) await maker.keys('Control+z');
    await maker.shows({ types: '', mode: undefined, tool: 'SELECT' });
    for (let i = 0; i < count; i++) await maker.keys('Control+Shift+z');
    await waitFor(async () => JSON.stringify(await boxes()) === JSON.stringify(emblem), 'the same emblem again');
    expect(missing).toEqual([]);
  },
  120_000,
);

it('drags an element that wasn’t selected, and only as far as the pointer', async () => {
  await maker.keys('r');
  await maker.mouse.drag([300, 420], [400, 500]);
  await maker.shows({ selected: 1 });
  await maker.mouse.click([800, 700]);
  await maker.shows({ selected: 0 });
  const from = await placeIn('RECT', 0.3, 0.3);
  await maker.mouse.drag(from, [from[0] + 3, from[1]], [from[0] + 100, from[1] + 40]);
  const to = await placeIn('RECT', 0.3, 0.3);
  expect([to[0] - from[0], to[1] - from[1]].map(Math.round)).toEqual([100, 40]);
}, 60_000);
