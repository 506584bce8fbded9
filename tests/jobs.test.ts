import { afterAll, beforeAll, expect, it } from 'vitest';
import { SerialSide, SimulatedMachine } from '../simulator/machine';
import { COMMAND } from '@/protocol/machine-commands';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';

const PLATE = 'M50 50H110V110H50Z';
const HOLE = 'M70 70H90V90H70Z';
const QUICK = 200;
/** So slow that a job is still running when it is looked at. */
const SLOW = 0.02;

const machine = new SimulatedMachine({ speed: QUICK, power: 20, name: 'Workshop' });
const cable = new SerialSide(machine);
let app: App;
let maker: Maker;
let other: Maker;

beforeAll(async () => {
  maker = await Maker.start({ cable });
  ({ app } = maker);
  await maker.connect('Workshop');
  // The piece that the tests process, also when one runs alone.
  await maker.draw(PLATE, HOLE);
  await maker.press('Material: Unknown material');
  await maker.press('Plywood 3 mm');
  await maker.press('Confirm');
  await maker.dismiss();
}, 180_000);
afterAll(async () => {
  await app?.close();
  await cable.dispose();
  machine.dispose();
});

const state = (wanted: string) => waitFor(() => machine.work.isAt(wanted as never), `the machine at ${wanted}`, 30_000);

it('burns what was drawn, holes before the outline, and takes a changed speed back', async () => {
  await maker.select(true);
  await maker.sees('Settings');
  const before = await waitFor(() => maker.parameter('speed'), 'the speed');
  await maker.setParameter('speed', '77');
  await maker.press('Undo');
  await waitFor(async () => (await maker.parameter('speed')) === before, 'the speed as it was');

  await maker.start();
  await maker.sees('Processing complete');
  expect(machine.head.record.bounds()).toEqual({ left: 50, top: 50, right: 110, bottom: 110 });
  expect(machine.head.record.burns()[0].fromX).toBeGreaterThanOrEqual(70);
  expect(machine.head.record.standingBurns()).toEqual([]);
  await maker.press('OK');

  const [bar, messages] = [await app.view('common'), await app.view('message')];
  await maker.click('#messageCenterButton', bar);
  await maker.sees('Workshop has finished', messages);
  await waitFor(async () => {
    await app.page.keyboard.press('Escape');
    return messages.evaluate(() => !document.querySelector('.message-list'));
  }, 'the list to close');
});

it('pauses, goes on, and is cancelled from another tab', async () => {
  machine.head.speed = SLOW;
  await maker.start();
  await state('START_PROCESS');
  await maker.press('Pause');
  await state('PAUSE_PROCESS');
  await maker.pressAtRest('Continue');
  await state('START_PROCESS');

  // Closed and opened again, its screens still show the piece.
  const bar = await app.view('common');
  await maker.press('Minimize');
  // What tells once where the job has gone keeps no press from the page, and goes with the first.
  await maker.sees('You can find your processing tasks here', bar);
  await maker.point('.minimised-hint', bar);
  await maker.click('#canvasContainer');
  await waitFor(async () => !(await bar.$('.minimised-hint')), 'the end of the hint');
  await maker.click('#taskListButton', bar);
  await maker.click('.task-item', bar);
  await maker.sees('Pause');
  const preview = await app.frame(frame => frame.url().includes('/pages/preview/'), 'the viewer');
  const isDrawn = () => Boolean(document.querySelector('canvas') && !document.querySelector('.is-loading'));
  await waitFor(() => preview.evaluate(isDrawn), 'the piece');

  other = await Maker.begin(app);
  await maker.click('#taskListButton', bar);
  await maker.press('Cancel task', bar);
  // The beam is off before the question is answered.
  await state('PAUSE_PROCESS');
  await maker.sees('Are you sure you want to cancel it?', bar);
  await maker.press('Cancel task', bar);
  // It shows the end for a moment only, and another Stop ends that.
  await waitFor(() => machine.work.isAt('CANCEL_PROCESS', 'IDLE'), 'the end of the job');
  await maker.sees('No task in progress', bar);
  await maker.click('#taskListButton', bar);
  await maker.show();
});

it('says when the cable is pulled, and works again afterwards', async () => {
  await maker.start();
  await state('START_PROCESS');
  await maker.sees('Pause');
  await cable.unplug();
  await maker.sees('Device disconnected');
  // The other project has lost the same machine, but has no part in the job.
  await waitFor(() => other.project.evaluate(() => !ext.connected), 'the loss in the other project');
  const pictures = () => [...document.querySelectorAll<HTMLImageElement>('.task-item img')].map(({ src }) => src);
  expect(await (await app.view('common')).evaluate(pictures)).toEqual([expect.stringContaining('/PC_Marlo_')]);
  await cable.plug();
  await maker.press('OK');
  machine.head.speed = QUICK;
  await state('IDLE');
  await waitFor(
    () => maker.project.evaluate(() => pinia._s.get('connector').ext.connected as boolean),
    'the machine’s return',
    60_000,
  );
  await maker.start();
  await maker.sees('Processing complete');
  await maker.press('OK');
});

it('sends the job of the tab in which Start is pressed', async () => {
  await maker.prepare();
  await other.show();
  await other.draw('M200 200H230V230H200Z');
  await other.prepare();
  await maker.show();
  machine.head.record.clear();
  await maker.press('Start processing');
  await maker.sees('Processing complete');
  expect(machine.head.record.bounds()).toMatchObject({ left: 50, bottom: 110 });
  await maker.press('OK');
});

it('keeps settings for other projects', async () => {
  await maker.select(true);
  await maker.setParameter('speed', '55');
  // Not the project's button of the same name: this one wakes when the settings are the user's own.
  await maker.click('.save-param:enabled');
  await waitFor(() => maker.project.$('.dialog-input__actions'), 'the question for the name');
  await waitFor(() => maker.project.evaluate(() => document.activeElement?.matches('input')), 'the field');
  await app.page.keyboard.type('Slow and dark');
  await maker.press('Save');
  await maker.sees('Slow and dark');

  await other.show();
  await other.press('Back');
  await other.select(true);
  await other.choose('.scheme-select', 'Slow and dark');
  await waitFor(async () => (await other.parameter('speed')) === '55', 'the kept speed');
  await maker.show();
});

it('burns once on a conveyor, whatever was set, and as often as before on the flatbed', async () => {
  const passes = async () => {
    machine.head.record.clear();
    await maker.start();
    await maker.sees('Processing complete');
    await maker.press('OK');
    return machine.head.record.burnsAt(80, 50).length;
  };
  await maker.select(true);
  await maker.setParameter('repeat', '3');
  await maker.press('Laser flatbed');
  await maker.press('Conveyor without feed');
  await maker.project.waitForSelector('[data-name="repeat"] input:disabled');
  expect(await maker.parameter('repeat')).toBe('1');
  await maker.project.evaluate(() => ext.dataSource.setProcessDataValues('repeat', 3));
  expect(await passes()).toBe(1);
  await maker.press('Conveyor without feed');
  await maker.press('Laser flatbed');
  expect(await passes()).toBe(3);
});

it('pastes on another canvas what is still selected, with its settings', async () => {
  const canvas = (number: number) => maker.click(`.tab-list__item:nth-child(${number}) .tab-canvas`);
  await maker.click('#canvasName');
  await maker.click('#addCanvas');
  await maker.shows({ types: '' });
  await canvas(1);
  await maker.shows({ types: 'PATH PATH' });
  await maker.select(true);
  await maker.setParameter('power', '66');
  await maker.keys('Control+c');
  await canvas(2);
  await maker.shows({ types: '' });
  await maker.keys('Control+v');
  await maker.shows({ types: 'PATH PATH', selected: 2 });
  await waitFor(async () => (await maker.parameter('power')) === '66', 'the power of the originals');
  await canvas(1);
  await maker.shows({ types: 'PATH PATH' });
  await maker.click('#left-panel-collapse');
});

it('turns round things by their diameter, and asks for it', async () => {
  await maker.select(false);
  await maker.press('Laser flatbed');
  await maker.press('Roller – Use rotary attachment');
  const field = await maker.point('#top-left-teleport input');
  await maker.press('Process');
  await maker.sees('Please enter the diameter');
  // The message lies over the field, and lets the press through.
  await maker.mouse.click(field);
  await maker.type('50');
  await maker.keys('Enter');
  machine.head.record.clear();
  await maker.start();
  await maker.sees('Processing complete');
  const degrees = (millimetres: number) => expect.closeTo((millimetres / 25) * (180 / Math.PI), 1);
  const place = { left: 50, top: degrees(50), right: 110, bottom: degrees(110) };
  expect(machine.head.record.bounds()).toMatchObject(place);
  await maker.press('OK');

  machine.head.record.clear();
  await maker.press('Framing');
  await waitFor(() => machine.head.record.length > 200, 'the way around the piece');
  await maker.press('Stop framing');
  await state('IDLE');
  expect(machine.head.record.bounds({ all: true })).toMatchObject(place);
});

it('stops framing by one press, also when nothing is left to frame and the card with its settings is open', async () => {
  machine.head.speed = 1;
  await maker.pressAtRest('Framing');
  await state('FRAME_WORKING');
  await maker.press('Stop framing');
  await state('IDLE');
  const isAtRest = async () => {
    await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)));
    const button = document.getElementById('walkBorderBtn')!;
    return button.innerText.trim() === 'Framing' && !button.querySelector('.n-base-loading');
  };
  await waitFor(() => maker.project.evaluate(isAtRest), 'the end of framing');
  // The second half of a double click may come later than the machine’s answer.
  await maker.mouse.click(await maker.point('#walkBorderBtn'), 2);
  expect(await maker.project.evaluate(isAtRest)).toBe(true);
  await maker.pressAtRest('Framing');
  await state('FRAME_WORKING');
  await maker.select(true);
  await maker.project.evaluate(() => QCanvasManager.canvas.removeSelected());
  await maker.press('Framing settings');
  await maker.project.waitForSelector('.walk-border-settings-wrapper', { visible: true });
  await maker.sees('Stop framing');
  await maker.click('#walkBorderBtn');
  await state('IDLE');
});

it('says why it can neither frame nor burn what lies across the edge', async () => {
  await maker.draw('M390 20H420V40H390Z');
  await maker.pressAtRest('Framing');
  const reason = 'Some objects are outside the processing area.';
  await maker.sees(reason);
  await maker.press('Process');
  const failure = await maker.project.waitForSelector('.job-failure');
  expect(await failure!.evaluate(panel => (panel as HTMLElement).innerText)).toContain(reason);
  await app.look('job outside the area');
  await maker.press('Adjust on the canvas');
  await maker.select(true);
  await maker.project.evaluate(() => QCanvasManager.canvas.removeSelected());
});

it('follows its job again after the project’s page was loaded anew', async () => {
  await maker.draw(PLATE);
  machine.head.speed = SLOW;
  await maker.start();
  await state('START_PROCESS');
  await maker.press('Pause');
  await state('PAUSE_PROCESS');
  const address = maker.project.url();
  const project = () => app.projects().find(frame => frame.url() === address);
  const reload = async () => {
    const before = await project()!.evaluate(() => {
      setTimeout(() => location.reload());
      return performance.timeOrigin;
    });
    const isBack = (former: number) =>
      performance.timeOrigin !== former && Boolean(globalThis.pinia?._s.get('connector')?.ext?.connected);
    const isThere = async () => project()?.evaluate(isBack, before);
    await waitFor(() => isThere().catch(() => false), 'the machine in the new page', 90_000);
    return new Maker(app, project()!);
  };
  const bar = await app.view('common');
  /** The list opens no job that has lost its machine, and may hear later than the project's page that it is back. */
  const openJob = async (status: string) => {
    await maker.click('#taskListButton', bar);
    await maker.sees(status, bar);
    await maker.click('.task-item', bar);
  };

  let again = await reload();
  await openJob('Paused');
  await again.sees('Paused');
  const time = () => document.querySelector('.run-panel__time')?.textContent;
  await waitFor(async () => /^00:00:\d\d$/.test((await again.project.evaluate(time)) ?? ''), 'the time left');
  await again.pressAtRest('Continue');
  await state('START_PROCESS');
  await again.press('Pause');
  await state('PAUSE_PROCESS');

  // Its own button begins a job once more that an earlier page has sent.
  machine.answer(COMMAND.stop);
  await state('IDLE');
  again = await reload();
  machine.pressButton();
  await state('START_PROCESS');
  await openJob('Processing ...');
  await again.press('Pause');
  await state('PAUSE_PROCESS');
});
