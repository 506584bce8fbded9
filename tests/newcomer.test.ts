/*
 * Follows a newcomer through one long story: agreement, home page, a new project with three
 * shapes, saving, closing, and a second start that opens the saved file. The steps build on each
 * other, so an early failure ends the whole story. Both starts share one data folder, and the
 * variable app holds the running instance, which lets the clean-up close whichever was started
 * last.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;

let app: App;
let dataFolder: string;
let documents: string;

beforeAll(() => {
  // An empty folder is what makes the first start a first one; nothing agreed to or opened earlier
  // can be found in it.
  dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-newcomer-'));
  documents = mkdtempSync(join(tmpdir(), 'loomwork-documents-'));
});
afterAll(async () => {
  // The app is closed before its folders are deleted, and may be undefined if the start failed.
  await app?.close();
  for (const folder of [dataFolder, documents]) rmSync(folder, { recursive: true, force: true });
});

/** Each shape's kind, left edge and width, in millimetres. */
const shapes = (project: Frame) =>
  project.evaluate(() =>
    (QCanvasManager.canvas.exportCanvasJSON() as { type: string; x: number; width: number }[])
      .map(({ type, x, width }) => ({ type, x: Math.round(x * 10) / 10, width: Math.round(width * 10) / 10 }))
      .sort((a, b) => a.type.localeCompare(b.type)),
  );

it(
  'leads from the first start to a saved drawing, and back to it',
  async () => {
    app = await App.start({ dataFolder, args: ['--force-privacy-protocol'] });
    await app.resize(1440, 900);
    await app.saveInto(documents);
    const agreement = await app.view('agreement');
    await app.look('1-agreement');
    // No project exists yet, so this helper works on the agreement view; the one for the project
    // is made further down.
    const newcomer = new Maker(app, agreement);
    await newcomer.click('input[type="checkbox"]');
    await newcomer.press('Confirm');

    await app.launched();
    const home = await app.view('home');
    await app.look('2-home');
    await newcomer.press('New project', home);
    const maker = await Maker.of(app);
    const { project } = maker;
    await app.look('3-project');

    // The keyboard is the project's from the start.
    await maker.keys('r');
    await maker.mouse.drag([300, 200], [500, 330]);
    // Gives undefined until the strip has its field, which keeps the wait below going.
    const width = () => project.evaluate(() => document.querySelector<HTMLInputElement>('#width input')?.value);
    await waitFor(width, 'the design strip');
    await maker.fill('#width input', '50');
    await maker.keys('Enter');
    await waitFor(async () => (await width()) === '50', 'the new width');
    await maker.keys('c');
    await maker.mouse.drag([600, 300], [800, 450]);
    await maker.keys('l');
    await maker.mouse.drag([850, 300], [950, 500]);
    await maker.keys('Control+a');
    await waitFor(() => project.evaluate(() => Boolean(document.getElementById('group_panel'))), 'all three');
    await maker.click('#align');
    await app.look('4-align');
    await maker.click('#leftAlign');
    // A set drops equal values, so a size of one means that all left edges agree to a tenth of a
    // millimetre.
    await waitFor(async () => new Set((await shapes(project)).map(({ x }) => x)).size === 1, 'one left edge');
    await app.look('5-aligned');
    const drawn = await shapes(project);
    expect(drawn.map(({ type }) => type)).toEqual(['CIRCLE', 'LINE', 'RECT']);
    // shapes() sorts by kind, which puts the rectangle last.
    expect(drawn[2].width).toBe(50);

    await maker.keys('Control+s');
    const file = await waitFor(() => readdirSync(documents).find(name => name.endsWith('.kvx')), 'the file', PATIENCE);
    const bar = await app.view('common');
    const isSaved = () =>
      bar.evaluate(async () => {
        const tab = await HxApi.postMessageToMain('COMMON_VIEW:GetTabInfo', undefined, 60_000);
        return (tab as { isChanged: boolean }).isChanged === false;
      });
    // A file in the folder doesn't prove that saving is over; the tab must also report that
    // nothing is changed.
    await waitFor(isSaved, 'the saved project', PATIENCE);
    await app.look('6-saved');

    await maker.click('#home', bar);
    const card = () =>
      home.evaluate(() => {
        const picture = document.querySelector<HTMLImageElement>('.recent-card img');
        // A broken picture counts as complete too, but has no natural width. The card's text is
        // handed on only once the picture has loaded.
        return picture?.complete && picture.naturalWidth > 0 && document.querySelector('.recent-card')!.textContent;
      });
    expect(await waitFor(card, 'the project’s picture on the home page', PATIENCE)).toContain(file.replace('.kvx', ''));
    await app.look('7-home-with-project');

    // The page may vanish before it can answer, so the answer isn't awaited in the page and a
    // rejection is ignored here.
    await bar.evaluate(() => void HxApi.postMessageToMain('MAIN_PROCESS:CloseWindow')).catch(() => undefined);
    expect(await app.exited()).toBe(0);
    await app.close();

    app = await App.start({ dataFolder, args: [join(documents, file)] });
    await app.resize(1440, 900);
    const again = await app.editor();
    // An empty list is truthy and would end the wait too early, so it is turned into undefined
    // until the shapes are loaded.
    expect(await waitFor(async () => ((await shapes(again)).length ? shapes(again) : undefined), 'shapes')).toEqual(
      drawn,
    );
    await app.look('8-opened-again');
  },
  4 * PATIENCE,
);
