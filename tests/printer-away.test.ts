/*
 * Follows three prints through a lost cable and a restart of the app, then checks that the app and
 * the printer agree on them again. The steps form one long scenario in which each state is awaited
 * before the next action. The variable maker is replaced as apps and projects change, and both
 * lists and the final clean-up use whichever is current.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { listedJobs, pressInRow } from './helpers/job-list';
import { Maker } from './helpers/maker';

const PATIENCE = 60_000;

/**
 * The low speed matters: the first print has to be unfinished until the end, where it is still
 * expected as PRINTING.
 */
const printer = new SimulatedMachine({ model: 'KM410', speed: 0.05, name: 'Shirt printer' });
const cable = new SerialSide(printer);
const dataFolder = mkdtempSync(join(tmpdir(), 'loomwork-printer-'));
let maker: Maker | undefined;

afterAll(async () => {
  await maker?.app.close();
  await cable.dispose();
  printer.dispose();
  rmSync(dataFolder, { recursive: true, force: true });
});

const lists = async (...now: string[]) => {
  // The bar is fetched on each call, because a restart brings a new app with new views.
  const bar = await maker!.app.view('common');
  await waitFor(async () => (await listedJobs(bar)).now.join() === now.join(), `the jobs ${now}`, PATIENCE);
};

it('keeps its project and its prints while it is away, also over a restart', { timeout: 240_000 }, async () => {
  maker = await Maker.start({ cable, dataFolder });
  await maker.connect('Shirt printer');
  await maker.draw('M50 50H200V250H50Z');
  await maker.app.saveInto(dataFolder);
  await maker.keys('Control+s');
  // The name is left to the app, so the folder is searched until a project file turns up.
  const name = await waitFor(() => readdirSync(dataFolder).find(file => file.endsWith('.kvx')), 'the file');
  let count = 0;
  const print = async () => {
    await maker!.press('Print');
    await maker!.click('#processBtn:enabled');
    // It is listed a moment before.
    count++;
    // The count outlives each call, so the third print waits for three entries at the printer, not
    // just for any.
    await waitFor(() => printer.prints!.list.length === count, 'the print at the printer');
  };
  await print();
  await lists('PRINTING');
  await maker.press('Minimize');
  for (const states of [['WAIT_PRINT'], ['WAIT_PRINT', 'WAIT_PRINT']]) {
    await print();
    await lists('PRINTING', ...states);
  }
  await cable.unplug();
  await lists('DISCONNECT', 'DISCONNECT', 'DISCONNECT');
  await maker.app.close();

  const app = await App.start({ dataFolder });
  // No project is open yet, so the common view takes the project's place for the clicks on the job
  // list.
  maker = new Maker(app, await app.view('common'));
  await app.launched();
  await lists('DISCONNECT', 'DISCONNECT', 'DISCONNECT');
  await maker.click('#taskListButton');
  await pressInRow(maker.project, 1, 'Remove');
  await lists('DISCONNECT', 'DISCONNECT');
  await maker.click('#taskListButton');

  maker = await Maker.open(app, join(dataFolder, name));
  await maker.sees('Print');
  await maker.sees('White ink');
  // This function runs inside the page and sees the globals there, not the variables of this test.
  const looks = () => {
    const { configManager, viewport } = QCanvasManager.canvas;
    return [ext.connected, configManager.displayConfig.viewType, viewport.worldWidth, viewport.worldHeight];
  };
  // The sheet is the film: what lies beside that can't be printed.
  expect(await maker.project.evaluate(looks)).toEqual([false, 'print', 356, 460]);

  await cable.plug();
  // The one that was given up goes on at its place.
  await lists('PRINTING', 'WAIT_PRINT', 'WAIT_PRINT');
  // Equal states could hide swapped jobs, so the ids are compared in order too.
  const order = printer.prints!.list.map(({ taskId }) => taskId);
  const bar = await app.view('common');
  const ids = await bar.evaluate(async () => {
    const { processingTasks } = await HxApi.postMessageToMain('COMMON_VIEW:GetLocalTasks');
    return (processingTasks as { id: string }[]).map(({ id }) => id);
  });
  expect(ids).toEqual(order);
});
