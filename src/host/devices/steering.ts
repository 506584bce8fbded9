import { type Print, quote } from '@/protocol/machine-commands';
import {
  jobStatus,
  type JobReport,
  type MachineOrders,
  type MachineReport,
  type OrderName,
  type OrderTarget,
  readReport,
} from '@/protocol/machine-orders';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { RequestContext } from '../request-server';
import type { MachineMessage } from './framing';
import { hasJob, isBrake, isFraming, PATIENCE, SteeredMachine, TICK } from './steered-machine';

const { CANCEL_PROCESS, DISCONNECT, IDLE } = PROCESSING_EVENT;

/** From one try to bring a lost machine back to the next: first one, then up to three times as long. */
const APART = 1000;
/** So often something else may answer in its place: each time a port is opened, most boards start anew. */
const STRANGERS = 3;
/** The list of jobs gives up such a job then, too. */
const GIVEN_UP = 30 * 60_000;

/** What the list of jobs hears of, as often as each second of work. */
const newsIn = ({ status, taskId, time, prints = [] }: MachineReport) =>
  [status, taskId, Math.floor(time), ...prints.flatMap(print => [print.taskId, print.status])].join();

/** As it was last heard. */
export interface MachineAtWork {
  orders: MachineOrders;
  last: MachineReport;
}

export interface SteeringPorts {
  /** Gives the answer, or nothing when there is none in time; fails without a connection. */
  ask(connectIdentity: string, cmd: string, orders: MachineOrders, timeout: number, args?: string): Promise<unknown>;
  /** Tells the list of jobs. */
  tell(report: JobReport): void;
  /** Connects a machine anew that was lost; fails while it isn't there. False when that is no machine of ours. */
  reopen(connectIdentity: string, machine?: string): Promise<boolean>;
  /** A machine at work answers no more: whoever holds its connection knows whether that is lost. */
  fallSilent(connectIdentity: string): void;
  /** Keeps in mind who works, for the next start; without a machine, it rests or isn't looked for. */
  note(connectIdentity: string, machine?: MachineAtWork): void;
}

/** A machine that its package has handed over, whatever ways lead to it. */
interface Machine {
  orders: MachineOrders;
  /** Wherever it has been connected. */
  addresses: Set<string>;
  state: SteeredMachine;
  /** It was lost while it moved, and is looked for. */
  search?: { way: string };
  /** Called after each change, by those who have pressed something. */
  waiting: Set<() => void>;
  ticking?: NodeJS.Timeout;
}

/** Steers machines without their pages: each order goes straight out, and what a page began for itself ends with it. */
export class Steering {
  private readonly machines = new Map<string, Machine>();
  /** Where somebody answers again who has been asked for a name. */
  private readonly asked = new Set<string>();
  private readonly pages = new WeakSet<RequestContext>();

  constructor(private readonly ports: SteeringPorts) {}

  entrust(way: string, orders: MachineOrders): void {
    const fresh = { addresses: new Set<string>(), state: new SteeredMachine(), waiting: new Set<() => void>() };
    const machine: Machine = Object.assign(this.machines.get(orders.machine) ?? fresh, { orders });
    this.machines.set(orders.machine, machine);
    if (machine.state.ways.includes(way)) return;
    // Another one had this address.
    this.lost(way);
    machine.addresses.add(way);
    machine.search = undefined;
    this.change(machine, machine.state.connected(way), true);
  }

  /** It worked when the application ended, and is looked for like any that is lost at work. */
  recall(way: string, { orders, last }: MachineAtWork): void {
    if (this.machines.has(orders.machine)) return;
    this.entrust(way, orders);
    const machine = this.at(way)!;
    machine.state = machine.state.heard(way, last);
    // The page for which it did has gone.
    if (isFraming(last)) machine.state = machine.state.pressed('stop', machine.state.jobOf('stop'));
    this.lost(way);
  }

  lost(way: string): void {
    const machine = this.at(way);
    if (!machine) return;
    const state = machine.state.lost(way);
    this.change(machine, state);
    if (state.ways.length > 0) return;
    if (state.hasJob) this.tell(state.report!, DISCONNECT);
    if (!state.rests) void this.bringBack(machine, way);
  }

  /** Its project may be closed by now, or look for another machine, and nobody could stop it. */
  private async bringBack(machine: Machine, way: string): Promise<void> {
    const search = (machine.search = { way });
    const begin = performance.now();
    let strangers = 0;
    for (let attempt = 1; strangers < STRANGERS && performance.now() - begin < GIVEN_UP; attempt++) {
      await new Promise(done => setTimeout(done, Math.min(attempt, 3) * APART));
      if (machine.search !== search) return;
      const isBack = await this.ports.reopen(way, machine.orders.machine).catch(() => undefined);
      if (isBack === false || (isBack && !(await this.takeUp(way)))) strangers++;
    }
    if (machine.search === search) this.giveUp(way);
  }

  /** The connection, or all of them, was closed on purpose: it isn't looked for. */
  giveUp(way?: string): void {
    if (way) this.ports.note(way);
    for (const machine of this.all(({ search }) => !way || search?.way === way)) machine.search = undefined;
  }

  /** Whoever connects it again may go before it has handed it over. False when another machine has its place. */
  private async takeUp(way: string): Promise<boolean> {
    const lost = this.all(({ state, addresses }) => state.ways.length === 0 && addresses.has(way));
    if (lost.length === 0 || this.at(way) || this.asked.has(way)) return true;
    const [{ orders }] = lost;
    this.asked.add(way);
    try {
      const { snCode } = JSON.parse(String(await this.ports.ask(way, orders.facts, orders, APART)));
      const back = lost.find(machine => !snCode || machine.orders.machine.endsWith(`:${snCode}`));
      // Its page may have been quicker.
      if (back && !this.at(way)) this.entrust(way, back.orders);
      return this.at(way) !== undefined;
    } catch {
      // Whatever it says next, it is asked again.
      return true;
    } finally {
      this.asked.delete(way);
    }
  }

  private all(isMeant: (machine: Machine) => unknown): Machine[] {
    return [...this.machines.values()].filter(isMeant);
  }
  private at(way: string): Machine | undefined {
    return this.all(({ state }) => state.ways.includes(way))[0];
  }

  waysTo(name: string): readonly string[] {
    return this.machines.get(name)?.state.ways ?? [];
  }
  /** All that lead to the same machine. */
  waysBeside(way: string): readonly string[] {
    return this.at(way)?.state.ways ?? [way];
  }
  hasJob(way: string): boolean {
    return this.at(way)?.state.hasJob ?? false;
  }
  /** One that has fallen silent at work may live: its board would start anew with another opening of its port. */
  rests(way: string): boolean {
    const [lost] = this.all(({ search }) => search?.way === way);
    return (this.at(way) ?? lost)?.state.rests ?? true;
  }

  // ---- what is wanted

  /** Settles when the machine obeys. False when nobody has entrusted it: then its page has to do it. */
  async order(page: RequestContext, target: OrderTarget, name: OrderName): Promise<boolean> {
    const { taskId = '' } = target;
    const way = 'connectIdentity' in target ? target.connectIdentity : '';
    const there = this.at(way);
    const isMeant = (machine: Machine) =>
      machine === there ||
      (taskId && machine.state.runOf(taskId)) ||
      (way ? !there && machine.addresses.has(way) : machine.state.report?.taskId === taskId);
    const found = this.all(machine => machine.orders[name] && isMeant(machine));
    const present = found.filter(({ state }) => state.ways.length > 0);
    // Whoever lets a job go on whose machine is away wants no Pause any more once that is back.
    if (name === 'resume' && present.length === 0)
      for (const machine of found) machine.state = machine.state.pressed(name, taskId);
    // Whoever else claims the job doesn't get the brake in place of the machine that works on it.
    const told = isBrake(name) ? found : present.filter(machine => !there || machine === there).slice(0, 1);
    if (told.length === 0) return false;
    if (name === 'frame' && !this.pages.has(page)) {
      this.pages.add(page);
      page.onGone(() => this.endFraming(undefined, page));
    }
    await Promise.any(
      told.map(machine => this.press(machine, name, taskId, name === 'frame' ? page : undefined)),
    ).catch(({ errors }) => {
      throw errors[0];
    });
    return true;
  }

  private press(machine: Machine, name: OrderName, taskId?: string, page?: RequestContext): Promise<void> {
    const job = machine.state.jobOf(name, taskId);
    const state = machine.state.pressed(name, job, page);
    if (state === machine.state) return Promise.resolve();
    this.change(machine, state, true);
    if (!isBrake(name)) void this.say(machine, state.ways[0], name, job);
    return new Promise((resolve, reject) => {
      const look = (isLate = false) => {
        const isObeyed = machine.state.outcome(name, job, isLate);
        if (isObeyed === undefined && !isLate) return;
        clearTimeout(limit);
        machine.waiting.delete(look);
        if (isObeyed) resolve();
        else reject(new Error(`The machine ${isLate ? 'doesn’t answer' : 'refuses'} (${name}).`));
      };
      const limit = setTimeout(look, PATIENCE, true);
      machine.waiting.add(look);
      look();
    });
  }

  /** Settles when no machine frames any more, or the one that is named, or those that do for a page. */
  async endFraming(way?: string, page?: RequestContext): Promise<void> {
    const isMeant = ({ state: { framer, ways } }: Machine) =>
      framer && (page ? framer === page : ways.includes(way ?? ways[0]));
    await Promise.allSettled(this.all(isMeant).map(machine => this.press(machine, 'stop')));
  }

  /** Says what is due, if the event calls for that. */
  private change(machine: Machine, state: SteeredMachine, isCall = false): void {
    const tick = () => {
      machine.ticking = undefined;
      this.change(machine, machine.state.ticked(), true);
      if (machine.state.hasFallenSilent) for (const way of machine.state.ways) this.ports.fallSilent(way);
    };
    machine.state = state;
    for (const look of machine.waiting) look();
    // What is said now isn't said again a moment later.
    if (isCall) machine.ticking = void clearTimeout(machine.ticking);
    if (state.ways.length > 0 && (state.isOpen || !state.rests)) machine.ticking ??= setTimeout(tick, TICK).unref();
    for (const { name, job } of isCall ? state.due : [])
      for (const way of state.ways) void this.say(machine, way, name, job);
  }

  private async say(machine: Machine, way: string, name: OrderName | 'report', job: string): Promise<void> {
    const { orders } = machine;
    const withdraw = name === 'stop' && job ? orders.withdraw : undefined;
    const args = withdraw || name === 'start' ? quote(job) : undefined;
    const asking = this.ports.ask(way, withdraw ?? orders[name]!, orders, PATIENCE, args);
    const answer = await asking.catch(() => undefined);
    if (answer !== undefined && name !== 'report')
      this.change(machine, machine.state.answered(name, job, answer === orders.confirmed));
  }

  // ---- what is reported

  /** Gives what the machine does, if the message tells that: pages and the list go by the same reading. */
  hear(way: string, message: MachineMessage): string | undefined {
    if (typeof message !== 'string') return undefined;
    // Something else may have been plugged in there, and has words of its own.
    if (/^M\d/.test(message)) void this.takeUp(way);
    const machine = this.at(way);
    const word = machine?.orders.report;
    if (!machine || !message.startsWith(`${word} {`)) return undefined;
    const told = readReport(message.slice(word!.length));
    const { state: former } = machine;
    const state = told ? former.heard(way, told) : former;
    if (state !== former) {
      this.change(machine, state, former.quiet > 0 || former.heardAt === undefined);
      this.compare(machine, former);
    }
    return state.report && `${word} ${JSON.stringify(state.report)}`;
  }

  /** Tells the list of jobs what is new, and the next start who works. */
  private compare(machine: Machine, former: SteeredMachine): void {
    const { orders, state } = machine;
    const last = state.report!;
    const isBack = former.heardAt === undefined;
    const before = isBack ? undefined : former.report;
    if (before?.taskId !== last.taskId || former.isAtWork !== state.isAtWork)
      for (const way of state.ways) this.ports.note(way, state.isAtWork ? { orders, last } : undefined);
    if (former.report) this.endForgotten(former.report, last, isBack);
    if ((last.taskId || last.prints?.length) && (!before || newsIn(before) !== newsIn(last))) this.tell(last);
  }

  /**
   * Jobs that it knows no more, since it was switched off and on again: a cable doesn't notice that. While it was away,
   * somebody else may have begun with something after ours, and nobody knows how that has ended.
   */
  private endForgotten(before: MachineReport, now: MachineReport, isBack: boolean): void {
    const { taskId, progress, prints } = before;
    const isGone = (print: Print) => !print.ended && now.prints?.every(one => one.taskId !== print.taskId);
    const ended = prints?.filter(isGone).map(print => ({ ...print, status: CANCEL_PROCESS, ended: Date.now() }));
    const isForgotten = isBack ? !now.taskId : taskId !== now.taskId;
    if (ended ? ended.length > 0 : taskId && isForgotten && hasJob(before))
      this.tell({ ...before, prints: ended }, jobStatus({ status: IDLE, progress }));
  }

  /** For a list of jobs that begins anew. */
  tellAll(): void {
    for (const { state } of this.all(({ state }) => state.ways.length > 0))
      if (state.hasJob || state.report?.prints?.length) this.tell(state.report!);
  }

  private tell(report: MachineReport, currentStatus = jobStatus(report)): void {
    const { taskId: id, time: worked, progress, prints } = report;
    this.ports.tell({ id, currentStatus, worked, progress, prints });
  }
}
