import { existsSync } from 'node:fs';
import { deviceModels, type DeviceModel } from '@/protocol/device-models';
import { readJSON } from '../files/data-json';
import { dataPath } from '../files/data-paths';

const FILE = 'exts/ext.json';

/** The models whose extensions are installed, or all known ones while there is no list. */
export const readModels = (): readonly DeviceModel[] => {
  if (!existsSync(dataPath(FILE))) return deviceModels;
  const { list } = readJSON<{ list?: DeviceModel[] }>(FILE);
  return Array.isArray(list) ? list : deviceModels;
};
