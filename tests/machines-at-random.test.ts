import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { network } from './helpers/own-network';
import { inRandomRounds, type Random } from './helpers/random';
import { findModelInCopy, hasDrawingInCopy } from './helpers/recovery-copy';

/** So slow that no job ends by itself. */
const SLOW = 0.001;
/** How soon a machine hears an order, also while tests keep the processors busy. */
const SOON = 1000;
/** While answers get lost, an order may go out several times. */
const LATE = 4000;

type State = 'IDLE' | 'START_PROCESS' | 'PAUSE_PROCESS' | 'FRAME_WORKING';
const pause = (delay: number) => new Promise(done => setTimeout(done, delay));

let app: App;
const history: string[] = [];

/** A machine, the way to it, and the project that works with it. */
abstract class Bench {
  readonly machine: SimulatedMachine;
  maker!: Maker;
  hasCrashed = false;
  silentUntil = 0;

  constructor(
    readonly name: string,
    readonly model: 'Marlo' | 'KM610',
  ) {
    this.machine = new SimulatedMachine({ speed: SLOW, name, model });
  }

  abstract readonly address: string;
  abstract readonly type: 'SERIAL' | 'WIFI';
  abstract cut(): Promise<unknown>;
  abstract mend(): Promise<unknown>;
  abstract dispose(): Promise<unknown>;

  get state(): State {
    const { status } = this.machine.work.status;
    return ['START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'].includes(status) ? (status as State) : 'IDLE';
  }
  get id(): string {
    return new URL(this.maker.project.url()).hostname.split('.')[0].slice(2);
  }

  /** An order has been given: the machine itself says whether it has arrived. */
  async reaches(...wanted: State[]): Promise<void> {
    const limit = performance.now() < this.silentUntil ? LATE : SOON;
    const before = this.state;
    await waitFor(() => wanted.includes(this.state), `${this.name} at ${wanted}, which is at ${before},`, limit);
  }

  /** In a project of its own. */
  async begin(): Promise<void> {
    this.maker = await Maker.begin(app);
    this.hasCrashed = false;
    await this.maker.draw('M50 50H60V60H50Z');
    // Where the job of another project has gone is told once.
    await this.maker.pressIfThere('Got it', await tabBar());
    const connect = async (options: object) => {
      const connector = (globalThis as any).pinia._s.get('connector');
      await connector.updateCurrentInstanceId(await connector.connectExt({ ...options, from: 'connect' }));
    };
    const { address: connectIdentity, type, model: extId } = this;
    // A new project looks for the machine that was used last, and may find it meanwhile.
    const isThere = async () => {
      if (await this.isConnected()) return true;
      const isAsked = await this.maker.pressIfThere('Switch');
      if (!isAsked) await this.maker.project.evaluate(connect, { connectIdentity, type, extId }).catch(() => {});
      return false;
    };
    await waitFor(isThere, `${this.name} in a new project`, 60_000);
    const isKept = async () =>
      (await findModelInCopy(app, this.id)) === extId && (await hasDrawingInCopy(app, this.id));
    await waitFor(isKept, `${this.name} and the drawing in the project’s copy`);
  }

  /** Its page may just begin. */
  isConnected = (): Promise<boolean> =>
    this.maker.project
      .evaluate(name => {
        const { ext } = (globalThis as any).pinia._s.get('connector');
        return Boolean(ext?.connected && ext.deviceInfo.name === name);
      }, this.name)
      .catch(() => false);
}

class CableBench extends Bench {
  readonly side = new SerialSide(this.machine);
  readonly address = this.side.path;
  readonly type = 'SERIAL';
  cut = () => this.side.unplug();
  mend = () => this.side.plug();
  dispose = () => this.side.dispose();
}
class NetworkBench extends Bench {
  readonly address = `${network}.2`;
  readonly type = 'WIFI';
  readonly side = new NetworkSide(this.machine, this.address);
  /** It comes back by itself. */
  cut = async () => this.side.cutOff();
  mend = async () => {};
  dispose = () => this.side.close();
}

let benches: Bench[];
let cable: CableBench;
let air: NetworkBench;

beforeAll(async () => {
  cable = new CableBench('Workshop', 'Marlo');
  air = new NetworkBench('Cellar', 'KM610');
  benches = [cable, air];
  await air.side.listen();
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  cable.maker = await Maker.start({ cable: cable.side });
  ({ app } = cable.maker);
  await cable.maker.draw('M50 50H60V60H50Z');
  await cable.maker.connect(cable.name);
  await air.begin();
  // From then on it can be read without being opened.
  await showList(true);
  await showList(false);
}, 180_000);
afterAll(async () => {
  await app?.close();
  for (const bench of benches) {
    await bench.dispose();
    bench.machine.dispose();
  }
});

const tabBar = () => app.view('common');

async function showList(isOpen: boolean): Promise<void> {
  const bar = await tabBar();
  const isOther = await bar.evaluate(
    open => document.getElementById('taskListButton')!.ariaExpanded !== String(open),
    isOpen,
  );
  if (isOther) await cable.maker.click('#taskListButton', bar);
}

/** The buttons of the machine's job in the list of jobs, which are there before it opens. */
const offeredInList = async ({ name }: Bench): Promise<string[]> =>
  (await tabBar()).evaluate(machine => {
    const row = [...document.querySelectorAll<HTMLElement>('.task-item')].find(one =>
      one.textContent.includes(machine),
    );
    return [...(row?.querySelectorAll('[aria-label]') ?? [])].map(button => button.ariaLabel!);
  }, name);

type Press = 'click' | 'doubleClick';

async function pressInList(bench: Bench, label: string, press: Press): Promise<void> {
  await showList(true);
  const bar = await tabBar();
  // Rows come and go while machines are lost and found, and bear no machine's name that could be asked for.
  await bar.evaluate(
    machines => {
      const name = () => {
        for (const row of document.querySelectorAll<HTMLElement>('.task-item'))
          row.dataset.machine = machines.find(machine => row.textContent.includes(machine)) ?? '';
      };
      name();
      new MutationObserver(name).observe(document.body, { childList: true, characterData: true, subtree: true });
    },
    benches.map(({ name }) => name),
  );
  await bench.maker[press](`[data-machine="${bench.name}"] [aria-label="${label}"]`, bar);
}

const isVisible = (bench: Bench, selector: string) =>
  bench.maker.project.evaluate(wanted => Boolean(document.querySelector(wanted)?.checkVisibility()), selector);

/** Where the order is given: on the job's own screens, if they are there, or in the list. */
async function order(
  bench: Bench,
  random: Random,
  selector: string,
  label: string,
  press: Press = 'click',
): Promise<'page' | 'list'> {
  if (!bench.hasCrashed && random.chance()) {
    await showList(false);
    await bench.maker.show();
    if (await isVisible(bench, selector)) {
      await bench.maker[press](selector);
      return 'page';
    }
  }
  await pressInList(bench, label, press);
  return 'list';
}

async function answer(bench: Bench, where: 'page' | 'list', label: string): Promise<void> {
  const page = where === 'page' ? bench.maker.project : await tabBar();
  // The buttons behind the question may have the same names.
  await waitFor(() => page.$('.n-modal'), 'the question');
  await bench.maker.press(label, page);
}

/** From the screens of a job that has ended to the drawing. */
async function showDrawing(bench: Bench): Promise<void> {
  await showList(false);
  await bench.maker.show();
  const isThere = async () => {
    await bench.maker.pressIfThere('OK');
    return !(await isVisible(bench, '#processing-container'));
  };
  await waitFor(isThere, 'the drawing');
}

/** A page that was busy may bring up the screens of a job that has ended only now. */
async function pressOnDrawing(bench: Bench, control: string): Promise<void> {
  const isPressed = async () => {
    await showDrawing(bench);
    return bench.maker.pressIfThere(control);
  };
  await waitFor(isPressed, `“${control}” on the drawing`);
}

interface Deed {
  when: State[];
  /** Whether it needs the project's page. */
  onPage?: boolean;
  needsCrash?: boolean;
  /** How often it is done beside others. */
  weight?: number;
  run(bench: Bench, random: Random): Promise<unknown>;
}
let crashedAt = -Infinity;
const deeds: Record<string, Deed> = {
  start: {
    weight: 4,
    when: ['IDLE'],
    onPage: true,
    async run(bench, random) {
      await pressOnDrawing(bench, 'Process');
      await bench.maker.jobStands();
      // One that fell silent comes back by itself; until then Start only says that it is missing.
      await waitFor(bench.isConnected, `the connection of ${bench.name}`);
      // The second half of a double click may fall on Pause already, but never gives the job up.
      await bench.maker[random.pick(['click', 'doubleClick'] as const)]('#processBtn');
      await waitFor(() => ['START_PROCESS', 'PAUSE_PROCESS'].includes(bench.state), `a job on ${bench.name}`);
    },
  },
  frame: {
    when: ['IDLE'],
    onPage: true,
    async run(bench) {
      await pressOnDrawing(bench, 'Framing');
      await waitFor(() => bench.state === 'FRAME_WORKING', `framing on ${bench.name}`);
    },
  },
  'stop framing': {
    when: ['FRAME_WORKING'],
    onPage: true,
    async run(bench) {
      await showDrawing(bench);
      await bench.maker.press('Stop framing');
      await bench.reaches('IDLE');
    },
  },
  pause: {
    weight: 4,
    when: ['START_PROCESS'],
    async run(bench, random) {
      const press = random.pick(['click', 'doubleClick'] as const);
      await order(bench, random, '#process-pause', 'Pause', press);
      await bench.reaches('PAUSE_PROCESS');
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
      // The button keeps still for a moment after Pause.
      await pause(700);
      await order(bench, random, '#process-continue', 'Continue');
      await bench.reaches('START_PROCESS');
    },
  },
  cancel: {
    weight: 4,
    when: ['START_PROCESS', 'PAUSE_PROCESS'],
    async run(bench, random) {
      const where = await order(bench, random, '#process-cancel', 'Cancel task');
      await bench.reaches('PAUSE_PROCESS');
      await answer(bench, where, 'Cancel task');
      await bench.reaches('IDLE');
    },
  },
  'cancel, or rather not': {
    when: ['START_PROCESS'],
    async run(bench, random) {
      const where = await order(bench, random, '#process-cancel', 'Cancel task');
      await bench.reaches('PAUSE_PROCESS');
      await answer(bench, where, 'Continue');
      await bench.reaches('START_PROCESS');
    },
  },
  'block the page': {
    when: ['START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'],
    onPage: true,
    async run({ maker }, random) {
      const block = (time: number) => {
        for (const end = performance.now() + time; performance.now() < end;);
      };
      maker.project.evaluate(block, random.between(500, 4000)).catch(() => {});
    },
  },
  'lose answers': {
    when: ['START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'],
    async run(bench, random) {
      const { faults } = bench.machine;
      // A silent network machine counts as lost, and only a page connects it again.
      if (bench === air && bench.hasCrashed) return;
      faults.silent = true;
      bench.silentUntil = performance.now() + 1000;
      setTimeout(() => (faults.silent = false), random.between(100, 1000));
    },
  },
  'cut the connection': {
    when: ['IDLE', 'START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'],
    onPage: true,
    async run(bench, random) {
      await bench.cut();
      await waitFor(async () => !(await bench.isConnected()), `the loss of ${bench.name}`);
      await pause(random.between(0, 1000));
      await bench.mend();
      await waitFor(bench.isConnected, `the return of ${bench.name}`, 60_000);
    },
  },
  'crash the page': {
    when: ['IDLE', 'START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'],
    onPage: true,
    async run(bench) {
      const wasFraming = bench.state === 'FRAME_WORKING';
      // A network machine that was silent too long is given up a moment later, and only a page connects it again.
      if (bench === air) await pause(Math.max(0, bench.silentUntil + 2000 - performance.now()));
      await waitFor(() => !bench.machine.faults.silent && bench.isConnected(), `the connection of ${bench.name}`);
      await app.crash(bench.id);
      bench.hasCrashed = true;
      await app.frame(frame => frame.url().includes('/crash-page/'), 'the crash page');
      if (wasFraming) await bench.reaches('IDLE');
    },
  },
  'load the page anew': {
    when: ['IDLE', 'START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'],
    onPage: true,
    async run(bench) {
      const before = await bench.maker.project.evaluate(() => {
        setTimeout(() => location.reload());
        return performance.timeOrigin;
      });
      const isNew = () =>
        bench.maker.project.evaluate(last => performance.timeOrigin !== last, before).catch(() => false);
      await waitFor(isNew, 'the new page', 60_000);
      await waitFor(bench.isConnected, `${bench.name} in the new page`, 60_000);
    },
  },
  'crash the tab bar': {
    when: ['IDLE', 'START_PROCESS', 'PAUSE_PROCESS', 'FRAME_WORKING'],
    async run() {
      // One that dies again at once stays down.
      await pause(Math.max(0, crashedAt + 6000 - performance.now()));
      const begin = () => document.getElementById('taskListButton') && performance.timeOrigin;
      const before = await (await tabBar()).evaluate(begin);
      crashedAt = performance.now();
      await app.crash('common');
      const isNew = async () => {
        const now = await (await tabBar()).evaluate(begin).catch(() => null);
        return now !== null && now !== before;
      };
      await waitFor(isNew, 'the new tab bar', 60_000);
      // It asks about projects that have crashed before.
      await pause(1000);
      await cable.maker.pressIfThere('Discard', await tabBar());
      await showList(true);
      await showList(false);
    },
  },
  'restore the project': {
    when: ['IDLE', 'START_PROCESS', 'PAUSE_PROCESS'],
    needsCrash: true,
    async run(bench) {
      await showList(false);
      await bench.maker.show();
      const { hostname } = new URL(bench.maker.project.url());
      const isWanted = (frame: Frame) => frame.url().includes(`//${hostname}/pages/crash-page/`);
      const crashPage = await app.frame(isWanted, 'the crash page');
      await bench.maker.press('Restore project', crashPage);
      await waitFor(bench.isConnected, `${bench.name} in the restored project`, 60_000);
      bench.hasCrashed = false;
    },
  },
  'close the tab': {
    when: ['IDLE', 'FRAME_WORKING'],
    async run(bench) {
      await closeTab(bench);
      await bench.reaches('IDLE');
      await bench.begin();
    },
  },
};

/** Without the mouse, which may get lost in a page that goes. */
async function closeTab({ id }: Bench): Promise<void> {
  const bar = await tabBar();
  const close = (tab: string) => {
    const isThere = document.getElementById(tab);
    const answers = [...document.querySelectorAll<HTMLElement>('.n-modal button')];
    const answer = answers.find(one => one.innerText.trim() === "Don't save");
    (answer ?? isThere?.querySelector<HTMLElement>('.nav-tab__close'))?.click();
    return !isThere;
  };
  await showList(false);
  await waitFor(async () => (await pause(200), bar.evaluate(close, id)), 'the end of the tab');
}

/** Whoever stands beside it must be able to stop it: some view offers that, or the machine stands still. */
async function isInHand(bench: Bench): Promise<boolean> {
  const { state } = bench;
  if (state === 'IDLE') return true;
  if (state === 'FRAME_WORKING')
    return !bench.hasCrashed && bench.maker.project.evaluate(() => document.body.innerText.includes('Stop framing'));
  const buttons = await offeredInList(bench);
  return buttons.includes('Cancel task') && buttons.includes(state === 'START_PROCESS' ? 'Pause' : 'Continue');
}

it(
  'lets nobody stand beside a machine that can’t be stopped',
  async () => {
    await inRandomRounds({ rounds: 1 }, async random => {
      for (let step = 0; step < 8; step++) {
        const bench = random.pick(benches);
        const possible = Object.entries(deeds).filter(
          ([, { when, onPage, needsCrash }]) =>
            when.includes(bench.state) && !(onPage && bench.hasCrashed) && !(needsCrash && !bench.hasCrashed),
        );
        const [name, { run }] = random.pick(possible.flatMap(one => Array<typeof one>(one[1].weight ?? 1).fill(one)));
        history.push(`${bench.name} at ${bench.state}: ${name}`);
        if (process.env.LOOK) process.stderr.write(`${history.at(-1)}\n`);
        try {
          await run(bench, random);
          for (const one of benches)
            await waitFor(() => isInHand(one), `a way to stop ${one.name}, which is at ${one.state}`, 6000);
        } catch (error) {
          await app.look('machines at random');
          throw new Error(`${(error as Error).message} after: ${history.slice(-12).join('; ')}`, { cause: error });
        }
      }
    });
    // The end of the application ends framing.
    for (const bench of benches)
      if (bench.state === 'IDLE' && !bench.hasCrashed) await deeds.frame.run(bench, undefined!);
    app.host.kill('SIGTERM');
    await app.exited();
    expect(benches.map(({ state }) => state)).not.toContain('FRAME_WORKING');
  },
  2 ** 31 - 1,
);
