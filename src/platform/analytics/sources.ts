/** Where something was started from, as usage events name it. */
export const GTM_SOURCE = {
  DRAG: 'drag',
  IMAGE_MODE: 'imageMode',
  FILE_MENU: 'fileMenu',
  DB_CLICK: 'dbClick',
  CLOUD_CLICK: 'cloudClick',
  CRAFTLET_CLICK: 'craftletClick',
  HOTKEY: 'hotKey',
  HOT_KEY: 'hotKey',
  SHAPE_LIB: 'shapeLib',
  HEADER_BAR: 'headerBar',
  CONTEXT_MENU: 'contextMenu',
  AUTO: 'auto',
  CACHE: 'cache',
  HOME_RECENT: 'homeRecent',
  TASKLIST: 'taskList',
  CRASH_RELOAD: 'crashReload',
  START_BY_URL_SCHEME: 'startByUrlScheme',
  NEW_PROJECT: 'newProject',
  NEW_TAB: 'newTab',
  HOME_CREATE_PROJECT: 'homeCreateProject',
  GUIDE_CASE: 'guideCase',
} as const;
export type GTM_SOURCE = (typeof GTM_SOURCE)[keyof typeof GTM_SOURCE];

export const GTM_IMAGE_SOURCE = { CERT: 'cert', BRENNIC: 'brennic', IMAGORA: 'imagora' } as const;
export type GTM_IMAGE_SOURCE = (typeof GTM_IMAGE_SOURCE)[keyof typeof GTM_IMAGE_SOURCE];

export const UndoOrRedoElementIds = {
  UNDO: 'undo',
  REDO: 'redo',
  UNDO_HOTKEY: 'undo_hotkey',
  REDO_HOTKEY: 'redo_hotKey',
  UNDO_FILE_MENU: 'undo_fileMenu',
  REDO_FILE_MENU: 'redo_fileMenu',
  UNDO_TOP_MENU: 'undo_topMenu',
  REDO_TOP_MENU: 'redo_topMenu',
} as const;
export type UndoOrRedoElementIds = (typeof UndoOrRedoElementIds)[keyof typeof UndoOrRedoElementIds];

export const UndoOrRedoSources = {
  EXTRACT: 'EXTRACT',
  PARAMETER: 'PARAMETER',
  MODE: 'MODE',
  MATERIAL: 'MATERIAL',
} as const;
export type UndoOrRedoSources = (typeof UndoOrRedoSources)[keyof typeof UndoOrRedoSources];
