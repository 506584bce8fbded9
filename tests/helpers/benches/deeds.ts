/*
 * Holds the steps from which a run with a laser and a printer can be put together in any fitting
 * order. Each step states in which conditions it fits and has a function that carries it out,
 * mostly through a bench, and waits for the result where there is one to see. The table picks
 * nothing itself; that is up to whoever asks for it. The steps share what the benches and sites
 * remember, such as the jobs begun here, crashes and ended jobs, and have to keep that correct for
 * the next step.
 */
import type { Frame } from 'puppeteer-core';
import { expect } from 'vitest';
import { COMMAND } from '../../../src/protocol/machine-commands';
import { waitFor } from '../../app';
import type { Random } from '../random';
import type { Bench, State } from './bench';
import type { Computer } from './computer';
import type { Site } from './site';

const pause = (delay: number) => new Promise(done => setTimeout(done, delay));

/** A network machine that was lost while it rests is only connected again by a page. */
const mayBeLost = ({ site, hasCrashed }: Bench) => site.type !== 'WIFI' || site.isAtWork || !hasCrashed;

/**
 * The conditions are to be checked before the step is run, which takes them as met. It looks again
 * only where things can change in between, as with prints that wait.
 */
export interface Deed {
  when: (State | 'ELSEWHERE')[];
  with?: 'laser' | 'printer';
  /** Whether there is anything to do. */
  if?(bench: Bench): boolean;
  /** Whether it needs the project's page. */
  onPage?: boolean;
  /**
   * For a step that makes sense only after the page has crashed, such as restoring the project.
   */
  needsCrash?: boolean;
  /** How often it is done beside others. */
  weight?: number;
  /**
   * Rejects if the expected result doesn't come in time. The value it resolves to has no meaning.
   */
  run(bench: Bench, random: Random): Promise<unknown>;
}
const ANY: Deed['when'] = ['IDLE', 'START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING', 'ELSEWHERE'];

/** What people do, and what goes wrong, at a computer with a laser and a printer. */
export const makeDeeds = (computer: Computer, printer: Site): Record<string, Deed> => ({
  start: {
    weight: 4,
    when: ['IDLE', 'FRAME_WORKING'],
    with: 'laser',
    onPage: true,
    async run(bench, random) {
      await bench.pressOnDrawing('Process');
      await bench.maker.jobStands();
      // One that fell silent comes back by itself; until then Start only says that it is missing.
      await waitFor(bench.isConnected, `the connection of ${bench.name}`);
      // The second half of a double click may fall on Pause already, but never gives the job up.
      await bench.maker[random.pick(['click', 'doubleClick'] as const)]('#processBtn');
      // The job's id can be read only once the machine is at work. It is then noted as begun here;
      // without that, the bench would report the machine as working elsewhere.
      await waitFor(() => bench.site.isAtWork, `a job on ${bench.name}`);
      bench.jobs.add(bench.site.job);
    },
  },
  'another computer begins': {
    when: ['IDLE'],
    with: 'laser',
    // The job is not added to the bench's own, so its state becomes ELSEWHERE.
    run: ({ site }) => site.beginElsewhere(),
  },
  'another computer’s job ends': {
    weight: 4,
    when: ['ELSEWHERE'],
    // The order goes straight to the machine, because this project can't steer a job that it has
    // not begun.
    run: async ({ site }) => site.machine.answer(COMMAND.stop),
  },
  'start what has to wait for another computer': {
    when: ['ELSEWHERE'],
    with: 'laser',
    onPage: true,
    async run(bench) {
      const before = bench.site.summary;
      await bench.pressOnDrawing('Process');
      await bench.maker.jobStands();
      await bench.maker.click('#processBtn');
      await pause(500);
      // Half a second after the press, the machine must still be doing just what it did before.
      expect(bench.site.summary).toBe(before);
    },
  },
  print: {
    weight: 4,
    when: ANY,
    with: 'printer',
    onPage: true,
    // With two prints waiting a third may still join them; with three the step is left out.
    if: ({ site }) => site.waiting.length < 3,
    async run(bench) {
      const { site } = bench;
      const before = site.kept;
      await bench.pressOnDrawing('Print');
      await waitFor(bench.isConnected, `the connection of ${bench.name}`);
      await bench.maker.click('#processBtn:enabled');
      // A new print shows by a change of the id that the printer has kept. It may be waiting
      // behind others or, if the printer was free, be running already, so either counts.
      const hasIt = () => site.kept !== before && (site.waiting.includes(site.kept) || site.job === site.kept);
      await waitFor(hasIt, `a print on ${bench.name}`);
      bench.jobs.add(site.kept);
    },
  },
  frame: {
    when: ['IDLE'],
    with: 'laser',
    onPage: true,
    async run(bench) {
      // The button keeps still for a moment after the last time.
      await pause(1000);
      await bench.pressOnDrawing('Framing');
      await waitFor(() => bench.state === 'FRAME_WORKING', `framing on ${bench.name}`);
    },
  },
  'stop framing': {
    when: ['FRAME_WORKING'],
    onPage: true,
    async run(bench) {
      await bench.showDrawing();
      await bench.maker.press('Stop framing');
      await bench.reaches('IDLE');
    },
  },
  'frame, and work with another machine': {
    when: ['FRAME_WORKING'],
    onPage: true,
    async run(bench) {
      await bench.showDrawing();
      await bench.workWith(printer);
      // The bench's site is still the laser here. Turning to the printer must have ended its
      // framing before the project goes back to it.
      await bench.reaches('IDLE');
      await bench.workWith(bench.site);
    },
  },
  'frame, and disconnect': {
    when: ['FRAME_WORKING'],
    onPage: true,
    async run(bench) {
      await bench.showDrawing();
      await bench.maker.press('Manage devices');
      await bench.maker.click('.device-card.is-current .n-button');
      await bench.maker.click('.n-dialog__action .n-button--primary-type');
      await bench.reaches('IDLE');
      // The card is still there after disconnecting, and its main button now connects. Later steps
      // rely on that connection, so it is waited for.
      await bench.maker.click('#manage-devices .device-card.is-current .n-button--primary-type');
      await waitFor(bench.isConnected, `${bench.name} once more`);
      await bench.maker.closeDialogs();
    },
  },
  pause: {
    weight: 4,
    when: ['START_PROCESS'],
    async run(bench, random) {
      const press = random.pick(['click', 'doubleClick'] as const);
      await bench.order(random, '#process-pause', 'Pause', press);
      await bench.reaches('PAUSE_PROCESS');
      // After a single click the state has been checked already. Only a double click has a second
      // half that could fall on Continue and set the job going again.
      if (press === 'click') return;
      // Continue has come where Pause was.
      await pause(300);
      await bench.reaches('PAUSE_PROCESS');
    },
  },
  continue: {
    weight: 4,
    when: ['PAUSE_PROCESS'],
    async run(bench, random) {
      // The button keeps still for a moment once it has come.
      await pause(1000);
      await bench.order(random, '#process-continue', 'Continue');
      await bench.reaches('START_PROCESS');
    },
  },
  cancel: {
    weight: 4,
    when: ['START_PROCESS', 'PAUSE_PROCESS'],
    async run(bench, random) {
      const { site } = bench;
      // Remembered now, because a printer may go on with its next print as soon as this one ends,
      // and then the site names another job.
      const { job } = site;
      const where = await bench.order(random, '#process-cancel', 'Cancel task');
      // In the list, a print goes on until the question is answered.
      if (!site.isPrinter || where === 'page') await bench.reaches('PAUSE_PROCESS');
      // Noted before the answer is given, since the job may be gone the moment the button is
      // pressed.
      site.ended.add(job);
      await bench.answer(where, 'Cancel task');
      // Either nothing runs any more or another job has taken its place.
      await bench.sees(() => !site.isAtWork || site.job !== job, 'the end of the job');
    },
  },
  'cancel a print that waits': {
    weight: 2,
    when: ANY,
    with: 'printer',
    if: ({ waiting }) => waiting.length > 0,
    async run(bench, random) {
      // This list is a snapshot from the beginning of the step. The wait at the end reads the
      // site's list anew.
      const { site, waiting } = bench;
      // The last one may have begun meanwhile.
      if (waiting.length === 0) return;
      const job = random.pick(waiting);
      await computer.pressInList(job, 'Cancel task');
      site.ended.add(job);
      await bench.answer('list', 'Cancel task');
      await bench.sees(() => !site.waiting.includes(job), 'the end of the print that waits');
    },
  },
  'cancel, or rather not': {
    when: ['START_PROCESS'],
    with: 'laser',
    async run(bench, random) {
      const where = await bench.order(random, '#process-cancel', 'Cancel task');
      // Asking the question already pauses the laser, so the job has to go on again after
      // Continue.
      await bench.reaches('PAUSE_PROCESS');
      await bench.answer(where, 'Continue');
      await bench.reaches('START_PROCESS');
    },
  },
  'press the machine’s own button': {
    weight: 2,
    when: ['IDLE', 'START_PROCESS', 'PAUSE_PROCESS'],
    // It begins its last job anew, which only the application knows that has sent it.
    if: ({ site, jobs, hasCrashed }) => site.isAtWork || (jobs.has(site.kept) && !hasCrashed),
    async run({ site }) {
      // Who presses right after somebody else’s Pause or Stop is overruled.
      await pause(1500);
      site.machine.pressButton();
    },
  },
  'block the page': {
    when: ['START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'],
    onPage: true,
    async run({ maker }, random) {
      // Keeps the page's only thread busy in a loop, so that it can neither draw nor answer for
      // that time.
      const block = (time: number) => {
        for (const end = performance.now() + time; performance.now() < end;);
      };
      // Not awaited on purpose: the next steps are to meet the page while it is busy, for half a
      // second to four seconds. A crash or a reload meanwhile would reject the call, which doesn't
      // matter here.
      maker.project.evaluate(block, random.between(500, 4000)).catch(() => {});
    },
  },
  'cut the connection while the disk is full': {
    when: ANY,
    onPage: true,
    if: mayBeLost,
    async run(bench, random) {
      const { site } = bench;
      // The disk is full before the connection goes, and stays so until the machine is back.
      computer.disk?.fill();
      try {
        await site.cut();
        await waitFor(async () => !(await bench.isConnected()), `the loss of ${bench.name}`);
        // The machine stays away for a varying time of up to a second after the loss was noticed.
        await pause(random.between(0, 1000));
        await site.mend();
        await waitFor(bench.isConnected, `the return of ${bench.name}`, 60_000);
      } finally {
        // Also done when a wait has failed, so that the steps after it don't find a full disk.
        computer.disk?.makeRoom();
      }
    },
  },
  'crash the page': {
    when: ANY,
    onPage: true,
    async run(bench) {
      // Read before the crash, since framing has to end with its page and the state would no
      // longer tell that there was any.
      const wasFraming = bench.state === 'FRAME_WORKING';
      await waitFor(bench.isConnected, `the connection of ${bench.name}`);
      await computer.app.crash(bench.id);
      // From now on orders are given in the list of jobs, as the project's own page can't take
      // them.
      bench.hasCrashed = true;
      await computer.app.frame(frame => frame.url().includes('/crash-page/'), 'the crash page');
      if (wasFraming) await bench.reaches('IDLE');
    },
  },
  'load the page anew': {
    when: ANY,
    onPage: true,
    async run(bench) {
      const before = await bench.maker.project.evaluate(() => {
        // Put off by a timer, so that the function can return its value before the page goes away.
        setTimeout(() => location.reload());
        return performance.timeOrigin;
      });
      // Each load has a time origin of its own, so another value proves that the page is new.
      // While it changes, the call may fail, which counts as not yet.
      const isNew = () =>
        bench.maker.project.evaluate(last => performance.timeOrigin !== last, before).catch(() => false);
      await waitFor(isNew, 'the new page', 60_000);
      await waitFor(bench.isConnected, `${bench.name} in the new page`, 60_000);
    },
  },
  'crash the tab bar': {
    when: ANY,
    async run() {
      // Gives a falsy value until the button for the list exists, so a new tab bar counts only
      // once it has been built.
      const begin = () => document.getElementById('taskListButton') && performance.timeOrigin;
      const before = await (await computer.tabBar()).evaluate(begin);
      await computer.app.crash('common');
      const isNew = async () => {
        const now = await (await computer.tabBar()).evaluate(begin).catch(() => null);
        return now !== null && now !== before;
      };
      await waitFor(isNew, 'the new tab bar', 60_000);
      await pause(1000);
      await computer.leaveLostProjects();
      // Opened and closed once, so that the buttons of the jobs are there to be read in the new
      // tab bar too.
      await computer.showList(true);
      await computer.showList(false);
    },
  },
  'restore the project': {
    when: ANY,
    needsCrash: true,
    async run(bench) {
      await computer.showList(false);
      await bench.maker.show();
      // More than one project may have crashed. The host name picks the crash page that belongs to
      // this one.
      const { hostname } = new URL(bench.maker.project.url());
      const isWanted = (frame: Frame) => frame.url().includes(`//${hostname}/pages/crash-page/`);
      const crashPage = await computer.app.frame(isWanted, 'the crash page');
      await bench.maker.press('Restore project', crashPage);
      await waitFor(bench.isConnected, `${bench.name} in the restored project`, 60_000);
      // Only after the machine is connected again does the page count as able to take orders.
      bench.hasCrashed = false;
    },
  },
  'close the tab': {
    when: ['IDLE', 'FRAME_WORKING'],
    async run(bench) {
      await bench.close();
      // Closing the tab has to end a framing that was still going on.
      await bench.reaches('IDLE');
      // The bench goes on with a new project, which has another id, draws its shape and connects
      // to the same machine.
      await bench.begin();
    },
  },
});
