import { deviceModels, type DeviceModel } from '@/protocol/device-models';
import { fileHelper } from '../files/file-helper';

/** The models whose extensions are installed, or all known ones while there is no list. */
export const readModels = (): readonly DeviceModel[] => {
  const { list } = fileHelper.readJSON<{ list?: DeviceModel[] }>('exts/ext.json');
  return Array.isArray(list) ? list : deviceModels;
};
