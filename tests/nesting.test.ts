/*
 * Tries two layout tools of the app on the sheets of a simulated machine: one packs many different
 * parts onto a sheet with holes, the other repeats a design on matching pieces. Both tests share
 * the machine, the app and its project, so the second swaps the sheets and empties the canvas
 * before it begins. Each compares the rounded boxes that places() reads from the page, then
 * presses Undo once and waits for the earlier state.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';

const machine = new SimulatedMachine({ speed: 200, name: 'Workshop' });
const cable = new SerialSide(machine);
const side = new NetworkSide(machine, `${network}.3`);
const SHEET = { x: 60, y: 50, width: 240, height: 180 };
/** Cut out of the sheet before: x, y and radius. */
const HOLES = [
  [110, 100, 30],
  [190, 90, 25],
  [150, 180, 20],
] as const;

let app: App;
let maker: Maker;

beforeAll(async () => {
  await side.listen();
  machine.address = side.address;
  machine.sheets = [{ ...SHEET, picture: 'basswood' }];
  for (const [x, y, radius] of HOLES) {
    // The step divided by ten is an angle in radians. 63 steps reach 6.3, a little more than a
    // full turn of 6.283, so the cut circle closes with a slight overlap.
    const at = (step: number) => [x + radius * Math.cos(step / 10), y + radius * Math.sin(step / 10)] as const;
    for (let step = 0; step < 63; step++) {
      const [[fromX, fromY], [toX, toY]] = [at(step), at(step + 1)];
      machine.head.record.add({ fromX, fromY, x: toX, y: toY, z: 0, power: 1000, start: 0, seconds: 0.1 });
    }
  }
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Workshop');
}, 180_000);
afterAll(async () => {
  await app?.close();
  await Promise.all([side.close(), cable.dispose()]);
  machine.dispose();
});

/** Thirty parts, no two alike. */
const partsOf = () =>
  Array.from({ length: 30 }, (_, i) => {
    // Sizes run from 12 to 22.8 and repeat after ten parts, the three outlines after three, so the
    // pair repeats only after thirty.
    const size = 12 + (i % 10) * 1.2;
    // Six columns and five rows, 40 apart. The tallest outline is 4/3 of 22.8, about 30.4, so
    // neighbours don't overlap at the start.
    const [x, y] = [20 + (i % 6) * 40, 20 + Math.floor(i / 6) * 40];
    if (i % 3 === 0) return `M${x} ${y}h${size}v${size / 3}h${(-size * 2) / 3}v${size}h${-size / 3}z`;
    if (i % 3 === 1) return `M${x} ${y}l${size} ${size / 3}l${-size} ${size}z`;
    return `M${x} ${y}h${size}v${size * 0.8}h${-size}z`;
  });
const places = () =>
  maker.project.evaluate(() => {
    const { canvas } = QCanvasManager;
    return canvas.getInteractiveElements().map(element => {
      const { x, y, width, height } = canvas.getDisplaysBounds([element]);
      return [x, y, width, height].map(value => Math.round(value * 100) / 100) as [number, number, number, number];
    });
  }) as Promise<[number, number, number, number][]>;

it('places parts on what the camera sees of a sheet, and takes that back in one step', async () => {
  await maker.draw(...partsOf());
  await maker.project.evaluate(() => QCanvasManager.canvas.updateInitLog());
  await maker.select(true);
  const before = await places();
  await maker.openTool('Smart nesting');
  await maker.sees('Auto');
  await app.look('nesting-before');
  await maker.press('Start nesting');
  await maker.sees('Nesting completed');
  await app.look('nesting-after');
  const after = await places();
  expect(after).toHaveLength(30);
  for (const [x, y, width, height] of after) {
    // The smaller of the two distances counts, so both the left and the top edge must lie inside
    // the sheet; the next line does the same for right and bottom.
    expect(Math.min(x - SHEET.x, y - SHEET.y)).toBeGreaterThan(0);
    expect(Math.max(x + width - SHEET.x - SHEET.width, y + height - SHEET.y - SHEET.height)).toBeLessThan(0);
    // No corner of a box is far inside a hole: the box's middle isn't in one at all.
    for (const [cx, cy, radius] of HOLES)
      expect(Math.hypot(x + width / 2 - cx, y + height / 2 - cy)).toBeGreaterThan(radius);
  }
  await maker.press('Undo');
  // One press has to bring back all thirty. The texts can be compared because places() rounds to
  // hundredths.
  await waitFor(async () => JSON.stringify(await places()) === JSON.stringify(before), 'all parts where they were');
});

it('puts a design onto all pieces that look like the one below it', async () => {
  const pieces = [
    { x: 60, y: 50, width: 80, height: 40 },
    { x: 200, y: 60, width: 80, height: 40 },
    { x: 240, y: 150, width: 40, height: 80 },
  ];
  // The fourth piece has another size and must stay empty.
  machine.sheets = [...pieces, { x: 90, y: 180, width: 30, height: 30 }];
  await maker.project.evaluate(() => {
    QCanvasManager.canvas.removeElements('all');
    // Its picture shows what lay there before.
    kvxStores.editor.clearCurrentCanvasBackdrop();
  });
  await maker.draw('M70 60h20v8h-20z');
  await maker.project.evaluate(() => QCanvasManager.canvas.updateInitLog());
  await maker.select(true);
  await maker.openTool('Batch fill');
  await maker.project.waitForSelector('#batch-fill:enabled', { timeout: 60_000 });
  await app.look('batch-fill-before');
  await maker.click('#batch-fill');
  // The design itself and one copy on each of the two other matching pieces.
  await waitFor(async () => (await places()).length === 3, 'the copies', 60_000);
  await app.look('batch-fill');
  const found = (await places()).sort(([one], [other]) => one - other);
  // The design lies 10 from the left and top of its piece. The third piece is turned by a quarter,
  // so the design is 8 wide and 20 high there, 10 from the right: 240 + 40 - 10 - 8 = 262.
  const wanted = [
    [70, 60, 20, 8],
    [210, 70, 20, 8],
    [262, 160, 8, 20],
  ];
  for (const [i, place] of found.entries())
    for (const [j, value] of place.entries()) expect(Math.abs(value - wanted[i][j])).toBeLessThan(1);
  await maker.press('Undo');
  await waitFor(async () => (await places()).length === 1, 'the design alone');
});
