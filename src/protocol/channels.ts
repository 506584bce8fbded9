/** Typed requests `{type, payload}` of pages, answered by the host's handler tables. */
export const IPC_SERVER = 'IPCServer';
export const IPC_SERVER_SYNC = 'IPCServerSync';

/** Carries view messages `{eventName, data}` from the host into a page. */
export const MESSAGE_FROM_MAIN = 'messageFromMain';

export interface ViewMessage {
  eventName: string;
  data?: unknown;
}

/** Plain messages between the host and single pages. */
export const SHELL_CHANNELS = {
  AGREEMENT_ACCEPTED: 'AGREEMENT_ACCEPTED',
  AGREEMENT_CONFIRMED: 'AGREEMENT_CONFIRMED',
  AGREEMENT_CANCELLED: 'AGREEMENT_CANCELLED',
  CLOSE_LAUNCH: 'CLOSE_LAUNCH',
  LAUNCH_FINISHED: 'LAUNCH_FINISHED',
  MAIN_WINDOW_LOADED: 'MAIN_WINDOW_LOADED',
  MAIN_WINDOW_TO_BE_READY: 'MAIN_WINDOW_TO_BE_READY',
  OPEN_FILE: 'OPEN_FILE',
  RENDERER_SCHEME: 'RENDERER_SCHEME',
  ENTER_FULL_SCREEN: 'enter-full-screen',
  LEAVE_FULL_SCREEN: 'leave-full-screen',
} as const;

/** Between the bridge's logger and the host's. */
export const LOG_CHANNELS = {
  SIZE: 'log:size',
  REPLY_SIZE: 'log:reply-size',
  ADDRESS: 'log:address',
  REPLY_ADDRESS: 'log:reply-address',
  LEVEL: 'log:level',
  SWITCH_LEVEL: 'log:switch-level',
  LEVEL_CHANGED: 'log:level-changed',
  CLEAR: 'log:clear',
  OPEN_LOG: 'log:open',
  GET_PATH: 'log:get-path',
  GET_LOG_EXP_CONFIG: 'log:get-exp-config',
  LOG_FILTER_REGEX_CHANGED: 'log:filter-regex-changed',
  /** Lines of the pages: scope, level and arguments. */
  WRITE: 'log:write',
} as const;

export const PROCESS_MANAGER_CHANNELS = {
  DATA: 'process-manager:data',
  KILL_PROCESS: 'process-manager:kill-process',
  OPEN_DEV_TOOLS: 'process-manager:open-dev-tools',
  DEFAULT_SORTING: 'process-manager:defaultSorting',
} as const;
