/** Element kinds and default looks of a canvas, shared by the canvas and the pages around it. */

export const DISPLAY_TYPE = {
  CIRCLE: 'CIRCLE',
  RECT: 'RECT',
  TEXT: 'TEXT',
  PATH: 'PATH',
  LINE: 'LINE',
  PEN: 'PEN',
  BITMAP: 'BITMAP',
  POLYGON: 'POLYGON',
  ANCHOR_POINT: 'ANCHOR_POINT',
  CONTROL_POINT: 'CONTROL_POINT',
} as const;
export type DISPLAY_TYPE = (typeof DISPLAY_TYPE)[keyof typeof DISPLAY_TYPE];

export const DISPLAY_LIFE_CYCLE = {
  DRAW_BEGIN: 'DRAW_BEGIN',
  DRAW_DONE: 'DRAW_DONE',
  DRAW_UPDATE: 'DRAW_UPDATE',
} as const;
export type DISPLAY_LIFE_CYCLE = (typeof DISPLAY_LIFE_CYCLE)[keyof typeof DISPLAY_LIFE_CYCLE];

const grid = (lineAlpha: number, lineAlpha2: number) => ({
  lineColor: 0x545458,
  lineColor2: 0x545458,
  lineAlpha,
  lineAlpha2,
});

export const GRID_COLOR_CONFIG = { strong: grid(0.2, 0.5), normal: grid(0.1, 0.3), weak: grid(0.05, 0.2) };

export const DEFAULT_MAX_VIEWPORT_SCALE = 100;
export const TRANSFORMER_LINE_COLOR = 0x008177;

/** Base options of every canvas. Copy before changing. */
export const DEFAULT_CANVAS_CONFIG = {
  appConfig: { width: 800, height: 600, backgroundColor: 0xf1f1f1 },
  viewportConfig: {
    worldWidth: 400,
    worldHeight: 300,
    outlineColor: 0x747a7a,
    outlineAlpha: 0.3,
    offsetX: 20,
    offsetY: 20,
    offsetBottom: 25,
    fitOffsetRatio: 0.08,
    maxScale: DEFAULT_MAX_VIEWPORT_SCALE,
    grid: GRID_COLOR_CONFIG.normal,
  },
  selectorConfig: { fillColor: 0x00c715, fillAlpha: 0.16 },
  displayConfig: { hoverColor: 0x2dff00, enableFill: true, originLayerData: {} as Record<string, unknown> },
};

export const GRAPHICS_CURVES_QUALITY = {
  BEST: 'best',
  HIGH: 'high',
  MEDIUM: 'medium',
} as const;
export type GRAPHICS_CURVES_QUALITY = (typeof GRAPHICS_CURVES_QUALITY)[keyof typeof GRAPHICS_CURVES_QUALITY];

export const GRAPHICS_CURVES_SETTING_MAP: Record<
  GRAPHICS_CURVES_QUALITY,
  { maxLength: number; minSegments: number; maxSegments: number }
> = {
  best: { maxLength: 10, minSegments: 50, maxSegments: 2048 },
  high: { maxLength: 10, minSegments: 30, maxSegments: 2048 },
  medium: { maxLength: 10, minSegments: 20, maxSegments: 2048 },
};

export function normalizeCurvesQualityValue(value: unknown): GRAPHICS_CURVES_QUALITY {
  const known = Object.values(GRAPHICS_CURVES_QUALITY).find(quality => quality === value);
  return known ?? GRAPHICS_CURVES_QUALITY.HIGH;
}

const LAYER_COLORS = [
  ['#fe0002', 'Red'],
  ['#ff7f56', 'Orange'],
  ['#e1c000', 'Yellow'],
  ['#00c715', 'Green'],
  ['#00befe', 'Cyan'],
  ['#2366ff', 'Blue'],
  ['#a958ff', 'Purple'],
  ['#000000', 'Black'],
] as const;

export const DEFAULT_LAYER_COLOR = '#00befe';
export const DEFAULT_LAYER_COLOR_LIST: readonly string[] = LAYER_COLORS.map(([color]) => color);
/** Placeholder that stands for the colour's name inside a layer name. */
export const DEFAULT_COLOR_NAME: Readonly<Record<string, string>> = Object.fromEntries(
  LAYER_COLORS.map(([color, name]) => [color, `{${name}}`]),
);
/** Text key of the colour's name. */
export const DEFAULT_LAYER_NAME: Readonly<Record<string, string>> = Object.fromEntries(
  LAYER_COLORS.map(([color, name]) => [color, `editor.layer.${name.toLowerCase()}`]),
);

const vector = { icon: 'editor-object-type-vector', name: 'device.element_container.vector' };

/** Icon and name of each kind of element. */
const selectedObjMap: Readonly<Record<string, { icon: string; name: string }>> = {
  GROUP: { icon: 'editor-group', name: 'device.element_container.group' },
  RECT: { icon: 'editor-object-type-rectangle', name: 'device.element_container.rect' },
  TEXT: { icon: 'editor-object-type-text', name: 'device.element_container.text' },
  BITMAP: { icon: 'editor-object-type-image-line', name: 'device.element_container.image' },
  LINE: { icon: 'editor-object-type-line', name: 'device.element_container.line' },
  SHAPE: vector,
  PATH: vector,
  PEN: vector,
  POLYGON: { icon: 'editor-object-type-variant', name: 'device.element_container.vector' },
  COMPOUND: { icon: 'editor-object-type-compound', name: 'device.element_container.compound_path' },
  CIRCLE: { icon: 'editor-object-type-oval', name: 'device.element_container.circle' },
};

export function getItemDefaultConfig(node: { type: string; isCompoundPath?: boolean }) {
  const kind = node.type === DISPLAY_TYPE.PATH && node.isCompoundPath ? 'COMPOUND' : node.type;
  return Object.hasOwn(selectedObjMap, kind) ? selectedObjMap[kind] : undefined;
}
