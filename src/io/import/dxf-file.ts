import type { SvgResource } from '@/canvas/formats/svg-import/load-svg';
import { readFileToBuffer, type FileSource } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { getSettingsDefaultData } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { decodeDxf } from '../dxf/decode-dxf';
import { DxfHelper } from '../dxf/dxf-helper';
import { readSvgText } from './svg-file';

/** A drawing as the user's settings say it is read; nothing when it can't be. */
export async function dxfLoader(file: FileSource): Promise<SvgResource | null> {
  const helper = new DxfHelper();
  try {
    const { SettingDxfParser, SettingDxfPrecision } = SETTING_CACHE_KEYS;
    const standard = getSettingsDefaultData();
    const options = {
      parser: localStorage.getItem(SettingDxfParser) ?? standard[SettingDxfParser],
      precision: Number(localStorage.getItem(SettingDxfPrecision) ?? standard[SettingDxfPrecision]),
    };
    const text = decodeDxf(await readFileToBuffer(file));
    const { res, unitScale, omitted } = await helper.preprocess({ text, options });
    const resource = res ? await readSvgText(res, unitScale) : null;
    for (const [kind, count] of Object.entries(omitted)) resource?.omitted?.set(kind, count);
    return resource;
  } catch (error) {
    logger.error('=> import: DXF', error);
    return null;
  } finally {
    helper.destroy();
  }
}
