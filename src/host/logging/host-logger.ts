import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import log from 'electron-log/node';
import type { LogLevel } from '@/protocol/log-filter';
import { paths } from '../paths';
import { hasSwitch } from '../start-arguments';
import { maskSecrets } from './mask-secrets';
import { isWanted } from './stored-filter';

const KEPT_FILES = 7;
const MAX_SIZE = 1024 ** 3;

export const levels: LogLevel[] = ['log', 'debug', 'info', 'warn', 'error'];
type Writers = Record<LogLevel, (...args: unknown[]) => void>;

const file = join(paths.logs, `${new Date().toISOString().slice(0, 10)}.log`);

/** Deletes all but the newest log files. */
export const clearLogs = (folder = paths.logs): void => {
  try {
    const logs = readdirSync(folder)
      .filter(name => name.endsWith('.log'))
      .map(name => ({ path: join(folder, name), time: statSync(join(folder, name)).mtimeMs }))
      .sort((a, b) => b.time - a.time);
    console.log('=> start clearLogs', logs.length);
    const old = logs.slice(KEPT_FILES);
    for (const { path } of old) rmSync(path);
    console.log('=> finish clearLogs', old.length);
  } catch (error) {
    console.error('=> clearLogs error', error);
  }
};

const filtered = (writers: Writers): Writers => {
  const wrap =
    (level: LogLevel) =>
    (...args: unknown[]) => {
      try {
        if (isWanted(args)) writers[level](...args);
      } catch (error) {
        writers.error('=> logger error', String(error));
      }
    };
  return { log: wrap('log'), debug: wrap('debug'), info: wrap('info'), warn: wrap('warn'), error: wrap('error') };
};

const scopes = new Map<string, Writers>();

/** Writes under a scope's name. Lines of pages come filtered already. */
export const logScope = (name: string): Writers => {
  const known = scopes.get(name) ?? (log.scope(name) as Writers);
  scopes.set(name, known);
  return known;
};

export const logFile = {
  path: file,
  size: () => log.transports.file.getFile().size,
  clear: () => log.transports.file.getFile().clear(),
  level: () => log.transports.file.level,
  setLevel: (level: typeof log.transports.file.level) => (log.transports.file.level = level),
};

/** From here on everything that the host writes to its console is in the log of the day. */
export const startLogging = (): void => {
  const { file: output, console: terminal } = log.transports;
  try {
    mkdirSync(paths.logs, { recursive: true });
  } catch {
    // The start ends soon, and says why.
    output.level = false;
  }
  // Otherwise it is looked for in the working folder, and without one nothing is written.
  output.setAppName('qarro-loomwork');
  output.resolvePathFn = () => file;
  output.maxSize = MAX_SIZE;
  output.sync = false;
  output.writeOptions = { flag: 'a', mode: 0o600, encoding: 'utf8' };
  const toText = [...output.transforms, ({ data }: { data: unknown }) => maskSecrets(String(data))];
  output.transforms = toText as typeof output.transforms;
  // Everything is in the log; whoever starts us from a terminal reads there only what went wrong.
  if (!hasSwitch('--verbose')) terminal.level = 'error';
  terminal.format = '{h}:{i}:{s}.{ms}{scope} {text}';
  terminal.transforms = [...toText, ({ data }: { data: unknown }) => [data]] as typeof terminal.transforms;
  Object.assign(console, filtered(logScope('main')));
  clearLogs();
};

interface QueuedFile {
  asyncWriteQueue: string[];
  hasActiveAsyncWriting: boolean;
}

/** Waits, for a moment at most, until the last lines are in the file. */
export const finishLogging = async (): Promise<void> => {
  const queue = log.transports.file.getFile() as unknown as QueuedFile;
  for (let tries = 0; tries < 100 && (queue.hasActiveAsyncWriting || queue.asyncWriteQueue.length > 0); tries++)
    await new Promise(done => setTimeout(done, 10));
};
