import { ASKED_MESSAGES, TOLD_MESSAGES } from './view-messages';

/**
 * Names of the messages between views, and between views and the host, as `view-messages` lists them. Old spellings
 * stay: stored data and extensions use them.
 */

type Names<Table> = { readonly [Name in keyof Table]: Name };
const namesOf = <Table extends object>(table: Table) =>
  Object.fromEntries(Object.keys(table).map(name => [name, name])) as Names<Table>;

/** Sent by the host to a view about its own life. */
export const BROWSER_VIEW_EVENT = namesOf(TOLD_MESSAGES.HOST);
/** Sent to every view. */
export const ALL_VIEW_EVENT = namesOf(TOLD_MESSAGES.EVERY_VIEW);
const heardByAll = { ...BROWSER_VIEW_EVENT, ...ALL_VIEW_EVENT };

/** Heard by the tab bar view. */
export const COMMON_VIEW_EVENT = {
  ...heardByAll,
  ...namesOf(ASKED_MESSAGES.COMMON_VIEW),
  ToggleExternalViewVisible: 'toggleExternalViewVisible',
  NoFlame: 'noFlame',
  TreatedFlame: 'treatedFlame',
} as const;
/** Heard by the home view. */
export const HOME_VIEW_EVENT = {
  ...heardByAll,
  ...namesOf(ASKED_MESSAGES.HOME_VIEW),
  LearningComplete: 'learning-complete',
} as const;
/** Heard by the project view that `data.projectId` names. */
export const PROJECT_VIEW_EVENT = {
  ...heardByAll,
  ...namesOf(ASKED_MESSAGES.PROJECT_VIEW),
  NoFlame: 'noFlame',
  TreatedFlame: 'treatedFlame',
} as const;
/** Heard by every project view. */
export const ALL_PROJECT_VIEW_EVENT = namesOf(ASKED_MESSAGES.ALL_PROJECT_VIEW);
/** Heard by embedded pages. */
export const EMBED_PAGE_EVENT = namesOf(ASKED_MESSAGES.EMBED_PAGE);
/** Heard by the message view. */
export const MESSAGE_VIEW_EVENT = namesOf(ASKED_MESSAGES.MESSAGE_VIEW);
/** Heard by the host. */
export const MAIN_PROCESS_EVENT = {
  ...namesOf(ASKED_MESSAGES.MAIN_PROCESS),
  PREOJECT_RECOVER: 'PREOJECT_RECOVER',
} as const;

export const EMBED_PAGE_TAB_KEY = 'embedPage';
export const PROJECT_TAB_KEY = 'project';
export const HOME_TAB_KEY = 'home';
export const ADD_TAB_KEY = '+';
/** Tab keys that are no project. */
export const EMBED_PAGE_NAME: readonly string[] = [HOME_TAB_KEY, EMBED_PAGE_TAB_KEY, ADD_TAB_KEY];
export const TAB_ICONS: readonly string[] = [HOME_TAB_KEY, EMBED_PAGE_TAB_KEY];
export const ERROR_STATE: readonly string[] = ['noResponse'];
/** The most project tabs that may be open at once. */
export const MAX_TAB_LENGTH = 6;

/** Where a project comes from. */
export const FileType = {
  LOCAL: 'local',
  OSS: 'oss',
  CACHE: 'cache',
  CLOUD: 'cloud',
  NEW: 'new',
  LOCAL_URL: 'localURl',
  OLD_CLOUD: 'oldCloud',
} as const;
export type FileType = (typeof FileType)[keyof typeof FileType];

/** How a project was saved, or why it wasn't. */
export const SaveProjectType = {
  LOCAL: 'local',
  NO: 'no',
  CANCEL: 'cancel',
  NO_CHANGE: 'noChange',
  CLOUD: 'cloud',
} as const;
export type SaveProjectType = (typeof SaveProjectType)[keyof typeof SaveProjectType];
