/*
 * Turns a text and a glyph set into the boxes and offsets from which the cursor and the size of a
 * text are derived. The text is completed with default styles, uppercased if asked and split into
 * lines; the advance widths of all lines are found first, because aligning one line needs the
 * widest. Then each line is measured at its own origin, on its arc if there is one, and merged
 * into the totals. Font size doesn't enter the lengths, it is only reported as a scale.
 */
import { Bounds } from '@/geometry/bounds';
import { alignOffset } from '@/geometry/sizes';
import { splitTextToLines } from './characters';
import type { GlyphSet } from './glyph-set';
import { formsOfLine } from './letter-forms';
import { measureLine, metricOf, widthOf, type CurveInfo, type LineMetric, type Metric } from './line-metrics';
import { completeTextStyle, type TextAlign, type TextStyle } from './text-style';
import { REFERENCE_EM, REFERENCE_FONT_SIZE, SPACING_UNIT } from './text-units';

export interface LinesMetric extends Metric {
  maxWidth: number;
  maxAdvWidth: number;
  lineMetrics: LineMetric[];
  emBox: Bounds;
}

export interface TextMetrics extends LinesMetric {
  fontData: GlyphSet;
  fontScale: number;
  glyphSpace: number;
  lineSpace: number;
}

export function calcLineAdvWidth(
  lines: string[],
  glyphData: GlyphSet['glyphData'],
  glyphSpace: number,
  removeLastCharSpace: boolean,
): { maxAdvWidth: number; linesAdvWidth: number[] } {
  const linesAdvWidth = lines.map(line => {
    // An empty line, or one without any known glyph, has width 0 and gets no trailing space
    // either, so it stays at 0.
    const width = widthOf(formsOfLine(line, glyphData).forms, glyphData, glyphSpace);
    return width && !removeLastCharSpace ? width + glyphSpace : width;
  });
  // The leading 0 keeps the maximum at 0 instead of -Infinity when there are no lines.
  return { maxAdvWidth: Math.max(0, ...linesAdvWidth), linesAdvWidth };
}

export interface LinesOptions {
  lineSpace?: number;
  glyphSpace?: number;
  align?: TextAlign;
  curveInfo?: CurveInfo | null;
  removeLastCharSpace?: boolean;
}

export function measureLines(
  lines: string[],
  fontData: GlyphSet,
  lineHeight: number,
  { lineSpace = 0, glyphSpace = 0, align = 'left', curveInfo, removeLastCharSpace = false }: LinesOptions = {},
): LinesMetric {
  const { maxAdvWidth, linesAdvWidth } = calcLineAdvWidth(lines, fontData.glyphData, glyphSpace, removeLastCharSpace);
  const ink = new Bounds();
  const emBox = new Bounds();
  let totalHeight = 0;
  let charStartIndex = 0;
  let maxWidth = 0;
  const lineMetrics = lines.map((line, i): LineMetric => {
    // Line space goes between lines only, so a single line keeps its plain height.
    if (totalHeight !== 0) totalHeight += lineSpace;
    const lineOffsetX = alignOffset(align, maxAdvWidth, linesAdvWidth[i]);
    // Origins step by the font's line height, while the total height adds up each line's own
    // advHeight; the two can differ.
    const lineOffsetY = i * (lineHeight + lineSpace);
    const metric = measureLine(line, fontData, {
      glyphSpace,
      origin: { x: lineOffsetX, y: lineOffsetY },
      startIndex: charStartIndex,
      curveInfo,
      linePath: curveInfo?.linePaths?.[i],
    });
    const { minX, minY, maxX, maxY } = metric.bbox;
    ink.addFrame(minX, minY, maxX, maxY);
    emBox.addBounds(metric.emBox);
    totalHeight += metric.advHeight;
    maxWidth = Math.max(maxWidth, metric.width);
    const start = charStartIndex;
    // The one stands for the break, so a line of three characters starting at 2 is followed by one
    // starting at 6.
    charStartIndex += line.length + 1;
    return { ...metric, lineOffsetX, lineOffsetY, lineHeight, charStartIndex: start };
  });
  return { ...metricOf(ink, maxAdvWidth, totalHeight), maxWidth, maxAdvWidth, lineMetrics, emBox };
}

/** Measures a text with a known glyph set, in millimetres of the reference frame. */
export function measureTextWith(
  text: string,
  style: Partial<TextStyle> | undefined,
  fontData: GlyphSet,
  curveInfo?: CurveInfo | null,
  removeLastCharSpace = false,
): TextMetrics {
  const complete = completeTextStyle(style);
  // A size that isn't a finite number counts as the reference size, which makes fontScale 1; 36
  // gives 0.5.
  const size = Number(complete.fontSize);
  const glyphSpace = REFERENCE_EM * complete.letterSpacing * SPACING_UNIT;
  const lineSpace = REFERENCE_EM * complete.leading * SPACING_UNIT;
  // Uppercasing comes before splitting and measuring, so the widths and character indexes belong
  // to the uppercased text.
  const lines = splitTextToLines(complete.isUppercase ? text.toUpperCase() : text);
  return {
    ...measureLines(lines, fontData, fontData.fontInfo.lineHeight, {
      lineSpace,
      glyphSpace,
      align: complete.align,
      curveInfo,
      removeLastCharSpace,
    }),
    fontData,
    fontScale: (Number.isFinite(size) ? size : REFERENCE_FONT_SIZE) / REFERENCE_FONT_SIZE,
    glyphSpace,
    lineSpace,
  };
}
