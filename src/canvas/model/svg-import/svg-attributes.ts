import { stripCssUrl } from './colour-util';

/** Millimetres of a drawing to the points in which strokes are given. */
export const POINTS_PER_MM = 72 / 25.4;
/** Points; a wider stroke than this is a mistake of the drawing. */
export const WIDEST_STROKE = 1000;

/** The attribute stands on the element itself and its text is the value in use. */
export function isAttributeExplicit(element: Element, name: string): boolean {
  const text = element.getAttribute(name);
  if (text === null) return false;
  const base = (element as unknown as Record<string, { baseVal?: { valueAsString?: string } } | undefined>)[name]
    ?.baseVal;
  return text === String(base?.valueAsString ?? base);
}

export function transformListToMatrix(list: SVGAnimatedTransformList): number[] | undefined {
  const matrix = list.baseVal.consolidate()?.matrix;
  return matrix && [matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f];
}

export function parseLengthOrPercent(text: string): number {
  return Number.parseFloat(text) / (text.includes('%') ? 100 : 1);
}

type CornerStyle = Partial<Record<'width' | 'height' | 'rx' | 'ry', string>>;

/** The corner radii of a rectangle as SVG resolves them. */
export function resolveRectCornerRadii(style: CornerStyle): { rx: number; ry: number } {
  const read = (text: string | undefined): number | undefined => {
    if (text === undefined || text === 'auto') return undefined;
    const value = Number.parseFloat(text || '0px');
    return Number.isFinite(value) && value >= 0 ? value : undefined;
  };
  const ownX = read(style.rx);
  const ownY = read(style.ry);
  const rx = ownX ?? ownY ?? 0;
  const ry = ownY ?? ownX ?? 0;
  if (!rx || !ry) return { rx: 0, ry: 0 };
  return {
    rx: Math.min(rx, (read(style.width) ?? Infinity) / 2),
    ry: Math.min(ry, (read(style.height) ?? Infinity) / 2),
  };
}

/** What a paint, a clip or a marker such as `url(#sky)` names, looked up in the element's own document. */
export function queryReference(element: Element, text: string): Element | null {
  const reference = stripCssUrl(text);
  const id = reference.slice(reference.indexOf('#') + 1);
  return id ? (element.getRootNode() as Document | ShadowRoot).querySelector(`#${CSS.escape(id)}`) : null;
}
