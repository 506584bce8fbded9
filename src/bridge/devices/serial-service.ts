import { DeviceChannel } from '@/protocol/device-channels';
import type {
  Connection,
  FirmwareDownload,
  FirmwareUpdate,
  SerialApiEntry,
  SerialMachine,
  SerialService,
  SerialUploadOptions,
} from '../device-types';
import { nameOf } from '../files/file-helper';
import { host, withTicket } from '../host-operations';
import { log } from '../logger';
import { dataPath } from '../paths';
import { invoke, off, on, sendSync, type HostListener } from '../transport';

const COMMAND_TIMEOUT = 1000;

const callPort = (connectIdentity: string, apiName: string, params?: unknown) =>
  invoke(DeviceChannel.PORT_API_CALL, { connectIdentity, apiName, params });

/** Hears a channel for the length of a call. */
const whileListening = async <T>(channel: string, listener: HostListener, run: () => Promise<T>): Promise<T> => {
  on(channel, listener);
  try {
    return await run();
  } finally {
    off(channel, listener);
  }
};

const operationOf =
  (connectIdentity: string, { name, cmd, type, protocol = {}, options = {} }: SerialApiEntry) =>
  async (...args: any[]) => {
    const { dataTransform, paramsTransform, timeout = COMMAND_TIMEOUT } = options;
    const apiName = type === 'get' ? 'getData' : 'setData';
    const start = performance.now();
    const send = (command: string, params: unknown = []) =>
      callPort(connectIdentity, apiName, [command, params, timeout, protocol]);

    let result: unknown;
    if (Array.isArray(cmd)) result = await Promise.all(cmd.map(command => send(command, args)));
    else {
      const [command, given] = typeof cmd === 'function' ? [cmd(args[0]), args[1]] : [cmd, args];
      result = await send(command, paramsTransform ? paramsTransform(given) : given);
    }
    log.info(`=> ${name}`, `${Math.round(performance.now() - start)}ms`);
    return dataTransform ? dataTransform(result) : result;
  };

const uploadFile = (connectIdentity: string, { onProgress, onCancel, ...rest }: SerialUploadOptions) => {
  onCancel?.(() => sendSync(DeviceChannel.CANCEL_UPLOAD_FILE, connectIdentity));
  return whileListening(
    DeviceChannel.UPDATE_GCODE_PROGRESS,
    (_, fraction: number, path: string) => path === connectIdentity && onProgress?.(fraction),
    () => callPort(connectIdentity, 'uploadFile', rest),
  );
};

const downloadOne = (url: string, md5: string, onProgress: (loaded: number, total: number) => void) =>
  withTicket(
    // In a folder of its own, where its name can't hit anything of the user's.
    ticket => host.downloadVerified(url, dataPath(`firmware/${nameOf(url)}`), md5, { ticket }),
    onProgress,
  );

const downloadFirmware = async ({ url, md5, onDownloadProgress }: FirmwareDownload) => {
  if (typeof url === 'string')
    return downloadOne(url, String(md5), (loaded, total) => onDownloadProgress?.({ loaded, total }));
  const files: Record<string, string> = {};
  const entries = Object.entries(url);
  for (const [index, [key, address]] of entries.entries()) {
    files[key] = await downloadOne(address, (md5 as Record<string, string>)[key] ?? '', (loaded, total) =>
      onDownloadProgress?.({ total, loaded, index, count: entries.length }),
    );
  }
  return files;
};

const orFirmwareError = async <T>(run: () => Promise<T>): Promise<T> => {
  try {
    return await run();
  } catch (cause) {
    log.error('updateFirmware error', cause);
    throw new Error('updateFirmware error', { cause });
  }
};

const updateFirmware = ({ onUploadProgress, ...options }: FirmwareUpdate) =>
  orFirmwareError(() =>
    whileListening(
      DeviceChannel.UPDATE_FIRMWARE_PROGRESS,
      (_, progress) => onUploadProgress?.(progress),
      () => callPort(options.connectIdentity, 'updateFirmware', options),
    ),
  );

export const openConnections = (): Connection[] => sendSync(DeviceChannel.GET_CONNECT_INFO) ?? [];

export const openConnection = (id: string): Connection | undefined =>
  openConnections().find(({ connectIdentity }) => connectIdentity === id);

const getById = async (port: string, entries: SerialApiEntry[]): Promise<SerialMachine> => {
  if (!openConnection(port)) await invoke(DeviceChannel.PORT_OPEN, port);
  return {
    apis: Object.fromEntries(entries.map(entry => [entry.name, operationOf(port, entry)])),
    connectIdentity: port,
    getData: (...args) => callPort(port, 'getData', args),
    setData: (...args) => callPort(port, 'setData', args),
    stopReadGcodeFile: () => callPort(port, 'stopReadGcodeFile'),
    close: () => callPort(port, 'close'),
    uploadFile: options => uploadFile(port, options),
    downloadFirmware,
    updateFirmware,
  };
};

export const serial: SerialService = {
  list: (flag = true) => invoke(DeviceChannel.PORT_LIST, flag),
  getInfo: (port, isUnasked) => invoke(DeviceChannel.GET_INFO_BY_PORT, port, isUnasked),
  downloadFirmware,
  updateFirmware,
  updateFirmwareByUsb: ({ connectIdentity }) => orFirmwareError(() => callPort(connectIdentity, 'updateFirmwareByUsb')),
  getById,
  getUsingConnectById: openConnection,
};
