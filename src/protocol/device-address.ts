import { CONNECT_TYPE } from './processing';

const part = '(?:25[0-5]|2[0-4]\\d|1\\d\\d|\\d\\d?)';
const address = new RegExp(`^${part}(?:\\.${part}){3}$`);

/** Whether a machine's identity is an IPv4 address; anything else names a serial port. */
export const isIP = (text: unknown): text is string => typeof text === 'string' && address.test(text);

/** Where machines answer that a USB cable connects as a network. */
export const USB_NET_DEVICE_IPS: readonly string[] = ['201.234.3.1', '201.234.4.1', '172.25.3.1', '172.25.4.1'];

/** Where a machine answers that a network cable connects without a router. */
export const ETH_DEVICE_IP = '169.254.2.1';

export const connectTypeOf = (ip: string): CONNECT_TYPE => {
  if (ip === ETH_DEVICE_IP) return CONNECT_TYPE.ETH;
  return USB_NET_DEVICE_IPS.includes(ip) ? CONNECT_TYPE.USB : CONNECT_TYPE.WIFI;
};
