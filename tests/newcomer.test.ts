import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';

const PATIENCE = 120_000;
/** The tab bar lies above the project. */
const TOP = 40;

let app: App;
let dataFolder: string;
let documents: string;

beforeAll(() => {
  dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-newcomer-'));
  documents = mkdtempSync(join(tmpdir(), 'loomwork-documents-'));
});
afterAll(async () => {
  await app?.close();
  for (const folder of [dataFolder, documents]) rmSync(folder, { recursive: true, force: true });
});

/** Set `SCREENSHOTS` to a folder to see each step. */
async function look(step: string): Promise<void> {
  const folder = process.env.SCREENSHOTS;
  if (folder) await app.page.screenshot({ path: join(folder, `${step}.png`) });
}

/** Clicks what a person would read, as soon as it's there. */
const click = (view: Frame, text: string) =>
  waitFor(
    () =>
      view.evaluate(wanted => {
        const controls = [...document.querySelectorAll<HTMLElement>('button, label, [role="tab"]')];
        const found = controls.find(({ innerText }) => innerText.trim() === wanted);
        found?.click();
        return Boolean(found);
      }, text),
    `“${text}”`,
    PATIENCE,
  );

async function drag(x1: number, y1: number, x2: number, y2: number): Promise<void> {
  const { mouse } = app.page;
  await mouse.move(x1, y1 + TOP);
  await mouse.down();
  await mouse.move(x2, y2 + TOP, { steps: 8 });
  await mouse.up();
}

async function press(keys: string): Promise<void> {
  const { keyboard } = app.page;
  const all = keys.split('+') as Parameters<typeof keyboard.press>[0][];
  for (const key of all.slice(0, -1)) await keyboard.down(key);
  await keyboard.press(all.at(-1)!);
  for (const key of all.slice(0, -1)) await keyboard.up(key);
}

/** The page of the one open project, with its canvas to be seen. */
async function openedProject(): Promise<Frame> {
  const project = await waitFor(() => app.projects()[0], 'the project’s page', PATIENCE);
  const isSeen = () =>
    Boolean(document.querySelector('#canvasContainer canvas') && !document.querySelector('#loading'));
  await waitFor(() => project.evaluate(isSeen).catch(() => false), 'the canvas', PATIENCE);
  return project;
}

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
    await look('1-agreement');
    await agreement.click('input[type="checkbox"]');
    await click(agreement, 'Confirm');

    await app.launched();
    const home = await app.view('home');
    await look('2-home');
    await click(home, 'New project');
    let project = await openedProject();
    await look('3-project');

    // The keyboard is the project's from the start.
    await press('r');
    await drag(300, 200, 500, 330);
    const width = () => project.evaluate(() => document.querySelector<HTMLInputElement>('#width input')?.value);
    await waitFor(width, 'the design strip');
    await project.click('#width input');
    await app.page.keyboard.type('50');
    await press('Enter');
    await waitFor(async () => (await width()) === '50', 'the new width');
    await press('c');
    await drag(600, 300, 800, 450);
    await press('l');
    await drag(850, 300, 950, 500);
    await press('Control+a');
    await waitFor(() => project.evaluate(() => Boolean(document.getElementById('group_panel'))), 'all three');
    await project.click('#align');
    await waitFor(() => project.$('#leftAlign'), 'the ways to align');
    await look('4-align');
    await project.click('#leftAlign');
    await waitFor(async () => new Set((await shapes(project)).map(({ x }) => x)).size === 1, 'one left edge');
    await look('5-aligned');
    const drawn = await shapes(project);
    expect(drawn.map(({ type }) => type)).toEqual(['CIRCLE', 'LINE', 'RECT']);
    expect(drawn[2]!.width).toBe(50);

    await press('Control+s');
    const file = await waitFor(() => readdirSync(documents).find(name => name.endsWith('.kvx')), 'the file', PATIENCE);
    const bar = await app.view('common');
    const isSaved = () =>
      bar.evaluate(async () => {
        const tab = await HxApi.postMessageToMain('COMMON_VIEW:GetTabInfo', undefined, 60_000);
        return (tab as { isChanged: boolean }).isChanged === false;
      });
    await waitFor(isSaved, 'the saved project', PATIENCE);
    await look('6-saved');

    await bar.click('#home');
    const card = () =>
      home.evaluate(() => {
        const picture = document.querySelector<HTMLImageElement>('.recent-card img');
        return picture?.complete && picture.naturalWidth > 0 && document.querySelector('.recent-card')!.textContent;
      });
    expect(await waitFor(card, 'the project’s picture on the home page', PATIENCE)).toContain(file.replace('.kvx', ''));
    await look('7-home-with-project');

    await bar.evaluate(() => void HxApi.postMessageToMain('MAIN_PROCESS:CloseWindow')).catch(() => undefined);
    expect(await app.exited()).toBe(0);
    await app.close();

    app = await App.start({ dataFolder, args: [join(documents, file)] });
    await app.resize(1440, 900);
    project = await openedProject();
    expect(await waitFor(async () => ((await shapes(project)).length ? shapes(project) : undefined), 'shapes')).toEqual(
      drawn,
    );
    await look('8-opened-again');
  },
  4 * PATIENCE,
);
