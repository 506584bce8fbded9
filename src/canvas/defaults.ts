/*
 * Holds starting values as constant objects, from the canvas and its elements to export, buttons
 * and tools. It only supplies data: merging with given options happens where the values are used.
 * The two thumbnail sets are spread from a common base, which therefore has to be declared before
 * them. Those spreads are shallow, so a nested object that a set doesn't replace, such as
 * `getDataOptions`, is one and the same object in both.
 */
import { BUTTON_THEME, PaintType, RULER_POSITION } from './enums';

/**
 * What a canvas, an element or a tool starts from; given options override it key by key. Nothing changes these objects:
 * whoever needs an own one takes a deep copy. Colours are 0xRRGGBB, lengths millimetres unless pixels are named.
 */

// ---- canvas

export const DEFAULT_VIEWPORT_CONFIG = {
  worldWidth: 388,
  worldHeight: 300,
  minScale: 0.25,
  maxScale: 10,
  fitOffsetRatio: 0.1,
  focusOffsetRatio: 0.5,
  backgroundColor: 0xffffff,
  backgroundAlpha: 1,
  outlineNative: true,
  outlineWidth: 1,
  outlineColor: 0x36ad6a,
  outlineAlpha: 0.5,
  offsetX: 0,
  offsetY: 0,
};

/**
 * Names all four sides, so a partial padding can be spread over it: `{ top: 5 }` leaves the other
 * three at 0.
 */
export const DEFAULT_WORLD_PADDING = { left: 0, right: 0, top: 0, bottom: 0 };
export const DEFAULT_RENDERER_BACKGROUND = 0xefefef;

/**
 * The cursors point across their ruler: the vertical one gets the left-right arrow, the horizontal
 * one the up-down arrow.
 */
export const DEFAULT_RULER_CONFIG = {
  positions: [RULER_POSITION.TOP, RULER_POSITION.BOTTOM, RULER_POSITION.LEFT, RULER_POSITION.RIGHT] as RULER_POSITION[],
  pixelPerUnit: 1,
  backgroundColor: 0xffffff,
  backgroundAlpha: 1,
  borderColor: 0,
  borderAlpha: 1,
  scaleColor: 0,
  scaleAlpha: 1,
  fontSize: 10,
  fontColor: 0,
  fontOffset: 2,
  markColor: 0x87cefa,
  markAlpha: 1,
  /** Thickness in pixels. */
  size: 20,
  cursorConfig: { vertical: 'ew-resize', horizontal: 'ns-resize' },
  rulerGuideEnabled: true,
};

/**
 * Describes two sets of lines, the second by the keys ending in 2. With cells of 10 and 100 every
 * tenth fine line coincides with a coarse one, which stands out by its alpha of 0.8 against 0.3.
 */
export const GRID_DEFAULTS = {
  cellSize: 10,
  lineNative: true,
  lineWidth: 1,
  lineColor: 0,
  lineAlpha: 0.3,
  cellSize2: 100,
  lineNative2: true,
  lineWidth2: 1,
  lineColor2: 0,
  lineAlpha2: 0.8,
};

export const GUIDE_SNAPPER_DEFAULTS = {
  alignLineColor: 0x6495ed,
  distanceLineColor: 0xdc143c,
  unit: 'mm',
  pixelPerUnit: 1,
  fractionDigits: 0,
  fontSize: 12,
  fontColor: 0,
  enableAdsorb: true,
};

/**
 * `rotateEnabled` and `boxRotationEnabled` are separate switches with opposite values, so
 * overriding one leaves the other as it is.
 */
export const SELECTION_TRANSFORMER_DEFAULTS = {
  rotateEnabled: true,
  boxRotationEnabled: false,
  wireframeStyle: { thickness: 1, color: 0 },
  elementMinWidth: 1,
  handleEnabled: true,
  wireframeEnabled: true,
  outWireframeEnabled: true,
  enableDBClick: true,
};

/**
 * The fill has six digits, not three: 0x000ccc is red 0, green 0x0c and blue 0xcc, a strong blue.
 */
export const DEFAULT_SELECTOR_CONFIG = { fillColor: 0x000ccc, fillAlpha: 0.2, active: true };

/**
 * Two switches sit in objects of their own. A shallow merge with `{ multiSelect: {} }` would lose
 * `enabled`, so overrides have to be merged deeply or given whole.
 */
export const DEFAULT_POINTER_INTERACTION_CONFIG = {
  multiSelect: { enabled: true },
  groupSelect: { enabled: true },
  hoverEnabled: true,
  lockSelectEnabled: false,
};

// ---- elements

export const DEFAULT_DISPLAY_CONFIG = {
  hoverColor: 0x04fffd,
  originLayerData: {} as Record<string, unknown>,
  viewType: 'laser' as 'laser' | 'print',
};

/**
 * With the fill invisible and the stroke visible, an element starts as a black outline. The casts
 * widen the types, so that other paint types, caps and joins can be assigned to a copy. A miter
 * limit of 4 cuts off corners sharper than about 29 degrees, where 1 / sin(angle / 2) exceeds 4.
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

/**
 * `Point` has the same value as the viewport's outline colour and `ControlPoint` that of the
 * ruler's marks, but as literals of their own: a change in one place doesn't reach the other.
 */
export const ANCHOR_COLOR = { Point: 0x36ad6a, Hollow: 0xffffff, ControlPoint: 0x87cefa };
export const ANCHOR_RADIUS = 3;

/**
 * Not every value starts at 0: sharpness begins at 50, and the gray range spans all byte values
 * from 0 to 255. The cast keeps that range a pair instead of a list of any length.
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

// ---- export and thumbnails

export const CANVAS_DATA_DEFAULTS = {
  vectorScaleNum: 10,
  imageData: true,
  path: true,
  pathOptions: { keepCurve: false, optimizePathInterpolation: false },
  vectorAsNoFill: false,
  exportVectorPathWhenFill: false,
  excludeOutSide: true,
  clearSelected: true,
  autoEndEditMode: true,
};

/**
 * Unlike the thumbnails, an export ends a running edit mode. `getDataOptions` is nested, so an
 * override of one of its keys needs a deep merge to keep the rest.
 */
export const SVG_EXPORT_DEFAULTS = {
  objs: 'all',
  autoEndEditMode: true,
  sortByZOrder: true,
  getDataOptions: {
    fractionPrecision: 6,
    fillStrokeExportMode: 'as-is',
    textExportMode: 'path',
    tryMergeFillAndStroke: true,
    convertStrokeOversizePath: false,
  },
};

/**
 * The common base of both thumbnail sets, not exported itself; a change here reaches both unless
 * they replace the key. Ending the edit mode is off, so that a thumbnail can be asked for during
 * an edit.
 */
const THUMBNAIL_DEFAULTS = {
  autoEndEditMode: false,
  sortByZOrder: true,
  getDataOptions: {
    fractionPrecision: 6,
    fillStrokeExportMode: 'as-is',
    fillAlwaysAddStroke: true,
    textExportMode: 'path',
    convertStrokeOversizePath: true,
  },
  unit: 'px',
  bitmapExtra: { enabled: true, sizeMode: 'rendered' },
  outputType: 'async-svg-string',
};

/**
 * Keys after the spread win. `bitmapExtra` has to spread the base's object again, otherwise its
 * replacement would lose `enabled` and `sizeMode`. The empty `query` is cast because it would
 * otherwise be typed as `never[]` and accept no id; the caller names the elements.
 */
export const OBJECT_THUMBNAIL_DEFAULTS = {
  ...THUMBNAIL_DEFAULTS,
  query: [] as string[],
  frame: { box: 'content', width: 16, height: 16, scale: 1, padding: 0.5 },
  bitmapExtra: {
    ...THUMBNAIL_DEFAULTS.bitmapExtra,
    sizeFit: { minWidth: 64, minHeight: 64, maxWidth: 160, maxHeight: 160 },
    urlCache: true,
    urlCacheImgSize: { width: 64, height: 64 },
  },
};

/**
 * Starts from all elements except hidden ones and frames the viewport, where the set for single
 * objects frames the content. Its images may be larger, up to 500 instead of 160, and the URL
 * cache is off. The style rule gives everything inside the SVG one thin stroke.
 */
export const CANVAS_THUMBNAIL_DEFAULTS = {
  ...THUMBNAIL_DEFAULTS,
  query: 'all',
  excludeHidden: true,
  frame: { box: 'viewport', width: 180, height: 140, scale: 1 },
  bitmapExtra: {
    ...THUMBNAIL_DEFAULTS.bitmapExtra,
    renderedScale: 1.5,
    sizeFit: { minWidth: 64, minHeight: 64, maxWidth: 500, maxHeight: 500 },
    urlCache: false,
  },
  styleChildren: ['svg * { stroke-width: 0.2px }'],
};

export const DEFAULT_SHOT_SCALE = 8;

// ---- canvas-drawn buttons

export const BUTTON_ALPHA = {
  zero: 0,
  /** A hidden button still receives the pointer. */
  min: 0.01,
  half: 0.5,
  full: 1,
};

/**
 * Keys with `Active` in their name are the counterparts of the idle ones. Fill and stroke are
 * alike in both states; only the icon colour differs.
 */
export const BUTTON_THEME_DEFAULTS = {
  margin: 6,
  padding: 2,
  radius: 4,
  fast: 0.25,
  normal: 0.5,
  slow: 1,
  primaryColor: 0,
  color1: 0,
  color2: 0xffffff,
  fill: 0,
  fillAlpha: 1,
  fillActive: 0,
  fillActiveAlpha: 1,
  stroke: 0xffffff,
  strokeWidth: 0.6,
  strokeAlpha: 1,
  strokeActive: 0xffffff,
  strokeActiveWidth: 0.6,
  strokeActiveAlpha: 1,
  iconSize: 0,
  iconColor: 0xffffff,
  iconColorActive: 0,
  background: 0,
};

/**
 * The thickness of 0 means no outline, so `stroke`, `miterLimit` and `lineJoin` matter only once
 * an override raises it.
 */
export const BUTTON_TEXT_STYLE = {
  fontFamily:
    '"Avenir Next", "Open Sans", "Segoe UI", "Roboto", "Helvetica Neue", -apple-system, system-ui, BlinkMacSystemFont, Arial, sans-serif !default',
  fontWeight: 500,
  fontSize: 16,
  fill: 0xffffff,
  stroke: 0,
  strokeThickness: 0,
  miterLimit: 1,
  lineJoin: 'round',
};

/**
 * The `Record` over the enum makes the compiler demand an entry for each theme, so a new one can't
 * be added without its colours.
 */
export const BUTTON_THEME_COLORS: Record<BUTTON_THEME, { color1: number; color2: number }> = {
  light: { color1: 0xf6f6f6, color2: 0x282828 },
  dark: { color1: 0xf6f6f6, color2: 0x282828 },
};

// ---- tools

export const MOCKUP_PREVIEW_CONFIG = {
  /** Millimetres per pixel of a product photo whose scene names none. */
  defaultModelPxToMm: 0.5,
  offsetY: 76,
  offsetBottom: 76,
  displacementStrength: 7,
  isMultiplyBlendMode: true,
  autoFitDesign: false,
  autoFitDesignRatio: 1,
  displacementGaussianBlurEnabled: true,
  displacementGaussianBlurSize: 11,
  displacementGaussianBlurSigma: 20,
  modelMaskAlphaThreshold: 0.1,
  linearBurnRatio: 0.75,
};
