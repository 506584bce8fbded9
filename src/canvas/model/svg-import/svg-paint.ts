import type { RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PaintType } from '../../enums';
import { isPaintVisible } from '../display-style';
import type { DisplayStyle, GradientRecord, PaintRecord, StrokeRecord } from '../record';
import { applySvgLayerColor, ColorUtil, readCssColour, type ColouredElement } from './colour-util';
import { gradientElementToRecord } from './gradients';
import { POINTS_PER_MM, queryReference, transformListToMatrix, WIDEST_STROKE } from './svg-attributes';

/** What is known of an element's surroundings in its drawing. */
export interface SvgPaintContext {
  /** Millimetres of the canvas for each unit of the drawing. */
  scale?: number;
  /** How opaque the groups around the element are, together. */
  opacity?: number;
  /** How much larger than in its own units the element is drawn within the drawing. */
  ownScale?: number;
  /** The same of its parent. */
  parentScale?: number;
}

interface PaintedElement extends ColouredElement {
  type: string;
  setDisplayStyle(style: DisplayStyle): void;
}

/** What the browser paints with. */
export type SvgPaint =
  | { kind: 'none' }
  | { kind: 'colour'; color: number; alpha: number }
  | { kind: 'gradient'; gradient: GradientRecord }
  /** A pattern, for instance: nothing that an element can be painted with. */
  | { kind: 'unknown' };

export interface SvgPaints {
  fill: SvgPaint & { opacity?: number };
  stroke: SvgPaint & { opacity?: number };
}

export interface SvgPaintOptions extends SvgPaintContext {
  /** Take the layer from the paint. */
  withColor?: boolean;
  /** In place of those that the element has. */
  paints?: SvgPaints;
}

export const NO_PAINT: SvgPaint = { kind: 'none' };

function isFlattened({ gradientTransform }: SVGGradientElement): boolean {
  const [a, b, c, d] = transformListToMatrix(gradientTransform) ?? [1, 0, 0, 1];
  return a * d === b * c;
}

/** Reads a paint as the browser has computed it. `painted` is the box of what is painted, when that isn't the element's. */
export function readSvgPaint(element: SVGGraphicsElement, paint: string, painted?: RectangleLike): SvgPaint {
  if (!paint || paint === 'none') return NO_PAINT;
  if (!paint.startsWith('url')) {
    if (paint.startsWith('context-')) return { kind: 'unknown' };
    const colour = readCssColour(paint);
    return colour.alpha ? { kind: 'colour', ...colour } : NO_PAINT;
  }
  const server = queryReference(element, paint);
  const box = server && element.getBBox();
  const gradient = box && gradientElementToRecord(server, box, painted);
  if (gradient) {
    // Flattened to a line, it has no place for any colour.
    if (isFlattened(server as SVGGradientElement)) return NO_PAINT;
    const { stops } = gradient;
    const isFlat = !(box.width && box.height) && server.getAttribute('gradientUnits') !== 'userSpaceOnUse';
    if (stops.length > 1 && !isFlat) return { kind: 'gradient', gradient };
    if (stops.length === 1) return { kind: 'colour', color: stops[0].color, alpha: stops[0].alpha };
    if (!stops.length) return NO_PAINT;
  } else if (server)
    return server.children.length || server.matches('[href],[*|href]') ? { kind: 'unknown' } : NO_PAINT;
  // What leads to nothing is replaced by what stands behind it.
  return readSvgPaint(element, paint.slice(paint.indexOf(')') + 1).trim(), painted);
}

const numberOr = <T>(text: string, otherwise: T) => {
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? value : otherwise;
};

export const readSvgPaints = (
  element: SVGGraphicsElement,
  style: CSSStyleDeclaration,
  painted?: RectangleLike,
): SvgPaints => ({
  fill: { ...readSvgPaint(element, style.fill, painted), opacity: numberOr(style.fillOpacity, 1) },
  stroke: {
    ...(numberOr(style.strokeWidth, 1) === 0 ? NO_PAINT : readSvgPaint(element, style.stroke, painted)),
    opacity: numberOr(style.strokeOpacity, 1),
  },
});

export function isOpaque(paint: SvgPaints['fill']): boolean {
  if (paint.opacity !== undefined && paint.opacity < 1) return false;
  if (paint.kind === 'gradient') return paint.gradient.stops.every(({ alpha }) => alpha === 1);
  return paint.kind === 'colour' && paint.alpha === 1;
}

/** The area is painted over the line, as in most lettering with a rim. */
export const isLineFirst = ({ paintOrder }: CSSStyleDeclaration) => /^(markers )?stroke/.test(paintOrder);

/** Gradients are drawn by their stops alone, so these take on how opaque the paint is. */
function toRecord(paint: SvgPaints['fill'], outer: number): PaintRecord {
  const opacity = outer * (paint.opacity ?? 1);
  if (paint.kind === 'colour')
    return { visible: true, paintType: PaintType.COLOR, color: paint.color, alpha: paint.alpha * opacity };
  if (paint.kind !== 'gradient') return { visible: false, alpha: opacity };
  const stops = paint.gradient.stops.map(stop => ({ ...stop, alpha: stop.alpha * opacity }));
  return { visible: true, paintType: PaintType.GRADIENT, alpha: 1, gradient: { ...paint.gradient, stops } };
}

/** Fill and stroke of an SVG element, as an element of the canvas has them. */
function toDisplayStyle(
  { fill, stroke }: SvgPaints,
  style: CSSStyleDeclaration,
  element: SVGGraphicsElement,
  { scale = 1, opacity: outer = 1, ownScale = 1, parentScale = 1 }: SvgPaintContext,
): { fill: PaintRecord; stroke: StrokeRecord } {
  const opacity = outer * Math.min(1, numberOr(style.opacity, 1));
  const ownWidth = element.getAttribute('data-stroke-width');
  const alignment = element.getAttribute('data-stroke-alignment');
  const isOurs = ownWidth !== null && alignment !== null;
  const drawnScale = style.vectorEffect === 'non-scaling-stroke' ? 1 : ownScale;
  // Ours is the width on the canvas, whatever the element's own transform.
  const width = isOurs
    ? Number(ownWidth) * parentScale
    : Math.min(WIDEST_STROKE, numberOr(style.strokeWidth, NaN) * scale * POINTS_PER_MM * drawnScale);
  const isRim = !isOurs && stroke.kind !== 'none' && isLineFirst(style) && isOpaque(fill);
  const line: StrokeRecord = {
    ...toRecord(stroke, opacity),
    cap: (style.strokeLinecap || undefined) as StrokeRecord['cap'],
    join: (style.strokeLinejoin || undefined) as StrokeRecord['join'],
    miterLimit: numberOr(style.strokeMiterlimit, undefined),
    // Of a line below the area, the half outside is seen.
    width: Number.isFinite(width) ? width / (isRim ? 2 : 1) : undefined,
    alignment: isOurs ? Number(alignment) : isRim ? 1 : undefined,
  };
  const known = Object.entries(line).filter(([, value]) => value !== undefined);
  return { fill: toRecord(fill, opacity), stroke: Object.fromEntries(known) };
}

/** From which a layer is chosen: "none" for what nobody sees. */
function layerPaintOf(paint: PaintRecord): string {
  if (!isPaintVisible(paint)) return 'none';
  return ColorUtil.colorNumToHex(paint.gradient?.stops[0].color ?? paint.color ?? 0);
}

/** Gives an imported element the fill and stroke of its SVG element, and with them its layer. */
export function applySvgPaint(
  target: PaintedElement,
  style: CSSStyleDeclaration,
  element: SVGGraphicsElement,
  { withColor = true, paints = readSvgPaints(element, style), ...context }: SvgPaintOptions = {},
): void {
  const shown = toDisplayStyle(paints, style, element, context);
  const { fill, stroke } = shown;
  if (target.type === DISPLAY_TYPE.BITMAP) {
    // Pictures of other programs are shown bare: their paints mean something else there.
    if (element.getAttribute('kvx:image') !== 'true') fill.visible = stroke.visible = false;
  } else {
    applySvgLayerColor(target, { fill: layerPaintOf(fill), stroke: layerPaintOf(stroke) }, withColor);
    if (!isPaintVisible(fill) && !isPaintVisible(stroke)) target.isValid = false;
  }
  target.setDisplayStyle(shown);
}
