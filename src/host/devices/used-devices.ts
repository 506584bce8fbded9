import type { UsedDevice } from '@/protocol/machine-requests';
import { readJSON, writeJSON } from '../files/data-json';

const FILE = 'usedDevice.json';

/** Machines that were connected in former versions, by instance id. */
export const readUsedDevices = (): Record<string, UsedDevice> => readJSON(FILE);

const isRecord = (value: unknown): value is UsedDevice => typeof value === 'object' && value !== null;

/** Brings records of older versions into today's form; those that can't lead to a machine go. */
export const migrateUsedDevices = (): void => {
  const devices = readUsedDevices();
  // There is none, or it can't be read: then it stays as it is.
  if (Object.keys(devices).length === 0) return;
  for (const [id, device] of Object.entries(devices)) {
    if (!isRecord(device)) continue;
    const { extId, type, connectIdentity, connectList = [] } = device;
    const isReachable = Boolean(type && connectIdentity);
    if (isReachable) {
      const others = connectList.filter(way => way.type !== type);
      device.connectList = [{ type: type!, id: connectIdentity! }, ...others];
    }
    if (!id.startsWith(`${extId}:`)) continue;
    if (!isReachable) delete devices[id];
    else if (typeof device.shouldShowGuide !== 'boolean') device.shouldShowGuide = false;
  }
  writeJSON(FILE, devices);
};
