import { type Value, named } from './named';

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
