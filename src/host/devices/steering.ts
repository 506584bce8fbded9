import {
  jobStatus,
  type JobReport,
  type MachineOrders,
  type MachineReport,
  type OrderName,
  type OrderTarget,
} from '@/protocol/machine-orders';
import type { Print } from '@/protocol/machine-commands';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { RequestContext } from '../request-server';
import type { MachineMessage } from './framing';
import { BRAKES, runOf, SteeredMachine } from './steered-machine';

const TOLD_EVERY = 1000;
const ANSWER_LIMIT = 1000;
/** A machine that gives no report to so many has none. */
const QUESTIONS = 10;
/** From one try to bring a lost machine back to the next: first one, then up to three times as long. */
const APART = 1000;
/** So often something else may answer in its place: each time a port is opened, most boards start anew. */
const STRANGERS = 3;
/** The list of jobs gives up such a job then, too. */
const GIVEN_UP = 30 * 60_000;

const stateOf = ({ status, taskId, prints = [] }: MachineReport) =>
  [status, taskId, ...prints.flatMap(print => [print.taskId, print.status])].join();
const nameOf = ({ orders, connectIdentity }: SteeredMachine) => orders.machine ?? connectIdentity;
/** Whether there is a job that a list could show. */
const hasNews = ({ taskId, prints }: MachineReport) => Boolean(taskId || prints?.length);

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

/** Steers machines without their pages: each order goes straight out, and what a page began for itself ends with it. */
export class Steering {
  private readonly machines = new Map<string, SteeredMachine>();
  /** Whose connection was lost. It may come back while Pause or Stop is still being said, and by another address. */
  private readonly away = new Set<SteeredMachine>();
  /** Where somebody answers again who has been asked for a name. */
  private readonly asked = new Set<string>();
  /** Lost while they moved, as they were last heard, and looked for. */
  private readonly wanted = new Map<SteeredMachine, MachineReport>();
  /** The pages for which machines show the way round a job, also while one is lost or back by another way. */
  private readonly framedFor = new Map<string, RequestContext>();
  private readonly pages = new WeakSet<RequestContext>();
  private readonly gonePages = new WeakSet<RequestContext>();

  constructor(private readonly ports: SteeringPorts) {}

  entrust(connectIdentity: string, orders: MachineOrders): void {
    const known = this.machines.get(connectIdentity);
    if (known) {
      known.orders = orders;
      return;
    }
    // Another machine may have got the address of one that was lost.
    const isSame = ({ orders: { machine } }: SteeredMachine) =>
      !machine || !orders.machine || machine === orders.machine;
    const machine = this.lostAt(connectIdentity).find(isSame) ?? this.create(connectIdentity, orders);
    this.wanted.delete(machine);
    if (this.away.delete(machine)) machine.comeBack(orders);
    this.machines.set(connectIdentity, machine);
    void this.learn(machine);
  }

  private create(connectIdentity: string, orders: MachineOrders): SteeredMachine {
    const { ports } = this;
    const machine: SteeredMachine = new SteeredMachine(
      connectIdentity,
      orders,
      async (cmd, timeout, args) => {
        const present = this.machines.get(connectIdentity);
        if (present && present !== machine) throw new Error('Another machine answers there now.');
        return ports.ask(connectIdentity, cmd, machine.orders, timeout, args);
      },
      () => ports.fallSilent(connectIdentity),
    );
    return machine;
  }

  /**
   * It worked when the application ended, and is looked for like any that was lost at work: until its project is open
   * again, nobody else would bring back its brakes.
   */
  recall(connectIdentity: string, { orders, last }: MachineAtWork): void {
    if (this.machines.has(connectIdentity)) return;
    const machine = this.create(connectIdentity, orders);
    machine.last = last;
    this.machines.set(connectIdentity, machine);
    this.lost(connectIdentity);
  }

  /** What it does now. Its page asks as well, but may go before an answer has come. */
  private async learn(machine: SteeredMachine): Promise<void> {
    const { connectIdentity } = machine;
    for (let attempt = 0; attempt < QUESTIONS; attempt++) {
      if (machine.last || this.machines.get(connectIdentity) !== machine) return;
      const { orders } = machine;
      const pause = new Promise(done => setTimeout(done, ANSWER_LIMIT));
      await this.ports.ask(connectIdentity, orders.report, orders, ANSWER_LIMIT).catch(() => pause);
    }
  }

  hear(connectIdentity: string, message: MachineMessage): void {
    // Something else may have been plugged in there, and has words of its own.
    if (typeof message === 'string' && /^M\d/.test(message)) void this.takeUp(connectIdentity);
    const machine = this.machines.get(connectIdentity);
    const before = machine?.last;
    // A report of rest may still be on its way when framing has been ordered.
    const couldFrame = !before || machine?.isFraming;
    const hadJob = machine?.hasJob;
    const report = machine?.hear(message);
    if (!machine || !report) return;
    if (before) this.endForgotten(before, report);
    if (before?.taskId !== report.taskId || hadJob !== machine.hasJob)
      this.ports.note(connectIdentity, machine.hasJob ? { orders: machine.orders, last: report } : undefined);
    for (const lost of this.away) machine.takeOver(lost);
    const page = this.framedFor.get(nameOf(machine));
    if (machine.hasJob || (couldFrame && !machine.isFraming)) this.framedFor.delete(nameOf(machine));
    // It was deaf or out of reach when its page went, and nobody else would tell it to end.
    else if (page && this.gonePages.has(page) && machine.isFraming && !machine.isStopping) this.stop(machine);
    const isNew = !before || stateOf(before) !== stateOf(report);
    if (hasNews(report) && (isNew || performance.now() - machine.toldAt >= TOLD_EVERY)) this.tell(machine);
  }

  lost(connectIdentity: string): void {
    const machine = this.machines.get(connectIdentity);
    if (!machine) return;
    this.machines.delete(connectIdentity);
    this.away.add(machine);
    machine.lost();
    const { last, hasJob } = machine;
    if (!last || machine.rests) return;
    // The same machine may be connected by another way as well.
    if (hasJob && this.find(last).length === 0) this.tell(machine, PROCESSING_EVENT.DISCONNECT);
    void this.bringBack(machine, { ...last });
  }

  /** Somebody has closed the connection, or all of them: it isn't looked for. */
  giveUp(connectIdentity?: string): void {
    if (connectIdentity) this.ports.note(connectIdentity);
    for (const machine of this.wanted.keys())
      if ([undefined, machine.connectIdentity].includes(connectIdentity)) this.wanted.delete(machine);
  }

  /**
   * Its project may look for another machine by now, or be closed, and nobody could stop it. Pages that want the machine as
   * well find it connected.
   */
  private async bringBack(machine: SteeredMachine, last: MachineReport): Promise<void> {
    this.wanted.set(machine, last);
    const begin = performance.now();
    let strangers = 0;
    for (let attempt = 1; strangers < STRANGERS && performance.now() - begin < GIVEN_UP; attempt++) {
      await new Promise(done => setTimeout(done, Math.min(attempt, 3) * APART));
      if (this.wanted.get(machine) !== last) return;
      // Framing bears the same name on every machine.
      const otherWays = [...this.waysTo(machine.orders.machine), ...(machine.hasJob ? this.find(last) : [])];
      if (otherWays.length > 0) continue;
      const isBack = await this.ports.reopen(machine.connectIdentity, machine.orders.machine).catch(() => undefined);
      if (isBack === false || (isBack && !(await this.takeUp(machine.connectIdentity)))) strangers++;
    }
    if (this.wanted.get(machine) === last) this.giveUp(machine.connectIdentity);
  }

  /** Settles when the machine obeys. False when nobody has entrusted it: then its page has to do it. */
  async order(page: RequestContext, target: OrderTarget, name: OrderName): Promise<boolean> {
    const mayWait = name === 'stop';
    const isBrake = BRAKES.includes(name);
    const connected = this.find(target, mayWait);
    // A brake is said until the machine obeys, also while its connection is lost for a moment, and by any other way: the one
    // that is meant may be open and deaf.
    const others = target.taskId && isBrake ? this.find({ taskId: target.taskId }, mayWait) : [];
    const away = isBrake && connected.length === 0 ? this.find(target, mayWait, this.away) : [];
    const names = [...connected, ...away].map(nameOf);
    // Framing bears the same name on every machine.
    const sameJob = others.filter(way => way.hasJob || names.includes(nameOf(way)));
    const ways = [...new Set([...connected, ...sameJob, ...away])];
    const [latest] = ways;
    if (!latest && name === 'resume') for (const lost of this.find(target, false, this.away)) lost.forgetPause();
    if (!latest?.orders[name]) return false;
    if (name === 'frame') this.frameFor(page, latest);
    // What a second connection to it still says, or would say once it hears again, too.
    const taskId = latest.hasJob ? (target.taskId ?? latest.last?.taskId) : undefined;
    for (const way of taskId ? this.find({ taskId }, true) : []) {
      way.takeBack(name, taskId);
      if (name === 'resume') way.forgetPause();
    }
    // Whoever else claims the job doesn't get the brake in place of the machine that works on it.
    const told = isBrake ? ways.filter(({ orders }) => orders[name]) : [latest];
    await Promise.any(told.map(way => way.order(name, target.taskId))).catch(({ errors }: AggregateError) => {
      throw errors[0];
    });
    // The lost way needn't say it any more, least of all when it is back.
    for (const way of told) if (this.away.has(way)) way.endOrders(name);
    return true;
  }

  /** Settles when no machine frames any more, or the one that is named. */
  async endFraming(connectIdentity?: string): Promise<void> {
    const machines = this.framingFor().filter(machine =>
      [undefined, machine.connectIdentity].includes(connectIdentity),
    );
    await Promise.allSettled(machines.map(machine => machine.order('stop')));
  }

  hasJob(connectIdentity: string): boolean {
    return this.machines.get(connectIdentity)?.hasJob ?? false;
  }

  /** One that has fallen silent at work may live: its board would start anew with another opening of its port. */
  rests(connectIdentity: string): boolean {
    const { machines, wanted } = this;
    return machines.get(connectIdentity)?.rests ?? !this.lostAt(connectIdentity).some(machine => wanted.has(machine));
  }

  /** The connections to a machine by its name. */
  waysTo(name: string | undefined): string[] {
    return [...this.machines.values()].flatMap(({ orders, connectIdentity }) =>
      name && orders.machine === name ? connectIdentity : [],
    );
  }

  /** For a list of jobs that begins anew. */
  tellAll(): void {
    for (const machine of this.machines.values())
      if (machine.hasJob || machine.last?.prints?.length) this.tell(machine);
  }

  private lostAt(connectIdentity: string): SteeredMachine[] {
    return this.find({ connectIdentity }, false, this.away);
  }

  /**
   * The page that connects it again may go before it has handed it over, and leave it at work. False when another machine
   * has its place.
   */
  private async takeUp(connectIdentity: string): Promise<boolean> {
    const [latest] = this.lostAt(connectIdentity);
    if (!latest || this.machines.has(connectIdentity)) return true;
    const { facts, machine } = latest.orders;
    if (!facts || !machine) {
      this.entrust(connectIdentity, latest.orders);
      return true;
    }
    if (this.asked.has(connectIdentity)) return true;
    this.asked.add(connectIdentity);
    try {
      const answer = await this.ports.ask(connectIdentity, facts, latest.orders, ANSWER_LIMIT);
      // Whatever it says next, it is asked again.
      if (typeof answer !== 'string') return true;
      const { snCode } = JSON.parse(answer) as { snCode?: string };
      const isIt = ({ orders }: SteeredMachine) => !snCode || orders.machine?.endsWith(`:${snCode}`);
      const back = this.lostAt(connectIdentity).find(isIt);
      // Its page may have been quicker.
      if (back && !this.machines.has(connectIdentity)) this.entrust(connectIdentity, back.orders);
      return back !== undefined || this.machines.has(connectIdentity);
    } catch {
      return true;
    } finally {
      this.asked.delete(connectIdentity);
    }
  }

  /** A job may be reached by two ways: the one that was heard last comes first. */
  private find(
    target: OrderTarget,
    mayWait = false,
    machines: Pick<ReadonlySet<SteeredMachine>, 'values'> = this.machines,
  ): SteeredMachine[] {
    const isMeant = (machine: SteeredMachine) =>
      'connectIdentity' in target
        ? machine.connectIdentity === target.connectIdentity
        : machine.last?.taskId === target.taskId || (mayWait && machine.holds(target.taskId));
    return [...machines.values()].filter(isMeant).sort((one, other) => other.heardAt - one.heardAt);
  }

  /**
   * Jobs that it had before and knows nothing of any more: a cable doesn't notice that its machine was switched off and
   * on again, and the list would show them at work for ever.
   */
  private endForgotten(before: MachineReport, now: MachineReport): void {
    const { taskId: id, time: worked, progress, prints } = before;
    const { CANCEL_PROCESS, IDLE } = PROCESSING_EVENT;
    const isGone = ({ taskId, ended }: Print) => !ended && !now.prints?.some(print => print.taskId === taskId);
    const gone = now.prints ? (prints?.filter(isGone) ?? []) : [];
    const ended = gone.map(print => ({ ...print, status: CANCEL_PROCESS, ended: Date.now() }));
    if (ended.length > 0) this.ports.tell({ id, currentStatus: CANCEL_PROCESS, worked, progress, prints: ended });
    else if (!prints && id && id !== now.taskId && runOf(before, id))
      this.ports.tell({ id, currentStatus: jobStatus({ status: IDLE, progress }), worked, progress });
  }

  private tell(machine: SteeredMachine, currentStatus = jobStatus(machine.last!)): void {
    const { taskId: id, time: worked, progress, prints } = machine.last!;
    machine.toldAt = performance.now();
    this.ports.tell({ id, currentStatus, worked, progress, prints });
  }

  /** Machines that were told to frame, for this page or for any. */
  private framingFor(page?: RequestContext): SteeredMachine[] {
    const owned = [...this.framedFor].flatMap(([name, owner]) => (!page || owner === page ? name : []));
    return [...this.machines.values()].filter(machine => owned.includes(nameOf(machine)) && !machine.hasJob);
  }

  private frameFor(page: RequestContext, machine: SteeredMachine): void {
    this.framedFor.set(nameOf(machine), page);
    if (this.pages.has(page)) return;
    this.pages.add(page);
    page.onGone(() => {
      this.gonePages.add(page);
      for (const one of this.framingFor(page)) this.stop(one);
    });
  }

  private stop(machine: SteeredMachine): void {
    machine.order('stop').catch((error: unknown) => console.error('=> end framing', error));
  }
}
