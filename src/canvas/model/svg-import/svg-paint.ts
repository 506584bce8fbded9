import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PaintType } from '../../enums';
import type { DisplayStyle, PaintRecord, StrokeRecord } from '../record';
import { paintColorToNumber } from './colour-util';
import { gradientElementToRecord, queryGradient } from './gradients';
import { POINTS_PER_MM, WIDEST_STROKE } from './svg-attributes';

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

interface PaintedElement {
  type: string;
  setDisplayStyle(style: DisplayStyle): void;
}

function readPaint(element: SVGGraphicsElement, paint: string): PaintRecord {
  if (!paint || paint === 'none') return {};
  if (!paint.startsWith('url')) {
    if (paint === 'context-fill' || paint === 'context-stroke') {
      console.warn('Unsupported paint type', paint);
      return {};
    }
    return { paintType: PaintType.COLOR, color: paintColorToNumber(paint) };
  }
  const gradient = gradientElementToRecord(queryGradient(element, paint), element.getBBox());
  if (gradient) return { paintType: PaintType.GRADIENT, gradient };
  console.warn('Unsupported paint type', paint);
  const fallback = paint.slice(paint.indexOf(')') + 1).trim();
  return fallback && fallback !== 'none' ? { paintType: PaintType.COLOR, color: paintColorToNumber(fallback) } : {};
}

/** Gradients are drawn by their stops alone, so these take on how opaque the paint is. */
function withAlpha<T extends PaintRecord>(paint: T, alpha: number): T {
  const { gradient } = paint;
  if (!gradient) return { ...paint, alpha };
  const stops = gradient.stops.map(stop => ({ ...stop, alpha: stop.alpha * alpha }));
  return { ...paint, alpha: 1, gradient: { ...gradient, stops } };
}

const numberOr = <T>(text: string, otherwise: T) => {
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? value : otherwise;
};

/** Gives an imported element the fill and stroke of its SVG element. */
export function applySvgPaint(
  target: PaintedElement,
  style: CSSStyleDeclaration,
  element: SVGGraphicsElement,
  { scale = 1, opacity: outer = 1, ownScale = 1, parentScale = 1 }: SvgPaintContext = {},
): void {
  const opacity = outer * Math.min(1, numberOr(style.opacity, 1));
  const ownWidth = element.getAttribute('data-stroke-width');
  const alignment = element.getAttribute('data-stroke-alignment');
  const isOurs = ownWidth !== null && alignment !== null;
  // Ours is the width on the canvas, whatever the element's own transform.
  const width = isOurs
    ? Number(ownWidth) * parentScale
    : Math.min(WIDEST_STROKE, numberOr(style.strokeWidth, NaN) * scale * POINTS_PER_MM * ownScale);
  // Pictures of other programs are shown bare: their paints mean something else there.
  const isShown = target.type !== DISPLAY_TYPE.BITMAP || element.getAttribute('kvx:image') === 'true';
  const fill: PaintRecord = {
    ...withAlpha(readPaint(element, style.fill), numberOr(style.fillOpacity, 1) * opacity),
    visible: isShown && style.fill !== 'none',
  };
  const stroke: StrokeRecord = {
    ...withAlpha(readPaint(element, style.stroke), numberOr(style.strokeOpacity, 1) * opacity),
    visible: isShown && style.stroke !== 'none' && style.stroke !== '',
    cap: (style.strokeLinecap || undefined) as StrokeRecord['cap'],
    join: (style.strokeLinejoin || undefined) as StrokeRecord['join'],
    miterLimit: numberOr(style.strokeMiterlimit, undefined),
    width: Number.isFinite(width) ? width : undefined,
    alignment: isOurs ? Number(alignment) : undefined,
  };
  const withoutGaps = <T extends object>(paint: T) =>
    Object.fromEntries(Object.entries(paint).filter(([, value]) => value !== undefined)) as T;
  target.setDisplayStyle({ fill: withoutGaps(fill), stroke: withoutGaps(stroke) });
}
