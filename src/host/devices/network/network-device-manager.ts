import { connectTypeOf, ETH_DEVICE_IP, USB_NET_DEVICE_IPS } from '@/protocol/device-address';
import { DeviceChannel } from '@/protocol/device-channels';
import { parseProductByVersion } from '@/protocol/device-models';
import type { Connection, MachineInfo } from '@/protocol/machine-requests';
import { startChildSpan } from '../../reporting';
import type { RequestContext } from '../../request-server';
import type { MachineViews } from '../machine-views';
import { readModels } from '../model-list';
import { type DeviceInfo, fetchDeviceInfo, fetchSerialNumber } from './fetch-device-info';
import { listInterfaces } from './interfaces';
import { LanListing } from './lan-listing';
import { NetworkDeviceSession } from './network-session';

/** A machine as pages know it; nothing when its version names no known model. */
const getProductData = ({ ip, name, version }: DeviceInfo, models = readModels()): MachineInfo | undefined => {
  const product = parseProductByVersion(version, models);
  const model = models.find(({ extId }) => extId === product);
  if (!model || !product) return undefined;
  const own = { connectIdentity: ip, ip, product, type: connectTypeOf(ip), version };
  return { ...structuredClone(model), ...own, name: String(name || model.name) };
};

/** How a machine is connected. */
export type NetworkWay = [useSocket: boolean, newHeartBeat: boolean, clientId?: string];

/** Machines that answer at an IPv4 address, which is their identity. */
export class NetworkDeviceManager {
  private readonly sessions = new Map<string, NetworkDeviceSession>();
  private readonly opening = new Map<string, Promise<Connection>>();
  /** How each was connected the last time. */
  readonly ways = new Map<string, NetworkWay>();
  private listing: LanListing | undefined;

  constructor(private readonly views: MachineViews) {}

  get items(): Connection[] {
    return [...this.sessions.keys()].map(connectIdentity => ({ connectIdentity }));
  }

  /** Looks through the networks. A new search ends the one before. */
  async list<Id>({ reqId }: { reqId?: Id } = {}, context: RequestContext): Promise<Id | undefined> {
    this.disposeDiscovery();
    const known = new Set<string>();
    const onDiscover = (info: DeviceInfo) => {
      if (known.has(info.ip)) return;
      const device = getProductData(info);
      if (!device) return;
      known.add(info.ip);
      context.send(DeviceChannel.WIFI_DISCOVERY_CALLBACK, device);
    };
    const models = readModels();
    const listing = new LanListing({ probe: (ip, signal) => fetchDeviceInfo(ip, { models, signal }), onDiscover });
    this.listing = listing;
    context.onGone(() => listing.dispose());
    await listing.run();
    return reqId;
  }

  /** Machines on a USB cable that works as a network. */
  async getUsbList(context: RequestContext): Promise<MachineInfo[]> {
    const found: MachineInfo[] = [];
    for (const ip of await this.reachable(USB_NET_DEVICE_IPS)) {
      const device = await this.getInfoByIp(ip);
      if (!device) continue;
      context.send(DeviceChannel.USB_DISCOVERY_CALLBACK, device);
      found.push(device);
    }
    return found;
  }

  async getEthList(): Promise<MachineInfo[]> {
    const devices = (await this.reachable([ETH_DEVICE_IP])).map(ip => this.getInfoByIp(ip));
    return (await Promise.all(devices)).filter(device => device !== undefined);
  }

  async getInfoByIp(ip: string): Promise<MachineInfo | undefined> {
    const isFixed = ip === ETH_DEVICE_IP || USB_NET_DEVICE_IPS.includes(ip);
    if (isFixed && (await this.reachable([ip])).length === 0) return undefined;
    const models = readModels();
    const info = await fetchDeviceInfo(ip, { models });
    return info && getProductData(info, models);
  }

  /** Whoever asks for a connection that is just being opened gets the same one; nothing for one that is open. */
  async setup(ip: string, useSocket: boolean, newHeartBeat: boolean, clientId = '') {
    if (this.sessions.has(ip)) {
      console.log('The socket is already running; no connection initiated.', ip);
      return undefined;
    }
    this.ways.set(ip, [useSocket, newHeartBeat, clientId]);
    const running = this.opening.get(ip) ?? this.openSession(ip, useSocket, newHeartBeat, clientId);
    this.opening.set(ip, running);
    return running.finally(() => this.opening.delete(ip));
  }

  /** Connects it as before. Whether it is there; `machine` is its model and serial number, joined by a colon. */
  async reopen(ip: string, machine?: string): Promise<boolean> {
    const way = this.ways.get(ip);
    // Asking is cheaper than a process for the socket.
    if (!way || !(await this.getInfoByIp(ip))) return false;
    // Another one may have got its address.
    const number = machine && (await fetchSerialNumber(ip));
    if (number && !machine.endsWith(`:${number}`)) return false;
    await this.setup(ip, ...way);
    return true;
  }

  getById(ip: string): NetworkDeviceSession | undefined {
    return this.sessions.get(ip);
  }

  async closeById(ip: string): Promise<void> {
    await this.opening.get(ip)?.catch(() => {});
    await this.sessions.get(ip)?.close();
  }

  dispose(): void {
    for (const session of this.sessions.values()) session.destroy();
    this.disposeDiscovery();
  }

  disposeDiscovery(): void {
    this.listing?.dispose();
    this.listing = undefined;
  }

  private async openSession(ip: string, useSocket: boolean, newHeartBeat: boolean, clientId: string) {
    const attributes = { id: ip, useSocket, newHeartBeat };
    const span = startChildSpan({ name: 'app:main:connect:socket', attributes });
    try {
      const session = new NetworkDeviceSession(ip, this.views, clientId);
      await session.setup(useSocket, newHeartBeat);
      this.sessions.set(ip, session);
      session.once('close', () => this.sessions.delete(ip));
      return { connectIdentity: ip };
    } catch (error) {
      console.error('=> socket setup error', ip, error);
      throw error;
    } finally {
      span.end();
    }
  }

  /** Fixed addresses belong to strangers on the internet unless a cable connects us with them. */
  private async reachable(addresses: readonly string[]): Promise<string[]> {
    const own = (await listInterfaces()).map(({ ip4 }) => ip4.split('.', 2).join('.'));
    return addresses.filter(ip => own.includes(ip.split('.', 2).join('.')));
  }
}
