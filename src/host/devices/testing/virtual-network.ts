import { EventEmitter } from 'node:events';
import type { SimulatedMachine } from '../../../../simulator/machine/machine';
import type { Place, VirtualTime } from './virtual-time';

const CONNECTING = 0;
const OPEN = 1;
const CLOSED = 3;
/** How a socket ends that nobody has closed properly. */
const TORN = 1006;

/** A machine in the network. */
export interface Site {
  machine: SimulatedMachine;
  address: string;
  isOn: boolean;
  /** A machine that was switched off knows nothing of former connections. */
  starts: number;
  /** To one computer. */
  cable?: { path: string; isPlugged: boolean; onOpen(): void; pull?(): void };
  /** A file has arrived. */
  take(name: string, path: string): void;
}
export const machineOfSite = ({ machine: { facts } }: Site) => ({ version: facts.version, name: facts.name });

/** Whatever goes one way of a connection arrives in its order, and waits while there is no way. */
class Stream {
  private readonly waiting: (() => void)[] = [];
  private isUnderWay = false;

  constructor(
    private readonly network: VirtualNetwork,
    private readonly from: Place,
    private readonly to: string,
    private readonly receiver: Place,
  ) {
    network.streams.add(this);
  }

  send(arrive: () => void): void {
    this.waiting.push(arrive);
    this.goOn();
  }
  drop(): void {
    this.waiting.length = 0;
  }
  goOn(): void {
    const { network, from, to, receiver } = this;
    if (this.isUnderWay || this.waiting.length === 0 || !network.leads(from, to)) return;
    this.isUnderWay = true;
    network.time.at(receiver, network.delay(), () => {
      this.isUnderWay = false;
      if (network.leads(from, to)) this.waiting.shift()?.();
      this.goOn();
    });
  }
  end(): void {
    this.network.streams.delete(this);
  }
}

/** Connects computers with machines, unless it is cut. */
export class VirtualNetwork {
  readonly sites: Site[] = [];
  readonly streams = new Set<Stream>();
  readonly sockets = new Set<VirtualSocket>();
  private readonly cut = new Set<string>();
  delay = () => 2;
  /** Whether a line on a cable gets lost. */
  isLost = () => false;

  constructor(readonly time: VirtualTime) {}

  siteAt(address: string): Site | undefined {
    return this.sites.find(site => site.address === address && site.isOn);
  }

  leads(from: Place, address: string): boolean {
    return (
      !this.cut.has(`${from.name} ${address}`) &&
      !this.cut.has(from.name) &&
      from.isAwake &&
      Boolean(this.siteAt(address))
    );
  }

  /** Between a computer and one machine, or all. */
  setCut(from: Place, isCut: boolean, address = ''): void {
    this.cut[isCut ? 'add' : 'delete'](`${from.name} ${address}`.trim());
    if (!isCut) this.goOn();
  }
  goOn(): void {
    for (const stream of this.streams) stream.goOn();
  }

  /** The system closes what a program leaves open, and still delivers what it has said. */
  leave(place: Place): void {
    for (const socket of [...this.sockets]) if (socket.place === place) socket.abandon();
  }

  /** One question and its answer, or nothing. */
  ask<Answer>(address: string, answer: (site: Site) => Answer, limit: number): Promise<Answer | undefined> {
    const { time } = this;
    const { place } = time;
    return new Promise(resolve => {
      const later = (delay: number, run: () => void) => time.at(place, delay, run);
      if (!this.leads(place, address)) return later(limit, () => resolve(undefined));
      later(2 * this.delay(), () => {
        const site = this.leads(place, address) ? this.siteAt(address) : undefined;
        if (site) resolve(answer(site));
        else later(limit, () => resolve(undefined));
      });
    });
  }
}

/** What the code that runs now finds around it. */
export const world = {
  time: undefined as unknown as VirtualTime,
  network: undefined as unknown as VirtualNetwork,
  owners: new Map<Place, unknown>(),
  /** The page or the computer to which it belongs. */
  // Tests know which of them it is.
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  here: (): any => world.owners.get(world.time.place),
};

/** Stands in for a WebSocket to a machine. */
export class VirtualSocket extends EventEmitter {
  static readonly OPEN = OPEN;
  static readonly CLOSED = CLOSED;
  readyState = CONNECTING;
  readonly place = world.time.place;
  private readonly net = world.network;
  private readonly there: Stream;
  private readonly back: Stream;
  private stopHearing = () => {};
  private site?: Site;
  /** Of the machine, when it was connected. */
  private starts = 0;

  constructor(url: string) {
    super();
    const { net, place } = this;
    const { hostname: address } = new URL(url);
    this.there = new Stream(net, place, address, net.time.world);
    this.back = new Stream(net, place, address, place);
    net.sockets.add(this);
    this.there.send(() => this.accept(net.siteAt(address)!));
  }

  send(data: string | Uint8Array): void {
    const text = data.toString().trim();
    this.there.send(() => this.hear(text));
  }

  close(): void {
    this.there.send(() => this.endThere());
  }

  terminate(): void {
    if (this.readyState === CLOSED) return;
    this.readyState = CLOSED;
    this.there.send(() => this.endThere());
    this.back.drop();
    this.back.end();
    this.net.time.at(this.place, 1, () => this.emit('close', TORN, Buffer.from('')));
  }

  /** Its program has ended. */
  abandon(): void {
    this.removeAllListeners();
    this.terminate();
  }

  private accept(site: Site): void {
    this.site = site;
    this.starts = site.starts;
    site.machine.openings++;
    this.stopHearing = site.machine.hear(line => this.say(line));
    this.back.send(() => {
      if (this.readyState !== CONNECTING) return;
      this.readyState = OPEN;
      this.emit('upgrade', { socket: { resetAndDestroy: () => this.reset() } });
      this.emit('open');
    });
  }

  private hear(text: string): void {
    const { site } = this;
    if (!site || site.starts !== this.starts) return this.tearThere();
    if (text === 'ping') return this.say('0000000000pong');
    const answer = site.machine.answer(text);
    if (answer !== undefined) this.say(answer);
  }

  private say(line: string): void {
    this.back.send(() => this.readyState === OPEN && this.emit('message', Buffer.from(line), false));
  }

  private endThere(): void {
    this.stopHearing();
    this.there.end();
    this.net.sockets.delete(this);
  }

  private tearThere(): void {
    this.stopHearing();
    this.there.drop();
    this.back.send(() => this.terminate());
  }

  /** What hasn't arrived never does. */
  private reset(): void {
    // One that is closed already is the system's affair.
    if (this.readyState !== CLOSED) this.there.drop();
  }
}
