/*
 * Connects pages to the host's log. The stored level is applied first; then handlers let pages
 * write lines, ask for size, path and level, and clear or open the log. A switch of level or
 * filter takes effect in the host before the views are told of it. Level and filter themselves are
 * kept by the imported modules.
 */
import { LOG_CHANNELS } from '@/protocol/channels';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import type { AppManager } from '../app-manager';
import { openExternally } from '../open-externally';
import { paths } from '../paths';
import { hasSwitch } from '../start-arguments';
import { levels, logFile, logScope } from './host-logger';
import { logFilter, setLogFilter } from './stored-filter';

export { finishLogging, startLogging } from './host-logger';
export { loadLogFilter, logFilter } from './stored-filter';

/** Of pages: whoever starts us from a terminal and asks for it reads everything there. */
export const wantedLevel = (): string => (hasSwitch('--verbose') ? 'debug' : String(logFile.level()));

/** Lets pages write to the host's log and look after it. */
export const registerLogging = ({ ipc, winManager, pageStorage }: AppManager): void => {
  const wanted = pageStorage.snapshot()[SETTING_CACHE_KEYS.SettingLogLevel];
  // A stored value other than these three, or none at all, ends as 'info'.
  logFile.setLevel((['error', 'warn', 'debug'] as const).find(level => level === wanted) ?? 'info');
  ipc.on(LOG_CHANNELS.WRITE, (_, scope, level, args) => {
    // The level picks a method by its name, so a line with a name that is not in `levels` is
    // dropped.
    if (levels.includes(level)) logScope(String(scope))[level](...args);
  });
  ipc.on(LOG_CHANNELS.SIZE, context => context.send(LOG_CHANNELS.REPLY_SIZE, logFile.size()));
  ipc.on(LOG_CHANNELS.ADDRESS, context => context.send(LOG_CHANNELS.REPLY_ADDRESS, logFile.path));
  const tellViews = (channel: string, value: unknown) => {
    for (const view of winManager.viewManager.views.values()) {
      const { name, isAlive, isDestroyed } = view;
      if (isAlive) view.sendToChannel(channel, value);
      else console.warn(`"${name}" misses "${channel}". crashed: ${!isDestroyed}, destroyed: ${isDestroyed}.`);
    }
  };
  ipc.on(LOG_CHANNELS.SWITCH_LEVEL, (_, level) => {
    logFile.setLevel(level as ReturnType<typeof logFile.level>);
    // With `--verbose` views hear 'debug' even after a switch to 'error', since the switch wins
    // just when they would read the log file's own level.
    tellViews(LOG_CHANNELS.LEVEL_CHANGED, wantedLevel());
  });
  ipc.on(LOG_CHANNELS.CLEAR, () => logFile.clear());
  ipc.on(LOG_CHANNELS.OPEN_LOG, () => openExternally(paths.logs));
  ipc.injectSyncIPCHandler({
    [LOG_CHANNELS.LEVEL]: () => String(logFile.level()),
    [LOG_CHANNELS.GET_PATH]: () => paths.logs,
    [LOG_CHANNELS.GET_LOG_EXP_CONFIG]: logFilter,
  });
  ipc.injectIPCHandler({
    SET_LOG_FILTER_REGEX(_, { config, persist }) {
      // If this throws, the views hear nothing and keep what they had.
      setLogFilter(persist, config);
      tellViews(LOG_CHANNELS.LOG_FILTER_REGEX_CHANGED, config);
    },
  });
};
