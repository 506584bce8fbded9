import { isEqual } from 'lodash-es';
import { PaintType } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import { colorDataToHex, toColorHexStr } from '@/project/colours';
import { useObjectStyleStore } from '@/project/stores/object-style-store';

const readStyle = ({ fill = {}, stroke = {} }: ElementRecord) => ({
  fillColor: fill.color ?? 0,
  fillAlpha: fill.alpha ?? 1,
  fillVisible: fill.visible ?? false,
  lineColor: stroke.color ?? 0,
  lineAlpha: stroke.alpha ?? 1,
  strokeVisible: Boolean(stroke.visible && (stroke.width ?? 0) > 0),
  lineWidth: stroke.width ?? 0,
  strokeAlignment: stroke.alignment ?? 0.5,
  strokeJoin: stroke.join ?? 'miter',
  strokeMiterLimit: stroke.miterLimit ?? 4,
  fillGradient: fill.paintType === PaintType.GRADIENT ? fill.gradient : undefined,
  strokeGradient: stroke.paintType === PaintType.GRADIENT ? stroke.gradient : undefined,
  fillPaintType: fill.paintType,
  strokePaintType: stroke.paintType,
});
type Style = ReturnType<typeof readStyle>;
type Attribute = keyof Style;

const DEFAULTS: Partial<Record<Attribute, unknown>> = {
  fillColor: '',
  fillAlpha: 1,
  fillVisible: true,
  lineColor: '',
  lineAlpha: 1,
  strokeVisible: true,
};
const PLAIN: Attribute[] = [
  ...(['lineWidth', 'fillVisible', 'strokeVisible', 'strokeAlignment', 'strokeJoin', 'strokeMiterLimit'] as const),
  ...(['fillGradient', 'strokeGradient', 'fillPaintType', 'strokePaintType'] as const),
];

/** Makes the shared style record that of the selected elements: what they have in common, and where they differ. */
export function updateSelectedStyle(data: readonly ElementRecord[]): void {
  const styles = data.map(readStyle);
  const differs = (key: Attribute) => styles.some(style => !isEqual(style[key], styles[0][key]));
  const common = (key: Attribute): any => (differs(key) ? undefined : styles[0]?.[key]) ?? DEFAULTS[key] ?? null;

  const colour = (color: Attribute, alpha: Attribute) => {
    const multiple = differs(color) || differs(alpha);
    const value = multiple ? '' : toColorHexStr(common(color)) || '#000000';
    return { value, alpha: common(alpha), multiple, disabled: false };
  };
  const plain = PLAIN.map(key => {
    const multiple = differs(key);
    const isVisibility = key === 'fillVisible' || key === 'strokeVisible';
    return [key, { value: multiple && isVisibility ? false : common(key), multiple, disabled: false }];
  });
  Object.assign(useObjectStyleStore().selectedStyle, {
    fillColor: colour('fillColor', 'fillAlpha'),
    lineColor: colour('lineColor', 'lineAlpha'),
    ...Object.fromEntries(plain),
  });
}

export interface ColourSummary {
  /** Of the topmost and the bottommost paint. */
  colors: string[];
  isGradient: boolean;
}

/** The colours that the icon of a paint shows. */
export function summarizePaint(data: readonly ElementRecord[], kind: 'fill' | 'stroke'): ColourSummary {
  const paints = [...data]
    .sort((one, other) => (other.zOrder ?? 0) - (one.zOrder ?? 0))
    .map((record): any => record[kind])
    .filter(paint => paint?.visible && (kind === 'fill' || paint.width !== 0));
  const colourOf = (paint: any, end: 'first' | 'last'): string => {
    if (!paint) return '';
    const stops = [...(paint.gradient?.stops ?? [])].sort((one, other) => one.offset - other.offset);
    const isGradient = paint.paintType === PaintType.GRADIENT && stops.length > 0;
    const { color, alpha = 1 } = isGradient ? stops.at(end === 'first' ? 0 : -1) : paint;
    return colorDataToHex({ color: color === 'none' ? '' : toColorHexStr(color), alpha });
  };
  return {
    colors: [colourOf(paints[0], 'first'), colourOf(paints.at(-1), 'last')].filter(Boolean),
    isGradient: data.length === 1 && data[0][kind]?.paintType === PaintType.GRADIENT,
  };
}
