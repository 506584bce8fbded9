import type { MachineOrders, OrderName, OrderTarget } from '@/protocol/machine-orders';
import { type JobReport, type MachineReport, readReport } from '@/protocol/machine-report';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { RequestContext } from '../request-server';
import { isBrake } from './brake';
import type { MachineMessage } from './machine-commands';
import { jobNews, toJobReport } from './job-news';
import { MachineState } from './machine-state';
import { FRAME, isFraming } from './reported-runs';
import { type MachineLine, SteeredMachine } from './steered-machine';

/** From one try to bring a lost machine back to the next: first one, then up to three times as long. */
const APART = 1000;
/** So often something else may answer in its place: each time a port is opened, most boards start anew. */
const STRANGERS = 3;
/** The list of jobs gives up such a job then, too. */
const GIVEN_UP = 30 * 60_000;

/** As it was last heard. */
export interface MachineAtWork {
  orders: MachineOrders;
  last: MachineReport;
}

export interface SteeringPorts extends MachineLine {
  /** Tells the list of jobs. */
  tell(report: JobReport): void;
  /** Connects a machine anew that was lost; fails while it isn't there. False when that is no machine of ours. */
  reopen(connectIdentity: string, machine?: string): Promise<boolean>;
  /** Keeps in mind who works, for the next start; without a machine, it rests or isn't looked for. */
  note(connectIdentity: string, machine?: MachineAtWork): void;
}

/** Steers machines without their pages: each order goes straight out, and what a page began for itself ends with it. */
export class Steering {
  private readonly machines = new Map<string, SteeredMachine>();
  /** For machines that were lost while they moved: at which way. */
  private readonly searches = new Map<SteeredMachine, { way: string }>();
  /** Where somebody answers again who has been asked for a name. */
  private readonly asked = new Set<string>();
  private readonly pages = new WeakSet<RequestContext>();

  constructor(private readonly ports: SteeringPorts) {}

  private all(isMeant: (machine: SteeredMachine) => unknown): SteeredMachine[] {
    return [...this.machines.values()].filter(isMeant);
  }
  private at(way: string): SteeredMachine | undefined {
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
    const [lost] = this.all(machine => this.searches.get(machine)?.way === way);
    return (this.at(way) ?? lost)?.state.rests ?? true;
  }

  // ---- machines come and go

  entrust(way: string, orders: MachineOrders): void {
    const machine = this.machines.get(orders.machine) ?? new SteeredMachine(this.ports, orders);
    machine.orders = orders;
    this.machines.set(orders.machine, machine);
    if (machine.state.ways.includes(way)) return;
    // Another one had this address.
    this.lost(way);
    this.searches.delete(machine);
    machine.connect(way);
  }

  /** It worked when the application ended, and is looked for like any that is lost at work. */
  recall(way: string, { orders, last }: MachineAtWork): void {
    if (this.machines.has(orders.machine)) return;
    const machine = new SteeredMachine(this.ports, orders);
    this.machines.set(orders.machine, machine);
    const state = new MachineState().connected(way).heard(way, last);
    // The page for which it did has gone.
    machine.state = isFraming(last) ? state.pressed('stop', state.jobOf('stop')) : state;
    this.lose(machine, way);
  }

  lost(way: string): void {
    const machine = this.at(way);
    if (machine) this.lose(machine, way);
  }

  private lose(machine: SteeredMachine, way: string): void {
    machine.lose(way);
    const { ways, hasJob, rests, report } = machine.state;
    if (ways.length > 0) return;
    if (hasJob) this.ports.tell(toJobReport(report!, PROCESSING_EVENT.DISCONNECT));
    if (!rests) void this.bringBack(machine, way);
  }

  /** Its project may be closed by now, or look for another machine, and nobody could stop it. */
  private async bringBack(machine: SteeredMachine, way: string): Promise<void> {
    const search = { way };
    this.searches.set(machine, search);
    const isOver = () => this.searches.get(machine) !== search;
    const begin = performance.now();
    let strangers = 0;
    for (let attempt = 1; strangers < STRANGERS && performance.now() - begin < GIVEN_UP; attempt++) {
      await new Promise(done => setTimeout(done, Math.min(attempt, 3) * APART));
      if (isOver()) return;
      const isBack = await this.ports.reopen(way, machine.orders.machine).catch(() => undefined);
      if (isBack === false || (isBack && !(await this.takeUp(way)))) strangers++;
    }
    if (!isOver()) this.giveUp(way);
  }

  /** Whoever connects it again may go before it has handed it over. False when another machine has its place. */
  private async takeUp(way: string): Promise<boolean> {
    const lost = this.all(({ state }) => state.ways.length === 0 && state.addresses.includes(way));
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

  /** The connection, or all of them, was closed on purpose: it isn't looked for. */
  giveUp(way?: string): void {
    if (way) this.ports.note(way);
    for (const [machine, search] of this.searches) if (!way || search.way === way) this.searches.delete(machine);
  }

  // ---- what is wanted

  /** Settles when the machine obeys. False when nobody has entrusted it: then its page has to do it. */
  async order(page: RequestContext, target: OrderTarget, name: OrderName): Promise<boolean> {
    const { taskId, file } = target;
    const meant = this.findMeant(target);
    const present = meant.filter(({ state }) => state.ways.length > 0);
    // Whoever lets a job go on whose machine is away wants no Pause any more once that is back.
    if (name === 'resume' && present.length === 0)
      for (const machine of meant) machine.state = machine.state.pressed(name, taskId ?? '');
    // Any that claims the job may be the one that works on it.
    const told = (isBrake(name) ? meant : present.slice(0, 1)).filter(({ orders }) => orders[name]);
    if (told.length === 0) return false;
    if (name === 'frame') this.endFramingWith(page);
    const framing = name === 'frame' ? { page, file } : undefined;
    await Promise.any(told.map(machine => machine.press(name, taskId, framing))).catch(({ errors }) => {
      throw errors[0];
    });
    return true;
  }

  /** The machine at the way that is named comes first. */
  private findMeant({ taskId = FRAME, connectIdentity: way }: OrderTarget): SteeredMachine[] {
    const there = way ? this.at(way) : undefined;
    // Its page may believe it elsewhere. The way round a job bears the same name on all machines, and tells nothing.
    const hasJob = ({ state }: SteeredMachine) => taskId !== FRAME && state.runOf(taskId) !== undefined;
    // Nobody answers there: whoever was lost from that address has to hear of it when it is back.
    const wasThere = ({ state }: SteeredMachine) => way && !there && state.addresses.includes(way);
    // The list of jobs knows no way. What it shows may have ended or failed, and is still that machine's.
    const toldOfJob = ({ state }: SteeredMachine) => !way && state.report?.taskId === taskId;
    const others = this.all(one => one !== there && (hasJob(one) || wasThere(one) || toldOfJob(one)));
    return there ? [there, ...others] : others;
  }

  private endFramingWith(page: RequestContext): void {
    if (this.pages.has(page)) return;
    this.pages.add(page);
    page.onGone(() => this.endFraming(undefined, page));
  }

  /** Settles when no machine frames any more, or the one that is named, or those that do for a page. */
  async endFraming(way?: string, page?: RequestContext): Promise<void> {
    const isMeant = ({ state: { framer, ways } }: SteeredMachine) =>
      framer && (page ? framer === page : ways.includes(way ?? ways[0]));
    await Promise.allSettled(this.all(isMeant).map(machine => machine.press('stop')));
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
    const before = machine.state;
    const told = readReport(message.slice(word!.length));
    if (told) machine.hear(way, told);
    if (machine.state !== before) this.passOn(before, machine);
    const { report } = machine.state;
    return report && `${word} ${JSON.stringify(report)}`;
  }

  /** The list of jobs hears what is new, and the next start who works. */
  private passOn(before: MachineState, { state, orders }: SteeredMachine): void {
    const last = state.report!;
    const isSame = before.heardAt !== undefined && before.report!.taskId === last.taskId;
    if (!isSame || before.isAtWork !== state.isAtWork)
      for (const way of state.ways) this.ports.note(way, state.isAtWork ? { orders, last } : undefined);
    for (const news of jobNews(before, state)) this.ports.tell(news);
  }

  /** For a list of jobs that begins anew. */
  tellAll(): void {
    for (const { state } of this.all(({ state }) => state.ways.length > 0))
      if (state.report?.taskId || state.report?.prints?.length) this.ports.tell(toJobReport(state.report));
  }
}
