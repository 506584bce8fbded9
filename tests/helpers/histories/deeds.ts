import { PROCESSING_EVENT } from '@/protocol/processing';
import { cancelAfterAsking } from '@/processing/job/headers/stop-job';
import { sendJob } from '@/processing/job/send-job';
import { world } from '@/host/devices/testing/virtual-network';
import type { Random } from '../random';
import type { Bench } from './bench';
import type { Computer } from './computer';
import { Page } from './page';
import { noted, story, wish } from './story';

const { START_PROCESS, PAUSE_PROCESS, BEFORE_START, FRAME_WORKING, PRINTING, PAUSED, WAIT_PRINT } = PROCESSING_EVENT;
const AT_WORK: unknown[] = [BEFORE_START, START_PROCESS, PAUSE_PROCESS];
/** What the list of jobs offers to cancel. */
export const LISTED: unknown[] = [...AT_WORK, PRINTING, PAUSED, WAIT_PRINT];
const { tell } = story;

interface Scene {
  computer: Computer;
  page?: Page;
  bench: Bench;
  /** Decides whatever else can be chosen. */
  random: Random;
}
/** False when it can't be done now. */
type Deed = (scene: Scene) => Promise<unknown>;

const lengthOf = (random: Random) => random.pick([300, 2000, 8000, 40_000]) * random.between(0.5, 1.5);
const after = (length: number, run: () => void) => world.time.at(world.time.world, length, run);

const press = (page: Page, what: string, run: () => Promise<unknown>) => {
  tell(`${page.computer.name}, ${page.id}: ${what}`);
  return world.time.within(page.place, () => void noted(run(), what));
};
const statusOf = ({ current }: Page) => current?.deviceInfo.currentStatus as string | undefined;

export const deeds = {
  async start({ page }) {
    const ext = page?.current;
    const waiting = page?.bench?.machine.prints?.list.filter(({ ended }) => !ended);
    if (!page || !ext || ext.isUploadingGCode || (waiting ? waiting.length > 3 : page.job)) return false;
    const steps = { recordOf: () => undefined, update() {}, updateStepName() {}, enterProcessing() {} };
    await press(page, 'Start', () =>
      sendJob(steps as never).finally(() => {
        const job = story.jobs.get(page.sent);
        if (job?.isSending) Object.assign(job, { isSending: false, sentAt: world.time.now });
      }),
    );
  },
  async 'call off'({ page }) {
    const ext = page?.current;
    if (!page || !ext?.isUploadingGCode) return false;
    if (story.jobs.get(page.sent)?.isSending) wish(page.sent, 'cancel', page.computer);
    await press(page, 'Cancel on its way', () => ext.cancelUploadGCode());
  },
  async frame({ page }) {
    const { current: ext, bench } = page ?? {};
    const isBusy = !ext || ext.isUploadingGCode || page?.isFraming || page?.job || statusOf(page!) === FRAME_WORKING;
    if (!page || !bench || bench.isPrinter || isBusy) return false;
    await press(page, 'Frame', async () => {
      Object.assign(page, { isFraming: true, wantsFrame: bench });
      try {
        await ext.startWalkBorder('G0X1');
        page.wantsFrame = undefined;
      } finally {
        page.isFraming = false;
        // Its order may still arrive.
        after(4000, () => page.isFraming || (page.wantsFrame = undefined));
      }
    });
  },
  async 'stop framing'({ page }) {
    const { current: ext, bench } = page ?? {};
    if (!page || !bench || !ext?.connected || statusOf(page) !== FRAME_WORKING) return false;
    bench.endFraming(page.computer);
    await press(page, 'Stop framing', () => ext.stopWalkBorder());
  },
  async pause({ page }) {
    const { current: ext, job, computer } = page ?? {};
    if (!page || !ext || job?.status !== START_PROCESS) return false;
    wish(job.id, 'pause', computer);
    await press(page, 'Pause', () => ext.pauseProcessing());
  },
  async continue({ page }) {
    const { current: ext, job, computer } = page ?? {};
    if (!page || !ext || job?.status !== PAUSE_PROCESS || story.jobs.get(job.id)?.wish === 'cancel') return false;
    wish(job.id, 'burn', computer);
    await press(page, 'Continue', () => ext.continueProcess());
  },
  async cancel({ page, random }) {
    const { current: ext, job, computer } = page ?? {};
    if (!page || !ext || !job || !AT_WORK.includes(job.status)) return false;
    const { id } = job;
    const status = () => page.state.data[ext.instanceId]?.currentStatus;
    const orders = {
      pause: () => ext.pauseProcessing(id),
      cancel: () => ext.cancelProcessing(id),
      goOn: () => ext.continueProcess(id),
    };
    const ask = async () => {
      page.isAsked = true;
      await new Promise(done => setTimeout(done, random.between(200, 5200)));
      page.isAsked = false;
      // Somebody has cancelled it from the list meanwhile.
      if (story.jobs.get(id)?.wish === 'cancel') return undefined;
      const answer = random.chance(0.7) ? 'cancel' : job.status === START_PROCESS ? 'go on' : undefined;
      const isUntouched = job.status === BEFORE_START && status() !== START_PROCESS && status() !== PAUSE_PROCESS;
      if (answer || isUntouched) wish(id, answer === 'cancel' ? 'cancel' : 'burn', computer);
      return answer;
    };
    wish(id, 'pause', computer);
    await press(page, 'Cancel', () => cancelAfterAsking(orders, { status, ask }));
  },
  async 'order from the list'({ computer, random }) {
    const rows = computer.isRunning ? computer.list.GetLocalTasks().processingTasks : [];
    const row = random.pick(rows);
    if (!row || !LISTED.includes(row.currentStatus)) return false;
    const runs = row.currentStatus === START_PROCESS || row.currentStatus === PRINTING;
    const isHeld = row.currentStatus === PAUSE_PROCESS || row.currentStatus === PAUSED;
    const name = random.chance(0.4) ? 'stop' : runs ? 'pause' : 'resume';
    if (name === 'resume' && (!isHeld || story.jobs.get(row.id)?.wish === 'cancel')) return false;
    wish(row.id, ({ stop: 'cancel', pause: 'pause', resume: 'burn' } as const)[name], computer);
    tell(`${computer.name}’s list: ${name}`);
    await world.time.within(computer.tabBar, () => void noted(computer.order(row, name), name));
  },

  // ---- machines and projects
  async disconnect({ page }) {
    const { current: ext, bench, computer } = page ?? {};
    if (!page || !ext?.connected || !bench) return false;
    bench.leave(page);
    computer!.leftAlone.add(bench);
    await press(page, 'Disconnect', () => page.disconnect());
  },
  async connect({ page, bench, random }) {
    if (!page || page.isConnecting || page.current?.connected || page.current?.isUploadingGCode) return false;
    await press(page, `Connect ${bench.name}`, () => page.connect(bench, random.next()));
  },
  async 'work with another machine'({ page, bench }) {
    if (!page || page.isConnecting || page.bench === bench || page.current?.isUploadingGCode) return false;
    page.bench?.leave(page);
    await press(page, `work with ${bench.name}`, () => page.workWith(bench));
  },
  async 'open a project'({ computer, bench }) {
    if (!computer.isRunning || computer.pages.length > 1) return false;
    const page = new Page(computer);
    await press(page, `opens with ${bench.name}`, () => page.connect(bench));
  },
  async 'close the project'({ page }) {
    return page ? page.leave() : false;
  },
  async 'load the page anew'({ page }) {
    const { bench, computer, id } = page ?? {};
    if (!page || !bench || !computer) return false;
    await page.leave();
    const again = new Page(computer, id);
    await press(again, 'begins anew', () => again.connect(bench));
  },

  // ---- computers and ways
  async 'lose the network'({ computer, bench, random }) {
    if (!computer.isRunning) return false;
    const [length, address] = [lengthOf(random), random.chance(0.7) ? bench.address : ''];
    tell(`${computer.name} loses its way to ${address ? bench.name : 'all'} for ${(length / 1000).toFixed(1)} s`);
    const { host } = computer;
    world.network.setCut(host, true, address);
    after(length, () => world.network.setCut(host, false, address));
  },
  async sleep({ computer, random }) {
    if (!computer.isRunning) return false;
    const { time, network } = world;
    const length = random.pick([40_000, 60_000, 300_000]);
    tell(`${computer.name} sleeps for ${length / 1000} s`);
    for (const place of computer.places) time.sleep(place, length, random.chance());
    network.setCut(computer.host, true);
    after(length + random.between(500, 3500), () => network.setCut(computer.host, false));
    await time.pass(length);
    computer.wokeAt = time.now;
  },
  async 'crash of the application'({ computer }) {
    return computer.isRunning ? computer.end(true) : false;
  },
  async quit({ computer }) {
    return computer.isRunning ? computer.end(false) : false;
  },
  async 'start the application'({ computer }) {
    if (computer.isRunning) return false;
    tell(`${computer.name} starts`);
    await computer.start();
  },
  async 'pull the cable'({ bench: { cable, name }, random }) {
    if (!cable?.isPlugged) return false;
    tell(`the cable of ${name} is pulled`);
    cable.isPlugged = false;
    await world.time.within(world.time.world, () => cable.pull?.());
    after(lengthOf(random), () => (cable.isPlugged = true));
  },
  async 'noise on cables'({ random }) {
    if (!story.benches.some(({ cable }) => cable)) return false;
    tell('cables lose lines');
    world.network.isLost = () => story.random.chance(0.4);
    after(lengthOf(random) / 4, () => (world.network.isLost = () => false));
  },

  // ---- hands at the machine
  async 'its own button'({ bench }) {
    const { machine, isOn, isPrinter } = bench;
    const isNew = !machine.work.isAt('START_PROCESS', 'PAUSE_PROCESS');
    const id = isNew ? machine.job?.name.replace('.gcode', '') : bench.state.taskId;
    if (!id || !isOn || machine.work.isAt('error') || (isNew && isPrinter)) return false;
    const runs = machine.work.isAt('START_PROCESS');
    const job = story.jobs.get(id);
    if (job && !runs) job.isLetGo = world.time.now - job.brakedAt < 400_000;
    if (job && isNew) job.isUnheard = job.isSending || !job.hasBegun || !job.by.isRunning || !job.by.isConnected(bench);
    wish(id, runs ? 'pause' : 'burn');
    await world.time.within(world.time.world, () => bench.byHand(() => machine.pressButton()));
  },
  async 'off and on'({ bench, random }) {
    if (!bench.isOn) return false;
    const length = lengthOf(random);
    tell(`${bench.name} is off for ${(length / 1000).toFixed(1)} s`);
    bench.isOn = false;
    bench.starts++;
    bench.byHand(() => bench.machine.startAnew());
    after(length, () => {
      // The router may give it another address.
      if (random.chance(0.3)) bench.address = `10.0.${bench.starts}.${story.benches.indexOf(bench) + 2}`;
      bench.isOn = true;
      world.network.goOn();
    });
  },
  async 'an alarm'({ bench, random }) {
    const { work } = bench.machine;
    if (!bench.isOn || bench.isPrinter || !work.isAt('START_PROCESS')) return false;
    const { taskId } = bench.state;
    wish(taskId, 'pause');
    await world.time.within(world.time.world, () => bench.byHand(() => work.set('error')));
    const isSame = () => work.isAt('error') && bench.state.taskId === taskId;
    after(lengthOf(random), () => isSame() && bench.byHand(() => work.set('PAUSE_PROCESS')));
  },
} satisfies Record<string, Deed>;

type Name = keyof typeof deeds;
const OFTEN: Partial<Record<Name, number>> = {
  start: 8,
  frame: 4,
  'stop framing': 3,
  pause: 5,
  continue: 5,
  cancel: 4,
  'order from the list': 6,
  connect: 4,
  'lose the network': 5,
};
const names = Object.keys(deeds) as Name[];
const usual = names.flatMap(name => Array<Name>(OFTEN[name] ?? 1).fill(name));
/** Trouble is worst at the moment at which somebody has pressed something. */
const TROUBLE: Name[] = ['lose the network', 'sleep', 'quit', 'close the project', 'disconnect', 'off and on'];

export interface Step {
  deed: Name;
  /** Numbers of a computer and a machine. */
  computer: number;
  bench: number;
  /** Of the deed's own random numbers. */
  seed: number;
  /** Milliseconds until the next one. */
  wait: number;
}

/** Each history knows only some deeds: so they meet more often. */
export function invent(random: Random): Step[] {
  const known = new Set(names.filter(name => name === 'start' || random.chance(0.4)));
  const [possible, trouble] = [usual, TROUBLE].map(list => list.filter(name => known.has(name)));
  let isHasty = false;
  return Array.from({ length: 5 + random.below(25) }, () => {
    const deed = random.pick(isHasty && trouble.length > 0 && random.chance(0.3) ? trouble : possible);
    // What is pressed before anybody has noticed the trouble goes astray.
    isHasty = random.chance(TROUBLE.includes(deed) ? 0.7 : 0.3);
    const wait = isHasty ? random.between(20, 600) : random.pick([300, 1000, 3000, 8000, 20_000]);
    const [computer, bench] = [random.pick([0, 0, 0, 1]), random.pick([0, 0, 0, 1, 2, 2])];
    return { deed, computer, bench, seed: random.below(2 ** 32), wait: Math.ceil(wait) };
  });
}
