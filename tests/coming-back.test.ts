import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import type { Place } from './helpers/hand';
import { handFiles } from './helpers/hand-files';
import { Maker } from './helpers/maker';
import { hasDrawingInCopy } from './helpers/recovery-copy';

const PATIENCE = 180_000;
const dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-back-'));
const photo = join(dataFolder, 'photo.png');
const file = join(dataFolder, 'plan.kvx');
let app: App;
let maker: Maker;

beforeAll(async () => {
  // Large enough to be worked on beside the page.
  await sharp({ create: { width: 1200, height: 900, channels: 3, background: '#e02020' } })
    .png()
    .withMetadata({ density: 300 })
    .toFile(photo);
  writeFileSync(file, '');
  app = await App.start({ dataFolder });
  maker = await Maker.begin(app);
}, PATIENCE);
afterAll(async () => {
  await app?.close();
  rmSync(dataFolder, { recursive: true, force: true });
});

/** In the project's page. */
const run: Frame['evaluate'] = (code, ...given) => maker.project.evaluate(code, ...given);

it('saves a text in the middle of typing, which goes on', async () => {
  await run(path => kvxStores.project.updatePath(path), file);
  await maker.keys('t');
  await maker.mouse.click([600, 300]);
  await maker.shows({ mode: 'TEXT_EDIT' });
  const hasLetters = () => run(() => QCanvasManager.canvas.getInteractiveElements()[0].width > 0);
  await waitFor(hasLetters, 'the font', PATIENCE);
  await maker.type('Sommmer');
  for (let i = 0; i < 3; i++) await maker.keys('ArrowLeft');
  await maker.keys('Control+s');
  const saved = () => (readFileSync(file, 'utf8') || '{}') as string;
  await waitFor(() => saved().includes('Sommmer'), 'the file');
  const bar = await app.view('common');
  const isSaved = () =>
    bar.evaluate(async () => {
      const tab = await HxApi.postMessageToMain('COMMON_VIEW:GetTabInfo', undefined, 60_000);
      return (tab as { isChanged: boolean }).isChanged === false;
    });
  await waitFor(isSaved, 'a project without unsaved changes');
  await maker.keys('Backspace');
  await maker.shows({ mode: 'TEXT_EDIT', texts: ['Sommer'] });
  await app.look('text');
  await maker.keys('Control+s');
  await waitFor(isSaved, 'the corrected text in the file');
  await maker.keys('Escape');
  await maker.shows({ types: 'TEXT', texts: ['Sommer'], mode: undefined });
  // The tab hears of changes a moment later.
  await new Promise(done => setTimeout(done, 2000));
  expect(await isSaved()).toBe(true);
});

it('puts a new canvas into the middle when the list of canvases closes', async () => {
  const place = () =>
    run(() => {
      const { x, y, worldWidth, worldHeight, scaled } = QCanvasManager.canvas.viewport;
      return [x + (worldWidth * scaled) / 2, y + (worldHeight * scaled) / 2].map(Math.round);
    });
  // Also the strip above the drawing is open.
  await maker.keys('Control+a');
  await maker.click('#canvasName');
  await maker.click('#addCanvas');
  await maker.shows({ types: '' });
  await maker.click('#left-panel-collapse');
  await waitFor(() => run(() => !document.getElementById('leftSidePanel')!.offsetWidth), 'the end of the list');
  await app.look('new canvas');
  const placed = await place();
  await run(() => QCanvasManager.canvas.setViewportToFit());
  expect(placed).toEqual(await place());
  // The one that was in front when the list opened returns as well.
  await maker.keys('Control+z');
  await maker.shows({ types: 'TEXT' });
  const [returned] = await place();
  await run(() => QCanvasManager.canvas.setViewportToFit());
  expect(returned).toBe((await place())[0]);
  await maker.keys('Control+Shift+z');
  await maker.shows({ types: '' });
});

it('shows an adjusted photo as it was from the first moment, when it comes back', async () => {
  await handFiles(maker.project, 'drop', photo);
  await maker.shows({ types: 'BITMAP', selected: 1 });
  await run(() => {
    const canvas = QCanvasManager.canvas as any;
    const [photo] = canvas.selected;
    const shown: string[] = [];
    /** In each frame: the colour of whatever picture is there. */
    const look = () => {
      for (const { picture } of canvas.getInteractiveElements()) {
        if (!picture?.resource) continue;
        const pixel = new OffscreenCanvas(1, 1).getContext('2d')!;
        pixel.drawImage(picture.resource, 0, 0);
        const colour = String(pixel.getImageData(0, 0, 1, 1).data.slice(0, 3));
        if (shown.at(-1) !== colour) shown.push(colour);
      }
      requestAnimationFrame(look);
    };
    const invert = async () => {
      photo.parseJSON({ colorInverted: true });
      await photo.whenReady();
      canvas.recordOperationLog([photo]);
      Object.assign(globalThis, { shown });
      look();
    };
    void invert();
  });
  const shown = () => run(() => (globalThis as { shown?: string[] }).shown ?? []);
  await waitFor(async () => (await shown()).length > 0, 'the inverted photo');
  const inverted = (await shown()).at(-1);
  expect(inverted).not.toBe('224,32,32');
  await run(() => void (globalThis as unknown as { shown: string[] }).shown.splice(0));
  await maker.keys('Delete');
  await maker.shows({ types: '' });
  await maker.keys('Control+z');
  await maker.shows({ types: 'BITMAP' });
  await maker.keys('Control+a');
  await maker.keys('Control+c');
  await maker.keys('Control+v');
  await maker.shows({ types: 'BITMAP BITMAP' });
  await new Promise(done => setTimeout(done, 1500));
  expect(await shown()).toEqual([inverted]);
});

it('makes plates of a photo that remember nothing of the whole one', async () => {
  // The page holds the promise: the browser once let go of it when only this test waited for it.
  await run(() => {
    const separate = async () => {
      const canvas = QCanvasManager.canvas as any;
      const [photo, copy] = canvas.getInteractiveElements();
      canvas.removeElements([copy.id]);
      photo.parseJSON({ modifyData: { name: 'filter', params: {} } });
      const colors = ['#00aeef', '#ec008c', '#fff200', '#000000'];
      await canvas.separateQSprite(photo.id, 'cmyk', { colors, names: ['C', 'M', 'Y', 'K'] });
    };
    return Object.assign(globalThis, { plates: separate() }).plates;
  });
  const remembered = () => QCanvasManager.canvas.getInteractiveElements().map(({ modifyData }: any) => modifyData);
  expect(await run(remembered)).toEqual([{}, {}, {}, {}]);
});

it('has a mask that was being moved when everything was killed', async () => {
  await run(() => QCanvasManager.canvas.removeElements('all', true));
  await handFiles(maker.project, 'drop', photo);
  await maker.shows({ types: 'BITMAP', selected: 1 });
  const place = await run((): Place => {
    const { canvas } = QCanvasManager;
    const { left, top } = canvas.view.getBoundingClientRect();
    const { x, y } = canvas.selected[0].toGlobal({ x: 300, y: 300 });
    return [left + x, top + y];
  });
  await maker.keys('r');
  await maker.mouse.drag(place, [place[0] + 90, place[1] + 60]);
  await maker.shows({ types: 'BITMAP RECT' });
  await maker.keys('Control+a');
  await run(() => QCanvasManager.canvas.selectedBuildAndStartEditMaskAction());
  await maker.mouse.drag([place[0] + 40, place[1] + 30], [place[0] + 70, place[1] + 50]);
  /** Of the mask that is being edited, or of the one that a picture has. */
  const boxOfMask = () => {
    const canvas = QCanvasManager.canvas as any;
    const { mask } = canvas.bitmapMaskEditing ?? canvas.getInteractiveElements()[0];
    const { x, y, width, height } = mask.getBounds();
    const { viewport } = canvas;
    const corner = viewport.toLocal({ x, y });
    return [corner.x, corner.y, width / viewport.scaled, height / viewport.scaled].map(Math.round);
  };
  const before = await run(boxOfMask);
  await waitFor(() => hasDrawingInCopy(app, maker.id), 'the copy');
  // Writing rests for up to two seconds, and the end of the drag comes after that.
  await new Promise(done => setTimeout(done, 4000));
  app.host.kill('SIGKILL');
  await app.exited();
  await app.close();

  app = await App.start({ dataFolder });
  await app.launched();
  await new Maker(app, await app.view('common')).press('Recover');
  maker = await Maker.of(app);
  await maker.shows({ types: 'BITMAP' });
  expect(await run(boxOfMask)).toEqual(before);
  await app.look('mask');
}, 180_000);
