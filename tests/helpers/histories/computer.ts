import { registerDevices } from '@/host/devices';
import { world } from '@/host/devices/testing/virtual-network';
import { Place } from '@/host/devices/testing/virtual-time';
import { type RequestContext, RequestServer } from '@/host/request-server';
import { ProcessingTaskManager } from '@/pages/tabbar/tasks/processing-task-manager';
import { SHELL_CHANNELS } from '@/protocol/channels';
import { DeviceChannel } from '@/protocol/device-channels';
import type { OrderName } from '@/protocol/machine-orders';
import type { TaskRecord } from '@/protocol/tasks';
import type { Bench } from './bench';
import type { Page } from './page';
import { noted, story } from './story';

/* eslint-disable @typescript-eslint/no-explicit-any */

const { tell } = story;

/** A computer with the application: its host, its list of jobs and the pages of its projects. */
export class Computer {
  host!: Place;
  tabBar!: Place;
  list!: ProcessingTaskManager;
  pages: Page[] = [];
  isRunning = false;
  hasCrashed = false;
  startedAt = 0;
  wokeAt = -Infinity;
  /** Somebody has disconnected them here: what they do is left to them. */
  readonly leftAlone = new Set<Bench>();
  /** What lies on its disk. */
  readonly atWork = new Map<string, unknown>();
  readonly used: Record<string, any> = {};
  records: TaskRecord[] = [];
  private ipc!: RequestServer;
  private quit: () => unknown = () => {};

  constructor(
    readonly name: string,
    readonly isNear: boolean,
  ) {}

  async start(): Promise<void> {
    const { time, owners } = world;
    this.startedAt = time.now;
    this.host = new Place(this.name);
    this.tabBar = new Place(this.name);
    owners.set(this.host, this).set(this.tabBar, this);
    this.ipc = new RequestServer();
    await time.within(this.tabBar, () => (this.list = new ProcessingTaskManager()));
    await time.within(this.host, () => {
      const viewManager = {
        commonView: { tell: (_: string, report: any) => this.tellList(report) },
        setToAllProjectViewWebContent: (message: any) => {
          const copy = structuredClone(message);
          for (const page of this.pages) world.time.at(page.place, 1, () => page.hear(copy));
        },
      };
      this.quit = registerDevices({ ipc: this.ipc, winManager: { viewManager } as never });
      void this.ipc.handleMessage({} as never, SHELL_CHANNELS.MAIN_WINDOW_LOADED, []);
    });
    this.isRunning = true;
  }

  tellList(record: any): void {
    const copy = structuredClone(record);
    world.time.at(this.tabBar, 2, () => this.list.receiveProcessInfo(copy));
  }

  get places(): Place[] {
    return [this.host, this.tabBar, ...this.pages.map(({ place }) => place)];
  }

  async end(isCrash: boolean): Promise<void> {
    const { time, network } = world;
    tell(`${this.name} ${isCrash ? 'crashes' : 'quits'}`);
    for (const bench of story.benches) bench.forget(this);
    if (isCrash) for (const page of this.pages) page.noteGone();
    else {
      for (const page of [...this.pages]) await page.leave();
      await time.within(this.host, () => void Promise.resolve(this.quit()).catch(() => {}));
      await time.pass(3000);
    }
    Object.assign(this, { isRunning: false, hasCrashed: isCrash });
    for (const place of this.places) time.end(place);
    network.leave(this.host);
    this.pages = [];
  }

  /** Whether its host has a connection to this port or address. */
  holds(id: string): boolean {
    const { syncChannels } = this.ipc as unknown as { syncChannels: Map<string, () => { connectIdentity: string }[]> };
    return syncChannels.get(DeviceChannel.GET_CONNECT_INFO)!().some(({ connectIdentity }) => connectIdentity === id);
  }
  isConnected({ address, cable }: Bench): boolean {
    return this.holds(address) || (cable !== undefined && this.holds(cable.path));
  }
  /** Whether there is a way. A port is opened for nobody who hasn't asked: its board would start anew. */
  canReach(bench: Bench): boolean {
    const isByCable = this.isNear && bench.cable?.isPlugged && this.host.isAwake && this.holds(bench.cable.path);
    // Whoever has come by cable may not know the machine's address.
    const isByNetwork = world.network.leads(this.host, bench.address) && (!bench.cable || this.holds(bench.address));
    return this.isRunning && bench.isOn && (isByCable || isByNetwork);
  }

  ask(from: Place, context: RequestContext, channel: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) =>
      world.time.at(this.host, 1, () =>
        this.ipc.handle(context, channel, structuredClone(args)).then(
          answer => world.time.at(from, 1, () => resolve(answer)),
          error => world.time.at(from, 1, () => reject(error)),
        ),
      ),
    );
  }

  /** As the list of jobs does: straight to the machine, unless only pages know it by now. */
  async order({ id, isTjTask, projectId }: TaskRecord, name: Exclude<OrderName, 'frame' | 'start'>): Promise<void> {
    if (await this.ask(this.tabBar, {} as never, DeviceChannel.ORDER_MACHINE, [{ taskId: id }, name])) return;
    for (const page of this.pages)
      for (const [bench, ext] of page.exts as Map<Bench, any>) {
        if (isTjTask ? !bench.isPrinter : page.id !== projectId || ext.deviceInfo.taskId !== id) continue;
        const orders = {
          pause: () => ext.pauseProcessing(id),
          resume: () => (isTjTask ? ext.startProcessing(id) : ext.continueProcess()),
          stop: () => (isTjTask ? ext.cancelTjProcessing(id) : ext.cancelProcessing()),
        };
        world.time.at(page.place, 2, () => void noted(orders[name](), `${page.id} ${name}`));
      }
  }
}
