/**
 * What the canvas tools and their plug-ins share: names of messages and steps, sizes and colours. The two configurations
 * may be changed by the page before it makes its first canvas; everything else stays as it is.
 */

export interface CompoundPathEditReport {
  type: string;
  id: string | null;
  contourNum: number;
  /** Undo or redo has begun or ended the edit. */
  isByHistory: boolean;
}

/**
 * The type is written out because the literal leaves lifecycle out; with an inferred type,
 * assigning the hooks later would not compile. Importers share this one object, so a changed
 * property is seen at the next read, but not by code that copied the value before.
 */
export const COMPOUND_PATH_EDIT_PLUGIN_CONFIG: {
  displayLayerAlpha: number;
  completeRealTimeRenderMaxGraphicsPoints: number;
  renderThrottleDelay: number;
  enableDoubleClickEndEdit: boolean;
  /**
   * Both the object and each of its hooks may be missing, so a caller has to check at two levels,
   * as in lifecycle?.onEndEdit?.(edit).
   */
  lifecycle?: { onStartEdit?(edit: CompoundPathEditReport): void; onEndEdit?(edit: CompoundPathEditReport): void };
} = {
  displayLayerAlpha: 0.3,
  /** With more points than this the result is drawn only when a drag ends. */
  completeRealTimeRenderMaxGraphicsPoints: 100000,
  /** Milliseconds. */
  renderThrottleDelay: 8,
  enableDoubleClickEndEdit: false,
};

/**
 * Drawn sizes and hit sizes are separate numbers that merely start out equal: raising radius to 7
 * leaves hitArea at 5.
 */
export const VECTOR_DRAW_PLUGIN_CONFIG = {
  showAuxiliaryGraphic: true,
  circleAnchorConf: { radius: 5, hitArea: 5 },
  rectAnchorConf: { w: 8, h: 8, hitAreaW: 8, hitAreaH: 8 },
};

export const COMPOUND_PATH_EDIT_PLUGIN_NAME = 'compoundPathEditPlugin';
export const TANGENT_LINE_EDIT_PLUGIN_NAME = 'TangentLineEditPlugin';

export const COMPOUND_PATH_EDIT_MESSAGE = {
  START_EDIT: 'COMPOUND_PATH_EDIT_START_EDIT',
  END_EDIT: 'COMPOUND_PATH_EDIT_END_EDIT',
} as const;
/**
 * START_EDIT and END_EDIT are also keys of the message table, with other strings behind them, so
 * the two tables cannot stand in for each other.
 */
export const COMPOUND_PATH_EDIT_COMMAND = {
  START_EDIT: 'StartCompoundPathEdit',
  END_EDIT: 'EndCompoundPathEdit',
  ADD_PATH: 'CompoundPathEditAddPaths',
  REMOVE_PATH: 'CompoundPathEditRemovePaths',
} as const;
export const TANGENT_LINE_PLUGIN_MODE = { DRAW: 'DRAW', CLEAR: 'CLEAR' } as const;
export const TEXT_EDIT_MESSAGE = { START_EDIT: 'TEXT_EDIT_START_EDIT', END_EDIT: 'TEXT_EDIT_END_EDIT' } as const;

// ---- guide lines

export const GuideLineDirection = { HORIZONTAL: 'horizontal', VERTICAL: 'vertical' } as const;
/**
 * Works out to 'horizontal' | 'vertical'. Being derived from the object, it widens by itself when
 * an entry is added there, and one import brings both the value and the type.
 */
export type GuideLineDirection = (typeof GuideLineDirection)[keyof typeof GuideLineDirection];

/**
 * Keys and values differ here: VECTOR_EDITOR is 'vectorEdit', while GuidelineKind has
 * 'VECTOR_EDITOR', so a value of one never equals a value of the other.
 */
export const GUIDE_LINE_MODEL = { NORMAL: 'normal', VECTOR_EDITOR: 'vectorEdit', TANGENT_LINE: 'tangentLine' } as const;
export type GUIDE_LINE_MODEL = (typeof GUIDE_LINE_MODEL)[keyof typeof GUIDE_LINE_MODEL];

export const GUIDE_LINE_MESSAGE = {
  ADD_EXTRA_COMPARE_TARGET: 'ADD_EXTRA_COMPARE_TARGET',
  REMOVE_EXTRA_COMPARE_TARGET: 'REMOVE_EXTRA_COMPARE_TARGET',
  TOGGLE_MODEL: 'TOGGLE_MODEL',
  UPDATE_ELEMENTS: 'UPDATE_ELEMENTS',
  CLEAR_LINE: 'CLEAR_LINE',
  GET_ADSORPTION_OBJECT: 'GET_ADSORPTION_OBJECT',
  REFRESH_ELEMENTS: 'REFRESH_ELEMENTS',
} as const;

export const GUIDE_SOURCE = { RULER_GUIDE: 'RULER_GUIDE', GUIDE_LINE: 'GUIDE_LINE' } as const;

export const GuidelineKind = {
  NORMAL: 'NORMAL',
  VECTOR_EDITOR: 'VECTOR_EDITOR',
  TANGENT_LINE: 'TANGENT_LINE',
  RULER_GUIDE: 'RULER_GUIDE',
} as const;
export type GuidelineKind = (typeof GuidelineKind)[keyof typeof GuidelineKind];

/** When a snapper follows the pointer: always, or only while it is pressed. */
export const GuidelineTrigger = { HOVER: 'hover', DOWN: 'down' } as const;
export type GuidelineTrigger = (typeof GuidelineTrigger)[keyof typeof GuidelineTrigger];

// ---- node editor

export const NODE_GRAPHIC_Z_INDEX = { ANCHOR: 3, CONTROL_POINT: 2, SEGMENT: 1, HANDLE_LINE: 0 } as const;

export const PATH_GRAPHIC_COLORS = { color: 0xffffff, lineColor: 0x287cf6, hoverColor: 0x04fffd };
/**
 * Point, ControlPoint and NODE_STYLE.color each spell out 0x009388 with no link between them, so a
 * new colour has to be entered in all three places.
 */
export const NODE_COLORS = { Point: 0x009388, Hollow: 0xffffff, ControlPoint: 0x009388 };
export const NODE_STYLE = { color: 0x009388, radius: 5, hollow: true, hollowColor: 0xffffff };
export const CONTROL_LINE_STYLE = { width: 1, color: 0xb0b2b5, alignment: 0, native: true };

// ---- text editor

export const TEXT_EDIT_CONFIG = {
  selectionDirectionMode: 'with-none',
  selectionFillStyle: { color: 0x00c800, alpha: 0.2 },
  textCursorLineStyle: { width: 1, color: 0, native: true },
  textBoundsLineStyle: { width: 1, native: true, color: 0x008177, alpha: 0.9 },
  textBoundsBox: 'bbox',
  /** Milliseconds. */
  textCursorAnimationInterval: 500,
  recordInputDelay: 500,
  initialSelectionWhenCreate: 'all',
  initialSelectionWhenUpdate: 'end',
  aligmentWhenCreate: 'bbox-lt',
  textAreaRelativeParent: '.q-canvas-container',
  textAreaClassName: 'text-edit',
  textAreaStyle: {
    position: 'fixed',
    top: '0',
    left: '0',
    whiteSpace: 'nowrap',
    textAlign: 'center',
    resize: 'none',
    width: '0.1px',
    height: '0.1px',
    opacity: '0',
  },
  useTempLayer: false,
};

interface PointXY {
  x: number;
  y: number;
}
/**
 * The order runs round the box from the top left, and collapseQuad unpacks by position, so corners
 * given in another order would be flattened onto the wrong side.
 */
export type Quad = [topLeft: PointXY, topRight: PointXY, bottomRight: PointXY, bottomLeft: PointXY];

/** Flattens a box onto one of its sides, in place. */
export function collapseQuad(corners: Quad, side?: 'left' | 'right' | 'top' | 'bottom'): Quad {
  const [topLeft, topRight, bottomRight, bottomLeft] = corners;
  // Copies the numbers into the existing point, so the caller's corners change while each stays an
  // object of its own. Object.assign returns the target, which is always truthy; that is why &&
  // below runs the second copy too.
  const put = (target: PointXY, { x, y }: PointXY) => Object.assign(target, { x, y });
  // A box from (0, 0) to (10, 4) flattened to the left gets x = 0 in all four corners, while y
  // stays 0 at the top and 4 at the bottom.
  if (side === 'left') put(topRight, topLeft) && put(bottomRight, bottomLeft);
  else if (side === 'right') put(topLeft, topRight) && put(bottomLeft, bottomRight);
  else if (side === 'top') put(bottomLeft, topLeft) && put(bottomRight, topRight);
  else if (side === 'bottom') put(topLeft, bottomLeft) && put(topRight, bottomRight);
  // This is the array that was passed in, not a copy; without a side its corners are untouched.
  return corners;
}
