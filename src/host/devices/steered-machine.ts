import { quote } from '@/protocol/machine-commands';
import {
  heldByAlarm,
  type MachineOrders,
  type MachineReport,
  type OrderName,
  readReport,
} from '@/protocol/machine-orders';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { MachineMessage } from './framing';

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FRAME_READY, FRAME_WORKING, PAUSED, PRINTING } = PROCESSING_EVENT;
const JOB: string[] = [BEFORE_START, START_PROCESS, PAUSE_PROCESS];
const FRAMING: string[] = [FRAME_READY, FRAME_WORKING];
const HELD: unknown[] = [PAUSE_PROCESS, PAUSED];
const GOES_ON: string[] = [START_PROCESS, PRINTING];

/** What a machine does once it obeys. */
const OBEYS: Record<OrderName, (status: string) => boolean> = {
  frame: status => FRAMING.includes(status),
  // A job that has ended meanwhile needs no brake.
  pause: status => status !== START_PROCESS && status !== BEFORE_START,
  resume: status => status === START_PROCESS,
  stop: status => !JOB.includes(status) && !FRAMING.includes(status),
};
/** Said again until the machine obeys. Whatever lights the beam is said once. */
export const BRAKES: readonly OrderName[] = ['pause', 'stop'];
/** Brakes that a later order takes back: said again after it, they would hit what it has begun. */
const TAKES_BACK: Partial<Record<OrderName, OrderName[]>> = {
  resume: ['pause'],
  stop: ['pause'],
  frame: ['pause', 'stop'],
};
const REPEAT = 300;
const PATIENCE = 3000;
/** A machine that hasn't spoken for so long is out of reach, or may be. */
const SILENCE = 1000;
/** One that has a job, or frames, is asked after so long: it may have been switched off, and on again. */
const UNHEARD = 5000;
/** After so many questions without an answer it is off. */
const UNANSWERED = 5;

/** Gives the machine's answer, or nothing when there is none in time; fails without a connection. */
export type AskMachine = (cmd: string, timeout: number, args?: string) => Promise<unknown>;

interface RunningOrder {
  name: OrderName;
  /** The job that it is for, if the machine begins with the next one by itself. */
  taskId?: string;
  /** The same for any machine, as far as it is known. */
  job?: string;
  /** Says a brake once more. */
  sayAgain?(): void;
  end(error?: Error): void;
}

const holds = ({ prints = [] }: MachineReport, job: string) =>
  prints.some(({ taskId, ended }) => taskId === job && !ended);

const hasJobIn = ({ status, prints = [] }: MachineReport) => JOB.includes(status) || prints.some(({ ended }) => !ended);

/** What becomes of a job that it has, also of one that waits, and for how many seconds it has worked on it. */
export function runOf(report: MachineReport, job: string): { status: string; time: number } | undefined {
  const print = report.prints?.find(one => one.taskId === job && !one.ended);
  return print ?? (report.taskId === job && JOB.includes(report.status) ? report : undefined);
}

/** A brake that the machine couldn't hear, and what that did then. */
interface MissedBrake {
  name: OrderName;
  job?: string;
  run?: { status: string; time: number };
  isFraming: boolean;
}

/**
 * The job has made room for one of another project or computer. Whoever holds that may have a hand in the machine, so an
 * order that comes late, or is said again, mustn't reach it.
 */
const isOvertaken = ({ name, job }: Pick<RunningOrder, 'name' | 'job'>, { status, taskId, prints }: MachineReport) =>
  name !== 'frame' && !prints && JOB.includes(status) && Boolean(job && taskId && taskId !== job);

/** What a machine with a queue does with the other jobs says nothing of this one. */
function obeys(order: Omit<RunningOrder, 'end'>, report: MachineReport): boolean {
  const { name, taskId } = order;
  if (isOvertaken(order, report)) return true;
  if (!taskId || !report.prints) return OBEYS[name](report.status);
  return !holds(report, taskId) || (name !== 'stop' && OBEYS[name](report.status));
}

/** One connection to a machine that its package has handed over. */
export class SteeredMachine {
  last?: MachineReport;
  heardAt = 0;
  /** When the list of jobs has heard of it. */
  toldAt = 0;
  private readonly running = new Set<RunningOrder>();
  /** By job: a printer holds several. */
  private readonly missed = new Map<string | undefined, MissedBrake>();
  /** It has confirmed that, and may go on with an alarm: an emergency stop holds nothing any more then. */
  private stopped?: string;
  /** What it did when it was lost, until it says what it does now. */
  private before?: MachineReport;

  constructor(
    readonly connectIdentity: string,
    public orders: MachineOrders,
    private readonly ask: AskMachine,
    /** It has a job, or frames, and answers no more. */
    private readonly fallSilent: () => void = () => {},
  ) {}

  get hasJob(): boolean {
    return this.last !== undefined && hasJobIn(this.last);
  }
  /** Also while it waits for its turn. */
  holds(taskId: string): boolean {
    return this.last !== undefined && holds(this.last, taskId);
  }
  get isFraming(): boolean {
    return FRAMING.includes(this.last?.status ?? '');
  }
  /** As far as it is known, also of one that is back and hasn't spoken yet. */
  get rests(): boolean {
    const { last = this.before } = this;
    return !last || !(hasJobIn(last) || FRAMING.includes(last.status));
  }
  get isStopping(): boolean {
    return [...this.running].some(({ name }) => name === 'stop');
  }

  /** The report, if the message is one. */
  hear(message: MachineMessage): MachineReport | undefined {
    const { report } = this.orders;
    if (typeof message !== 'string' || !message.startsWith(`${report} {`)) return undefined;
    const before = this.last ?? this.before;
    const hadJob = before && JOB.includes(before.status) && before.taskId !== this.stopped;
    const job = hadJob ? before.taskId : undefined;
    try {
      this.last = heldByAlarm(readReport(message.slice(report.length)), job);
    } catch {
      // A line that was cut off on its way; the next one comes soon.
      return undefined;
    }
    const isBack = this.before !== undefined;
    this.before = undefined;
    if (this.last.status === START_PROCESS) this.stopped = undefined;
    this.heardAt = performance.now();
    this.listen();
    for (const order of [...this.running]) if (obeys(order, this.last)) order.end();
    // It may be given up before its next turn, and nobody would keep it for a machine that has just spoken.
    if (isBack) for (const order of this.running) order.sayAgain?.();
    this.catchUp(this.last);
    return this.last;
  }

  private silence?: NodeJS.Timeout;
  private listen(unanswered = 0): void {
    clearTimeout(this.silence);
    if (this.rests) return;
    this.silence = setTimeout(() => {
      this.ask(this.orders.report, UNHEARD).catch(() => {});
      this.listen(unanswered + 1);
      if (unanswered >= UNANSWERED) this.fallSilent();
    }, UNHEARD).unref();
  }

  /** It is back, and what was stopped stays so, unless somebody there has let it go on, or begun it anew. */
  private catchUp(report: MachineReport): void {
    const all = [...this.missed.values()];
    this.missed.clear();
    for (const missed of all) this.brakeAgain(missed, report);
  }

  private brakeAgain(missed: MissedBrake, report: MachineReport): void {
    const { job, run: before } = missed;
    const now = job ? runOf(report, job) : undefined;
    if (!now && !(missed.isFraming && this.isFraming)) return;
    if (now && before && (now.time < before.time || (HELD.includes(before.status) && GOES_ON.includes(now.status))))
      return;
    this.order(missed.name, job).catch((error: unknown) => console.error('=> brake once it is back', error));
  }

  /** The machine that was lost may be back by another way, with the job or after its end. */
  takeOver(lost: SteeredMachine): void {
    const { last } = this;
    if (!last) return;
    const isSame = this.orders.machine !== undefined && this.orders.machine === lost.orders.machine;
    for (const [job, missed] of lost.missed) {
      if (!isSame && !(job && (last.taskId === job || this.holds(job)))) continue;
      lost.missed.delete(job);
      this.brakeAgain(missed, last);
    }
  }

  /** Whoever lets a job go on whose machine is away wants no Pause any more once that is back. */
  forgetPause(): void {
    for (const [job, { name }] of this.missed) if (name === 'pause') this.missed.delete(job);
  }

  lost(): void {
    clearTimeout(this.silence);
    this.last ??= this.before;
    for (const order of [...this.running])
      if (!BRAKES.includes(order.name)) order.end(new Error('The machine was disconnected.'));
  }

  /** Connected anew: what it said before counts no longer. */
  comeBack(orders: MachineOrders): void {
    Object.assign(this, { orders, before: this.last, last: undefined, heardAt: 0, toldAt: 0 });
  }

  /** Pages go by the machine's reports, and the one that tells of the change may have been lost. */
  private async untilReported(order: RunningOrder): Promise<void> {
    for (const start = performance.now(); performance.now() - start < PATIENCE;) {
      await new Promise(done => setTimeout(done, REPEAT));
      if (this.running.size > 0 || (this.last && obeys(order, this.last))) return;
      await this.ask(this.orders.report, REPEAT);
    }
  }

  /** What a brake holds now. That may be a job which has begun unheard, but none that is known to be over. */
  private whatStops(name: OrderName, job: string | undefined): MissedBrake | undefined {
    const { last, isFraming } = this;
    const run = last && job ? runOf(last, job) : undefined;
    const isOver = !run && last?.taskId === job;
    return isFraming || (job && !isOver) ? { name, job, run: run && { ...run }, isFraming } : undefined;
  }

  /** It was obeyed by another way. */
  endOrders(name: OrderName): void {
    for (const order of [...this.running]) if (order.name === name) order.end();
  }

  /** Says no longer what this order takes back. */
  takeBack(name: OrderName, job: string | undefined): void {
    const taskId = this.orders.withdraw && job;
    for (const order of [...this.running])
      if (order.taskId === taskId && TAKES_BACK[name]?.includes(order.name)) order.end();
  }

  /** Settles when the machine obeys: it confirms, or its report shows it. */
  async order(name: OrderName, job = this.hasJob ? this.last?.taskId : undefined): Promise<void> {
    const { withdraw } = this.orders;
    const taskId = withdraw && job;
    const meant = this.whatStops(name, job);
    // Whoever lets it go on, or frames, means no former Stop any more.
    if (name === 'frame') this.missed.clear();
    else if (name === 'resume') this.missed.delete(job);
    const isWithdrawal = Boolean(taskId) && name === 'stop';
    const command = isWithdrawal ? withdraw : this.orders[name];
    if (!command) throw new Error(`The machine knows no such order (${name}).`);
    const argument = isWithdrawal ? quote(taskId!) : undefined;
    // It has begun with the next one, which isn't meant.
    if (taskId && !isWithdrawal && this.last && this.last.taskId !== taskId) return;
    if (this.last && isOvertaken({ name, job }, this.last)) return;
    this.takeBack(name, job);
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
        const answer = await this.ask(command, PATIENCE, argument);
        if (answer === this.orders.confirmed) {
          if (name === 'stop') this.stopped = job;
          end();
          return this.untilReported(order);
        }
        if (answer === undefined || !this.running.has(order)) return;
        // It may refuse since it does so already. What it does now, it tells.
        await this.ask(this.orders.report, PATIENCE);
        if (!isBrake) end(new Error(`The machine refuses (${name}): ${String(answer)}`));
      };
      const sayAgain = async () => {
        // Meanwhile it may have begun with the next one unheard.
        const mayHitNext = taskId && !isWithdrawal;
        const isHeard = !mayHitNext || (await this.ask(this.orders.report, PATIENCE)) !== undefined;
        if (isHeard && this.running.has(order)) await say();
      };
      // A lost connection may be back in a moment, and the machine works on meanwhile.
      const onFailure = isBrake ? () => {} : end;
      const repeat = () => void sayAgain().catch(onFailure);
      const order = { name, taskId, job, end, ...(isBrake && { sayAgain: repeat }) };
      const giveUp = () => {
        const isSilent = performance.now() - this.heardAt > SILENCE;
        // A Pause takes no Stop back.
        if (isSilent && (name === 'stop' || (isBrake && this.missed.get(job)?.name !== 'stop'))) {
          this.missed.delete(job);
          if (meant) this.missed.set(job, meant);
        }
        end(new Error(`The machine doesn’t answer (${name}).`));
      };
      const limit = setTimeout(giveUp, PATIENCE);
      const repetition = isBrake ? setInterval(repeat, REPEAT) : undefined;
      this.running.add(order);
      say().catch(onFailure);
    });
  }
}
