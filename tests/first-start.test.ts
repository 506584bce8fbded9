import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PATIENCE = 120_000;

let app: App;
let dataFolder: string;

beforeAll(() => {
  dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-first-'));
});
afterAll(async () => {
  await app?.close();
  rmSync(dataFolder, { recursive: true, force: true });
});

/** What the guide says now. */
const guideText = (bar: Frame) => bar.evaluate(() => document.querySelector('.driver-popover p')?.textContent ?? '');
const isWelcomed = (bar: Frame) => bar.evaluate(() => Boolean(document.querySelector('.welcome')));

/** On a quick computer the welcome is there before the launch screen has gone. */
const holdLaunchScreen = async () => {
  const launch = await app.frame(frame => frame.url().includes('launch'), 'the launch screen');
  const stand = () => {
    for (const end = performance.now() + 5000; performance.now() < end;);
  };
  // It may be gone before it has answered.
  void launch.evaluate(stand).catch(() => {});
};

it('leads a newcomer to the connection of a machine, once', { timeout: 400_000 }, async () => {
  app = await App.start({ dataFolder, newcomer: true });
  await holdLaunchScreen();
  await app.resize(1440, 900);
  await app.launched();
  const bar = await app.view('common');
  const newcomer = new Maker(app, bar);
  await waitFor(() => isWelcomed(bar), 'the welcome', PATIENCE);
  await waitFor(() => bar.evaluate(() => document.activeElement?.textContent?.trim() === 'Start'), 'its main button');
  await newcomer.keys('Enter');
  await waitFor(async () => (await guideText(bar)).includes('create your project'), 'the first step', PATIENCE);

  await newcomer.click('#homeHeaderNewProject');
  const texts: string[] = [];
  const nextText = async () => {
    const text = await waitFor(
      async () => {
        const now = await guideText(bar);
        return now === texts.at(-1) || now.includes('create your project') ? '' : now;
      },
      `the step after “${texts.at(-1)}”`,
      PATIENCE,
    );
    texts.push(text);
  };
  for (let step = 0; step < 5; step++) {
    await nextText();
    const isFocused = () => bar.evaluate(() => document.activeElement?.matches('.driver-popover button'));
    await waitFor(isFocused, 'the focus on a button');
    // A click on what it says leaves the keyboard with it.
    await newcomer.click('.driver-popover p');
    // The button that it points at does the same as its own.
    if (step < 4) await newcomer.keys('Enter');
    else await newcomer.click('#deviceConnectContainer');
  }
  expect(texts[0]).toBe('Add more projects here');
  expect(texts[4]).toContain('Connect your device here');
  const project = await waitFor(() => app.projects()[0], 'the project');
  await waitFor(() => project.evaluate(() => document.body.innerText.includes('Connect device')), 'the machines');
  expect(await guideText(bar)).toBe('');

  await app.close();
  app = await App.start({ dataFolder, newcomer: true });
  await app.launched();
  // It would have come with the page: by the page's own clock, however busy that is.
  const again = await app.view('common');
  await again.evaluate(() => new Promise(done => setTimeout(done, 2500)));
  expect(await isWelcomed(again)).toBe(false);
});

it('begins a first piece that has no place on the disk yet', { timeout: 400_000 }, async () => {
  await app?.close();
  const machine = new SimulatedMachine({ name: 'Workshop' });
  const cable = new SerialSide(machine);
  const maker = await Maker.start({ cable });
  ({ app } = maker);
  const known = new Set(app.projects().map(frame => frame.url()));
  await maker.press('Connect');
  await maker.press('Workshop');
  const bar = await app.view('common');
  await maker.press('Next', bar);
  await maker.press('Next', bar);
  await maker.press('Start');
  const piece = await Maker.of(app, known);
  await piece.press('Next');
  await piece.sees('the leaf is engraved');
  expect(await piece.project.evaluate(() => kvxStores.project.path)).toBe('coaster.kvx');
  await piece.press('Framing');
  await waitFor(() => machine.work.isAt('FRAME_WORKING'), 'the way round it');
  await app.close();
  await cable.dispose();
  machine.dispose();
});
