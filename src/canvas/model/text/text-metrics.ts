import { Bounds } from '@/geometry/bounds';
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { BoundsLike } from '@/geometry/points-and-rects';
import { alignOffset } from '@/geometry/sizes';
import { MatrixBounds } from '../matrix-bounds';
import { splitTextToLines } from './characters';
import type { FontInfo, Glyph, GlyphSet } from './glyph-set';
import { formsOfLine } from './letter-forms';
import type { TextArc } from './text-arc';
import { completeTextStyle, type TextAlign, type TextStyle } from './text-style';

export const REFERENCE_FONT_SIZE = 72;
/** One em of the reference frame in millimetres. */
export const REFERENCE_EM = 25.4;
/** Letter spacing and leading are given in tenths of the font size. */
export const SPACING_UNIT = 0.1;

export interface Metric {
  bbox: MatrixBounds;
  x: number;
  y: number;
  width: number;
  height: number;
  advWidth: number;
  advHeight: number;
}

export interface CharMetric extends Metric {
  emBox: MatrixBounds;
  /** The em box as if the text weren't bent. */
  straightEmBox: MatrixBounds;
  char: string;
  /** Position in the whole text, in UTF-16 units. */
  index: number;
  isRightToLeft: boolean;
}

export interface LineMetric extends Metric {
  /** By `index`; the last one, with `char` "", marks the end of the line. */
  charMetrics: Map<number, CharMetric>;
  emBox: Bounds;
  straightEmBox: Bounds;
  lineOffsetX: number;
  lineOffsetY: number;
  lineHeight: number;
  charStartIndex: number;
}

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

export interface CurveInfo {
  /** 1: the text arches upward, −1: it sags, 0: it is straight. */
  curveDir: number;
  curveAnchor: PointLike;
  curveRadius?: number;
  linePaths?: (TextArc | null)[];
  glyphOffsetX?: number;
  glyphOffsetY?: number;
  curveBaselineIndex?: number;
  handlePath?: TextArc | null;
}

export const ptToMM = (pt: number) => (pt / 72) * 25.4;
export const mmToPT = (mm: number) => (mm / 25.4) * 72;
export const calSpaceByFontSize = (fontSize: number, factor: number) => ptToMM(fontSize) * factor;

export function createMetric(
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
  advWidth: number,
  advHeight: number,
  precision = 0,
): Metric {
  const factor = 10 ** precision;
  const cut = (value: number) => (precision > 0 ? Math.round(value * factor) / factor : value);
  return {
    bbox: new MatrixBounds({ minX: cut(minX), minY: cut(minY), maxX: cut(maxX), maxY: cut(maxY) }),
    x: cut(minX),
    y: cut(minY),
    width: cut(maxX - minX),
    height: cut(maxY - minY),
    advWidth: cut(advWidth),
    advHeight: cut(advHeight),
  };
}

const metricOf = (ink: Bounds, advWidth: number, advHeight: number) =>
  ink.isEmpty()
    ? createMetric(0, 0, 0, 0, advWidth, advHeight)
    : createMetric(ink.minX, ink.minY, ink.maxX, ink.maxY, advWidth, advHeight);

function hasInk({ dPath, bbox }: Glyph): boolean {
  return Boolean(dPath) && Number.isFinite(bbox.minX) && Number.isFinite(bbox.maxX);
}

const inkOf = ({ bbox }: Glyph): BoundsLike => ({
  minX: bbox.minX,
  minY: -bbox.maxY,
  maxX: bbox.maxX,
  maxY: -bbox.minY,
});

const emOf = ({ advanceWidth }: Glyph, { ascent, descent }: FontInfo, space: number): BoundsLike => ({
  minX: 0,
  minY: -ascent,
  maxX: advanceWidth + space,
  maxY: -descent,
});

/** The middle of the ink, which stands on the arc of a bent text; spaces have none and take the middle of the advance. */
const middleOf = (glyph: Glyph): number =>
  hasInk(glyph) ? (glyph.bbox.minX + glyph.bbox.maxX) / 2 : glyph.advanceWidth / 2;

/** From a glyph's own coordinates to its place on the arc, when it stands at `x` on the straight line. */
export function placeOnArc(
  arc: TextArc,
  x: number,
  glyph: Glyph | undefined,
  { glyphOffsetX = 0, glyphOffsetY = 0 }: CurveInfo,
): Matrix {
  const middle = glyph ? middleOf(glyph) : 0;
  const { rotation, position } = arc.getTransformAt(x + middle - glyphOffsetX, { x: middle, y: glyphOffsetY });
  return new Matrix().rotate(rotation).translate(position.x, position.y);
}

export function calcLineAdvWidth(
  lines: string[],
  glyphData: GlyphSet['glyphData'],
  glyphSpace: number,
  removeLastCharSpace: boolean,
): { maxAdvWidth: number; linesAdvWidth: number[] } {
  const linesAdvWidth = lines.map(line => {
    const { forms } = formsOfLine(line, glyphData);
    let width = 0;
    forms.forEach((form, index) => {
      const glyph = glyphData[form];
      if (!glyph) return;
      width += glyph.advanceWidth;
      if (width !== 0 && !(removeLastCharSpace && index === forms.length - 1)) width += glyphSpace;
    });
    return width;
  });
  return { maxAdvWidth: Math.max(0, ...linesAdvWidth), linesAdvWidth };
}

export interface LineOptions {
  glyphSpace?: number;
  origin?: PointLike;
  startIndex?: number;
  curveInfo?: CurveInfo | null;
  linePath?: TextArc | null;
}

const placeholder = (fontInfo: FontInfo): Glyph => ({
  dPath: '',
  advanceWidth: 0,
  advanceHeight: 0,
  leftBearing: 0,
  topBearing: 0,
  bbox: { minX: 0, minY: 0, maxX: 0, maxY: fontInfo.capHeight },
});

/** Where each character of a straight line begins, then where the next one would be typed. */
function penPlaces(
  { characters, forms, order, isRightToLeft }: ReturnType<typeof formsOfLine>,
  glyphData: GlyphSet['glyphData'],
  glyphSpace: number,
): { places: number[]; width: number } {
  const advanceOf = (i: number) => glyphData[forms[i]]?.advanceWidth ?? 0;
  const places: number[] = [];
  let pen = 0;
  for (const i of order) {
    if (pen !== 0 && forms[i]) pen += glyphSpace;
    places[i] = pen;
    pen += advanceOf(i);
  }
  if (pen !== 0) pen += glyphSpace;
  const last = characters.length - 1;
  if (last < 0) places.push(0);
  else if (isRightToLeft(last)) places.push(places[last]);
  else places.push(order.at(-1) === last ? pen : places[last] + advanceOf(last) + glyphSpace);
  return { places, width: pen };
}

export function measureLine(
  line: string,
  fontData: GlyphSet,
  { glyphSpace = 0, origin = { x: 0, y: 0 }, startIndex = 0, curveInfo, linePath }: LineOptions = {},
): Omit<LineMetric, 'lineOffsetX' | 'lineOffsetY' | 'lineHeight' | 'charStartIndex'> {
  const { fontInfo, glyphData } = fontData;
  const shown = formsOfLine(line, glyphData);
  const { characters, forms, isRightToLeft } = shown;
  const { places, width } = penPlaces(shown, glyphData, glyphSpace);
  const last = characters.length - 1;
  const charMetrics = new Map<number, CharMetric>();
  const ink = new Bounds();
  const emBox = new Bounds();
  const straightEmBox = new Bounds();
  let index = startIndex;
  let advHeight = 0;
  for (const [i, char] of [...characters, ''].entries()) {
    const known = char ? glyphData[forms[i]] : undefined;
    const glyph = known ?? placeholder(fontInfo);
    const x = origin.x + places[i];
    const straight = new Matrix().translate(x, origin.y);
    const placement = curveInfo?.curveDir && linePath ? placeOnArc(linePath, x, known, curveInfo) : straight;
    const box = !known || hasInk(known) ? inkOf(glyph) : undefined;
    if (box) ink.addFrame(box.minX, box.minY, box.maxX, box.maxY, placement);
    const em = emOf(glyph, fontInfo, char ? glyphSpace : 0);
    emBox.addFrame(em.minX, em.minY, em.maxX, em.maxY, placement);
    straightEmBox.addFrame(em.minX, em.minY, em.maxX, em.maxY, straight);
    const { minX, minY, maxX, maxY } = box ?? { minX: 0, minY: 0, maxX: 0, maxY: 0 };
    const metric = createMetric(minX, minY, maxX, maxY, glyph.advanceWidth, glyph.advanceHeight);
    metric.bbox.matrix = placement;
    charMetrics.set(index, {
      ...metric,
      emBox: new MatrixBounds(em, placement),
      straightEmBox: new MatrixBounds(em, straight),
      char,
      index,
      isRightToLeft: last >= 0 && isRightToLeft(Math.min(i, last)),
    });
    index += char.length;
    advHeight = Math.max(advHeight, glyph.advanceHeight);
  }
  return { ...metricOf(ink, width, advHeight), charMetrics, emBox, straightEmBox };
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
    if (totalHeight !== 0) totalHeight += lineSpace;
    const lineOffsetX = alignOffset(align, maxAdvWidth, linesAdvWidth[i]);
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
  const size = Number(complete.fontSize);
  const glyphSpace = REFERENCE_EM * complete.letterSpacing * SPACING_UNIT;
  const lineSpace = REFERENCE_EM * complete.leading * SPACING_UNIT;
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
