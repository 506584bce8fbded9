/*
 * Wraps five console methods so that a call still prints and is then handed, as converted values,
 * to the bridge's logger if that takes the level. The wrapping happens once, on import, and only
 * where a bridge exists.
 */
import type { LogLevel } from '@/protocol/log-filter';
import { toLogValue } from '@/protocol/log-values';
import { getBridge } from './get-bridge';

const LEVELS: LogLevel[] = ['log', 'info', 'error', 'warn', 'debug'];
const LIMITS = { depth: 10, breadth: 20 };
const TAG = 'kvx-www';

const convert = (level: LogLevel, args: unknown[]): unknown[] => {
  const [first] = args;
  // Only an error call's first argument is cut down to these three fields; an object with none of
  // them is converted whole, like other arguments.
  if (level === 'error' && typeof first === 'object' && first !== null && !Array.isArray(first)) {
    const { message, stack, reason } = first as { message?: unknown; stack?: unknown; reason?: unknown };
    if (message !== undefined || stack !== undefined || reason !== undefined)
      return [toLogValue({ message, stack, reason }, LIMITS), ...args.slice(1).map(item => toLogValue(item, LIMITS))];
  }
  return args.map(item => toLogValue(item, LIMITS));
};

/** Everything the page writes to its console also reaches the application's log file. */
function redirectConsole(): void {
  // Bound before the wrapping: reporting through the replaced method would enter the failing
  // bridge again.
  const ownError = console.error.bind(console);
  for (const level of LEVELS) {
    const own = console[level].bind(console);
    console[level] = (...args: unknown[]) => {
      own(...args);
      try {
        const bridge = getBridge()?.logger;
        if (bridge?.takes(level)) bridge.emit(level, TAG, ...convert(level, args));
      } catch (error) {
        ownError('=> write error', error, level, args);
      }
    };
  }
}

if (getBridge()) redirectConsole();
