import { Bounds } from '@/geometry/bounds';
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { BoundsLike } from '@/geometry/points-and-rects';
import { MatrixBounds } from '../matrix-bounds';
import type { FontInfo, Glyph, GlyphSet } from './glyph-set';
import { formsOfLine } from './letter-forms';
import type { TextArc } from './text-arc';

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

export const metricOf = (ink: Bounds, advWidth: number, advHeight: number) =>
  ink.isEmpty()
    ? createMetric(0, 0, 0, 0, advWidth, advHeight)
    : createMetric(ink.minX, ink.minY, ink.maxX, ink.maxY, advWidth, advHeight);

/** What no glyph is known for counts as if it were drawn. */
const hasInk = (glyph: Glyph | undefined): boolean =>
  !glyph || (Boolean(glyph.dPath) && Number.isFinite(glyph.bbox.minX) && Number.isFinite(glyph.bbox.maxX));

const addPlaced = (bounds: Bounds, { minX, minY, maxX, maxY, matrix }: MatrixBounds) =>
  bounds.addFrame(minX, minY, maxX, maxY, matrix ?? undefined);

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

export interface LineOptions {
  glyphSpace?: number;
  origin?: PointLike;
  startIndex?: number;
  curveInfo?: CurveInfo | null;
  linePath?: TextArc | null;
}

/** Of the letters of a line, with the same space between all that are drawn. */
export function widthOf(forms: readonly string[], glyphData: GlyphSet['glyphData'], letterSpace: number): number {
  const drawn = forms.flatMap(form => glyphData[form] ?? []);
  return drawn.reduce((sum, { advanceWidth }) => sum + advanceWidth, Math.max(0, drawn.length - 1) * letterSpace);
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

/** A character whose glyph begins at `start` on the straight line. */
function measureCharacter(
  char: string,
  known: Glyph | undefined,
  start: PointLike,
  fontInfo: FontInfo,
  { glyphSpace = 0, curveInfo, linePath }: LineOptions,
): Omit<CharMetric, 'index' | 'isRightToLeft'> {
  const glyph = known ?? placeholder(fontInfo);
  const straight = new Matrix().translate(start.x, start.y);
  const placement = curveInfo?.curveDir && linePath ? placeOnArc(linePath, start.x, known, curveInfo) : straight;
  const em = emOf(glyph, fontInfo, char ? glyphSpace : 0);
  const { minX, minY, maxX, maxY } = hasInk(known) ? inkOf(glyph) : { minX: 0, minY: 0, maxX: 0, maxY: 0 };
  const metric = createMetric(minX, minY, maxX, maxY, glyph.advanceWidth, glyph.advanceHeight);
  metric.bbox.matrix = placement;
  const emBox = new MatrixBounds(em, placement);
  return { ...metric, emBox, straightEmBox: new MatrixBounds(em, straight), char };
}

export function measureLine(
  line: string,
  { fontInfo, glyphData }: GlyphSet,
  options: LineOptions = {},
): Omit<LineMetric, 'lineOffsetX' | 'lineOffsetY' | 'lineHeight' | 'charStartIndex'> {
  const { glyphSpace = 0, origin = { x: 0, y: 0 }, startIndex = 0 } = options;
  const shown = formsOfLine(line, glyphData);
  const { characters, forms, isRightToLeft } = shown;
  const { places, width } = penPlaces(shown, glyphData, glyphSpace);
  const last = characters.length - 1;
  const charMetrics = new Map<number, CharMetric>();
  const [ink, emBox, straightEmBox] = [new Bounds(), new Bounds(), new Bounds()];
  let index = startIndex;
  let advHeight = 0;
  for (const [i, char] of [...characters, ''].entries()) {
    const glyph = char ? glyphData[forms[i]] : undefined;
    const start = { x: origin.x + places[i], y: origin.y };
    const metric = measureCharacter(char, glyph, start, fontInfo, options);
    if (hasInk(glyph)) addPlaced(ink, metric.bbox);
    addPlaced(emBox, metric.emBox);
    addPlaced(straightEmBox, metric.straightEmBox);
    charMetrics.set(index, { ...metric, index, isRightToLeft: last >= 0 && isRightToLeft(Math.min(i, last)) });
    index += char.length;
    advHeight = Math.max(advHeight, metric.advHeight);
  }
  return { ...metricOf(ink, width, advHeight), charMetrics, emBox, straightEmBox };
}
