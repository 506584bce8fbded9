/**
 * Names that the canvas, its plug-ins, its mode manager and the pages around it compare, send and partly store. The
 * values are fixed, misspelt ones included: stored projects and device extensions hold them.
 */

type Value<T> = T[keyof T];

/** Members whose values equal their names. */
function named<const Name extends string>(...names: Name[]): { readonly [K in Name]: K } {
  return Object.fromEntries(names.map(name => [name, name])) as { [K in Name]: K };
}

// ---- events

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
export const DISPLAY_EVENT = named('ATTRS_CHANGED', 'GRAPHICS_CHANDED', 'TEXTURE_UPDATED');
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

// ---- message channels and requests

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

// ---- modes and tools

export const EDIT_MODE = named(
  'SELECT',
  'TEXT',
  'RECT',
  'CIRCLE',
  'LINE',
  'PEN',
  'DRAG',
  'ZOOM',
  'INSERT',
  'BITMAP_MASK',
);
export type EDIT_MODE = Value<typeof EDIT_MODE>;

/** What the select tool edits inside an element. */
export const SUB_EDIT_MODE = named(
  'VECTOR_EDITOR',
  'COMPOUND_PATH_EDIT',
  'TEXT_EDIT',
  'TANGENT_LINE_EDIT',
  'GRADIENT_FILL',
);
export type SUB_EDIT_MODE = Value<typeof SUB_EDIT_MODE>;

/** Type of the element that a drawing tool creates. */
export const EDIT_MODE_DISPLAY_TYPE = named('CIRCLE', 'RECT', 'LINE');
export type EDIT_MODE_DISPLAY_TYPE = keyof typeof EDIT_MODE_DISPLAY_TYPE;

/** Whether the vector editor draws or edits nodes. */
export const VectorModel = named('ADD', 'EDITOR');
export type VectorModel = Value<typeof VectorModel>;

export const PATH_CONTROL_POINT_TYPE = named('STRAIGHT', 'NO_MIRRORING', 'MIRROR_ANGLE', 'MIRROR_ANGLE_AND_LENGTH');
export type PATH_CONTROL_POINT_TYPE = Value<typeof PATH_CONTROL_POINT_TYPE>;

export const VECTOR_RECORD_TYPE = named(
  'ADD',
  'UPDATE',
  'DELETE',
  'CLOSE',
  'ENTER_VECTOR_EDIT',
  'EXIT_VECTOR_EDIT',
  'MODEL_EXCHANGE',
  'CUTTING_LINE',
  'SIMPLIFY_POINT',
);
export type VECTOR_RECORD_TYPE = Value<typeof VECTOR_RECORD_TYPE>;

export const VECTOR_TRACKING_EVENT = named('fusionNode', 'anchorTypeChanged', 'addNode', 'parseNode');
export type VECTOR_TRACKING_EVENT = Value<typeof VECTOR_TRACKING_EVENT>;

export const VECTOR_DRAW_TRACKING_EVENT = named('exitVectorDraw');
export type VECTOR_DRAW_TRACKING_EVENT = Value<typeof VECTOR_DRAW_TRACKING_EVENT>;

export const VECTOR_TOOL = named('Cutting');
export type VECTOR_TOOL = Value<typeof VECTOR_TOOL>;

/** Names of the custom cursors that the vector editor asks for. */
export const VECTOR_CURSOR = {
  default: 'default',
  cutting: 'cutting',
  anchorMoving: 'vectorMove',
  anchorAddOfEditor: 'vectorPointAdd',
  anchorAddOfDraw: 'draw',
  drawClosed: 'drawClose',
} as const;
export type VECTOR_CURSOR = Value<typeof VECTOR_CURSOR>;

export const VECTOR_TOOL_CURSORS = { Cutting: { default: 'cutting', hit: 'cutting' } } as const;

export const VECTOR_PLUGIN_NAME = 'VectorPlugin';
/** Names of the vector editor's auxiliary graphics. */
export const VECTOR_NODE_NAME = {
  POINT: 'auxiliaryPoint',
  LINE: 'AuxiliaryLine',
  HOVER_POINT: 'hoverTempPoint',
} as const;

/** Handle style set of the selection frame. */
export const HANDLE_MODE = named('pixi', 'custom', 'lock');
export type HANDLE_MODE = Value<typeof HANDLE_MODE>;

/** Flag of a pointer event for each multi-select key. */
export const MULTI_SELECT_KEY = {
  Shift: 'shiftKey',
  Control: 'ctrlKey',
  Alt: 'altKey',
  Win: 'metaKey',
  Command: 'metaKey',
} as const;
export type MULTI_SELECT_KEY = Value<typeof MULTI_SELECT_KEY>;

// ---- commands and options

export const BOOL_OP = {
  UNION: 'union',
  DIFFERENCE: 'difference',
  INTERSECTION: 'intersection',
  XOR: 'xor',
  REVERSE_DIFFERENCE: 'reverse_difference',
} as const;
export type BOOL_OP = Value<typeof BOOL_OP>;

export const ALIGN_TYPE = {
  LEFT: 'alignToLeft',
  RIGHT: 'alignToRight',
  TOP: 'alignToTop',
  BOTTOM: 'alignToBottom',
  HORIZONTAL_CENTER: 'alignToHorizontalCenter',
  VERTICAL_CENTER: 'alignToVerticalCenter',
  HORIZONTAL_DISTRIBUTE: 'horizontalDistribute',
  VERTICAL_DISTRIBUTE: 'verticalDistribute',
  ALIGN_CENTER: 'alignCenter',
} as const;
export type ALIGN_TYPE = Value<typeof ALIGN_TYPE>;

export const BATCH_CREATE_TYPE = { LINER: 'createLinerArrays', RADIAL: 'createRadialArrays' } as const;
export type BATCH_CREATE_TYPE = Value<typeof BATCH_CREATE_TYPE>;

export const CHANGE_LAYER_TYPE = named('UP', 'DOWN', 'TOP', 'END');
export type CHANGE_LAYER_TYPE = Value<typeof CHANGE_LAYER_TYPE>;

export const FLIP_TYPE = { FLIP_X: 'flipX', FLIP_Y: 'flipY' } as const;
export type FLIP_TYPE = Value<typeof FLIP_TYPE>;

/** Stored as `paintType` of fills and strokes. */
export const PaintType = { COLOR: 'color', GRADIENT: 'gradient', PATTERN: 'pattern', IMAGE: 'image' } as const;
export type PaintType = Value<typeof PaintType>;

export const GradientType = { LINEAR: 'linear', RADIAL: 'radial' } as const;
export type GradientType = Value<typeof GradientType>;

export const DISPLAY_VIEW_TYPE = { LASER: 'laser', PRINT: 'print' } as const;
export type DISPLAY_VIEW_TYPE = Value<typeof DISPLAY_VIEW_TYPE>;

export const RULER_POSITION = named('TOP', 'BOTTOM', 'LEFT', 'RIGHT');
export type RULER_POSITION = Value<typeof RULER_POSITION>;

/** How the viewport fits the world. */
export const ViewportAlignOption = {
  CENTER: 'center',
  TOP_LEFT: 'top-left',
  AUTO: 'auto',
  WIDTH: 'width',
  HEIGHT: 'height',
} as const;
export type ViewportAlignOption = Value<typeof ViewportAlignOption>;

export const HORIZONTAL_ALIGN = { LEFT: 'left', CENTER: 'center', RIGHT: 'right' } as const;
export type HORIZONTAL_ALIGN = Value<typeof HORIZONTAL_ALIGN>;

export const VERTICAL_ALIGN = { TOP: 'top', CENTER: 'center', BOTTOM: 'bottom' } as const;
export type VERTICAL_ALIGN = Value<typeof VERTICAL_ALIGN>;

/** Anchor corner of the viewport's background image. */
export const CORNER = {
  TOP_LEFT: 'topLeft',
  TOP_RIGHT: 'topRight',
  BOTTOM_LEFT: 'bottomLeft',
  BOTTOM_RIGHT: 'bottomRight',
} as const;
export type CORNER = Value<typeof CORNER>;

/** Which elements an outline is made from. */
export const OUTLINE_SCOPE = { ALL: 'all', SPECIFIED: 'specified', SELECTED: 'selected' } as const;
export type OUTLINE_SCOPE = Value<typeof OUTLINE_SCOPE>;

// ---- gradient editor, canvas-drawn buttons, mockup

/** Handles at both ends of a gradient's axis, and the one of a radial gradient's second radius. */
export const GRADIENT_ENDPOINT_TYPE = named('Begin', 'End', 'Ry');
export type GRADIENT_ENDPOINT_TYPE = Value<typeof GRADIENT_ENDPOINT_TYPE>;

export const BUTTON_THEME = named('light', 'dark');
export type BUTTON_THEME = Value<typeof BUTTON_THEME>;

export const BUTTON_SHAPE = named('square', 'ellipse');
export type BUTTON_SHAPE = Value<typeof BUTTON_SHAPE>;

export const BUTTON_HORIZONTAL_ALIGN = named('left', 'center', 'right');
export type BUTTON_HORIZONTAL_ALIGN = Value<typeof BUTTON_HORIZONTAL_ALIGN>;

export const BUTTON_DIRECTION = named('horizontal', 'vertical');
export type BUTTON_DIRECTION = Value<typeof BUTTON_DIRECTION>;

export const BUTTON_TYPE = named('default', 'checkbox');
export type BUTTON_TYPE = Value<typeof BUTTON_TYPE>;

/** Alignment of buttons along their group. */
export const BUTTON_GROUP_ALIGN = named('start', 'end', 'center');
export type BUTTON_GROUP_ALIGN = Value<typeof BUTTON_GROUP_ALIGN>;

export const MOCKUP_SCALE_EVENT = named('DESIGN_USER_SCALE_CHANGE', 'DESIGN_USER_SCALE_UNSAVED_CHANGE');
export type MOCKUP_SCALE_EVENT = Value<typeof MOCKUP_SCALE_EVENT>;
