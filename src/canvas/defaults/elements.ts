/*
 * Supplies how elements, their anchors and image adjustments start out, as plain data; only the
 * paint type comes from elsewhere.
 */
import { PaintType } from '../enums';

export const DEFAULT_DISPLAY_CONFIG = {
  hoverColor: 0x04fffd,
  originLayerData: {} as Record<string, unknown>,
  viewType: 'laser' as 'laser' | 'print',
};

/**
 * Fill and stroke are nested, so merge deeply: a shallow `{ stroke: { width: 2 } }` would drop
 * colour, cap and join.
 */
export const DEFAULT_DISPLAY_STYLE = {
  fill: { paintType: PaintType.COLOR as PaintType, visible: false, color: 0, alpha: 1 },
  stroke: {
    paintType: PaintType.COLOR as PaintType,
    visible: true,
    color: 0,
    alpha: 1,
    width: 1,
    cap: 'butt' as 'butt' | 'round' | 'square',
    join: 'miter' as 'miter' | 'round' | 'bevel',
    miterLimit: 4,
    alignment: 0.5,
  },
};

/** Elements are outlined with this before their colours are applied. */
export const ELEMENT_LINE_STYLE = { width: 1, alignment: 0, native: true };

export const ANCHOR_COLOR = { Point: 0x36ad6a, Hollow: 0xffffff, ControlPoint: 0x87cefa };
export const ANCHOR_RADIUS = 3;

/**
 * Zero isn't the starting point throughout: sharpness begins at 50.
 */
export const IMAGE_ADJUST_DEFAULTS = {
  SHARPNESS: 50,
  BRIGHTNESS: 0,
  CONTRAST: 0,
  SATURATION: 0,
  TEMPERATURE: 0,
  TONE: 0,
  GRAY_VALUE: [0, 255] as [number, number],
  COLOR_INVERTED: false,
};
