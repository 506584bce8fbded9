/*
 * Keeps the filter for log lines, as the settings that pages see and as the compiled expression
 * that `isWanted` applies. Both change together, whether the filter is set by a caller or loaded
 * from its file.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { compileLogFilter, isLogLineWanted, type LogFilter } from '@/protocol/log-filter';
import { replaceFileSync } from '../files/replace-file';
import { paths } from '../paths';

const file = join(paths.data, 'log_rexp.json');
let config: LogFilter = {};
let filter: RegExp | undefined;

export const logFilter = (): LogFilter => config;

/** Takes a filter; it outlives the run only when it is to be kept. Fails, and keeps the old one, when it is none. */
export const setLogFilter = (persist: boolean, wanted: LogFilter | null | undefined): void => {
  // Stands before the assignment of `config`: if it throws, neither variable has changed.
  filter = compileLogFilter(wanted);
  config = wanted ?? {};
  try {
    mkdirSync(dirname(file), { recursive: true });
    // Without `persist` an empty object replaces what an earlier run had stored.
    replaceFileSync(file, JSON.stringify(persist ? config : {}));
  } catch (error) {
    console.error('=> setConfig error', error);
  }
};

export const loadLogFilter = (): void => {
  if (!existsSync(file)) return;
  try {
    const stored = JSON.parse(readFileSync(file, 'utf8')) as LogFilter | null;
    filter = compileLogFilter(stored);
    config = stored ?? {};
  } catch (error) {
    // Also writes `{}` over the file, so the next start doesn't stumble over the same content.
    setLogFilter(false, undefined);
    console.error('=> init log rexp error', error);
  }
};

export const isWanted = (args: unknown[]): boolean => isLogLineWanted(filter, args);
