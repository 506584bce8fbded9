import { LOG_CHANNELS } from '@/protocol/channels';
import {
  compileLogFilter,
  isLogLineWanted,
  type LogFilter,
  type LogLevel,
  textOfLogged as textOf,
} from '@/protocol/log-filter';
import type { BridgeLogger } from './types';
import { environment, on, post, sendSync } from './transport';

const LEVELS: readonly string[] = ['log', 'debug', 'info', 'warn', 'error'];

/** A pattern that is none filters nothing. */
export const compileFilter = (config: LogFilter | null | undefined): RegExp | undefined => {
  try {
    return compileLogFilter(config);
  } catch {
    return undefined;
  }
};

let filter = compileFilter(environment.logFilter);

on(LOG_CHANNELS.LOG_FILTER_REGEX_CHANGED, (_, config: LogFilter | null) => {
  filter = compileFilter(config);
});

/** From the fewest lines to the most; the host's log knows others, too. */
const DETAILS = [['error'], ['warn'], ['info', 'log'], ['verbose'], ['debug'], ['silly']];
const detailOf = (level: string) => DETAILS.findIndex(names => names.includes(level));

let wantedLevel: string | undefined = environment.logLevel;
on(LOG_CHANNELS.LEVEL_CHANGED, (_, level: string) => (wantedLevel = level));

/** Lines that the log doesn't take never leave the page: it has more to do while thousands of things change. */
const takes = (level: string): boolean => wantedLevel === undefined || detailOf(level) <= detailOf(wantedLevel);

const write = (scope: string, level: LogLevel, args: unknown[]) => {
  try {
    if (!takes(level) || !isLogLineWanted(filter, args)) return;
    try {
      post(LOG_CHANNELS.WRITE, scope, level, args);
    } catch {
      post(LOG_CHANNELS.WRITE, scope, level, args.map(textOf));
    }
  } catch (error) {
    console.error(error);
  }
};

const address = location.host + location.pathname;
const pageKind = ['home', 'common'].find(kind => address.includes(kind)) ?? 'project';

const scopeOf = (name: string) => {
  const writer =
    (level: LogLevel) =>
    (...args: unknown[]) =>
      write(name, level, args);
  return {
    log: writer('log'),
    debug: writer('debug'),
    info: writer('info'),
    warn: writer('warn'),
    error: writer('error'),
  };
};

/** The bridge's own lines. */
export const log = scopeOf(`${pageKind}-bridge`);
const web = scopeOf(`${pageKind}-web`);

/** Asks on one channel and takes the next answer on the other, in the order in which they were asked. */
const nextAnswer = <T>(ask: typeof LOG_CHANNELS.SIZE | typeof LOG_CHANNELS.ADDRESS, answer: string) => {
  const waiting: ((value: T) => void)[] = [];
  on(answer, (_, value: T) => waiting.shift()?.(value));
  return () =>
    new Promise<T>(resolve => {
      waiting.push(resolve);
      post(ask);
    });
};

export const logger: BridgeLogger = {
  size: nextAnswer<number>(LOG_CHANNELS.SIZE, LOG_CHANNELS.REPLY_SIZE),
  path: nextAnswer<string>(LOG_CHANNELS.ADDRESS, LOG_CHANNELS.REPLY_ADDRESS),
  switchLevel: level => post(LOG_CHANNELS.SWITCH_LEVEL, level),
  emit: (level, ...args) => {
    if (LEVELS.includes(level)) web[level as LogLevel](...args);
  },
  takes,
  openLog: () => post(LOG_CHANNELS.OPEN_LOG),
  getLevel: () => sendSync(LOG_CHANNELS.LEVEL),
  getLogPath: () => sendSync(LOG_CHANNELS.GET_PATH),
  clear: () => post(LOG_CHANNELS.CLEAR),
};
