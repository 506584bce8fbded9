/*
 * Supplies what the canvas and its aids start from: viewport, rulers, grid, snapping, selection
 * and the mockup preview. Each set is an independent literal, so changing one value affects no
 * other set.
 */
import { RULER_POSITION } from '../enums';

/**
 * The scale limits lie a factor of 40 apart, from 0.25 to 10.
 */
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

export const DEFAULT_WORLD_PADDING = { left: 0, right: 0, top: 0, bottom: 0 };
export const DEFAULT_RENDERER_BACKGROUND = 0xefefef;

/**
 * `positions` is a list, so an override replaces it whole: to drop one ruler, name the three that
 * stay.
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
 * The second set of lines is ten times as wide as the first, 100 against 10, and more opaque.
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

export const DEFAULT_SELECTOR_CONFIG = { fillColor: 0x000ccc, fillAlpha: 0.2, active: true };

export const DEFAULT_POINTER_INTERACTION_CONFIG = {
  multiSelect: { enabled: true },
  groupSelect: { enabled: true },
  hoverEnabled: true,
  lockSelectEnabled: false,
};

/**
 * With 0.5 millimetres per pixel a photo 800 pixels wide stands for 400 millimetres. The blur size
 * of 11 is odd, which gives the kernel a middle pixel with five on either side.
 */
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
