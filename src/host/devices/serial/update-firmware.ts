import { basename } from 'node:path';
import { dataPath } from '../../files/data-paths';
import { downloadVerified } from '../../files/verified-download';
import { EspFlasher } from './esp-flasher';
import {
  F0F7FirmwareUpgrader,
  type FirmwareProgress,
  type UpgradeRequest,
  UsbBoardUpgrader,
} from './firmware-upgrader';
import { MachinePort } from './machine-port';

export interface FirmwareRequest extends Partial<UpgradeRequest> {
  connectIdentity: string;
  /** The project view that hears of the progress. */
  tabId?: string;
  /** Through the board's own boot loader, otherwise with the ESP32 tool. */
  useF0f7?: boolean;
  baud?: number;
  config?: Partial<UpgradeRequest> & { url?: string; md5?: string };
  /** One image for the whole flash memory. */
  full?: boolean;
}

type Report = (progress: FirmwareProgress) => void;

const UPGRADE_BAUD = 115_200;

const withoutGaps = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;

/** Fetches an image into a folder of its own, where its name can't hit anything of the user's. */
const fetchFirmware = (url: string, md5 = ''): Promise<string> =>
  downloadVerified({ url, md5, path: dataPath(`firmware/${basename(new URL(url).pathname) || 'firmware.bin'}`) });

export const updateFirmware = async (request: FirmwareRequest, onUploadProgress: Report): Promise<void> => {
  const { connectIdentity: path, baud, useF0f7, full, firmwarePath = '', config = {} } = request;
  if (!useF0f7) {
    await EspFlasher({ port: path, baud, full, firmwarePath, onProgress: onUploadProgress });
    return;
  }
  const fetched = config.url ? { firmwarePath: await fetchFirmware(config.url, config.md5) } : {};
  const upgrader = new F0F7FirmwareUpgrader(new MachinePort(path, baud || UPGRADE_BAUD));
  await upgrader.upload({ ...config, ...withoutGaps(request), ...fetched, onUploadProgress });
};

export const updateFirmwareByUsb = (path: string): Promise<void> =>
  new UsbBoardUpgrader(new MachinePort(path, UPGRADE_BAUD)).upgradeBoardByUsb();
