/*
 * Takes a dropped picture through the mock-up in the whole application, with a simulated printer
 * on a cable. The helpers run in the project's page and read two canvases: the drawing, for the
 * picture's own width, and the tool canvas, for the shirt and the design on it. Both tests enlarge
 * the design by 1.5; the first brings the size back into the drawing and undoes it, which leaves
 * the picture as the second one needs it, and that one prints straight from the mock-up.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { handFiles } from './helpers/hand-files';
import { Maker } from './helpers/maker';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-mockups-'));
const printer = new SimulatedMachine({ model: 'KM410', speed: 200, name: 'Shirt printer' });
const cable = new SerialSide(printer);
let app: App;
let maker: Maker;

beforeAll(async () => {
  const logo = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="600"><circle cx="300" cy="300" r="290" fill="#1f6f8b"/>
    <path d="M150 420V180h80v170h220v70z" fill="#fff"/></svg>`;
  // 203.2 pixels per inch are 8 per millimetre, so the 600 pixels stand for 75 mm.
  await sharp(Buffer.from(logo)).png().withMetadata({ density: 203.2 }).toFile(join(folder, 'logo.png'));
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Shirt printer');
  await handFiles(maker.project, 'drop', join(folder, 'logo.png'));
  await waitFor(async () => (await widths()).length === 1, 'the picture');
}, 180_000);
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  printer.dispose();
  rmSync(folder, { recursive: true, force: true });
});

/** In the project's page. */
const run: Frame['evaluate'] = (code, ...given) => maker.project.evaluate(code, ...given);
/**
 * Whole numbers, so that widths can be compared with toBe and ===. An enlarged width is expected
 * as the rounded product: 75 would become 112.5 and so 113.
 */
const widths = () =>
  run(() => {
    const { canvas } = QCanvasManager;
    return canvas.getInteractiveElements().map(element => Math.round(canvas.getDisplaysBounds([element]).width));
  });
/** What is shown once the page is no longer busy: the product's measures, and where the design lies on it. */
const scene = () =>
  run(() => {
    const toolCanvas = QCanvasManager.toolCanvas as any;
    const plugin = toolCanvas.getPluginByName('MockupPlugin');
    const measures = document.querySelector<HTMLElement>('.mockup-canvas__view')?.innerText;
    const isBusy = document.querySelector('.overlay-message-mask') !== null;
    // Undefined stands for a scene that is still being built, and makes waitFor ask again. Without
    // the check for the mask, measures could be read while the page is still busy.
    if (!plugin?.scene?.modelOutlinePath || !measures || isBusy) return undefined;
    const { x, y, width, height } = toolCanvas.getDisplaysBounds([plugin.designSprite]);
    return { measures, design: [x, y, width, height].map(Math.round) };
  });
/**
 * True for a title that is missing as well as for one that is merely hidden, since neither has
 * client rectangles.
 */
const closed = () => run(() => !document.querySelector('.mockup-title')?.getClientRects().length);
/**
 * Also true when there is no footer at all, so it means something only while the mock-up is open.
 */
const hasSizeToApply = () => run(() => !document.querySelector('.mockup-footer .is-off'));
/**
 * Handed to run() and executed in the page, so it may use only the page's globals. It scales about
 * the centre, which moves the left edge outwards by a quarter of the width.
 */
const enlarge = () => {
  const toolCanvas = QCanvasManager.toolCanvas as any;
  const { designSprite: design } = toolCanvas.getPluginByName('MockupPlugin');
  toolCanvas.scaleDisplayObjects({ query: [design.id], scale: { x: 1.5, y: 1.5 }, anchor: 'center-center' });
};
/** Its list opens under the mouse. */
const chooseSize = async (entry: number) => {
  // Entries count from 1, as nth-child does.
  await maker.point('#size');
  await maker.click(`.n-base-select-option:nth-child(${entry})`);
};

it('shows a design on a shirt of three sizes and any colour, and brings back how large it has become', async () => {
  const before = await widths();
  await maker.press('Mockup');
  const first = await waitFor(scene, 'the shirt', 60_000);
  await app.look('mockup-first');
  // The drawing behind it goes on being shown.
  const isDrawn = () => {
    const { running, view } = QCanvasManager.canvas.app as any;
    return running && view.childElementCount === 1;
  };
  expect(await run(isDrawn)).toBe(true);
  // Moves on with each round, so the second size is compared with the first chosen one and not
  // with the shirt shown at the start.
  let last = first;
  for (const size of [1, 6]) {
    await chooseSize(size);
    const isOther = async () => {
      const now = await scene();
      return now && now.measures !== last.measures ? now : undefined;
    };
    last = await waitFor(isOther, 'another size', 60_000);
    // Only the shirt's measures may change; the design keeps its place and size on the canvas.
    expect(last.design).toEqual(first.design);
  }
  const tint = () => run(() => (QCanvasManager.toolCanvas as any).getPluginByName('MockupPlugin').modelTint as number);
  await maker.fill('.tint-field input', 'ff9090');
  await maker.keys('Enter');
  await waitFor(async () => (await tint()) === 0xff9090, 'the shirt in red');
  await app.look('mockup-red');

  await run(enlarge);
  await waitFor(hasSizeToApply, 'a size to apply');
  // With a size not yet applied, Escape must not close the mock-up. The close button leads to the
  // question that is answered next.
  await maker.keys('Escape');
  expect(await closed()).toBe(false);
  await app.look('mockup-large');
  await maker.click('.kvx-modal__close');
  await maker.press('Scale automatically');
  await waitFor(async () => (await widths())[0] === Math.round(before[0] * 1.5), 'the larger picture');
  await waitFor(closed, 'the end of the mock-up');
  await maker.press('Undo');
  await waitFor(async () => (await widths())[0] === before[0], 'the picture as it was');
});

it('prints a design in the size that it got on the shirt, though it reaches beyond the film then', async () => {
  await maker.select(true);
  // At the origin, growing about the centre pushes the picture out: 80 wide would become 120, from
  // -20 to 100. The check for x below -1 relies on this.
  await run(() => kvxStores.editor.updateDisplayAttr({ x: 0, y: 0 }));
  const [before] = await widths();
  await maker.press('Mockup');
  await waitFor(scene, 'the shirt', 60_000);
  await run(enlarge);
  await waitFor(hasSizeToApply, 'a size to apply');
  await maker.press('Print current design');
  await maker.jobStands();
  await maker.press('Start processing');
  await maker.sees('Processing complete');
  const [after] = await widths();
  expect(after).toBe(Math.round(before * 1.5));
  expect(await run(() => QCanvasManager.canvas.getDisplayLayerBounds().x)).toBeLessThan(-1);
  const { left, right } = printer.head.record.bounds()!;
  // The print starts within the film although the drawing doesn't, and must keep over 90 % of the
  // width. Cutting off the part outside would fail: of 120 only 100 would be left, about 83 %.
  expect(left).toBeGreaterThanOrEqual(0);
  expect(right - left).toBeGreaterThan(after * 0.9);
});
