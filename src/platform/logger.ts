import type { LogLevel } from '@/protocol/log-filter';
import { toLogValue } from '@/protocol/log-values';
import { getBridge } from './get-bridge';

const bridgeLogger = () => getBridge()?.logger;

const write =
  (level: LogLevel) =>
  (...args: unknown[]): void => {
    try {
      const bridge = bridgeLogger();
      if (bridge?.takes(level)) bridge.emit(level, toLogValue(args));
    } catch (error) {
      console.error('=> write error', error, level, args);
    }
  };

/** Writes into the application's log file. Never fails to its caller. */
export const logger = {
  log: write('log'),
  info: write('info'),
  error: write('error'),
  warn: write('warn'),
  debug: write('debug'),
  switchLevel: (level: string) => bridgeLogger()?.switchLevel(level),
  openLog: () => bridgeLogger()?.openLog(),
  getLogPath: () => bridgeLogger()?.getLogPath(),
};
