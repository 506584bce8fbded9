import { type Value, named } from './named';

export const BUILD_IN_PLUGIN_EVENT = named('MESSAGE_TO_MAIN', 'MESSAGE_TO_PLUGIN', 'MESSAGE_TO_MANAGER');
export type BUILD_IN_PLUGIN_EVENT = Value<typeof BUILD_IN_PLUGIN_EVENT>;

export const OBJECT_ACTION = named(
  'QUERY',
  'CREATE',
  'CLONE',
  'UPDATE',
  'DESTROY',
  'HIT_PATH_ON_POINT',
  'REFRESH_DISPLAYS_ATTR',
  'GET_DISPLAY_DPATH',
  'GET_POINT_ON_CURVE_INFO',
);
export type OBJECT_ACTION = Value<typeof OBJECT_ACTION>;

export const SELECTION_ACTION = {
  ...named('SELECT', 'SELECT_ADD', 'SELECT_REMOVE', 'CUR_SELECT_ELES', 'SEL_REGIONAL_ELEMENTS'),
  CLEAR_INVALID: 'SELECTION_CLEAR_INVALID',
  EXEC_SELECT: 'SELECTION_EXEC_SELECT',
} as const;
export type SELECTION_ACTION = Value<typeof SELECTION_ACTION>;

export const RECORD_ACTION = named('RECORD', 'REDO', 'UNDO', 'GENERATOR_RECORD_ID');
export type RECORD_ACTION = Value<typeof RECORD_ACTION>;

export const MODE_ACTION = named(
  'UPDATE_EDIT_MODE',
  'BACK_TO_NORMAL_SELECT',
  'GET_MODE_MANAGER',
  'UPDATE_SUB_EDIT_MODE',
  'SUB_EDIT_MODE_END',
);
export type MODE_ACTION = Value<typeof MODE_ACTION>;

export const MANAGER_MESSAGE = named('UPDATE_EDIT_MODE', 'HISTORY_CHANG', 'SELECTED_CHANGED', 'UPDATE_SUB_EDIT_MODE');
export type MANAGER_MESSAGE = Value<typeof MANAGER_MESSAGE>;

export const TRANSFORMER_ACTION = {
  CHANGE_VISIBLE: 'TRANSFORMER_CHANGE_VISIBLE',
  SET_LIMTT_SIZE: 'TRANSFORMER_SET_LIMTT_SIZE',
  CHANGE_SIZE: 'TRANSFORMER_CHANGE_SIZE',
} as const;
export type TRANSFORMER_ACTION = Value<typeof TRANSFORMER_ACTION>;

export const TEXT_CURVE_ACTION = { CHANGE_VISIBLE: 'TEXT_CURVE_CHANGE_VISIBLE' } as const;
export type TEXT_CURVE_ACTION = Value<typeof TEXT_CURVE_ACTION>;

export const GUIDE_LINE_ACTION = named('UPDATE_INTERNAL_DATA', 'CLEAR_LINE');
export type GUIDE_LINE_ACTION = Value<typeof GUIDE_LINE_ACTION>;

export const TRACKING_ACTION = named('EVENT_TRACKING', 'CUTTING_LINE');
export type TRACKING_ACTION = Value<typeof TRACKING_ACTION>;

export const VIEW_ACTION = named(
  'ADD_CHILD',
  'REMOVE_CHILD',
  'HIT_ELEMENT',
  'GET_INTERACT_ELEMENT',
  'CHANGE_CURSOR',
  'DISPLAY_LAYER_TRANSLUCENT',
  'CUR_LAYER_CONFIG',
  'INTERACTIVE_CHILDREN',
  'GET_ELEMENT',
  'HIT_CURVE_ON_DISPLAY',
  'CANVAS_CONFIG',
  'UPDATE_THUMBNAIL',
);
export type VIEW_ACTION = Value<typeof VIEW_ACTION>;

export const PLUGIN_REGISTRY_ACTION = named('REGISTER', 'UNREGISTER');
export type PLUGIN_REGISTRY_ACTION = Value<typeof PLUGIN_REGISTRY_ACTION>;

export const IMPORT_ACTION = named('IMPORT_DISPLAY_JSON');
export type IMPORT_ACTION = Value<typeof IMPORT_ACTION>;

export const ZOOM_ACTION = named('SET_ZOOM', 'ZOOM_CHANGE');
export type ZOOM_ACTION = Value<typeof ZOOM_ACTION>;

export const RECORD_EVENT = named('RECORD_ADD', 'UNDO', 'REDO');
export type RECORD_EVENT = Value<typeof RECORD_EVENT>;

/** Layer that element queries search. */
export const DISPLAY_SCOPE = { DISPLAY_LAYER: 'displayLayer', TEMP_LAYER: 'tempLayer' } as const;
export type DISPLAY_SCOPE = Value<typeof DISPLAY_SCOPE>;

/** Where created elements go. */
export const DISPLAY_CONTAINER = { VIEWPORT: 'viewport', TEMP_LAYER: 'tempLayer' } as const;
export type DISPLAY_CONTAINER = Value<typeof DISPLAY_CONTAINER>;

/** Kinds of operation records and operation messages. */
export const OPERATION_TYPE = {
  ADD: 'add',
  DELETE: 'delete',
  UPDATE: 'update',
  DISPLAY_PARSE: 'display_parse',
  GENERATE_OUTLINE: 'generate_outline',
  VECTOR_EDITOR_ENTER: 'vector_editor_enter',
  VECTOR_EDITOR_EXIT: 'vector_editor_exit',
  COMPOUND_PATH_ENTER: 'compound_path_enter',
  COMPOUND_PATH_EXIT: 'compound_path_exit',
  TANGENT_LINE_ENTER: 'tangent_line_enter',
  TANGENT_LINE_EXIT: 'tangent_line_exit',
  BITMAP_MASK_ENTER: 'bitmap_mask_enter',
  BITMAP_MASK_EXIT: 'bitmap_mask_exit',
  MAKE_COMPOUND_PATH: 'make_compound_path',
  RELEASE_COMPOUND_PATH: 'release_compound_path',
  BOOL_OPERATION: 'bool_operation',
  BATCH_CREATE: 'batch_create',
  WELD: 'weld',
  TEXT_CURVE: 'text_curve',
  TEXT_ENTER: 'text_enter',
  TEXT_EXIT: 'text_exit',
} as const;
export type OPERATION_TYPE = Value<typeof OPERATION_TYPE>;
