import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SimulatedMachine } from '../../../simulator/machine';
import { COMMAND, OK } from '@/protocol/machine-commands';
import type { MachineOrders } from '@/protocol/machine-orders';
import type { JobReport } from '@/protocol/machine-report';
import { inRandomRounds } from '../../../tests/helpers/random';
import { MachineViews } from './machine-views';
import { HeardViews } from './testing/heard-views';
import { type MachineAtWork, Steering } from './steering';

const { withdraw, ...common } = COMMAND;
const orders: Omit<MachineOrders, 'machine'> = { ...common, namesJobs: true, confirmed: OK, report: COMMAND.status };

/** A machine and the way to it, on which something may get lost. */
class Line {
  static readonly all: Line[] = [];
  losesOrder = () => false;
  losesAnswer = () => false;
  isCut = false;
  /** How long a word is on its way. */
  lag = 0;
  private opening = 0;

  constructor(
    readonly id: string,
    readonly machine = new SimulatedMachine({ speed: 0.01, snCode: `MARLO${Line.all.length}` }),
  ) {
    Line.all.push(this);
    this.machine.hear(line => this.answer(line));
  }

  async ask(cmd: string, timeout: number, args = ''): Promise<unknown> {
    if (this.isCut) throw new Error('The port is not open.');
    const text = `${cmd} ${args}`;
    if (this.lag > 0) return this.askLate(cmd, timeout, text);
    const answer = this.losesOrder() ? undefined : this.machine.answer(text);
    if (answer !== undefined && this.answer(answer)) return answer.slice(cmd.length).trim();
    return new Promise(resolve => setTimeout(resolve, timeout));
  }

  private askLate(cmd: string, timeout: number, text: string): Promise<unknown> {
    return new Promise(resolve => {
      setTimeout(resolve, timeout);
      this.later(() => {
        const answer = this.machine.answer(text)!;
        this.answer(answer);
        this.later(() => resolve(answer.slice(cmd.length).trim()));
      });
    });
  }
  /** What is on its way is lost with the connection. */
  private later(run: () => void): void {
    const { opening } = this;
    setTimeout(() => opening === this.opening && !this.isCut && run(), this.lag);
  }

  /** Its page hands it over. */
  connect(others: Partial<MachineOrders> = {}): void {
    this.opening++;
    steering.entrust(this.id, { ...orders, machine: `Marlo:${this.machine.facts.snCode}`, ...others });
  }

  begin(taskId: string): void {
    this.machine.work.begin('START_PROCESS', taskId);
  }

  async store(name: string): Promise<void> {
    await this.machine.store(
      name,
      (async function* () {
        yield Buffer.from('G1X100F60S50\nG1X0F60S50\n');
      })(),
    );
  }

  async frame(page: HeardViews): Promise<void> {
    await this.store('frame.gcode');
    await steering.order(page.context, { connectIdentity: this.id }, 'frame');
    expect(this.state).toBe('FRAME_WORKING');
  }

  get state(): string {
    return this.machine.work.status.status;
  }

  /** Neither side hears the other any more, and we know it. */
  vanish(): void {
    this.isCut = true;
    steering.lost(this.id);
  }

  /** Nothing gets lost any more. */
  mend(): void {
    this.isCut = false;
    this.losesAnswer = () => false;
  }

  /** Its page hands it over again. */
  comeBack(): void {
    this.mend();
    this.connect();
  }

  /** Whether it arrives. */
  private answer(line: string): boolean {
    const isLost = this.isCut || this.losesAnswer();
    if (this.lag > 0) this.later(() => steering.hear(this.id, line));
    else if (!isLost) steering.hear(this.id, line);
    return !isLost;
  }
}

let lines: Line[];
let told: JobReport[];
let noted: [string, MachineAtWork?][];
let steering: Steering;
let reopen: (id: string) => Promise<boolean>;
const page = new HeardViews();
const order = (name: 'pause' | 'resume' | 'stop', taskId = 'job') => steering.order(page.context, { taskId }, name);

const createSteering = () =>
  new Steering({
    ask: (id, cmd, _, timeout, args) => lines.find(line => line.id === id)!.ask(cmd, timeout, args),
    tell: report => void told.push(report),
    reopen: id => reopen(id),
    fallSilent: id => steering.lost(id),
    note: (...what) => void noted.push(what),
  });

/** No order lives longer. */
const PATIENCE = 3000;
const pass = (time = PATIENCE) => vi.advanceTimersByTimeAsync(time);

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  [told, noted] = [[], []];
  reopen = async id => {
    if (lines.find(line => line.id === id)!.isCut) throw new Error('Nobody is there.');
    return true;
  };
  steering = createSteering();
  lines = ['usb', '127.0.0.2'].map(id => new Line(id));
  for (const line of lines) line.connect();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});
afterAll(() => Line.all.forEach(({ machine }) => machine.dispose()));

/** A machine that can be reached by its cable and over the network. */
async function workByTwoWays(): Promise<Line> {
  const [cable, network] = lines as [Line, Line];
  lines = [cable, new Line(network.id, cable.machine)];
  lines[1].connect();
  cable.begin('job');
  await pass(1000);
  return cable;
}

/** It works on the first of these prints, and the others wait. */
async function printing(...ids: string[]): Promise<{ line: Line; states: () => string }> {
  const line = new Line('printer', new SimulatedMachine({ model: 'KM410', speed: 0.01 }));
  lines.push(line);
  line.connect({ withdraw });
  for (const id of ids) {
    await line.store(`${id}.gcode`);
    line.machine.answer(`${COMMAND.start} "${id}"`);
  }
  return { line, states: () => line.machine.prints!.list.map(({ status }) => status).join() };
}

describe('orders', () => {
  it('steers each job on its own machine, and tells the list of jobs what becomes of it', async () => {
    const [one, other] = lines as [Line, Line];
    one.begin('job');
    other.begin('other');
    expect(await order('pause', 'other')).toBe(true);
    expect([one.state, other.state]).toEqual(['START_PROCESS', 'PAUSE_PROCESS']);
    expect(await order('resume', 'other')).toBe(true);
    expect(await order('stop')).toBe(true);
    expect([one.state, other.state]).toEqual(['CANCEL_PROCESS', 'START_PROCESS']);
    expect(await order('stop', 'unknown')).toBe(false);
    steering.lost(other.id);
    expect(told.map(({ id, currentStatus }) => `${id} ${currentStatus}`)).toEqual([
      'job START_PROCESS',
      'other START_PROCESS',
      'other PAUSE_PROCESS',
      'other START_PROCESS',
      'job CANCEL_PROCESS',
      'other DISCONNECT',
    ]);
  });

  it('leaves a machine time to obey before it says a brake again', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    await order('pause');
    line.lag = 50;
    await pass(290);
    await Promise.all([order('stop'), pass(200)]);
    expect(line.machine.commands.filter(command => command.startsWith(COMMAND.stop))).toHaveLength(1);
  });

  it('leaves a job alone that the machine’s own button begins anew right after it was cancelled', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    await pass(600);
    line.machine.work.progress(0.5, 9);
    await order('stop');
    await pass(200);
    line.begin('job');
    await pass();
    expect(line.state).toBe('START_PROCESS');
  });

  it('keeps a job paused though somebody hits the machine’s own button at the same time', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    await pass(600);
    await order('pause');
    await pass(300);
    line.machine.pressButton();
    expect(line.state).toBe('START_PROCESS');
    await pass(1000);
    expect(line.state).toBe('PAUSE_PROCESS');
    // Whoever comes there later lets it go on.
    await pass(1000);
    line.machine.pressButton();
    await pass();
    expect(line.state).toBe('START_PROCESS');
  });

  it('leaves a job alone that somebody else has begun since, though the order is for the machine', async () => {
    const [line] = lines as [Line];
    const press = (name: 'pause' | 'resume' | 'stop') =>
      steering.order(page.context, { connectIdentity: line.id, taskId: 'job' }, name);
    line.begin('job');
    line.losesOrder = () => true;
    const late = press('pause');
    await pass(100);
    line.begin('theirs');
    line.losesOrder = () => false;
    await late;
    await pass();
    expect(line.state).toBe('START_PROCESS');
    await press('stop');
    expect(line.state).toBe('START_PROCESS');
    await order('pause', 'theirs');
    await press('resume');
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it.each(['pause', 'resume'] as const)('lets no late %s hit the job that has begun meanwhile', async name => {
    const [line] = lines as [Line];
    line.begin('job');
    if (name === 'resume') await order('pause');
    await pass(600);
    line.lag = 400;
    const late = order(name).catch(() => {});
    await pass(100);
    line.begin('theirs');
    if (name === 'resume') line.machine.work.set('PAUSE_PROCESS');
    const { state } = line;
    await pass();
    expect(line.state).toBe(state);
    await late;
  });

  it.each(['"prints":[null]', '"prints":7,"taskId":{}', '"status":null,"prints":{}'])(
    'brakes a machine whatever another one says of itself: %s',
    async nonsense => {
      const [one, other] = lines as [Line, Line];
      one.begin('job');
      other.begin('other');
      const hear = () => steering.hear(other.id, `${COMMAND.status} {"status":"START_PROCESS",${nonsense}}`);
      expect(hear).not.toThrow();
      await order('pause');
      expect(one.state).toBe('PAUSE_PROCESS');
      await order('stop');
      expect(one.state).toBe('CANCEL_PROCESS');
      steering.lost(other.id);
    },
  );

  it('brakes the machine that works, though another one claims its job', async () => {
    const [one, other] = lines as [Line, Line];
    one.begin('job');
    const claim = () => steering.hear(other.id, `${COMMAND.status} {"status":"START_PROCESS","taskId":"job"}`);
    await pass(10);
    claim();
    await order('pause');
    expect(one.state).toBe('PAUSE_PROCESS');
    claim();
    await order('stop');
    expect(one.state).toBe('CANCEL_PROCESS');
    await pass();
  });

  it('pauses again at once, though the answer to Continue is lost', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    await order('pause');
    line.losesAnswer = () => true;
    const going = expect(order('resume')).rejects.toThrow();
    expect(line.state).toBe('START_PROCESS');
    const pausing = order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
    line.losesAnswer = () => false;
    await pass();
    await Promise.all([pausing, going]);
  });

  it.each(['start', 'frame'] as const)(
    'keeps to a Stop though a machine at work refuses another page’s %s',
    async name => {
      const [line] = lines as [Line];
      await line.store('next.gcode');
      await line.store('frame.gcode');
      line.begin('job');
      const ask = line.ask.bind(line);
      line.ask = (cmd, ...how) => (cmd === orders.stop ? new Promise(() => {}) : ask(cmd, ...how));
      const stopped = order('stop');
      const target = { connectIdentity: line.id, taskId: name === 'start' ? 'next' : undefined };
      await expect(steering.order(page.context, target, name)).rejects.toThrow('refuses');
      line.ask = ask;
      await pass(1000);
      expect([await stopped, line.state]).toEqual([true, 'CANCEL_PROCESS']);
    },
  );
});

describe('a machine that is reached by two ways', () => {
  it('goes on though the brake is still said by another way', async () => {
    const [cable, network] = lines as [Line, Line];
    const { machine } = cable;
    const second = new Line(network.id, machine);
    lines = [cable, second];
    second.connect();
    cable.begin('job');
    second.losesAnswer = () => true;
    await order('pause');
    expect(cable.state).toBe('PAUSE_PROCESS');
    await order('resume');
    await pass();
    expect(cable.state).toBe('START_PROCESS');
  });

  it('keeps a job that can be reached by another way, and uses that', async () => {
    const [cable, network] = lines as [Line, Line];
    lines = [cable, new Line(network.id, cable.machine)];
    lines[1].connect();
    cable.begin('job');
    steering.lost(cable.id);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'START_PROCESS' });
    steering.lost(network.id);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'DISCONNECT' });
  });

  it('brakes by any way, though the one of the page is open and deaf', async () => {
    const cable = await workByTwoWays();
    cable.losesOrder = () => true;
    const press = (name: 'pause' | 'stop') =>
      steering.order(page.context, { connectIdentity: cable.id, taskId: 'job' }, name);
    const pausing = press('pause');
    await pass(100);
    expect(cable.state).toBe('PAUSE_PROCESS');
    const stopping = press('stop');
    await pass(100);
    expect(cable.state).toBe('CANCEL_PROCESS');
    await Promise.all([pausing, stopping]);
  });

  it('lets a job go on though the way that was deaf to its Pause hears again', async () => {
    const cable = await workByTwoWays();
    cable.losesOrder = cable.losesAnswer = () => true;
    await steering.order(page.context, { connectIdentity: cable.id, taskId: 'job' }, 'pause');
    await pass(2 * PATIENCE);
    await order('resume');
    cable.losesOrder = cable.losesAnswer = () => false;
    await pass();
    expect(cable.state).toBe('START_PROCESS');
  });

  it('stops a job by the way that is left, though its page has just lost its own', async () => {
    const cable = await workByTwoWays();
    cable.vanish();
    await steering.order(page.context, { connectIdentity: cable.id, taskId: 'job' }, 'stop');
    expect(cable.state).toBe('CANCEL_PROCESS');
    await pass();
    cable.begin('job');
    await pass();
    expect(cable.state).toBe('START_PROCESS');
  });

  it('tells pages at all ways to a machine what it has said by one of them', () => {
    const [line] = lines as [Line];
    const other = new Line('127.0.0.9', line.machine);
    lines.push(other);
    other.connect();
    const told: string[] = [];
    const setToAllProjectViewWebContent = ({ data }: { data?: unknown }) =>
      void told.push((data as { connectIdentity: string }).connectIdentity);
    const views = new MachineViews({ setToAllProjectViewWebContent, getProjectViewById: () => undefined }, steering);
    views.message(line.id, `${COMMAND.status} ${JSON.stringify(line.machine.work.status)}`);
    views.message(line.id, 'M100 Workshop');
    expect(told.toSorted()).toEqual(['127.0.0.9', 'usb', 'usb']);
  });
});

describe('a machine that was away', () => {
  it('brakes as soon as a lost connection is back, unless somebody lets it go on meanwhile', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    const loseWhilePausing = async () => {
      line.isCut = true;
      const pausing = order('pause');
      steering.lost(line.id);
      await pass(1000);
      expect(line.state).toBe('START_PROCESS');
      line.comeBack();
      return { pausing };
    };
    const { pausing } = await loseWhilePausing();
    await pass(500);
    expect(line.state).toBe('PAUSE_PROCESS');
    await pausing;

    await order('resume');
    const later = await loseWhilePausing();
    line.losesAnswer = () => true;
    const going = steering.order(page.context, { connectIdentity: line.id }, 'resume');
    await Promise.all([later.pausing, pass(), expect(going).rejects.toThrow('doesn’t answer')]);
    expect(line.state).toBe('START_PROCESS');
  });

  it.each([
    ['its page', { connectIdentity: 'usb', taskId: 'job' }],
    ['the list', { taskId: 'job' }],
  ])('stops a job for %s whose machine is only away for a moment, and lights no beam there', async (_, target) => {
    const [line] = lines as [Line];
    line.begin('job');
    line.vanish();
    expect(await steering.order(page.context, target, 'resume')).toBe(false);
    const stopping = steering.order(page.context, target, 'stop');
    await pass(1500);
    expect(line.state).toBe('START_PROCESS');
    line.comeBack();
    await pass(500);
    expect(line.state).toBe('CANCEL_PROCESS');
    expect(await stopping).toBe(true);
  });

  it.each([
    ['runs on', 'START_PROCESS', undefined, 'CANCEL_PROCESS'],
    ['is held', 'PAUSE_PROCESS', undefined, 'CANCEL_PROCESS'],
    ['is let go on by hand', 'PAUSE_PROCESS', (line: Line) => line.machine.pressButton(), 'START_PROCESS'],
    ['has given way to another one', 'START_PROCESS', (line: Line) => line.begin('next'), 'START_PROCESS'],
  ])('keeps to a Stop until the machine is back, for a job that %s', async (_, before, meanwhile, after) => {
    const [line] = lines as [Line];
    line.begin('job');
    if (before === 'PAUSE_PROCESS') await order('pause');
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass(60_000);
    await stopping;
    meanwhile?.(line);
    expect(line.state).toBe(meanwhile ? after : before);
    line.comeBack();
    await pass(500);
    expect(line.state).toBe(after);
  });

  it('brakes though the machine is back only just before the order is given up', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    line.vanish();
    const stopping = order('stop').catch(() => {});
    await pass(PATIENCE - 100);
    line.comeBack();
    await pass();
    await stopping;
    expect(line.state).toBe('IDLE');
  });

  it('pauses a job once its machine is back', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    line.vanish();
    const pausing = expect(order('pause')).rejects.toThrow('doesn’t answer');
    await pass(60_000);
    await pausing;
    expect(line.state).toBe('START_PROCESS');
    line.comeBack();
    await pass(500);
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it('lets a job go on once its machine is back, for whoever has paused it there and thought better of it', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    line.vanish();
    const pausing = expect(order('pause')).rejects.toThrow('doesn’t answer');
    await pass();
    await pausing;
    expect(await order('resume')).toBe(false);
    line.comeBack();
    await pass();
    expect(line.state).toBe('START_PROCESS');
  });

  it.each([
    ['until the machine is back at another port', undefined, 'CANCEL_PROCESS'],
    ['no longer than until it is back without the job', (line: Line) => line.machine.work.end('IDLE'), 'START_PROCESS'],
  ])('keeps to a Stop %s', async (_, meanwhile, after) => {
    const [line] = lines as [Line];
    line.begin('job');
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass(60_000);
    await stopping;
    expect(line.state).toBe('START_PROCESS');
    meanwhile?.(line);
    const back = new Line('usb2', line.machine);
    lines.push(back);
    back.connect();
    await pass(500);
    if (meanwhile) {
      // Its own button begins the same file once more.
      back.begin('job');
      await pass(500);
    }
    expect(line.state).toBe(after);
  });

  it('brings a machine back that was lost in the middle of a job, though no page looks for it', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    const lose = async () => {
      line.vanish();
      await pass(60_000);
      expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'DISCONNECT' });
    };
    await lose();
    line.isCut = false;
    await pass(5000);
    // It is lost again before anything was heard.
    await lose();
    line.mend();
    await pass(5000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    await order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
    // Somebody disconnects it.
    line.vanish();
    steering.giveUp(line.id);
    line.mend();
    await pass(60_000);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'DISCONNECT' });
  });

  it.each([
    ['says something', 'start'],
    ['says nothing', ''],
  ])('leaves alone what has been plugged in where a machine was, and %s', async (_, greeting) => {
    const [line] = lines as [Line];
    line.begin('job');
    line.vanish();
    let openings = 0;
    reopen = async id => {
      openings++;
      if (greeting) steering.hear(id, greeting);
      await new Promise(done => setTimeout(done, 4000));
      steering.lost(id);
      return false;
    };
    await pass(20 * 60_000);
    expect(openings).toBe(3);
  });

  it('keeps a Stop for the machine that was lost, though another one gets its address', async () => {
    const [address, next] = ['127.0.0.5', '127.0.0.6'];
    const [own, theirs] = ['MARLO1', 'MARLO2'].map(snCode => new SimulatedMachine({ speed: 0.01, snCode }));
    const handedOver = { ...orders, machine: 'Marlo:MARLO1' };
    const line = new Line(address, own);
    lines = [line];
    steering.entrust(address, handedOver);
    line.begin('job');
    await pass(1000);
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;

    lines = [new Line(address, theirs), new Line(next, own)];
    lines[0].begin('theirs');
    await pass(20_000);
    steering.entrust(address, { ...orders, machine: 'Marlo:MARLO2' });
    steering.entrust(next, handedOver);
    await pass();
    expect(lines.map(({ state }) => state)).toEqual(['START_PROCESS', 'IDLE']);
  });

  it.each([
    ['by the same way', 'usb'],
    ['by another way', 'usb2'],
  ])('leaves alone what its button begins anew after it was switched off, when it is back %s', async (_, way) => {
    const handedOver = { ...orders, machine: 'Marlo:1' };
    const [line] = lines as [Line];
    const { machine } = line;
    steering.entrust(line.id, handedOver);
    line.begin('job');
    await pass(1000);
    machine.work.progress(0.5, 90);
    line.vanish();
    const stopping = expect(order('stop')).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    machine.work.begin('IDLE', '');
    const back = way === line.id ? line : new Line(way, machine);
    if (back !== line) {
      lines.push(back);
      steering.entrust(back.id, handedOver);
      await pass(500);
    }
    machine.work.begin('START_PROCESS', 'job');
    back.mend();
    steering.entrust(back.id, handedOver);
    await pass(10_000);
    expect(line.state).toBe('START_PROCESS');
  });

  it.each([2000, 2600, 2750, 2900, 3100])('pauses a job whose machine is back after %d ms', async away => {
    const [line] = lines as [Line];
    line.begin('job');
    await pass(1000);
    line.vanish();
    const pausing = order('pause').catch(() => {});
    await pass(away);
    line.comeBack();
    await pass(5000);
    await pausing;
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it.each(['pause', 'stop'] as const)('keeps to a missed %s, though its own Continue was heard before', async name => {
    const [line] = lines as [Line];
    line.begin('job');
    await order('pause');
    await pass(1000);
    line.losesAnswer = () => true;
    const going = order('resume').catch(() => {});
    await pass(100);
    expect(line.state).toBe('START_PROCESS');
    line.vanish();
    const braking = order(name).catch(() => {});
    await pass(5000);
    line.comeBack();
    await pass(5000);
    await Promise.all([going, braking]);
    expect(line.state).not.toBe('START_PROCESS');
  });

  it('finds a job again whose connection and page vanish as it begins', async () => {
    const [, line] = lines as [Line, Line];
    await line.store('job.gcode');
    line.losesAnswer = () => true;
    const started = steering.order(page.context, { connectIdentity: line.id, taskId: 'job' }, 'start');
    line.vanish();
    await expect(started).rejects.toThrow();
    expect([line.state, told]).toEqual(['START_PROCESS', []]);
    line.mend();
    await pass();
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
  });

  it('remembers a machine from the last run without losing the one that has its address by now', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    const last = { status: 'START_PROCESS', taskId: 'old', progress: 0.5, time: 9 };
    steering.recall(line.id, { orders: { ...orders, machine: 'Marlo:gone' }, last });
    expect(told.at(-1)).toMatchObject({ id: 'old', currentStatus: 'DISCONNECT' });
    expect(steering.waysTo('Marlo:gone')).toEqual([]);
    await order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
    void order('stop', 'old').catch(() => {});
    await pass();
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it('steers a machine that is back before any page has handed it over again', async () => {
    const [line, other] = lines as [Line, Line];
    const closed = new HeardViews();
    await line.frame(closed);
    other.begin('job');
    for (const { id } of lines) steering.lost(id);
    for (const { id } of lines) steering.hear(id, 'M99 V40.51.006');
    closed.leave();
    await pass();
    expect(line.state).toBe('IDLE');
    expect(told.findLast(({ id }) => id === 'job')).toMatchObject({ currentStatus: 'START_PROCESS' });
    await order('pause');
    expect(other.state).toBe('PAUSE_PROCESS');
  });

  it('learns what a machine does that is back, though its page goes before an answer has come', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    steering.lost(line.id);
    line.losesAnswer = () => true;
    line.connect();
    await pass(2500);
    told = [];
    line.losesAnswer = () => false;
    await pass(1500);
    expect(told).toMatchObject([{ id: 'job', currentStatus: 'START_PROCESS' }]);
    // Its last word may have come before the list could hear it.
    line.machine.work.end('FINISH_PROCESS');
    told = [];
    steering.tellAll();
    expect(told).toMatchObject([{ id: 'job', currentStatus: 'FINISH_PROCESS' }]);
  });
});

describe('framing', () => {
  it('doesn’t take a lost Stop for done while the machine frames on', async () => {
    const [line] = lines as [Line];
    await line.frame(page);
    line.losesOrder = () => true;
    const stop = () => steering.order(page.context, { connectIdentity: line.id }, 'stop');
    const stopping = expect(stop()).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    line.losesOrder = () => false;
    await stop();
    expect(line.state).toBe('IDLE');
  });

  it('ends the framing of one machine though another one frames next', async () => {
    const [line, other] = lines as [Line, Line];
    await other.frame(page);
    await steering.endFraming(other.id);
    await line.frame(page);
    line.losesOrder = () => true;
    const stopping = steering.order(page.context, { connectIdentity: line.id }, 'stop');
    await other.frame(page);
    line.losesOrder = () => false;
    await pass(1000);
    await stopping;
    expect([line.state, other.state]).toEqual(['IDLE', 'FRAME_WORKING']);
  });

  it('ends framing with its page, however long the machine is deaf, and with the application', async () => {
    const [line, other] = lines as [Line, Line];
    const closed = new HeardViews();
    await line.frame(closed);
    await other.frame(page);
    line.losesOrder = () => true;
    closed.leave();
    await pass(10_000);
    expect([line.state, other.state]).toEqual(['FRAME_WORKING', 'FRAME_WORKING']);
    line.losesOrder = () => false;
    await pass();
    expect([line.state, other.state]).toEqual(['IDLE', 'FRAME_WORKING']);
    await steering.endFraming();
    expect(other.state).toBe('IDLE');
  });

  it.each([
    ['before its page goes', false],
    ['after its page has gone', true],
  ])('ends framing also when the connection comes back %s', async (_, isGoneFirst) => {
    const [line] = lines as [Line];
    const closed = new HeardViews();
    await line.frame(closed);
    steering.lost(line.id);
    if (isGoneFirst) closed.leave();
    line.connect();
    await pass();
    if (!isGoneFirst) closed.leave();
    await pass();
    expect(line.state).toBe('IDLE');
  });

  it.each([
    ['its page goes', (owner: HeardViews) => owner.leave()],
    ['its project disconnects it', () => void steering.endFraming('usb2')],
    ['the application ends', () => void steering.endFraming()],
  ])('ends framing when %s, though the machine is back by another way', async (_, end) => {
    const [line] = lines as [Line];
    const handedOver = { ...orders, machine: 'Marlo:1' };
    steering.entrust(line.id, handedOver);
    const owner = new HeardViews();
    await line.frame(owner);
    line.vanish();
    const back = new Line('usb2', line.machine);
    lines.push(back);
    steering.entrust(back.id, handedOver);
    await pass();
    expect(line.state).toBe('FRAME_WORKING');
    end(owner);
    await pass();
    expect(line.state).toBe('IDLE');
  });

  it('ends framing though the connection is lost, and with it the page', async () => {
    const [line] = lines as [Line];
    const closed = new HeardViews();
    await line.frame(closed);
    line.vanish();
    closed.leave();
    await pass(10_000);
    expect(line.state).toBe('FRAME_WORKING');
    line.mend();
    await pass(5000);
    expect(line.state).toBe('IDLE');
  });

  it('keeps to the end of framing until the machine is back, and to none after that', async () => {
    const [line] = lines as [Line];
    await line.frame(page);
    line.vanish();
    const stop = () => steering.order(page.context, { connectIdentity: line.id, taskId: 'last' }, 'stop');
    const stopping = expect(stop()).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    line.comeBack();
    await pass();
    expect(line.state).toBe('IDLE');
    await line.frame(page);
    await pass();
    expect(line.state).toBe('FRAME_WORKING');
  });

  it('keeps a missed end of framing for its own machine', async () => {
    const [line, other] = lines as [Line, Line];
    await line.frame(page);
    await other.frame(new HeardViews());
    line.vanish();
    const stopping = expect(
      steering.order(page.context, { connectIdentity: line.id, taskId: 'frame' }, 'stop'),
    ).rejects.toThrow('doesn’t answer');
    await pass();
    await stopping;
    await pass(1000);
    const after = other.state;
    line.comeBack();
    await pass(1000);
    expect([line.state, after]).toEqual(['IDLE', 'FRAME_WORKING']);
  });

  it('ends framing for a page that goes, though the connection was lost with the first word of it', async () => {
    const [line] = lines as [Line];
    const closed = new HeardViews();
    await line.store('frame.gcode');
    await pass(1000);
    line.losesAnswer = () => true;
    const framing = steering.order(closed.context, { connectIdentity: line.id }, 'frame').catch(() => {});
    await pass(50);
    line.vanish();
    closed.leave();
    await framing;
    expect(line.state).toBe('FRAME_WORKING');
    await pass(5000);
    line.isCut = false;
    const bringBack = reopen;
    reopen = async id => {
      line.losesAnswer = () => false;
      return bringBack(id);
    };
    await pass(30_000);
    expect(line.state).toBe('IDLE');
  });

  it('ends framing, but no job that another computer has begun there while the machine was away', async () => {
    const [line] = lines as [Line];
    await line.frame(page);
    line.vanish();
    const stopping = steering.order(page.context, { connectIdentity: line.id, taskId: 'frame' }, 'stop');
    line.begin('theirs');
    await pass(1000);
    line.lag = 400;
    line.comeBack();
    await pass();
    await stopping;
    expect(line.state).toBe('START_PROCESS');
  });

  it('ends the framing of the machine that is meant, and of no other one', async () => {
    const [line, other] = lines as [Line, Line];
    await line.frame(page);
    await other.frame(new HeardViews());
    const { taskId } = line.machine.work.status;
    await steering.order(page.context, { connectIdentity: line.id, taskId }, 'stop');
    expect([line.state, other.state]).toEqual(['IDLE', 'FRAME_WORKING']);
    await steering.endFraming();
  });

  it('shows the way round a job only with its own file, which another computer may have replaced', async () => {
    const [line] = lines as [Line];
    await line.store('frame.gcode');
    const frame = (file: string) => steering.order(page.context, { connectIdentity: line.id, file }, 'frame');
    await expect(frame('theirs')).rejects.toThrow('refuses');
    expect(line.state).toBe('IDLE');
    await frame(line.machine.frame!.md5);
    expect(line.state).toBe('FRAME_WORKING');
  });

  it('ends framing after a crash of the application', async () => {
    const [, line] = lines as [Line, Line];
    await line.frame(page);
    const [way, machine] = noted.at(-1)!;
    expect([way, machine]).toMatchObject([line.id, { last: { status: 'FRAME_WORKING' } }]);
    steering = createSteering();
    steering.recall(way, machine!);
    await pass();
    expect(line.state).toBe('IDLE');
    expect(noted.at(-1)).toEqual([line.id, undefined]);
  });

  it('ends framing with its page, though the machine framed for somebody else before', async () => {
    const [line] = lines as [Line];
    await line.store('frame.gcode');
    line.machine.answer(COMMAND.frame);
    await line.frame(page);
    page.leave();
    await pass();
    expect(line.state).toBe('IDLE');
  });

  it('leaves a job alone whose machine has framed before for a page that goes', async () => {
    const [line] = lines as [Line];
    const closed = new HeardViews();
    await line.frame(closed);
    line.begin('job');
    closed.leave();
    await steering.endFraming();
    expect(line.state).toBe('START_PROCESS');
  });
});

describe('reports', () => {
  it('ends a job in the list whose machine was switched off and on again, which a cable doesn’t notice', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    line.losesAnswer = () => true;
    line.machine.work.begin('IDLE', '');
    await pass(20_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    line.losesAnswer = () => false;
    await pass(10_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'CANCEL_PROCESS' });

    const { line: printer } = await printing('first', 'second');
    printer.machine.prints!.clear();
    printer.machine.work.begin('IDLE', '');
    expect(told.at(-1)!.prints).toMatchObject([
      { taskId: 'first', status: 'CANCEL_PROCESS' },
      { taskId: 'second', status: 'CANCEL_PROCESS' },
    ]);
  });

  it.each([
    ['it was switched off', '', 'CANCEL_PROCESS'],
    ['somebody else works there, who may have waited for its end', 'theirs', 'DISCONNECT'],
  ])('says how a job has ended whose machine was away: %s', async (_, taskId, ended) => {
    const [, line] = lines as [Line, Line];
    line.begin('job');
    steering.lost(line.id);
    line.machine.work.begin(taskId ? 'START_PROCESS' : 'IDLE', taskId);
    line.connect();
    await pass();
    expect(told.findLast(({ id }) => id === 'job')).toMatchObject({ currentStatus: ended });
  });

  it('takes a machine for lost that was switched off in the middle of its job, which a cable doesn’t notice', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    await pass(60_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    line.losesOrder = line.losesAnswer = () => true;
    reopen = () => Promise.reject(new Error('It is silent.'));
    await pass(40_000);
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'DISCONNECT' });
    // Its port stays open as long as it is looked for.
    expect(steering.rests(line.id)).toBe(false);
    steering.giveUp(line.id);
    expect(steering.rests(line.id)).toBe(true);
    // Its answers were only lost: as soon as it speaks again, it can be stopped.
    line.losesOrder = line.losesAnswer = () => false;
    steering.hear(line.id, line.machine.answer(COMMAND.version)!);
    await pass(100);
    await order('pause');
    expect(line.state).toBe('PAUSE_PROCESS');
  });

  it('takes an alarm in the middle of a job for no end of that', async () => {
    const [line] = lines as [Line];
    line.begin('job');
    line.machine.work.set('error');
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'PAUSE_PROCESS' });
    const alarm = `${COMMAND.status} ${JSON.stringify(line.machine.work.status)}`;
    expect(alarm).toContain('error');
    // Pages hear it as the list does.
    expect(steering.hear(line.id, alarm)).toContain('PAUSE_PROCESS');
    expect(steering.rests(line.id)).toBe(false);
    line.machine.work.set('START_PROCESS');
    expect(told.at(-1)).toMatchObject({ id: 'job', currentStatus: 'START_PROCESS' });
    line.machine.work.set('error');
    await order('stop');
    expect(line.state).toBe('IDLE');
    line.machine.work.set('error');
    expect(steering.rests(line.id)).toBe(true);

    // After an emergency stop, somebody has to see to the machine, whatever it is told.
    line.begin('next');
    line.machine.work.set('error');
    const answer = line.machine.answer.bind(line.machine);
    vi.spyOn(line.machine, 'answer').mockImplementation(text =>
      text.startsWith(COMMAND.stop) ? `${COMMAND.stop} ${OK}` : answer(text),
    );
    await order('stop', 'next');
    await pass(1000);
    expect(told.at(-1)).toMatchObject({ id: 'next', currentStatus: 'CANCEL_PROCESS' });
    expect(steering.hear(line.id, `${COMMAND.status} ${JSON.stringify(line.machine.work.status)}`)).toContain('error');
  });

  it('asks what a machine does when it has confirmed an order, but its report of the change got lost', async () => {
    const [one] = lines as [Line, Line];
    one.begin('job');
    let heard = 0;
    one.losesAnswer = () => [0, 2].includes(heard++);
    await order('stop');
    expect(told.at(-1)).toMatchObject({ currentStatus: 'START_PROCESS' });
    await pass(1000);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'CANCEL_PROCESS' });
  });
});

describe('printers', () => {
  it('ends only the print that is meant, also one that waits, though no answer comes', async () => {
    const { line, states } = await printing('first', 'second', 'third', 'last');
    line.losesAnswer = () => true;
    const stopping = [expect(order('stop', 'first')).rejects.toThrow('doesn’t answer')];
    stopping.push(expect(order('stop', 'third')).rejects.toThrow('doesn’t answer'));
    await pass();
    await Promise.all(stopping);
    expect(states()).toBe('CANCEL_PROCESS,PRINTING,CANCEL_PROCESS,WAIT_PRINT');
    line.losesAnswer = () => false;
    // Whoever cancels on the screens of a print that has just ended means that one, too.
    await steering.order(page.context, { connectIdentity: line.id, taskId: 'first' }, 'stop');
    expect(line.state).toBe('START_PROCESS');
  });

  it('keeps to each order for a printer until that is back', async () => {
    const { line, states } = await printing('first', 'second', 'third', 'last');
    line.losesOrder = line.losesAnswer = () => true;
    const given = [order('stop', 'second'), order('stop', 'third'), order('pause', 'first')].map(one =>
      one.catch(() => {}),
    );
    await pass();
    await Promise.all(given);
    line.losesOrder = line.losesAnswer = () => false;
    await pass(10_000);
    expect(states()).toBe('PAUSED,CANCEL_PROCESS,CANCEL_PROCESS,WAIT_PRINT');
  });

  it('says Pause again for one print only, and still does so when another one is withdrawn', async () => {
    const { line, states } = await printing('first', 'second', 'last');
    line.losesOrder = () => true;
    const pausing = order('pause', 'first');
    await pass(500);
    line.losesOrder = () => false;
    await order('stop', 'last');
    await pass(500);
    await pausing;
    expect(states()).toBe('PAUSED,WAIT_PRINT,CANCEL_PROCESS');

    await order('resume', 'first');
    line.losesOrder = line.losesAnswer = () => true;
    const late = order('pause', 'first');
    line.machine.answer(`${withdraw} "first"`);
    await pass(1500);
    line.losesOrder = line.losesAnswer = () => false;
    await pass();
    await late;
    expect(states()).toBe('CANCEL_PROCESS,PRINTING,CANCEL_PROCESS');
  });

  it('tells the list of jobs what becomes of each print, also of a printer that gets lost between two of them', async () => {
    const { line } = await printing('first', 'second');
    const heard = () => told.at(-1)!.prints!.map(({ taskId, status }) => `${taskId} ${status}`);
    expect(heard()).toEqual(['first PRINTING', 'second WAIT_PRINT']);
    await order('stop', 'first');
    expect(heard()).toEqual(['first CANCEL_PROCESS', 'second WAIT_PRINT']);
    steering.lost(line.id);
    expect(told.at(-1)).toMatchObject({ currentStatus: 'DISCONNECT' });
  });
});

describe('at random', () => {
  it('says it only when the machine obeys, and brakes in the end, whatever gets lost', async () => {
    await inRandomRounds({ rounds: 200 }, async random => {
      const line = new Line(`usb${random.seed}`);
      lines.push(line);
      line.connect();
      line.begin(line.id);
      line.losesOrder = () => random.chance(0.3);
      line.losesAnswer = () => random.chance(0.3);
      const state = { pause: 'PAUSE_PROCESS', resume: 'START_PROCESS' };
      for (let step = 0; step < 10; step++) {
        const name = random.pick(['pause', 'resume'] as const);
        let isObeyed = false;
        order(name, line.id).then(
          () => (isObeyed = true),
          () => {},
        );
        // Some hands are quicker than the machine.
        await pass(random.chance(0.3) ? random.below(500) : PATIENCE);
        if (isObeyed) expect(line.state, `${name} at step ${step}`).toBe(state[name]);
      }
      const stopped = order('stop', line.id);
      await pass(PATIENCE / 2);
      line.losesOrder = line.losesAnswer = () => false;
      await pass(PATIENCE / 2);
      await stopped;
      expect(['CANCEL_PROCESS', 'IDLE']).toContain(line.state);
    });
  });

  it('keeps to the last press, though its ways lag behind each other and get lost', async () => {
    await inRandomRounds({ rounds: 200 }, async random => {
      const first = new Line(`usb${random.seed}`);
      const ways = [first, new Line(`127.1.0.${random.seed}`, first.machine)];
      lines = ways;
      for (const way of ways) {
        way.lag = random.pick([1, 20, 500]);
        way.connect();
      }
      first.begin(first.id);
      await pass(2000);
      let last = '';
      for (let step = 0; step < 10; step++) {
        const way = random.pick(ways);
        if (random.chance(0.3)) {
          if (way.isCut) way.comeBack();
          else way.vanish();
        } else {
          last = random.pick(['pause', 'resume']);
          order(last as 'pause', first.id).catch(() => {});
        }
        await pass(random.pick([10, 100, 600, 2000]));
      }
      for (const way of ways.filter(({ isCut }) => isCut)) way.comeBack();
      await pass(5000);
      if (last === 'pause') expect(first.state).toBe('PAUSE_PROCESS');
      first.machine.work.end('IDLE');
      await pass(1000);
    });
  });
});
