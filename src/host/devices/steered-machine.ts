import { quote } from '@/protocol/machine-commands';
import { type MachineOrders, type OrderName, REFUSES } from '@/protocol/machine-orders';
import type { MachineReport } from '@/protocol/machine-report';
import { isBrake } from './brake';
import { MachineState, PATIENCE, TICK } from './machine-state';

export interface MachineLine {
  /** Gives the answer, or nothing when there is none in time; fails without a connection. */
  ask(connectIdentity: string, cmd: string, orders: MachineOrders, timeout: number, args?: string): Promise<unknown>;
  /** A machine at work answers no more: whoever holds its connection knows whether that is lost. */
  fallSilent(connectIdentity: string): void;
}

/** The way round a job: for whom it is shown, and the MD5 of the file with it. */
interface Framing {
  page: object;
  file?: string;
}

/** A machine that its package has handed over. It is told what is wanted of it by all ways that lead there. */
export class SteeredMachine {
  state = new MachineState();
  /** Called after each change, by those who have pressed something. */
  private readonly waiting = new Set<() => void>();
  private ticking?: NodeJS.Timeout;

  constructor(
    private readonly line: MachineLine,
    public orders: MachineOrders,
  ) {}

  connect(way: string): void {
    this.change(this.state.connected(way));
    this.sayDue();
  }
  lose(way: string): void {
    this.change(this.state.lost(way));
  }

  /** What it has said by itself, or as an answer. */
  hear(way: string, report: MachineReport): void {
    const { state: before } = this;
    const state = before.heard(way, report);
    if (state === before) return;
    this.change(state);
    // Nobody knew what it does: now it shows whether it obeys.
    if (before.heardAt === undefined || before.quiet > 0) this.sayDue();
  }

  /** Settles when it obeys. */
  press(name: OrderName, taskId?: string, { page, file }: Partial<Framing> = {}): Promise<void> {
    const job = this.state.jobOf(name, taskId);
    const state = this.state.pressed(name, job, page);
    if (state === this.state) return Promise.resolve();
    this.change(state);
    this.sayDue();
    if (!isBrake(name)) void this.say(state.ways[0], name, job, file);
    return new Promise((resolve, reject) => {
      const look = (isLate = false) => {
        const isObeyed = this.state.outcome(name, job, isLate);
        if (isObeyed === undefined && !isLate) return;
        clearTimeout(limit);
        this.waiting.delete(look);
        const isSilent = isLate || this.state.ways.length === 0;
        if (isObeyed) resolve();
        else reject(new Error(`${isSilent ? 'The machine doesn’t answer' : REFUSES} (${name}).`));
      };
      const limit = setTimeout(look, PATIENCE, true);
      this.waiting.add(look);
      look();
    });
  }

  private change(state: MachineState): void {
    this.state = state;
    for (const look of this.waiting) look();
    this.goOnTicking();
  }

  /** As long as there may be something to say. */
  private goOnTicking(): void {
    const { ways, isOpen, rests } = this.state;
    if (ways.length > 0 && (isOpen || !rests)) this.ticking ??= setTimeout(() => this.tick(), TICK).unref();
  }
  private tick(): void {
    this.ticking = undefined;
    this.change(this.state.ticked());
    this.sayDue();
    if (this.state.hasFallenSilent) for (const way of this.state.ways) this.line.fallSilent(way);
  }

  /** Brakes that it doesn't obey yet, and the question what it does. */
  private sayDue(): void {
    // What is said now isn't said again a moment later.
    this.ticking = void clearTimeout(this.ticking);
    this.goOnTicking();
    for (const { name, job } of this.state.due) for (const way of this.state.ways) void this.say(way, name, job);
  }

  private async say(way: string, name: OrderName | 'report', job: string, file?: string): Promise<void> {
    const { orders, line } = this;
    const withdraw = name === 'stop' && job ? orders.withdraw : undefined;
    const isNamed = withdraw || name === 'start' || (name !== 'stop' && orders.namesJobs);
    const subject = file ?? (isNamed ? job : undefined);
    const asking = line.ask(way, withdraw ?? orders[name]!, orders, PATIENCE, subject && quote(subject));
    const answer = await asking.catch(() => undefined);
    if (answer !== undefined && name !== 'report')
      this.change(this.state.answered(name, job, answer === orders.confirmed));
  }
}
