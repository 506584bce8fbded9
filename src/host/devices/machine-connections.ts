import { sortBy } from 'lodash-es';
import { isIP } from '@/protocol/device-address';
import type { MachineOrders } from '@/protocol/machine-orders';
import type { JobReport } from '@/protocol/machine-report';
import type { Connection } from '@/protocol/machine-requests';
import type { RequestContext } from '../request-server';
import type { ViewManager } from '../views/view-manager';
import { DiscoveryRequests } from './discovery-requests';
import { MachineViews } from './machine-views';
import { MachinesAtWork } from './machines-at-work';
import { NetworkDeviceManager, type NetworkWay } from './network/network-device-manager';
import { hasJob } from './reported-runs';
import { type ProductData, SerialDeviceManager } from './serial/serial-device-manager';
import { Speakers } from './speakers';
import { type MachineAtWork, Steering, type SteeringPorts } from './steering';

/** A machine that goes on without this application, and how it is reached again. */
interface LeftMachine extends MachineAtWork {
  productData?: ProductData;
  way?: NetworkWay;
}

/** All connections to machines, by cable and by network, and the steering that uses them. */
export class MachineConnections implements SteeringPorts {
  readonly steering = new Steering(this);
  readonly speakers = new Speakers();
  readonly serial: SerialDeviceManager;
  readonly netManager: NetworkDeviceManager;
  readonly discovery: DiscoveryRequests;
  private readonly views: MachineViews;
  private readonly atWork = new MachinesAtWork<LeftMachine>();

  constructor(private readonly viewManager: ViewManager) {
    this.views = new MachineViews(viewManager, {
      hear: (id, message) => this.steering.hear(id, message),
      waysBeside: id => this.steering.waysBeside(id),
      lost: id => {
        this.speakers.lose(id);
        this.steering.lost(id);
      },
    });
    this.serial = new SerialDeviceManager(
      this.views,
      path => this.discovery.release(path),
      path => this.steering.hasJob(path),
      this.findLeftAtCables(),
    );
    this.netManager = new NetworkDeviceManager(this.views);
    this.discovery = new DiscoveryRequests(this.serial);
  }

  get open(): Connection[] {
    return [...this.serial.items, ...this.netManager.items];
  }

  // ---- what the steering needs

  async ask(id: string, cmd: string, { protocol }: MachineOrders, timeout: number, args?: string): Promise<unknown> {
    if (!isIP(id)) return this.serial.getData(id, cmd, args, timeout, protocol);
    const session = this.netManager.getById(id);
    if (!session) throw new Error(`The machine at ${id} is not connected.`);
    return session.execCmd({ cmd, args, type: 'get', timeout, protocol });
  }

  tell(report: JobReport): void {
    this.viewManager.commonView?.tell('GetProcessTaskInfo', report);
  }

  async reopen(id: string, machine?: string): Promise<boolean> {
    if (!isIP(id)) return this.reopenPort(id);
    if (await this.netManager.reopen(id, machine)) return true;
    throw new Error(`No machine answers at ${id}.`);
  }

  private async reopenPort(path: string): Promise<boolean> {
    if (this.discovery.asksPorts) throw new Error('A search asks there.');
    if (await this.serial.open(path)) return true;
    // What stays open is known, and may only be off.
    if (this.serial.getById(path)) throw new Error(`The machine at ${path} is silent.`);
    return false;
  }

  fallSilent(id: string): void {
    // A network tells by itself. The port stays open: if the machine lives, it would start anew with another opening.
    if (!isIP(id) && !this.serial.isBusy(id)) this.views.disconnect(id, 'The machine has fallen silent.');
  }

  note(id: string, machine?: MachineAtWork): void {
    // Nobody looks for it any more, but it goes on there.
    if (!machine && this.serial.isLeftAtWork(id)) return;
    const { productData } = this.serial.getById(id) ?? {};
    this.atWork.note(id, machine && { ...machine, way: this.netManager.ways.get(id), productData });
  }

  // ---- machines that have gone on since the last run

  /** A board at a cable starts anew when its port is opened: that would end a job, and has to end framing. */
  private findLeftAtCables(): Map<string, ProductData> {
    const left = this.atWork.all.flatMap(([path, { productData, last }]): [string, ProductData][] =>
      productData && hasJob(last) ? [[path, productData]] : [],
    );
    return new Map(left);
  }

  async recallMachines(): Promise<void> {
    await this.serial.findLeftAtWork().catch((error: unknown) => console.error('=> serial ports', error));
    // One that is left alone at its cable may be in the network as well, where it can be looked for.
    for (const [id, { way, ...machine }] of sortBy(this.atWork.all, ([id]) => this.serial.isLeftAtWork(id))) {
      if (way) this.netManager.ways.set(id, way);
      this.steering.recall(id, machine);
      if (this.serial.isLeftAtWork(id)) this.steering.giveUp(id);
    }
  }

  // ---- closing

  /** A job that goes line by line would stand still with its beam on. */
  private rests(id: string): boolean {
    return this.steering.rests(id) && !this.serial.isBusy(id);
  }

  private close(id: string): Promise<void> {
    return isIP(id) ? this.netManager.closeById(id) : this.serial.closeById(id);
  }

  /** Other programs may want the port. A machine at work stays connected, so that it can be stopped. */
  closeUnused(): void {
    for (const id of this.speakers.findUnused(this.open.map(({ connectIdentity }) => connectIdentity)))
      if (this.rests(id)) this.close(id).catch((error: unknown) => console.error('=> unused connection', id, error));
  }

  /** For a page that has done with the machine, or has given up to connect it. */
  async leave(page: RequestContext, id: string, isGivenUp?: boolean): Promise<void> {
    this.speakers.leave(id, page);
    // Another project speaks with it, or it works, and has to be stoppable.
    if (isGivenUp && (this.speakers.isAnyLeft(id) || !this.rests(id))) return;
    // A job goes on, and its list follows it; nobody would stop this.
    await this.steering.endFraming(id);
    await this.close(id);
    if (!isGivenUp) this.steering.giveUp(id);
  }

  async dispose(): Promise<void> {
    this.discovery.stop();
    this.netManager.dispose();
    await this.serial.dispose();
    this.steering.giveUp();
  }
}
