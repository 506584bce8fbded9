/*
 * Sends prints from the app to a simulated network printer and checks how they queue, pause, end
 * and outlive a crashed page. The cases share one printer, one app and one `maker` and run in
 * order: prints pile up in the printer's list, so later cases count from its present length, and
 * the last case needs the page that the one before it crashed. `statusOf` asks the printer itself,
 * while `jobs` reads the list that the app shows. The speed of the head is the lever: slow keeps a
 * print running, fast lets it end.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NetworkSide, SimulatedMachine } from '../simulator/machine';
import { COMMAND } from '../src/protocol/machine-commands';
import { App, waitFor } from './app';
import { listedJobs, pressInRow } from './helpers/job-list';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';

const PATIENCE = 60_000;
/** How soon a printer hears an order, also while tests keep the processors busy. */
const SOON = 1000;

const printer = new SimulatedMachine({ model: 'KM410', speed: 1, name: 'Shirt printer' });
const side = new NetworkSide(printer, `${network}.2`);
let app: App;
let maker: Maker;

beforeAll(async () => {
  await side.listen();
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  maker = await Maker.start();
  ({ app } = maker);
  await maker.connect('Shirt printer', 'Wi-Fi');
  await maker.draw('M50 50H200V250H50Z', 'M-90 -90H-80V-80Z');
  // What is hidden isn't printed, and so may lie beside the film.
  await maker.project.evaluate(() => {
    const { canvas } = QCanvasManager;
    canvas.toggleVisibleStateByIds([canvas.getInteractiveElements()[1].id]);
  });
}, 180_000);
afterAll(async () => {
  await app?.close();
  await side.close();
  printer.dispose();
});

/**
 * Undefined while the printer has no print at this place, so `becomes` may be called before the
 * job has arrived.
 */
const statusOf = (index: number) => printer.prints!.list[index]?.status;
const becomes = (index: number, status: string) =>
  waitFor(() => statusOf(index) === status, `print ${index + 1} that is ${status}`, PATIENCE);

/**
 * Resolves when the button is clicked, not when the printer has the job, so callers wait for a
 * status or for the list afterwards.
 */
async function print(): Promise<void> {
  await maker.press('Print');
  await maker.click('#processBtn:enabled');
}

const jobs = async () => listedJobs(await app.view('common'));

it('goes into standby and wakes again', async () => {
  await maker.click('#deviceSwitch');
  await maker.press('Standby');
  await waitFor(() => printer.work.isAt('SLEEP'), 'the sleeping printer');
  await maker.click('#manage-devices .n-base-close, #manage-devices [aria-label=Close]');
  await maker.press('Wake up');
  await waitFor(() => printer.work.isAt('IDLE'), 'the printer that is awake');
});

it('prints one after the other, and lets the list steer them', async () => {
  await print();
  await becomes(0, 'PRINTING');
  await maker.press('Minimize');
  // It says once where the list of jobs is.
  await maker.press('Got it', await app.view('common'));
  await print();
  await becomes(1, 'WAIT_PRINT');
  await print();
  await becomes(2, 'WAIT_PRINT');
  await waitFor(async () => (await jobs()).now.join() === 'PRINTING,WAIT_PRINT,WAIT_PRINT', 'the list of prints');
  const bar = await app.view('common');
  const [, , last] = printer.prints!.list;
  const order = (event: string, taskId: string) =>
    bar.evaluate(
      (name, id) => HxApi.postMessageToMain(name, { extInstanceId: 'KM410:KM4100001', taskId: id }),
      `ALL_PROJECT_VIEW:${event}`,
      taskId,
    );
  await order('CancelDTTask', last.taskId);
  await becomes(2, 'CANCEL_PROCESS');
  printer.head.speed = 500;
  await becomes(0, 'FINISH_PROCESS');
  await becomes(1, 'FINISH_PROCESS');
  await waitFor(async () => (await jobs()).past.length === 3, 'the history');
  expect(await jobs()).toEqual({ now: [], past: ['FINISH_PROCESS', 'FINISH_PROCESS', 'CANCEL_PROCESS'] });
});

it('prints what was drawn since, though the last print is made once more', async () => {
  const first = printer.prints!.list.length;
  await print();
  await maker.sees('Processing complete');
  // Slowed before it is started: the repeated print has to be still running when the new drawing
  // is sent, or the new job wouldn't have to wait and `WAIT_PRINT` might never be seen.
  printer.head.speed = 0.05;
  await maker.press('Process again');
  await maker.click('#processBtn:enabled');
  await becomes(first + 1, 'PRINTING');
  const before = printer.job!.md5;
  await maker.press('Minimize');
  await maker.draw('M220 50H300V250H220Z');
  await print();
  await becomes(first + 2, 'WAIT_PRINT');
  // With three prints in the list before, `first` is 3: entry 3 is the print, 4 its repetition and
  // 5 the new drawing. An `md5` that stayed the same would mean that the old job was sent again.
  expect(printer.job!.md5).not.toBe(before);
  printer.head.speed = 500;
  await becomes(first + 2, 'FINISH_PROCESS');
});

it('cancels no print that has begun since it was asked', async () => {
  printer.head.speed = 0.2;
  const first = printer.prints!.list.length;
  await print();
  await becomes(first, 'PRINTING');
  await maker.press('Minimize');
  await print();
  await becomes(first + 1, 'WAIT_PRINT');
  const bar = await app.view('common');
  await maker.click('#taskListButton', bar);
  // It shows what is printed, and nothing that is hidden.
  const shape = () =>
    bar.evaluate(() => {
      // While the picture loads this is false, undefined or NaN, so that `waitFor` goes on until
      // there is a ratio.
      const picture = document.querySelector<HTMLImageElement>('.task-item img');
      return picture?.complete && picture.naturalWidth / picture.naturalHeight;
    });
  // The two visible shapes reach from 50 to 300 across and from 50 to 250 down, which is 250 by
  // 200, or 1.25. With the hidden one the picture would begin at -90, and 390 by 340 gives 1.15,
  // outside the tolerance of 0.05.
  expect(await waitFor(shape, 'the picture in the list')).toBeCloseTo(250 / 200, 1);
  await maker.click('.task-item', bar);
  await maker.click('#process-cancel');
  await maker.sees('Once you cancel the task');
  // Somebody at another computer is quicker.
  printer.answer(`${COMMAND.withdraw} "${printer.prints!.list[first].taskId}"`);
  await becomes(first + 1, 'PRINTING');
  // The question on the screen was asked about the first print. Only when the page has moved on to
  // the second could the answer hit the wrong one, so the button is pressed after that.
  await waitFor(
    () => maker.project.evaluate(id => ext.deviceInfo.taskId === id, printer.work.status.taskId),
    'the page that follows the next print',
    PATIENCE,
  );
  await maker.press('Cancel task');
  // That nothing happens can't be waited for: twice the time in which an order is heard must pass
  // before the status counts.
  await new Promise(done => setTimeout(done, 2 * SOON));
  expect(statusOf(first + 1)).toBe('PRINTING');
  printer.head.speed = 500;
  await becomes(first + 1, 'FINISH_PROCESS');
  await maker.press('OK');
});

it('obeys the list at once while its project’s page is busy or has crashed, and ends only what is meant', async () => {
  printer.head.speed = 0.05;
  const first = printer.prints!.list.length;
  for (const states of ['PRINTING', 'PRINTING,WAIT_PRINT', 'PRINTING,WAIT_PRINT,WAIT_PRINT']) {
    await print();
    await waitFor(async () => (await jobs()).now.join() === states, states, PATIENCE);
    // The next one is printed from the canvas.
    if (states === 'PRINTING') await maker.press('Minimize');
  }
  const bar = await app.view('common');
  await maker.click('#taskListButton', bar);
  // Beside its buttons stands the print that they stop, not the one that was looked at last.
  await maker.click('.task-item', bar);
  const shown = () => maker.project.evaluate(() => document.querySelector<HTMLImageElement>('.print-preview img')?.src);
  await waitFor(
    async () => (await shown())?.includes(printer.work.status.taskId),
    'the picture of the print',
    PATIENCE,
  );
  await maker.click('#taskListButton', bar);
  // Checks only the rows it is given, from `first` on. The short limit matters: while the page is
  // blocked for 5000 ms, a status that changes within 1000 ms can't have needed it.
  const becomeSoon = (...states: string[]) =>
    waitFor(() => states.every((state, row) => statusOf(first + row) === state), states.join(), SOON);
  const cancel = async (row: number) => {
    await pressInRow(bar, row, 'Cancel task');
    await maker.press('Cancel task', bar);
  };

  await maker.project.evaluate(() => {
    // Begun in a timer, so that `evaluate` gets its answer before the loop blocks the page.
    setTimeout(() => {
      for (const start = performance.now(); performance.now() - start < 5000;);
    });
  });
  await pressInRow(bar, 0, 'Pause');
  await becomeSoon('PAUSED', 'WAIT_PRINT', 'WAIT_PRINT');
  await cancel(1);
  await becomeSoon('PAUSED', 'CANCEL_PROCESS', 'WAIT_PRINT');
  // Sooner after a change in the list, it might be meant for what was there before.
  await new Promise(done => setTimeout(done, 1000));
  await pressInRow(bar, 0, 'Continue');
  await becomeSoon('PRINTING', 'CANCEL_PROCESS', 'WAIT_PRINT');

  await app.crash(maker.id);
  await pressInRow(bar, 0, 'Pause');
  await becomeSoon('PAUSED', 'CANCEL_PROCESS', 'WAIT_PRINT');
  await cancel(0);
  await becomeSoon('CANCEL_PROCESS', 'CANCEL_PROCESS');
  await becomes(first + 2, 'PRINTING');
  await waitFor(async () => (await jobs()).now.join() === 'PRINTING', 'the last print in the list');
});

it('takes its print up again, with the picture, when the page is back', async () => {
  await maker.click('#taskListButton', await app.view('common'));
  const crashPage = await app.frame(frame => frame.url().includes('/crash-page/'), 'the crash page');
  await maker.press('Restore project', crashPage);
  // Evaluating fails while the page is loading. The empty string contains no id, so the waiting
  // goes on.
  const shown = () => maker.project.evaluate(() => String(ext?.begunPicture?.value)).catch(() => '');
  await waitFor(async () => (await shown()).includes(printer.work.status.taskId), 'the picture of the print', PATIENCE);
});
