/** What pages ask the host about machines, and how it describes them. */
import type { DeviceModel } from './device-models';
import type { CONNECT_TYPE } from './processing';

export interface Connection {
  /** An IPv4 address, or the path of a serial port. */
  connectIdentity: string;
}

/** A machine that has answered, with what is known of its model. */
export interface MachineInfo extends Connection, Partial<DeviceModel> {
  type: CONNECT_TYPE;
  version?: string;
  /** Of machines in a network. */
  ip?: string;
  /** Of machines at a cable: the port. */
  id?: string;
  port?: string;
}

/** A serial port of this computer, whoever is at its other end. */
export interface SerialPortInfo {
  path: string;
  vendorId?: string;
  productId?: string;
  serialNumber?: string;
}

/** Looks through the networks. Answered with `reqId` at the end. */
export interface SearchRequest {
  tabId?: string | number;
  useGateway?: boolean;
  reqId?: string | number;
}

export interface OpenRequest extends Connection {
  useSocket: boolean;
  newHeartBeat: boolean;
  clientId?: string;
}

/** An operation of an open port, by its name. */
export interface PortCall extends Connection {
  apiName: string;
  /** Arguments, or one record. */
  params?: unknown;
}

/** How an operation of a machine is sent: as a line, in a frame, or as the bytes of `prefix` alone. */
export interface CommandProtocol {
  type?: 'plain' | 'f0f7' | 'boot' | (string & {});
  prefix?: number[];
}

/** A line for the socket to one machine. */
export interface SocketLine {
  ip: string;
  cmd?: string;
  args?: unknown;
  /** `type`: "get" waits for an answer; `timeout`. */
  options?: Record<string, unknown>;
  protocol?: CommandProtocol;
}

export interface DiscoveryRequest {
  type: 'usb' | 'localNet' | 'eth';
  /** Machines that are found on the way are told on the channel of this name. */
  eventKey: string;
  /** Nobody has asked for it: it leaves a search alone that a user waits for. */
  isUnasked?: boolean;
}

/** A machine that was connected in former versions. */
export interface UsedDevice {
  extId?: string;
  type?: string;
  connectIdentity?: string;
  connectList?: { type: string; id: string }[];
  shouldShowGuide?: unknown;
}
