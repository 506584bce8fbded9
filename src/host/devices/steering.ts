import type { JobReport, MachineOrders, MachineReport, OrderName, OrderTarget } from '@/protocol/machine-orders';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { RequestContext } from '../request-server';
import type { MachineMessage } from './framing';
import { SteeredMachine } from './steered-machine';

const { IDLE, SLEEP, FINISH_PROCESS, CANCEL_PROCESS, DISCONNECT } = PROCESSING_EVENT;
const TOLD_EVERY = 1000;
const RETRY = 300;

/** A job may have ended while nobody could hear it: then the machine rests. */
const jobStatus = ({ status, progress }: MachineReport): string => {
  if (status !== IDLE && status !== SLEEP) return status;
  return progress < 1 ? CANCEL_PROCESS : FINISH_PROCESS;
};

export interface SteeringPorts {
  /** Gives the answer, or nothing when there is none in time; fails without a connection. */
  ask(connectIdentity: string, cmd: string, orders: MachineOrders, timeout: number): Promise<unknown>;
  /** Tells the list of jobs. */
  tell(report: JobReport): void;
}

/** Steers machines without their pages: each order goes straight out, and what a page began for itself ends with it. */
export class Steering {
  private readonly machines = new Map<string, SteeredMachine>();
  private readonly pages = new WeakSet<RequestContext>();

  constructor(private readonly ports: SteeringPorts) {}

  entrust(connectIdentity: string, orders: MachineOrders): void {
    const known = this.machines.get(connectIdentity);
    if (known) {
      known.orders = orders;
      return;
    }
    const machine: SteeredMachine = new SteeredMachine(orders, (cmd, timeout) =>
      this.ports.ask(connectIdentity, cmd, machine.orders, timeout),
    );
    this.machines.set(connectIdentity, machine);
  }

  hear(connectIdentity: string, message: MachineMessage): void {
    const machine = this.machines.get(connectIdentity);
    const before = machine?.last;
    const report = machine?.hear(message);
    if (!machine || !report) return;
    const { status, taskId } = report;
    const isNew = before?.status !== status || before.taskId !== taskId;
    if (taskId && (isNew || performance.now() - machine.toldAt >= TOLD_EVERY)) this.tell(machine);
  }

  lost(connectIdentity: string): void {
    const machine = this.machines.get(connectIdentity);
    if (!machine) return;
    this.machines.delete(connectIdentity);
    machine.lost();
    const { last, hasJob } = machine;
    // The same machine may be connected by another way as well.
    if (last && hasJob && !this.find(last)) this.tell(machine, DISCONNECT);
  }

  /** Settles when the machine obeys. False when nobody has entrusted it: then its page has to do it. */
  async order(page: RequestContext, target: OrderTarget, name: OrderName): Promise<boolean> {
    const machine = this.find(target);
    if (!machine?.orders[name]) return false;
    if (name === 'frame') this.frameFor(page, machine);
    await machine.order(name);
    return true;
  }

  /** Settles when no machine frames any more. */
  async endFraming(): Promise<void> {
    const framing = [...this.machines.values()].filter(({ framedFor, hasJob }) => framedFor && !hasJob);
    await Promise.allSettled(framing.map(machine => machine.order('stop')));
  }

  /** For a list of jobs that begins anew. */
  tellAll(): void {
    for (const machine of this.machines.values()) if (machine.hasJob) this.tell(machine);
  }

  /** A job may be reached by two ways: the one that was heard last works. */
  private find(target: OrderTarget): SteeredMachine | undefined {
    if ('connectIdentity' in target) return this.machines.get(target.connectIdentity);
    const ways = [...this.machines.values()].filter(({ last }) => last?.taskId === target.taskId);
    return ways.sort((one, other) => other.heardAt - one.heardAt)[0];
  }

  private tell(machine: SteeredMachine, currentStatus = jobStatus(machine.last!)): void {
    const { taskId: id, time: worked } = machine.last!;
    machine.toldAt = performance.now();
    this.ports.tell({ id, currentStatus, worked });
  }

  private frameFor(page: RequestContext, machine: SteeredMachine): void {
    machine.framedFor = page;
    if (this.pages.has(page)) return;
    this.pages.add(page);
    page.onGone(() => {
      for (const [connectIdentity, one] of this.machines)
        if (one.framedFor === page) void this.stopAbandoned(connectIdentity, one);
    });
  }

  /** Nobody else would tell it to end, so it hears it until it obeys. */
  private async stopAbandoned(connectIdentity: string, machine: SteeredMachine): Promise<void> {
    const page = machine.framedFor;
    while (machine.framedFor === page && !machine.hasJob && this.machines.get(connectIdentity) === machine)
      await machine.order('stop').catch((error: unknown) => {
        console.error('=> end framing', error);
        return new Promise(resolve => setTimeout(resolve, RETRY));
      });
  }
}
