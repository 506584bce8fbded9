import { CONNECT_TYPE } from '@/protocol/processing';

/** A machine that a search has found. */
export interface FoundMachine {
  id?: string;
  connectIdentity: string;
  extId?: string;
  name?: string;
  ip?: string;
  type: CONNECT_TYPE;
  version?: string;
  [field: string]: unknown;
}

export interface PaneProps {
  allConnectList: string[];
  loadingIds: string[];
}

const { ETH, WIFI, SERIAL, USB } = CONNECT_TYPE;
/** How each kind of search reaches a machine. */
const TYPES: Record<string, CONNECT_TYPE> = {
  eth: ETH,
  localNet: WIFI,
  serial: SERIAL,
  SERIAL,
  usb: USB,
  usbNet: USB,
  udp: WIFI,
  http: WIFI,
};

export function toFoundMachine(report: Record<string, any>): FoundMachine {
  const connectIdentity: string = report.id ?? report.ip ?? report.connectIdentity;
  return { ...report, connectIdentity, type: TYPES[report.type] ?? report.type ?? WIFI };
}

export const isSame = (one: FoundMachine, other: FoundMachine): boolean =>
  one.connectIdentity === other.connectIdentity ||
  Boolean((one.ip && one.ip === other.ip) || (one.id && one.id === other.id));
