import '../../tests/helpers/histories/stand-ins';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { neighbours } from '@/project/neighbours';
import { taskManager } from '@/platform/tasks/task-manager';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { VirtualTime } from '@/host/devices/testing/virtual-time';
import { VirtualNetwork, world } from '@/host/devices/testing/virtual-network';
import { Bench } from '../../tests/helpers/histories/bench';
import { Computer } from '../../tests/helpers/histories/computer';
import { deeds, invent, LISTED, type Step } from '../../tests/helpers/histories/deeds';
import { Page } from '../../tests/helpers/histories/page';
import { noted, story, Violation, wish } from '../../tests/helpers/histories/story';
import { inRandomRounds, limitOf, Random } from '../../tests/helpers/random';
import { RowJobs } from './row-jobs';

/**
 * People at two computers work with three machines, while networks, cables and computers fail. Host, packages and lists
 * of jobs are the real ones; only time and what carries bytes are not. So a history of minutes takes milliseconds, and
 * its seed shows it again.
 */

const { START_PROCESS, FINISH_PROCESS, PRINTING, PAUSED, BEFORE_START, CANCEL_PROCESS, DISCONNECT } = PROCESSING_EVENT;
/** A machine that can be reached obeys within this time, also when its connection has to be found again first. */
const OBEYED = 9000;
const CALM = 100_000;
/** By then a change has reached all screens. */
const HEARD = 500;

const isResting = (status: string) => status === PROCESSING_EVENT.IDLE || status === PROCESSING_EVENT.SLEEP;

/** Whoever presses Stop sees it stop. */
function judge(): void {
  for (const bench of story.benches) {
    const computer = bench.disobeyed;
    if (!computer?.canReach(bench)) bench.wrongSince = undefined;
    else if (world.time.now - Math.max((bench.wrongSince ??= world.time.now), computer.wokeAt) > OBEYED)
      story.blame(`${bench.name} is still at ${bench.state.status}, though ${computer.name} wanted it to stop`);
  }
  if (story.violation) throw story.violation;
}

async function pass(length: number): Promise<void> {
  for (let left = length; left > 0; left -= 1000) {
    await world.time.pass(Math.min(left, 1000));
    judge();
  }
}

type Listed = readonly { id: string; currentStatus?: string }[];

/** Once all is calm, lists and pages say what is. */
function look(computer: Computer): void {
  const { processingTasks, historyTasks } = computer.list.GetLocalTasks();
  for (const { id, currentStatus } of [...processingTasks, ...historyTasks])
    if (currentStatus === FINISH_PROCESS && !story.jobs.get(id)?.hasFinished)
      story.blame(`${computer.name}’s list counts ${id} as complete, which it isn’t`);
  for (const bench of story.benches) {
    if (!computer.canReach(bench) || !computer.isConnected(bench) || computer.leftAlone.has(bench)) continue;
    lookForRunning(processingTasks, computer, bench);
    lookForEnded(processingTasks, computer, bench);
    lookAtPages(computer, bench);
  }
}

/** The list tells how its own job goes that the machine works on. */
function lookForRunning(listed: Listed, computer: Computer, bench: Bench): void {
  const { status, taskId } = bench.state;
  const job = story.jobs.get(taskId);
  if (!bench.machine.work.isAt('START_PROCESS', 'PAUSE_PROCESS') || job?.by !== computer || job.isUnheard) return;
  const shown = listed.find(({ id }) => id === taskId)?.currentStatus;
  const expected = !bench.isPrinter ? status : status === START_PROCESS ? PRINTING : PAUSED;
  if (shown !== expected) story.blame(`${computer.name}’s list shows ${taskId} as ${shown}, which is at ${status}`);
}

/** The list shows none as running that is over. */
function lookForEnded(listed: Listed, computer: Computer, bench: Bench): void {
  const { status, taskId } = bench.state;
  const isHere = ({ id }: { id: string }) => !bench.isPrinter && id.includes(`_${bench.name}_`);
  for (const { id, currentStatus } of listed.filter(isHere)) {
    // How one has ended after which somebody else has begun something, nobody knows.
    const isKnown = currentStatus !== DISCONNECT || (id === bench.lastBegun && !taskId);
    const isOver = id === taskId ? isResting(status) : isKnown;
    if (isOver) story.blame(`${computer.name}’s list shows ${id} as ${currentStatus}, which is over`);
  }
}

function lookAtPages({ pages }: Computer, bench: Bench): void {
  const { status } = bench.state;
  for (const { exts, id } of pages) {
    const { connected, deviceInfo } = exts.get(bench) ?? {};
    // Until it has said something, its state isn't known.
    const shown = (deviceInfo?.currentStatus as string | undefined) ?? status;
    const isOver = shown === CANCEL_PROCESS || shown === FINISH_PROCESS || (bench.isPrinter && shown === BEFORE_START);
    if (connected && shown !== status && !isOver)
      story.blame(`${id} shows ${shown}, while ${bench.name} is at ${status}`);
  }
}

/** Three machines and two computers, each with a page, that nobody has used yet. */
function beginStory(random: Random) {
  const time = new VirtualTime();
  const network = new VirtualNetwork(time);
  network.delay = () => 1 + random.below(4);
  Object.assign(world, { time, network, owners: new Map() });
  const benches = [new Bench('10.0.0.2', 'ONE'), new Bench('10.0.0.3', 'TWO'), new Bench('10.0.0.4', 'INK', 'KM410')];
  const clean = { random, benches, jobs: new Map(), pages: new Set(), lines: [], count: 0, violation: undefined };
  Object.assign(story, clean);
  network.sites.push(...benches);
  (RowJobs as unknown as { all: unknown[] }).all.length = 0;
  return { time, benches, computers: [new Computer('here', true), new Computer('there', false)] };
}

/** By whoever sees it in a list. */
async function endAll(computers: readonly Computer[]): Promise<void> {
  for (const computer of computers) {
    const listed = computer.list.GetLocalTasks().processingTasks;
    for (const row of listed.filter(one => LISTED.includes(one.currentStatus))) {
      wish(row.id, 'cancel', computer);
      await world.time.within(computer.tabBar, () => void noted(computer.order(row, 'stop'), 'stop'));
    }
  }
  await pass(2 * OBEYED);
}

async function play(steps: readonly Step[], seed: number): Promise<void> {
  const random = new Random(seed);
  const { time, benches, computers } = beginStory(random);
  time.install();
  try {
    if (random.chance(0.3)) benches[0].plug();
    const first = random.pick([benches[0], benches[0], benches[2]]);
    for (const computer of computers) {
      await computer.start();
      const page = new Page(computer);
      await time.within(page.place, () => void noted(page.connect(first), 'open'));
    }
    await pass(2000);
    for (const { deed, computer: who, bench, seed: ownSeed, wait } of steps) {
      const ownRandom = new Random(ownSeed);
      const computer = computers[who];
      const pages = computer.pages.filter(({ isAsked }) => !isAsked);
      const page: Page | undefined = ownRandom.pick(pages);
      if ((await deeds[deed]({ computer, page, bench: benches[bench], random: ownRandom })) !== false) await pass(wait);
    }
    story.tell('— calm');
    await pass(CALM);
    // A printer may have begun with the next one at this moment.
    while (benches.some(({ changedAt }) => time.now - changedAt < HEARD)) await pass(HEARD);
    const running = computers.filter(({ isRunning }) => isRunning);
    for (const computer of running) look(computer);
    judge();
    await endAll(running);
  } finally {
    time.clear();
    time.uninstall();
    for (const { machine } of benches) machine.dispose();
  }
}

/** Leaves out whatever isn't needed for the same failure. */
async function shorten(steps: Step[], seed: number): Promise<void> {
  const reasonOf = (some: readonly Step[]) =>
    play(some, seed).then(
      () => '',
      (error: Error) => error.message.replaceAll(/PC_\S+|[\d.]+/g, ''),
    );
  const reason = await reasonOf(steps);
  for (let size = steps.length >> 1; size > 0; size >>= 1)
    for (let at = 0; at < steps.length;) {
      const fewer = steps.toSpliced(at, size);
      if ((await reasonOf(fewer)) === reason) steps = fewer;
      else at += size;
    }
  await reasonOf(steps);
}

beforeEach(() => {
  for (const level of ['log', 'debug', 'warn', 'error', 'info'] as const) vi.spyOn(console, level).mockReturnValue();
  const recordsOf = () => world.here() as Computer;
  vi.spyOn(taskManager, 'readTaskList').mockImplementation(async () => recordsOf().records);
  vi.spyOn(taskManager, 'addTaskList').mockImplementation(list => void (recordsOf().records = list));
  vi.spyOn(taskManager, 'writeTaskList').mockResolvedValue();
  vi.spyOn(taskManager, 'updateTask').mockImplementation(async record => {
    const { records } = recordsOf();
    const known = records.find(({ id }) => id === record.id);
    if (known) Object.assign(known, structuredClone(record));
    else if (record.currentStatus === START_PROCESS) records.unshift(structuredClone(record));
  });
  vi.spyOn(taskManager, 'getGcodeFiles').mockReturnValue([]);
  vi.spyOn(taskManager, 'getLocalTaskDirs').mockReturnValue([]);
  vi.spyOn(taskManager, 'removeLeft').mockResolvedValue();
  const device = {
    get ext() {
      return world.here().current;
    },
    get currentInstanceId() {
      return world.here().state.currentInstanceId.value;
    },
    get deviceInfo() {
      return world.here().current?.deviceInfo;
    },
    get usedDevices() {
      return world.here().computer.used;
    },
    getExtById: (id: string) => world.here().state.getExtById(id),
  };
  Object.assign(neighbours, { job: {}, device });
});
afterEach(() => vi.restoreAllMocks());

it(
  'moves and burns only what somebody wants, whatever fails',
  async () => {
    await inRandomRounds({ rounds: 200 }, async ({ seed }) => {
      const steps = invent(new Random(seed));
      try {
        await play(steps, seed);
      } catch (error) {
        if (error instanceof Violation) await shorten(steps, seed);
        throw new Error(`${(error as Error).message}\n${story.lines.join('\n')}`, { cause: error });
      }
    });
    expect(story.violation).toBeUndefined();
  },
  limitOf(),
);
