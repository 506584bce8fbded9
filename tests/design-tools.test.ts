import { createRequire } from 'node:module';
import { readFileSync } from 'node:fs';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const machine = new SimulatedMachine({ model: 'KM610', speed: 200, name: 'Plate cutter' });
const cable = new SerialSide(machine);
let app: App;
let maker: Maker;

beforeAll(async () => {
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Plate cutter');
}, 180_000);
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
});

/** In the project's page. */
const run: Frame['evaluate'] = (code, ...given) => maker.project.evaluate(code, ...given);
const count = () => run(() => QCanvasManager.canvas.getInteractiveElements().length);
const counts = (wanted: number) => waitFor(async () => (await count()) === wanted, `${wanted} elements`);

it('places a shape of each category, and takes each back', async () => {
  await maker.click('#shapeList, [data-id="shapeList"]');
  const first = 'button[aria-label]:not(.kvx-icon-button)';
  await maker.project.waitForSelector(`#shapePanelContainer section ${first}`);
  const sections = await run(() => document.querySelectorAll('#shapePanelContainer section').length);
  expect(sections).toBeGreaterThan(5);
  for (let section = 1; section <= sections; section++) {
    await maker.click(`#shapePanelContainer section:nth-of-type(${section}) ${first}`);
    await counts(1);
    await maker.press('Undo');
    await counts(0);
  }
});

it('repeats a drawing in rows and around a point', async () => {
  await maker.draw('M150 100h12v8h-12z');
  await run(() => QCanvasManager.canvas.updateInitLog());
  await maker.select(true);
  await maker.openTool('Grid array');
  await maker.press('Done');
  await waitFor(async () => (await count()) > 1, 'the rows');
  await app.look('tools-rows');
  await maker.press('Undo');
  await counts(1);

  await maker.select(true);
  await maker.openTool('Circular array');
  await app.look('tools-circle');
  // Nothing of the circle is left.
  await maker.press('Cancel');
  await counts(1);
  await maker.select(true);
  await maker.openTool('Circular array');
  await maker.press('Done');
  await waitFor(async () => (await count()) > 1, 'the circle');
  await maker.press('Undo');
  await counts(1);
});

it('draws a QR code and a barcode that can be read', async () => {
  const { buffer } = readFileSync(createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm'));
  prepareZXingModule({ overrides: { wasmBinary: buffer as ArrayBuffer } });
  await run(() => {
    const { canvas } = QCanvasManager;
    const ids = canvas.getInteractiveElements().map(({ id }) => id);
    canvas.removeElements(ids, false);
    canvas.updateInitLog();
  });
  for (const [isBarcode, text] of [
    [false, 'Loomwork 42'],
    [true, 'LW0042'],
  ] as const) {
    await maker.openTool('Code generation');
    if (isBarcode) await maker.press('Barcode');
    await maker.fill('.qr-code textarea', text);
    await maker.click(isBarcode ? '#oneDimensionalCode:enabled' : '#createQrCode:enabled');
    await counts(1);
    const address = await run(async () => {
      const shot = await QCanvasManager.canvas.getDisplayLayerShot({ targetSize: { width: 1200, height: 1200 } });
      return shot!.canvas!.toDataURL('image/png');
    });
    const picture = sharp(Buffer.from(address.split(',')[1], 'base64'))
      .flatten({ background: '#fff' })
      .ensureAlpha();
    const { data, info } = await picture
      .extend({ top: 40, bottom: 40, left: 40, right: 40, background: '#fff' })
      .raw()
      .toBuffer({ resolveWithObject: true });
    const pixels = { data: new Uint8ClampedArray(data), width: info.width, height: info.height, colorSpace: 'srgb' };
    const found = await readBarcodes(pixels as never, { tryHarder: true });
    expect(found.map(code => code.text)).toEqual([text]);
    await maker.press('Undo');
    await counts(0);
  }
});

it('draws lead lines and an outline, each taken back in one step', async () => {
  await maker.draw('M120 100h40v30h-40z');
  await run(() => QCanvasManager.canvas.updateInitLog());
  await maker.select(true);
  const leadLines = () =>
    run(() => {
      const [element] = QCanvasManager.canvas.getInteractiveElements() as any[];
      return (element.customData?.leadLines?.length ?? 0) as number;
    });
  await maker.openTool('Lead-in');
  await maker.press('Generate lead-ins');
  await waitFor(async () => (await leadLines()) === 1, 'the lead line');
  await app.look('tools-lead');
  await maker.press('Undo');
  await waitFor(async () => (await leadLines()) === 0, 'no lead line');

  await maker.select(true);
  await maker.press('Offset');
  await app.look('tools-outline');
  // The buttons give way to the progress for a moment, perhaps just below the hand.
  const isKept = async () => (await count()) === 2 || (await maker.pressIfThere('Confirm'), false);
  await waitFor(isKept, 'the outline');
  await maker.press('Undo');
  await counts(1);
});
