/*
 * Turns the rows of colours and gradients into presets, each with a style that can be applied and
 * a picture drawn from that same style. CSS gradients are read into records first, then fill and
 * stroke become paints, and the finished presets are sorted into three groups. The result is kept
 * for the module's lifetime, so callers share the same arrays and objects.
 */
import { GradientType, PaintType } from '@/canvas/enums';
import type { DisplayStyle, GradientRecord, PaintRecord } from '@/canvas/model/record';
import { logger } from '@/platform/logger';
import type { TextKey } from '@/texts';
import { drawStyle } from './draw-style';
import { colors, gradients, tops, type StyleRow } from './style-rows';

export interface StylePreset {
  id: string;
  fileId: string;
  /** The address of its picture. */
  thumbnail: string;
  /**
   * `refId` repeats the preset's id, so the style itself tells which preset it came from.
   */
  data: DisplayStyle & { refId: string };
}

export interface StyleGroup {
  id: string;
  name: TextKey;
  items: StylePreset[];
}

/**
 * It logs but doesn't stop: NaN is handed back as it came.
 */
function assertValidNumber(value: number): number {
  if (!Number.isFinite(value)) logger.error(`Invalid number: ${value}`);
  return value;
}

/** The number at the start of a text. */
function parseNumStr(text: string): number {
  // Units after the number are ignored: "90deg" gives 90. A text without a number is logged and
  // counts as 0.
  const value = Number.parseFloat(text);
  if (!Number.isNaN(value)) return value;
  logger.error(`Invalid number: ${text}`);
  return 0;
}

/**
 * Takes the six digits after "#", so further digits for opacity are dropped.
 */
const parseColour = (text: string) => Number.parseInt(text.slice(1, 7), 16);
const parseShare = (text: string) => assertValidNumber(parseNumStr(text) / 100);

/** Colours in it are hexadecimal. Nothing when the text holds no gradient. */
export function parseGradientFromCssText(text: string): GradientRecord | undefined {
  // Brackets inside the gradient, as in `rgb()`, keep it from matching.
  const [, kind, inside] = /(linear|radial)-gradient\(([^()]*)\)/.exec(text) ?? [];
  if (!kind || inside === undefined) return undefined;
  const [form = '', ...rest] = inside.split(',').map(part => part.trim());
  const stops = rest.map(stop => {
    const [color = '', offset = ''] = stop.split(/\s+/);
    return { color: assertValidNumber(parseColour(color)), offset: parseShare(offset), alpha: 1 };
  });
  // CSS counts from upwards, the record from rightwards, hence 90 less. For 0deg that is -90,
  // which the second remainder brings to 270.
  if (kind === 'linear')
    return { type: GradientType.LINEAR, stops, angle: (((parseNumStr(form) - 90) % 360) + 360) % 360 };
  // "50% at 30%" gives r 0.5 and both centre values 0.3. `ry` is stored where it differs from `r`.
  const [size = '', position = ''] = form.split(/\s*at\s*/);
  const [r = 0, ry = r] = size.split(/\s+/).map(parseShare);
  const [cx = 0, cy = cx] = position.split(/\s+/).map(parseShare);
  return { type: GradientType.RADIAL, stops, cx, cy, r, ...(ry !== r && { ry }) };
}

/**
 * When both are given, the gradient sets the type and the colour stays beside it.
 */
function paintOf(color?: string, gradientText = ''): PaintRecord {
  const gradient = parseGradientFromCssText(gradientText);
  return {
    paintType: gradient ? PaintType.GRADIENT : PaintType.COLOR,
    visible: Boolean(color || gradient),
    ...(color && { color: parseColour(color) }),
    ...(gradient && { gradient }),
    alpha: 1,
  };
}

/** Drawings keep the ids of the styles that they were given: `prefix` and name together stay as they are. */
const toPresets = (prefix: string, rows: readonly StyleRow[]): StylePreset[] =>
  rows.map(({ name, fill, fillGradient, stroke, strokeGradient, width }) => {
    const id = `${prefix}-${name}`;
    const outline = paintOf(stroke, strokeGradient);
    // A stroke without width keeps its colour but is hidden.
    const data = {
      refId: id,
      fill: paintOf(fill, fillGradient),
      stroke: width ? { ...outline, width } : { ...outline, visible: false },
    };
    return { id, fileId: name, thumbnail: drawStyle(data), data };
  });

const parseColors = (rows: readonly StyleRow[]) => toPresets('c', rows);
export const parseGradients = (rows: readonly StyleRow[]) => toPresets('g', rows);

let groups: StyleGroup[] | undefined;

/** All styles; the favourites are among the others too. */
export function getStyleGroups({ withCache = true } = {}): StyleGroup[] {
  // `withCache: false` builds everything anew and replaces what was kept.
  if (groups && withCache) return groups;
  const [plain, blended] = [parseColors(colors), parseGradients(gradients)];
  // Keyed by name over both lists: were a name in both, the gradient would win. A favourite whose
  // name is unknown is left out.
  const byFile = new Map([...plain, ...blended].map(style => [style.fileId, style]));
  groups = [
    { id: 'tops', name: 'editor.v1_0.top', items: tops.flatMap(file => byFile.get(file) ?? []) },
    { id: 'colors', name: 'editor.v1_0.basic', items: plain },
    { id: 'gradients', name: 'editor.v1_0.gradient', items: blended },
  ];
  return groups;
}
