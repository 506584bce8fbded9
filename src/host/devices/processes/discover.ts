/** The process that looks for machines on behalf of one page. */
import { ETH_DEVICE_IP, USB_NET_DEVICE_IPS } from '@/protocol/device-address';
import type { DeviceModel } from '@/protocol/device-models';
import type { DiscoveryRequest } from '@/protocol/machine-requests';
import { fetchDeviceInfo, type DeviceInfo } from '../network/fetch-device-info';
import { listInterfaces } from '../network/interfaces';
import { discoverLocalNet } from '../network/discover-local-net';
import { discoverSerialPorts, releasePort } from '../serial/probe-port';
import { ChildProcess } from './child-process';

export interface DiscoverRequest extends DiscoveryRequest {
  models: readonly DeviceModel[];
  /** Serial ports that are in use. */
  held: readonly string[];
}

/** What was found, timed, and of which kind. */
const identifyAs = async (ip: string, type: string, models: readonly DeviceModel[]) => {
  const start = performance.now();
  const info = await fetchDeviceInfo(ip, { models });
  return info && { ...info, type, time: Math.round(performance.now() - start) };
};

/** A machine on a USB cable sits in a network with this computer alone. */
const discoverUsbNet = async (models: readonly DeviceModel[]) => {
  const interfaces = await listInterfaces();
  const networkOf = (ip: string) => ip.slice(0, ip.lastIndexOf('.') + 1);
  return USB_NET_DEVICE_IPS.filter(ip => interfaces.some(({ ip4 }) => ip4.startsWith(networkOf(ip)))).map(ip =>
    identifyAs(ip, 'usbNet', models),
  );
};

const tell = (eventKey: string) => (info: Partial<DeviceInfo> | undefined) => {
  if (info?.version) child.send({ eventKey, info });
  return info;
};

const child = new ChildProcess({
  usb: async ({ eventKey, held, models }: DiscoverRequest) => {
    const onFound = tell(eventKey);
    const [overNetwork, overSerial] = await Promise.all([
      discoverUsbNet(models).then(found => Promise.all(found.map(one => one.then(onFound)))),
      discoverSerialPorts(held, onFound),
    ]);
    return [...overNetwork.filter(Boolean), ...overSerial];
  },
  release: ({ path }: { path: string }) => releasePort(path),
  localNet: ({ eventKey, models }: DiscoverRequest) => discoverLocalNet(models, tell(eventKey)),
  eth: async ({ eventKey, models }: DiscoverRequest) => {
    const interfaces = await listInterfaces();
    if (!interfaces.some(({ ip4 }) => ip4.startsWith('169.254.'))) throw new Error('ETH net not found.');
    const found = tell(eventKey)(await identifyAs(ETH_DEVICE_IP, 'eth', models));
    return found ? [found] : [];
  },
});
