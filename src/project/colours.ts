import { colord, extend } from 'colord';
import a11yPlugin from 'colord/plugins/a11y';
import { PaintType } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';

extend([a11yPlugin]);

export interface ColorData {
  /** As the user gave it. */
  value: string;
  /** "#" and six digits. */
  color: string;
  alpha: number;
}

const COLOR_BLOCK_BORDER_COLOR = '#e8e8e8';

export const createDefaultGradientStops = () => [
  { color: 0xe3e3e3, alpha: 1, offset: 0 },
  { color: 0x898989, alpha: 1, offset: 1 },
];

const toHex = (color: string) => colord(color).alpha(1).toHex();

/** From a colour picker's text to what panels keep; empty for a text that is no colour. */
export function toColorData(value: string, alpha = 1): ColorData {
  const parsed = colord(value);
  return parsed.isValid() ? { value, color: toHex(value), alpha: parsed.alpha() } : { value: '', color: '', alpha };
}

export const isSameColor = (one: Pick<ColorData, 'color' | 'alpha'>, other: Pick<ColorData, 'color' | 'alpha'>) =>
  one.color === other.color && one.alpha === other.alpha;

/** From an element's number, or any text, to the text that style sheets and inputs take. */
export function toColorHexStr(value?: string | number | null): string {
  if (value === undefined || value === null || value === '') return '';
  if (typeof value === 'number') return `#${value.toString(16).padStart(6, '0')}`;
  return value.startsWith('#') ? value : toHex(value);
}

/** From any text to the number that elements keep. */
export function toColorHexNum(value?: string | number | null): number {
  if (typeof value === 'number') return value;
  return value ? Number.parseInt(toHex(value).slice(1), 16) : 0;
}

/** From what panels keep to a text with the opacity in it: "#" and eight digits. */
export function colorDataToHex({ color, alpha }: Pick<ColorData, 'color' | 'alpha'>): string {
  if (!color || color === 'none') return '';
  const digits = Math.round(alpha * 255).toString(16);
  return toHex(color) + digits.toUpperCase().padStart(2, '0');
}

/** From what a panel has changed to an element's attributes. */
export function resolveColorAttrs(given: {
  visible?: boolean;
  color?: string | number;
  alpha?: number;
}): ElementRecord {
  const { visible, color, alpha } = given;
  return {
    paintType: PaintType.COLOR,
    ...(visible !== undefined && { visible }),
    ...(color !== undefined && { color: toColorHexNum(color) }),
    ...(alpha !== undefined && { alpha }),
  };
}

const calcContrast = (color: string, background = '#FFFFFF'): number => colord(color).contrast(background);
const isBadContrast = (color: string, background?: string): boolean =>
  Boolean(color) && calcContrast(color, background) < 1.2;
export const getBorderColorIfBadContrast = (color: string, background?: string): string | undefined =>
  isBadContrast(color, background) ? COLOR_BLOCK_BORDER_COLOR : undefined;
