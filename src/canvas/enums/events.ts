import { type Value, named } from './named';

/** What a canvas tells the page around it. */
export const CANVAS_EVENT = {
  ...named(
    'HISTORY_CHANG',
    'HISTORY_ADD',
    'SELECT_OBJECT',
    'SELECTED_TRANSFORM_COMMIT',
    'SELECT_OBJECT_TRANSFORMERED',
    'ZOOMED',
    'UPDATE_BACKDROP_RESULT',
    'ZOOMED_END',
    'UPDATE_CENTRAL_AXIS',
    'VIEWPORT_RESIZE',
    'VIEWPORT_WORLD_PADDING_CHANGE',
    'DRAW_DISPLAY_DONE',
    'UPDATE_IMAGE_PROCESS_VISIBLE',
    'UPDATE_IMAGE_TRACING_VISIBLE',
    'NEW_DISPLAYS_ADDED',
    'DISPLAYS_REMOVED',
    'DISPLAY_COPY',
    'DISPLAY_ATTR_CHANGED',
    'DISPLAYS_HOVER_CHANGED',
    'SELECT_PENTERABLE_OBJECT',
    'THUMBNAIL_CHANGED',
    'SET_MIN_SCALED',
    'TRANSFORMER_SIZE_CHANGED',
    'PLUGIN_EVENT',
    'MOVED',
    'MOVED_END',
    'OPERATION_EXEC',
    'DISPLAY_PARSE',
    'GENERATE_OUTLINE',
  ),
  RESIZE: 'resize',
} as const;
export type CANVAS_EVENT = Value<typeof CANVAS_EVENT>;

export const MODE_EVENT = {
  CHANGE: 'MODE_CHANGE',
  ...named('SELECTED_CHANGED', 'EDIT_MODE_CHANGED', 'SUB_EDIT_MODE_CHANGED', 'SELECT_ATTR_CHANGED'),
} as const;
export type MODE_EVENT = Value<typeof MODE_EVENT>;

export const UNDO_HISTORY_EVENT = { CAN_DO_CHANGE: 'UNDO_HISTORY_CAN_DO_CHANGE' } as const;
export type UNDO_HISTORY_EVENT = Value<typeof UNDO_HISTORY_EVENT>;

/** Raised by elements. */
export const DISPLAY_EVENT = named('ATTRS_CHANGED', 'GRAPHICS_CHANDED', 'TEXTURE_UPDATED', 'GLYPHS_DRAWN');
export type DISPLAY_EVENT = Value<typeof DISPLAY_EVENT>;

/** The assistant that captures a point of the canvas for a device. */
export const ASSISTANT_EVENT = named('GET_POSITION', 'CANCEL', 'CURVE_GET_POSITION', 'CURVE_GET_POSITION_ERROR');
export type ASSISTANT_EVENT = Value<typeof ASSISTANT_EVENT>;

export const GESTURE_EVENT = named(
  'DOUBLE_CLICK',
  'PINCH',
  'PAN',
  'PINCH_START',
  'PINCH_CHANGE',
  'PINCH_END',
  'TWO_FINGER_TAP',
  'LONG_PRESS',
);
export type GESTURE_EVENT = Value<typeof GESTURE_EVENT>;

export const TRANSFORMER_EVENT = {
  TRANSFORM_CHANGE: 'transformchange',
  TRANSFORM_COMMIT: 'transformcommit',
  SELECT: 'SELECT',
} as const;
export type TRANSFORMER_EVENT = Value<typeof TRANSFORMER_EVENT>;

/** Raised by the rectangle that selects what it covers. */
export const SELECTOR_EVENT = named(
  'ADD_TO_VIEWPORT',
  'ADD_TO_TEMP_LAYER',
  'SELECT_VIEWPORT_ELEMENTS',
  'SELECTING_VIEWPORT_ELEMENTS',
  'SET_VIEWPORT_MODE',
);
export type SELECTOR_EVENT = Value<typeof SELECTOR_EVENT>;

export const VIEWPORT_EVENT = { ZOOMED: 'zoomed', MOVED: 'moved' } as const;
export type VIEWPORT_EVENT = Value<typeof VIEWPORT_EVENT>;

export const CONFIG_EVENT = named('DISPLAY_CONFIG_CHANGE');
export type CONFIG_EVENT = Value<typeof CONFIG_EVENT>;

export const GLOBAL_CONFIG_EVENT = named('ENABLE_FILL');
export type GLOBAL_CONFIG_EVENT = Value<typeof GLOBAL_CONFIG_EVENT>;
