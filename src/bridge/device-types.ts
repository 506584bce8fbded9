import type { ContentQuery, ContentUpdate, PackageFile, PackageInstallation } from '@/protocol/content-updates';
import type { MachineOrders, OrderName, OrderTarget } from '@/protocol/machine-orders';
import type { CommandProtocol, Connection, MachineInfo, SerialPortInfo, UsedDevice } from '@/protocol/machine-requests';

export type { Connection, MachineInfo } from '@/protocol/machine-requests';

/** Machines as a page sees them. An IPv4 address names a network machine, anything else a serial port. */

export interface SerialApiEntry {
  name: string;
  cmd: string | string[] | ((arg: any) => string);
  type: 'get' | 'set';
  protocol?: CommandProtocol;
  options?: {
    dataTransform?: (result: any) => any;
    paramsTransform?: (params: any) => any;
    /** In ms; 1000 when absent. */
    timeout?: number;
  };
}

/** One operation of a network machine, over HTTP or, with `cmd`, over its socket. */
export interface RequestSettings {
  name: string;
  url?: string;
  /** HTTP method, "get" when absent. */
  type?: string;
  /** 8080 when absent. */
  port?: number;
  params?: Record<string, unknown>;
  data?: any;
  list?: Record<string, any>[];
  cmd?: string | string[] | ((arg: any) => string | string[]);
  protocol?: CommandProtocol;
  options?: { dataTransform?: (result: any) => any; [key: string]: any };
  transformResult?: (result: any) => any;
  [key: string]: any;
}

export type DeviceApiEntry = SerialApiEntry | RequestSettings;
export type DeviceApis = Record<string, (...args: any[]) => Promise<any>>;

export interface SerialUploadOptions {
  onProgress?: (fraction: number) => void;
  onCancel?: (cancel: () => void) => void;
  [key: string]: unknown;
}

export interface FirmwareDownload {
  url: string | Record<string, string>;
  /** As the service tells them, under the names of the addresses. Without one nothing is fetched. */
  md5: string | Record<string, string>;
  onDownloadProgress?: (progress: { loaded: number; total: number; index?: number; count?: number }) => void;
}

export interface FirmwareUpdate {
  connectIdentity: string;
  onUploadProgress?: (progress: any) => void;
  [key: string]: unknown;
}

export interface MachineHandle extends Connection {
  apis: DeviceApis;
}

export interface SerialMachine extends MachineHandle {
  getData(...args: unknown[]): Promise<any>;
  setData(...args: unknown[]): Promise<any>;
  stopReadGcodeFile(): Promise<any>;
  close(): Promise<any>;
  uploadFile(options: SerialUploadOptions): Promise<any>;
  downloadFirmware(options: FirmwareDownload): Promise<string | Record<string, string>>;
  updateFirmware(options: FirmwareUpdate): Promise<any>;
}

export interface SerialService {
  /** All ports when given false, else the machines behind them. */
  list(filter?: boolean): Promise<MachineInfo[] | SerialPortInfo[]>;
  getInfo(port: string, isUnasked?: boolean): Promise<MachineInfo | undefined>;
  downloadFirmware(options: FirmwareDownload): Promise<string | Record<string, string>>;
  updateFirmware(options: FirmwareUpdate): Promise<any>;
  updateFirmwareByUsb(options: Connection): Promise<any>;
  getById(port: string, entries: SerialApiEntry[]): Promise<SerialMachine>;
  getUsingConnectById(port: string): Connection | undefined;
}

export interface DiscoveryOptions {
  tabId?: string | number;
  callback: (device: MachineInfo) => void;
  reqId?: string | number;
}

export interface NetService {
  list(options: DiscoveryOptions & { useGateway?: boolean }): Promise<string | number | undefined>;
  getById(ip: string, entries: RequestSettings[], useSocket?: boolean, newHeartBeat?: boolean): Promise<MachineHandle>;
  getUsingConnectById(ip: string): Connection | undefined;
  getInfoByIp(ip: string): Promise<MachineInfo | undefined>;
  usbList(tabId?: string | number): Promise<MachineInfo[]>;
  ethList(): Promise<MachineInfo[]>;
  stopDiscovery(): Promise<void>;
}

export interface DeviceService {
  /** `isUnasked`: by itself, not for a user who wants the machine. */
  getConnectInfo(id: string, isUnasked?: boolean): Promise<MachineInfo | undefined>;
  getById(
    id: string,
    entries: DeviceApiEntry[],
    useSocket?: boolean,
    newHeartBeat?: boolean,
  ): Promise<MachineHandle | SerialMachine>;
  getUsingConnectById(id: string): Connection | undefined;
  usbList(options: DiscoveryOptions): Promise<string | number | undefined>;
  ethList(): Promise<MachineInfo[]>;
  /** What this page has `isGivenUp` to connect stays open for others. */
  closeConnect(id: string, isGivenUp?: boolean): Promise<void>;
  entrust(connectIdentity: string, orders: MachineOrders): Promise<void>;
  /** False when the host can't do it. */
  order(target: OrderTarget, name: OrderName): Promise<boolean>;
  getConnectList(): Connection[];
  getUsedDevices(): Promise<Record<string, UsedDevice>>;
  checkUpdateConfig(query: ContentQuery): Promise<boolean>;
  downloadExt(file: PackageFile): Promise<string>;
  checkExtShouldUpdate(query: ContentQuery & { extId: string }): Promise<ContentUpdate>;
  getBuildInExtVersion(extId: string): Promise<string>;
  getExtShouldDownload(): string[];
  updateExt(request: PackageInstallation): Promise<void>;
  cancelRequest(key: string): void;
  serial: SerialService;
  net: NetService;
}

export interface UploadGcodeOptions {
  url: string;
  path: string;
  isFullPath?: boolean;
  onProgress?: (fraction: number) => void;
  onCancel?: (cancel: () => void) => void;
  headCode?: string;
  tailCode?: string;
  content?: string;
  /** "stream" when absent; "text" becomes "stream" above 500 MiB. */
  mode?: 'text' | 'stream' | 'formData';
}
