import type { ElementRecord } from '../record';
import { TextGlyphs, type FontAttributes } from '../text/text-glyphs';
import { mmToPT } from '../text/text-units';
import { DEFAULT_TEXT_STYLE, type TextAlign, type TextStyle } from '../text/text-style';
import { transformListToMatrix } from './svg-attributes';

export interface SvgTextStyleOptions {
  withContent?: boolean;
  withStyle?: boolean;
  withPosition?: boolean;
  withTransform?: boolean;
  computedStyle?: CSSStyleDeclaration;
  /** Receives the CSS families that no installed font matches. */
  lossFonts?: Set<string>;
}

/** A text or tspan element as a record of what the options ask for. */
export function readSvgText(
  element: SVGTextContentElement,
  {
    withContent = true,
    withStyle = true,
    withPosition = true,
    withTransform = true,
    ...options
  }: SvgTextStyleOptions = {},
): ElementRecord {
  const record: ElementRecord = {};
  if (withStyle)
    record.style = readStyle(element, options.computedStyle ?? getComputedStyle(element), options.lossFonts);
  if (withContent)
    record.text = [...element.childNodes]
      .map(node => (node.textContent ?? '').trim().replace(/\s+/g, space => (/[\r\n]/.test(space) ? '\n' : ' ')))
      .join('')
      .trim();
  if (withPosition)
    for (const name of ['x', 'y', 'dx', 'dy'] as const) {
      const value = itemAt(element, name, 0);
      if (value !== undefined) record[name] = value;
    }
  if (withTransform) record.matrix = transformListToMatrix(element.transform);
  return record;
}

const ALIGNS: Record<string, TextAlign> = { start: 'left', middle: 'center', end: 'right' };

function readStyle(element: Element, computed: CSSStyleDeclaration, lossFonts?: Set<string>): Partial<TextStyle> {
  const fontSize =
    parseTextLength(computed.fontSize || element.getAttribute('font-size')) ?? DEFAULT_TEXT_STYLE.fontSize;
  const spacing = parseTextLength(computed.letterSpacing) ?? 0;
  let font = TextGlyphs.fuzzyMatchFontByCssStyle(computed);
  if (!font && lossFonts) {
    noteLost(computed, lossFonts);
    font = standInFor(computed);
  }
  return {
    align: ALIGNS[computed.textAnchor] ?? DEFAULT_TEXT_STYLE.align,
    letterSpacing: fontSize ? spacing / fontSize / 0.1 : 0,
    fontSize,
    ...(font && { fontFamily: font.fontFamily, fontSubfamily: font.fontSubfamily, fontSource: font.fontSource }),
  };
}

/** The usual font, as bold and as slanted as the missing one. */
export const standInFor = (computed: CSSStyleDeclaration): FontAttributes =>
  TextGlyphs.fuzzyMatchFontByCssStyle({
    'font-family': DEFAULT_TEXT_STYLE.fontFamily,
    'font-weight': computed.fontWeight,
    'font-style': computed.fontStyle,
  }) ?? DEFAULT_TEXT_STYLE;

export const noteLost = ({ fontFamily }: CSSStyleDeclaration, lossFonts: Set<string>) =>
  void lossFonts.add(fontFamily.replace(/["']/g, ''));

/** Pixels for each unit. */
const UNITS: Record<string, number> = {
  px: 1,
  cm: 37.79527559055118,
  mm: 3.7795275590551176,
  in: 96,
  pt: 1.3333333333333333,
  pc: 16,
};

/** A length of a text in points; a pixel of the drawing is a millimetre of the canvas. */
export function parseTextLength(text: string | null | undefined): number | undefined {
  const value = Number.parseFloat(text ?? '');
  if (!Number.isFinite(value)) return undefined;
  const factor = UNITS[/[a-z]+$/i.exec(text!.trim())?.[0].toLowerCase() ?? ''];
  return factor ? mmToPT(value * factor) : value;
}

export type PositionName = 'x' | 'y' | 'dx' | 'dy' | 'rotate';

/** What a list such as `x` or `dy` says of one character. */
export function itemAt(element: Element, name: PositionName, index: number): number | undefined {
  try {
    const list = (element as unknown as Record<string, SVGAnimatedLengthList | undefined>)[name]?.baseVal;
    return list && index < list.numberOfItems ? list.getItem(index).value : undefined;
  } catch (error) {
    console.error(error);
    return undefined;
  }
}
