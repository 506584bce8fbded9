import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import writeFileAtomic from 'write-file-atomic';
import { compileLogFilter, type LogFilter, textOfLogged } from '@/protocol/log-filter';
import { paths } from '../paths';

const file = join(paths.data, 'log_rexp.json');
let config: LogFilter = {};
let filter: RegExp | undefined;

export const logFilter = (): LogFilter => config;

/** Takes a filter; it outlives the run only when it is to be kept. */
export const setLogFilter = (persist: boolean, wanted: LogFilter | null | undefined): void => {
  config = wanted ?? {};
  try {
    mkdirSync(dirname(file), { recursive: true });
    writeFileAtomic.sync(file, JSON.stringify(persist ? config : {}));
  } catch (error) {
    console.error('=> setConfig error', error);
  }
  filter = compileLogFilter(config);
};

export const loadLogFilter = (): void => {
  if (!existsSync(file)) return;
  try {
    config = JSON.parse(readFileSync(file, 'utf8')) as LogFilter;
    filter = compileLogFilter(config);
  } catch (error) {
    setLogFilter(false, undefined);
    console.error('=> init log rexp error', error);
  }
};

/** Whether a line with these parts passes the filter. */
export const isWanted = (args: unknown[]): boolean => !filter || args.some(arg => filter!.test(textOfLogged(arg)));
