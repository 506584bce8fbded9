import { createSocket } from 'node:dgram';
import { networkInterfaces } from 'node:os';

export interface NetworkInterface {
  iface: string;
  ip4: string;
  /** The way to the internet. */
  default: boolean;
}

/** For development and tests: the only address from which machines are looked for. */
const developerAddress = (): string | undefined => process.env.LOOMWORK_DISCOVERY_ADDRESS;

/** The system names the address from which it would send; nothing goes out for that. */
const defaultAddress = (): Promise<string | undefined> =>
  new Promise(resolve => {
    const socket = createSocket('udp4');
    const end = (address?: string) => {
      socket.close();
      resolve(address);
    };
    socket.once('error', () => end());
    socket.connect(53, '192.0.2.1', () => end(socket.address().address));
  });

/** This computer's connections to networks. */
export const listInterfaces = async (): Promise<NetworkInterface[]> => {
  const own = developerAddress();
  if (own) return [{ iface: 'developer', ip4: own, default: true }];
  const main = await defaultAddress();
  return Object.entries(networkInterfaces()).flatMap(([iface, addresses = []]) =>
    addresses
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address }) => ({ iface, ip4: address, default: address === main })),
  );
};

/** Addresses from which machines may be seen, those of real networks before virtual ones. */
export const getLocalExternalIp = async (): Promise<string[]> => {
  const isLikely = ({ iface }: NetworkInterface) => /wlan|^en/i.test(iface);
  const interfaces = await listInterfaces();
  return [...interfaces.filter(isLikely).reverse(), ...interfaces.filter(one => !isLikely(one))].map(({ ip4 }) => ip4);
};
