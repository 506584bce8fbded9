import { EventEmitter } from 'node:events';
import { MessageStream } from '../message-stream';
import { type Site, world } from './virtual-network';

/** Stands in for a serial port with a machine behind it. A cable neither waits nor repeats: what gets lost is lost. */
export class VirtualPort extends EventEmitter<{ close: [reason?: Error | null]; error: [Error] }> {
  readonly subject = new MessageStream<string>();
  readonly frames = new MessageStream<Buffer>();
  readonly transfers = new MessageStream<Buffer>();
  private readonly place = world.time.place;
  private readonly net = world.network;
  private stopHearing?: () => void;

  constructor(readonly path: string) {
    super();
  }

  get isOpen(): boolean {
    return this.stopHearing !== undefined;
  }
  get site(): Site | undefined {
    return this.net.sites.find(({ cable }) => cable?.path === this.path);
  }

  open(): Promise<void> {
    const { site, place, net } = this;
    if (this.isOpen) return Promise.resolve();
    return new Promise((resolve, reject) =>
      net.time.at(place, 20, () => {
        if (!site?.cable?.isPlugged) return reject(new Error(`No such port: ${this.path}`));
        site.cable.onOpen();
        this.stopHearing = site.machine.hear(line => this.say(line));
        site.cable.pull = () => this.end(new Error('The cable was pulled.'));
        resolve();
      }),
    );
  }

  private say(line: string): void {
    const { site, net, place } = this;
    if (!site?.isOn || !site.cable?.isPlugged || net.isLost()) return;
    const arrive = () => (place.isAwake ? this.isOpen && this.subject.next(line) : undefined);
    net.time.at(place, 3, arrive);
  }

  write(data: string | Uint8Array): void {
    const { site, net } = this;
    if (!this.isOpen) throw new Error(`The port ${this.path} is not open.`);
    for (const text of data.toString().split('\n').filter(Boolean)) {
      if (net.isLost()) continue;
      net.time.at(net.time.world, 3, () => {
        if (!site?.isOn || !site.cable?.isPlugged) return;
        const answer = site.machine.answer(text);
        if (answer !== undefined) this.say(answer);
      });
    }
  }

  private end(reason?: Error): void {
    if (!this.isOpen) return;
    this.stopHearing!();
    this.stopHearing = undefined;
    this.net.time.at(this.place, 1, () => this.emit('close', reason));
  }

  async close(): Promise<void> {
    this.end();
    await new Promise(done => setTimeout(done, 5));
  }
}
