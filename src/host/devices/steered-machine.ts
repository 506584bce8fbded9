import type { MachineOrders, MachineReport, OrderName } from '@/protocol/machine-orders';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { MachineMessage } from './framing';

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FRAME_READY, FRAME_WORKING } = PROCESSING_EVENT;
const JOB: string[] = [BEFORE_START, START_PROCESS, PAUSE_PROCESS];
const FRAMING: string[] = [FRAME_READY, FRAME_WORKING];

/** What a machine does once it obeys. */
const OBEYS: Record<OrderName, (status: string) => boolean> = {
  frame: status => FRAMING.includes(status),
  // A job that has ended meanwhile needs no brake.
  pause: status => status !== START_PROCESS && status !== BEFORE_START,
  resume: status => status === START_PROCESS,
  stop: status => !JOB.includes(status) && !FRAMING.includes(status),
};
/** Said again until the machine obeys. Whatever lights the beam is said once. */
const BRAKES: OrderName[] = ['pause', 'stop'];
/** Brakes that a later order takes back: said again after it, they would hit what it has begun. */
const TAKES_BACK: Partial<Record<OrderName, OrderName[]>> = {
  resume: ['pause'],
  stop: ['pause'],
  frame: ['pause', 'stop'],
};
const REPEAT = 300;
const PATIENCE = 3000;

/** Gives the machine's answer, or nothing when there is none in time; fails without a connection. */
export type AskMachine = (cmd: string, timeout: number) => Promise<unknown>;

interface RunningOrder {
  name: OrderName;
  end(error?: Error): void;
}

/** One connection to a machine that its package has handed over. */
export class SteeredMachine {
  last?: MachineReport;
  heardAt = 0;
  /** When the list of jobs has heard of it. */
  toldAt = 0;
  private readonly running = new Set<RunningOrder>();

  constructor(
    readonly connectIdentity: string,
    public orders: MachineOrders,
    private readonly ask: AskMachine,
  ) {}

  get hasJob(): boolean {
    return JOB.includes(this.last?.status ?? '');
  }
  get isFraming(): boolean {
    return FRAMING.includes(this.last?.status ?? '');
  }
  get isStopping(): boolean {
    return [...this.running].some(({ name }) => name === 'stop');
  }

  /** The report, if the message is one. */
  hear(message: MachineMessage): MachineReport | undefined {
    const { report } = this.orders;
    if (typeof message !== 'string' || !message.startsWith(`${report} {`)) return undefined;
    try {
      this.last = JSON.parse(message.slice(report.length)) as MachineReport;
    } catch {
      // A line that was cut off on its way; the next one comes soon.
      return undefined;
    }
    this.heardAt = performance.now();
    const { status } = this.last;
    for (const order of [...this.running]) if (OBEYS[order.name](status)) order.end();
    return this.last;
  }

  lost(): void {
    for (const order of [...this.running])
      if (!BRAKES.includes(order.name)) order.end(new Error('The machine was disconnected.'));
  }

  /** Connected anew: what it said before counts no longer. */
  comeBack(orders: MachineOrders): void {
    Object.assign(this, { orders, last: undefined, heardAt: 0, toldAt: 0 });
  }

  /** Pages go by the machine's reports, and the one that tells of the change may have been lost. */
  private async untilReported(name: OrderName): Promise<void> {
    for (const start = performance.now(); performance.now() - start < PATIENCE;) {
      await new Promise(done => setTimeout(done, REPEAT));
      if (this.running.size > 0 || (this.last && OBEYS[name](this.last.status))) return;
      await this.ask(this.orders.report, REPEAT);
    }
  }

  /** Settles when the machine obeys: it confirms, or its report shows it. */
  order(name: OrderName): Promise<void> {
    const command = this.orders[name];
    if (!command) return Promise.reject(new Error(`The machine knows no such order (${name}).`));
    for (const order of [...this.running]) if (TAKES_BACK[name]?.includes(order.name)) order.end();
    return new Promise((resolve, reject) => {
      const isBrake = BRAKES.includes(name);
      const end = (error?: Error) => {
        clearTimeout(limit);
        clearInterval(repetition);
        this.running.delete(order);
        if (error) reject(error);
        else resolve();
      };
      const say = async () => {
        const answer = await this.ask(command, PATIENCE);
        if (answer === this.orders.confirmed) {
          end();
          return this.untilReported(name);
        }
        if (answer === undefined || !this.running.has(order)) return;
        // It may refuse since it does so already. What it does now, it tells.
        await this.ask(this.orders.report, PATIENCE);
        if (!isBrake) end(new Error(`The machine refuses (${name}): ${String(answer)}`));
      };
      // A lost connection may be back in a moment, and the machine works on meanwhile.
      const onFailure = isBrake ? () => {} : end;
      const order = { name, end };
      const limit = setTimeout(() => end(new Error(`The machine doesn’t answer (${name}).`)), PATIENCE);
      const repetition = isBrake ? setInterval(() => void say().catch(onFailure), REPEAT) : undefined;
      this.running.add(order);
      say().catch(onFailure);
    });
  }
}
