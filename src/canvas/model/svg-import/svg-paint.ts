import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PaintType } from '../../enums';
import type { DisplayStyle, PaintRecord, StrokeRecord } from '../record';
import { paintColorToNumber } from './colour-util';
import { gradientElementToRecord, queryGradient } from './gradients';
import { POINTS_PER_MM, WIDEST_STROKE } from './svg-attributes';

export interface SvgLoaderData {
  /** Millimetres of the canvas for each unit of the drawing. */
  scale?: number;
  [option: string]: unknown;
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

/** How much larger than in its own units the element is drawn within the root. */
function scaleWithin(element: SVGGraphicsElement, rootMatrix?: DOMMatrix | null): number {
  const parent = element.parentElement as Partial<SVGGraphicsElement> | null;
  const matrix = parent?.getScreenCTM?.();
  if (!matrix) return 1;
  const { a, d } = rootMatrix ? rootMatrix.inverse().multiply(matrix) : matrix;
  return Math.max(a, d) || 1;
}

/** Gives an imported element the fill and stroke of its SVG element. */
export function applySvgPaint(
  target: PaintedElement,
  style: CSSStyleDeclaration,
  element: SVGGraphicsElement,
  ancestors: readonly Element[] = [],
  { scale = 1 }: SvgLoaderData = {},
  rootMatrix?: DOMMatrix | null,
): void {
  let opacity = 1;
  for (const one of [...ancestors, element]) {
    const own = numberOr(getComputedStyle(one).opacity, 1);
    if (own < 1) opacity *= own;
  }
  const size = scaleWithin(element, rootMatrix);
  const ownWidth = element.getAttribute('data-stroke-width');
  const alignment = element.getAttribute('data-stroke-alignment');
  const isOurs = ownWidth !== null && alignment !== null;
  const width = isOurs
    ? Number(ownWidth) * size
    : Math.min(WIDEST_STROKE, numberOr(style.strokeWidth, NaN) * scale * POINTS_PER_MM * size);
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
