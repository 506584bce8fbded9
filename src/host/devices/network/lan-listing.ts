import { setMaxListeners } from 'node:events';
import { USB_NET_DEVICE_IPS } from '@/protocol/device-address';
import { ProcessBasic } from '../processes/process-basic';
import { TaskQueue } from '../task-queue';
import type { GreetingAnswer } from './multicast-discoverer';
import { type DeviceInfo, MACHINE_PORT } from './fetch-device-info';
import { answersOnPort, buildSweepList } from './ports';

const PROBES_AT_ONCE = 50;
const REACH_LIMIT = 1000;
const LISTING_LIMIT = 5 * 60 * 1000;

/** The host's end of the process that greets machines and hears them. */
class DiscoveryProcessClient extends ProcessBasic {
  constructor() {
    super('discovery');
  }

  ip(): Promise<string[]> {
    return this.request({ type: 'discoveryIp' }, 5000);
  }

  async list(hear: (answer: GreetingAnswer) => void): Promise<void> {
    const onMessage = ({ type, data }: { type: string; data: GreetingAnswer }) => type === 'listReceiver' && hear(data);
    this.on('message', onMessage);
    try {
      await this.request({ type: 'discoveryList' }, 10_000);
    } finally {
      this.off('message', onMessage);
    }
  }

  async dispose(): Promise<void> {
    await this.request({ type: 'discoveryDispose' }, 1000);
  }
}

export interface ListingOptions {
  /** Asks an address who is there. */
  probe(ip: string, signal: AbortSignal): Promise<DeviceInfo | undefined>;
  onDiscover(info: DeviceInfo): void;
}

/** One search through the networks of this computer: machines are greeted, and every address is looked at. */
export class LanListing {
  private readonly abort = new AbortController();
  private readonly queue = new TaskQueue(PROBES_AT_ONCE);
  private readonly asked = new Set<string>();
  private readonly discoveryHelper = new DiscoveryProcessClient();

  constructor(private readonly options: ListingOptions) {
    // All addresses are looked at together.
    setMaxListeners(0, this.abort.signal);
  }

  /** Resolves when everything has been looked at, or when the search was ended. */
  async run(): Promise<void> {
    try {
      const addresses = await this.discoveryHelper.ip();
      const sweep = this.sweep(addresses);
      this.queue.push(() => this.greet());
      await this.withinLimit(Promise.all([sweep, this.queue.whenDrained()]).then(() => this.queue.whenDrained()));
    } catch (error) {
      if (!this.abort.signal.aborted) throw error;
    } finally {
      this.dispose();
    }
  }

  /** Ends the search at once. */
  dispose(): void {
    this.abort.abort();
    this.queue.kill();
    this.discoveryHelper.destroy();
  }

  private async greet(): Promise<void> {
    await this.discoveryHelper.list(({ ip, name = '', version }) => {
      if (USB_NET_DEVICE_IPS.includes(ip)) return;
      if (version !== undefined) this.options.onDiscover({ ip, version, name });
      else if (!this.asked.has(ip)) this.queue.unshift(this.probeTask(ip));
    });
    await this.discoveryHelper.dispose();
  }

  private async sweep(addresses: string[]): Promise<void> {
    const { signal } = this.abort;
    const look = async (ip: string) => {
      if (await answersOnPort(ip, MACHINE_PORT, REACH_LIMIT, signal)) this.queue.push(this.probeTask(ip));
    };
    await Promise.all(buildSweepList(addresses, USB_NET_DEVICE_IPS).map(look));
  }

  private probeTask(ip: string): () => Promise<void> {
    return async () => {
      if (this.asked.has(ip)) return;
      this.asked.add(ip);
      const { signal } = this.abort;
      const info = await this.options.probe(ip, signal);
      if (info && !signal.aborted) this.options.onDiscover(info);
    };
  }

  private async withinLimit(work: Promise<void>): Promise<void> {
    const ended = new Promise<void>(resolve => this.abort.signal.addEventListener('abort', () => resolve()));
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error('DiscoverWifiQueue drain timeout')), LISTING_LIMIT);
    });
    await Promise.race([work, ended, late]).finally(() => clearTimeout(timer));
  }
}
