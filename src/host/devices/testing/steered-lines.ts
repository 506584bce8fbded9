import { afterAll, afterEach, beforeEach, expect, vi } from 'vitest';
import { SimulatedMachine } from '../../../../simulator/machine';
import { COMMAND, OK } from '@/protocol/machine-commands';
import type { MachineOrders } from '@/protocol/machine-orders';
import type { JobReport } from '@/protocol/machine-report';
import { type MachineAtWork, Steering } from '../steering';
import { HeardViews } from './heard-views';

const { withdraw, ...common } = COMMAND;
export const orders: Omit<MachineOrders, 'machine'> = {
  ...common,
  namesJobs: true,
  confirmed: OK,
  report: COMMAND.status,
};

/** A machine and the way to it, on which something may get lost. */
export class Line {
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

/** Most tests need no more than two. */
type Lines = [Line, Line, ...Line[]];

/** Two machines, unless a test replaces them. */
export let lines: Lines;
/** What the list of jobs has heard. */
export let told: JobReport[];
/** What would be left for the next run. */
export let noted: [way: string, machine?: MachineAtWork][];
export let steering: Steering;
/** Opens a lost way again. */
export let reopen: (id: string) => Promise<boolean>;
export const page = new HeardViews();

export const setLines = (...others: Line[]) => void (lines = others as Lines);
export const reopenBy = (open: typeof reopen) => void (reopen = open);
export const startAgain = () => void (steering = createSteering());

export const order = (name: 'pause' | 'resume' | 'stop', taskId = 'job') =>
  steering.order(page.context, { taskId }, name);

const createSteering = () =>
  new Steering({
    ask: (id, cmd, _, timeout, args) => lines.find(line => line.id === id)!.ask(cmd, timeout, args),
    tell: report => void told.push(report),
    reopen: id => reopen(id),
    fallSilent: id => steering.lost(id),
    note: (...what) => void noted.push(what),
  });

/** No order lives longer. */
export const PATIENCE = 3000;
export const pass = (time = PATIENCE) => vi.advanceTimersByTimeAsync(time);

/** Every test of the file begins with two machines at rest. */
export function steerMachines(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockReturnValue();
    [told, noted] = [[], []];
    reopen = async id => {
      if (lines.find(line => line.id === id)!.isCut) throw new Error('Nobody is there.');
      return true;
    };
    startAgain();
    lines = [new Line('usb'), new Line('127.0.0.2')];
    for (const line of lines) line.connect();
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  afterAll(() => Line.all.forEach(({ machine }) => machine.dispose()));
}

/** A machine that can be reached by its cable and over the network. */
export async function workByTwoWays(): Promise<Line> {
  const [cable, network] = lines;
  setLines(cable, new Line(network.id, cable.machine));
  lines[1].connect();
  cable.begin('job');
  await pass(1000);
  return cable;
}
