import { GradientType, PaintType } from '@/canvas/enums';
import type { DisplayStyle, GradientRecord, PaintRecord } from '@/canvas/model/record';
import { logger } from '@/platform/logger';
import type { TextKey } from '@/texts';
import { colors, gradients, tops, type ColourRow, type GradientRow } from './style-rows';
import { drawStyle } from './draw-style';

export interface StylePreset {
  id: string;
  fileId: string;
  /** The address of its picture. */
  thumbnail: string;
  data: DisplayStyle & { refId: string };
}

export interface StyleGroup {
  id: string;
  name: TextKey;
  items: StylePreset[];
}

function assertValidNumber(value: number): number {
  if (!Number.isFinite(value)) logger.error(`Invalid number: ${value}`);
  return value;
}

/** The number at the start of a text. */
function parseNumStr(text: string): number {
  const value = Number.parseFloat(text);
  if (!Number.isNaN(value)) return value;
  logger.error(`Invalid number: ${text}`);
  return 0;
}

const parseColour = (text: string) => Number.parseInt(text.slice(1, 7), 16);
const parseShare = (text: string) => assertValidNumber(parseNumStr(text) / 100);

/** Colours in it are hexadecimal. Nothing when the text holds no gradient. */
export function parseGradientFromCssText(text: string): GradientRecord | undefined {
  const [, kind, inside] = /(linear|radial)-gradient\(([^()]*)\)/.exec(text) ?? [];
  if (!kind || inside === undefined) return undefined;
  const [form = '', ...rest] = inside.split(',').map(part => part.trim());
  const stops = rest.map(stop => {
    const [color = '', offset = ''] = stop.split(/\s+/);
    return { color: assertValidNumber(parseColour(color)), offset: parseShare(offset), alpha: 1 };
  });
  if (kind === 'linear')
    return { type: GradientType.LINEAR, stops, angle: (((parseNumStr(form) - 90) % 360) + 360) % 360 };
  const [size = '', position = ''] = form.split(/\s*at\s*/);
  const [r = 0, ry = r] = size.split(/\s+/).map(parseShare);
  const [cx = 0, cy = cx] = position.split(/\s+/).map(parseShare);
  return { type: GradientType.RADIAL, stops, cx, cy, r, ...(ry !== r && { ry }) };
}

const preset = (id: string, fileId: string, style: DisplayStyle): StylePreset => {
  const data = { refId: id, ...style };
  return { id, fileId, thumbnail: drawStyle(data), data };
};

const parseColors = (rows: readonly ColourRow[]): StylePreset[] =>
  rows.map(([id, fileId, fill, stroke]) => {
    const paint = { paintType: PaintType.COLOR, visible: true, alpha: 1 };
    return preset(id, fileId, {
      fill: { ...paint, color: parseColour(fill) },
      stroke: { ...paint, color: parseColour(stroke), width: 2 },
    });
  });

function paintOf(color: string, gradient: string | GradientRecord | undefined, isWanted: boolean): PaintRecord {
  const parsed = typeof gradient === 'string' ? parseGradientFromCssText(gradient) : gradient;
  return {
    paintType: parsed ? PaintType.GRADIENT : PaintType.COLOR,
    visible: isWanted && Boolean(color || parsed),
    ...(color && { color: parseColour(color) }),
    ...(parsed && { gradient: parsed }),
    alpha: 1,
  };
}

export const parseGradients = (rows: readonly GradientRow[]): StylePreset[] =>
  rows.map(([id, fileId, fill, stroke, width, fillGradient, strokeGradient]) =>
    preset(id, fileId, {
      fill: paintOf(fill, fillGradient, true),
      stroke: { ...paintOf(stroke, strokeGradient, Boolean(width)), ...(width && { width: parseNumStr(width) }) },
    }),
  );

let groups: StyleGroup[] | undefined;

/** All styles; the favourites are among the others too. */
export function getStyleGroups({ withCache = true } = {}): StyleGroup[] {
  if (groups && withCache) return groups;
  const [plain, blended] = [parseColors(colors), parseGradients(gradients)];
  const byFile = new Map([...plain, ...blended].map(style => [style.fileId, style]));
  groups = [
    { id: 'tops', name: 'editor.v1_0.top', items: tops.flatMap(file => byFile.get(file) ?? []) },
    { id: 'colors', name: 'editor.v1_0.basic', items: plain },
    { id: 'gradients', name: 'editor.v1_0.gradient', items: blended },
  ];
  return groups;
}
