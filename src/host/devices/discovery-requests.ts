import { findDiscoveredModel } from '@/protocol/device-models';
import type { DiscoveryRequest } from '@/protocol/machine-requests';
import type { RequestContext } from '../request-server';
import { readModels } from './model-list';
import type { DiscoverRequest } from './processes/discover';
import { ProcessBasic } from './processes/process-basic';
import type { SerialDeviceManager } from './serial/serial-device-manager';

interface Finding {
  eventKey: string;
  info: { name?: string; version?: unknown };
}

const KINDS = ['usb', 'localNet', 'eth'];
/** A serial board needs a moment, a network machine answers within the last greeting. */
const LIMIT = 60_000;
const RELEASE_LIMIT = 2000;

class DiscoverProcessClient extends ProcessBasic {
  constructor() {
    super('discover');
  }

  async discover(request: DiscoverRequest): Promise<unknown[]> {
    return (await this.request<unknown[] | undefined>(request, LIMIT)) ?? [];
  }
}

/** Searches on behalf of pages, one at a time: a new one ends the one before. */
export class DiscoveryRequests {
  private running: { client: DiscoverProcessClient; type: DiscoveryRequest['type'] } | undefined;

  constructor(private readonly serial: SerialDeviceManager) {}

  async discover(
    context: RequestContext,
    { type, eventKey, isUnasked }: DiscoveryRequest,
  ): Promise<unknown[] | undefined> {
    if (isUnasked && this.running) return undefined;
    this.stop();
    if (!KINDS.includes(type)) return void console.log('=> Discover type not found.', type);
    const models = readModels();
    const client = new DiscoverProcessClient();
    this.running = { client, type };
    client.on('message', ({ eventKey: key, info }: Finding) => {
      const model = key === eventKey && findDiscoveredModel(info?.version, models);
      if (model) context.send(eventKey, { ...model, ...info, name: info.name || model.name });
    });
    const isStopped = () => this.running?.client !== client;
    context.onGone(() => isStopped() || this.stop());
    try {
      // Ports in use can't be asked by another process.
      const telling = type === 'usb' ? this.tellHeldPorts(context, eventKey) : Promise.resolve();
      const hasTold = telling.catch((error: unknown) => console.error('=> held ports', error));
      const found = await client.discover({ type, eventKey, models, held: this.serial.heldPaths });
      // The page hears no more once this has ended, and a machine that is off keeps those behind it waiting.
      await hasTold;
      return found;
    } catch (error) {
      if (!isStopped()) throw error;
      console.log('=> Discover ended early.', type);
      return undefined;
    } finally {
      if (!isStopped()) this.stop();
    }
  }

  /** Takes a port out of the running search. */
  async release(path: string): Promise<void> {
    await this.running?.client.request({ type: 'release', path }, RELEASE_LIMIT).catch(() => {});
  }

  /** Whoever opened one now would take it from the search. */
  get asksPorts(): boolean {
    return this.running?.type === 'usb';
  }

  stop(): void {
    this.running?.client.destroy();
    this.running = undefined;
  }

  private async tellHeldPorts(context: RequestContext, eventKey: string): Promise<void> {
    for (const { connectIdentity: id } of this.serial.items) {
      const product = this.serial.getById(id)?.productData;
      if (!product) continue;
      // Its name may have changed; in the middle of a job it isn't asked.
      const name = this.serial.isBusy(id) ? undefined : await this.serial.getData(id, 'M100').catch(() => undefined);
      if (name) product.name = name as string;
      context.send(eventKey, { ...product, id, type: 'serial' });
    }
    for (const machine of await this.serial.findLeftAtWork()) context.send(eventKey, { ...machine, type: 'serial' });
  }
}
