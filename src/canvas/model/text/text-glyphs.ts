import { BUILT_IN_GLYPHS } from './built-in-glyphs';
import { splitTextToLines } from './characters';
import type { GlyphSet } from './glyph-set';
import { createMetric, type CurveInfo, measureLine } from './line-metrics';
import { calcCurveRadiusByHandle, calcTextCurvePath } from './text-arc';
import { calcLineAdvWidth, measureLines, measureTextWith, type TextMetrics } from './text-metrics';
import {
  bendGlyphs,
  calcCurveAnchorX,
  calcCurveAnchorY,
  type GlyphContainer,
  updateGlyphPositions,
  updateTextCurveEffect,
} from './text-placement';
import {
  adaptQText,
  converStyleToSubFamily,
  convertTextJSONToPathJSONs,
  detectSupportTextToPath,
  isTextNeededAdapt,
  splitFontFamily,
} from './text-records';
import { completeTextStyle, type TextStyle } from './text-style';
import { calSpaceByFontSize, mmToPT, ptToMM, REFERENCE_EM } from './text-units';

export type FontAttributes = Pick<TextStyle, 'fontFamily' | 'fontSubfamily' | 'fontSource'>;

export interface MeasureTextRequest extends FontAttributes {
  text: string;
  /** Millimetres. */
  fontSize?: number;
  isUppercase: boolean;
}

export interface MeasurableText {
  text: string;
  style: TextStyle;
  fontData?: GlyphSet | null;
  curveInfo?: CurveInfo | null;
}

const MISSING = 'abstract method should be implement';

/**
 * The text layout of the canvas. All lengths are millimetres in a frame where the font size is 72 points (one em is
 * 25.4 mm); an element's scale carries its real size.
 *
 * It knows no fonts: the page replaces the first four operations by those of its font service before it makes a canvas.
 */
export class TextGlyphs {
  /** The glyphs of a text; an empty answer means that the font isn't there. */
  static measureText: (request: MeasureTextRequest) => GlyphSet = () => BUILT_IN_GLYPHS;

  /** Makes every character of the texts answerable by `measureText`. */
  static preloadFontAndGlyphs: (texts: string[], style: Partial<TextStyle>) => Promise<void> = async (texts, style) =>
    console.log(MISSING, texts, style);

  /** The installed font closest to a CSS font description. */
  static fuzzyMatchFontByCssStyle: (style: CSSStyleDeclaration | Record<string, string>) => FontAttributes | null =
    style => {
      console.log(MISSING, style);
      return null;
    };

  /** Whether the font draws strokes instead of closed outlines. */
  static isSingleLineFont: (family: string, subfamily: string) => boolean = () => {
    console.warn(MISSING);
    throw new Error('Method not implemented.');
  };

  /** Settles when the installed fonts are known: before, none would match. */
  static fontsKnown: () => Promise<unknown> = () => Promise.resolve();

  /** Under which name the page itself knows a font that it has brought along. */
  static pageFontName: (font: FontAttributes) => string | undefined = () => undefined;

  static readonly ptToMM = ptToMM;
  static readonly mmToPT = mmToPT;
  static readonly calSpaceByFontSize = calSpaceByFontSize;
  static readonly converStyleToSubFamily = converStyleToSubFamily;
  static readonly splitFontFamily = splitFontFamily;
  static readonly isTextNeededAdapt = isTextNeededAdapt;
  static readonly adaptQText = adaptQText;
  static readonly splitTextToLines = splitTextToLines;
  static readonly detectSupportTextToPath = detectSupportTextToPath;
  static readonly convertTextJSONToPathJSONs = convertTextJSONToPathJSONs;
  static readonly createMetric = createMetric;
  static readonly calcLineAdvWidth = calcLineAdvWidth;
  static readonly measureLine = measureLine;
  static readonly measureLines = measureLines;
  static readonly updateGlyphPositions = updateGlyphPositions;
  static readonly updateTextCurveEffect = updateTextCurveEffect;
  static readonly calcCurveRadiusByHandle = calcCurveRadiusByHandle;
  static readonly calcCurveAnchorX = calcCurveAnchorX;
  static readonly calcCurveAnchorY = calcCurveAnchorY;
  static readonly calcTextCurvePath = calcTextCurvePath;

  static converHeightToFontSize(height: number, scale: { x: number; y: number }) {
    return { scale: { x: scale.x / scale.y, y: 1 }, fontSize: height * scale.y };
  }

  static measureTextDisplay(text: MeasurableText, removeLastCharSpace = false): TextMetrics {
    return TextGlyphs.measureTextJSON(text.text, text.style, text.fontData, text.curveInfo, removeLastCharSpace);
  }

  static measureTextJSON(
    text: string,
    style?: Partial<TextStyle>,
    fontData?: GlyphSet | null,
    curveInfo?: CurveInfo | null,
    removeLastCharSpace = false,
  ): TextMetrics {
    const { fontFamily, fontSubfamily, fontSource, isUppercase } = completeTextStyle(style);
    const glyphs =
      fontData ??
      TextGlyphs.measureText({ fontFamily, fontSubfamily, fontSource, text, fontSize: REFERENCE_EM, isUppercase });
    return measureTextWith(text, style, glyphs, curveInfo, removeLastCharSpace);
  }

  static applyTextCurve(
    text: GlyphContainer & { lines: string[]; fontData?: GlyphSet | null },
    curveInfo: CurveInfo,
  ): void {
    if (text.fontData) bendGlyphs(text.children, text.lines, text.fontData, curveInfo);
  }

  static async preloadMultiTextFontGlyphs(records: { text: string; style: Partial<TextStyle> }[]): Promise<void> {
    for (const { text, style } of records) {
      const { fontFamily, fontSubfamily, fontSource, isUppercase } = style;
      await TextGlyphs.preloadFontAndGlyphs([text], { fontFamily, fontSubfamily, fontSource, isUppercase });
      console.log('[ Preload Font ]', fontSource, fontFamily, fontSubfamily);
    }
  }
}
