import { fileHelper } from '@/platform/bridge';
import { ListFile } from '@/platform/files/list-file';
import { saveFile } from '@/platform/files/save-file';
import { logger } from '@/platform/logger';
import type { ParamScheme } from '@/protocol/param-scheme';

const FILE_NAME = 'process_param.json';
const LOCAL_KEY = 'MY_PROCESSING_TYPE_DATA';

const twoDigits = (value: number) => String(value).padStart(2, '0');

const copy = new ListFile<ParamScheme>(FILE_NAME, LOCAL_KEY);

/** The files that schemes lie in: a copy of all local ones, and those that the user hands on. */
export const ProcessParamUtil = {
  /** The proposed name of an export, which has no folder: so the user is asked. */
  get savePath(): string {
    const now = new Date();
    const parts = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()];
    return `${[now.getFullYear(), ...parts.map(twoDigits)].join('-')}.json`;
  },

  /** The database is the truth: a copy that can't be written now is written with the next change. */
  async setProcessParam(list: ParamScheme[]): Promise<void> {
    if (!Array.isArray(list)) return;
    try {
      await copy.write(list);
      logger.info('=> setFileProcessParam success');
    } catch (error) {
      logger.error('=> setFileProcessParam fail', error);
    }
  },

  getProcessParam: (): Promise<ParamScheme[]> => copy.read(),

  async exportProcessParamFile(list: ParamScheme[]): Promise<string | undefined> {
    const filters = [{ name: 'processParam', extensions: ['json'] }];
    const path = await saveFile(ProcessParamUtil.savePath, JSON.stringify(list), false, { filters });
    logger.info('=> exportProcessParamFile success');
    return path;
  },

  readFileData: (path: string): Promise<unknown> => fileHelper.read2JSON(path),
};
