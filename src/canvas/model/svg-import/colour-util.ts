import { colord, extend } from 'colord';
import namesPlugin from 'colord/plugins/names';

extend([namesPlugin]);

/** "#rrggbb" of any CSS colour; black for what is none. */
const toHexColour = (colour: string): string => colord(colour).toHex().slice(0, 7);

/** Colour rules of imported drawings. The page replaces the first two. */
export const ColorUtil = {
  /** The layer colour for a colour of a drawing. */
  converToLayerColor: (hex: string): string => hex,
  /** The fill that an imported shape keeps, or false for none. */
  convertFillColor: (_fill: string): string | false => false,

  convertToLayerColorHex: toHexColour,
  colorNumToHex: (colour: number): string =>
    colour >= 0 && colour <= 0xffffff ? `#${Math.trunc(colour).toString(16).padStart(6, '0')}` : '#000000',
  colorStrToNum: (colour: string): number => Number.parseInt(toHexColour(colour).slice(1), 16),
};

export const cssColorToNumber = ColorUtil.colorStrToNum;

export function paintColorToNumber(paint: string | null | undefined): number | undefined {
  return !paint || paint === 'none' ? undefined : cssColorToNumber(paint);
}

/** A colour as browsers compute it, in whichever colour space. */
export function readCssColour(text: string): { color: number; alpha: number } {
  const read = colord(text);
  if (read.isValid()) {
    const { r, g, b, a } = read.toRgb();
    return { color: r * 65536 + g * 256 + b, alpha: a };
  }
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  context.fillStyle = text;
  context.fillRect(0, 0, 1, 1);
  const [r, g, b, a] = context.getImageData(0, 0, 1, 1).data;
  return { color: r * 65536 + g * 256 + b, alpha: a / 255 };
}

/** The reference inside `url(…)`. */
export function stripCssUrl(text: string): string {
  const reference = /url\(\s*([^)]*?)\s*\)/.exec(text)?.[1] ?? '';
  return reference.replace(/^(["'])(.*)\1$/, '$2');
}

export interface ColouredElement {
  isValid: boolean;
  isFill?: boolean;
  originColor: string;
  layerColor: string | undefined;
  layerTag: string | undefined;
}

/** Puts an imported element on the layer nearest to its colour. One without fill and stroke isn't valid. */
export function applySvgLayerColor(
  element: ColouredElement,
  { stroke, fill }: Pick<CSSStyleDeclaration, 'stroke' | 'fill'>,
  withColour = true,
): void {
  if (withColour) {
    const paint = [stroke, fill].find(value => value && value !== 'none');
    if (paint) {
      element.originColor = toHexColour(paint);
      element.layerColor = element.layerTag = ColorUtil.converToLayerColor(element.originColor);
    } else element.isValid = false;
  }
  const converted = ColorUtil.convertFillColor(fill);
  element.isFill = Boolean(converted) && converted !== 'none';
}
