import { type Value, named } from './named';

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
