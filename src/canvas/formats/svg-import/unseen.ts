import { queryReference, type SvgPaint, type SvgPaints } from '../../model/svg-import';

const ANIMATIONS = new Set(['animate', 'animateColor', 'animateMotion', 'animateTransform', 'set']);

export const hasMarkers = (element: Element, { markerStart, markerMid, markerEnd }: CSSStyleDeclaration) =>
  [markerStart, markerMid, markerEnd].some(
    marker => marker !== 'none' && queryReference(element, marker)?.children.length,
  );

const hasDecoration = (text: Element) =>
  [text, ...text.querySelectorAll('*')].some(part => getComputedStyle(part).textDecorationLine !== 'none');

/** A light that doesn't come from the middle. */
const hasFocus = (paint: SvgPaint) => {
  if (paint.kind !== 'gradient') return false;
  const { cx = 0, cy = 0, r = 0, fx = cx, fy = cy, fr = 0 } = paint.gradient;
  return Math.hypot(fx - cx, fy - cy) > 0.1 * r || fr > 0.1 * r;
};

const repeats = (paint: SvgPaint, element: Element, text: string) =>
  paint.kind === 'gradient' && /repeat|reflect/.test(queryReference(element, text)?.getAttribute('spreadMethod') ?? '');

/**
 * What of an element, or of a group as such, the canvas doesn't show though a browser does. Every element is asked, once;
 * what has no effect isn't named.
 */
export function unseenOf(element: SVGGraphicsElement, style: CSSStyleDeclaration, paints?: SvgPaints): string[] {
  const unseen: string[] = [];
  const isEffect = /\w+\((?!\s*["']?#)/.test(style.filter) || queryReference(element, style.filter);
  const hasShine = paints && (hasFocus(paints.fill) || hasFocus(paints.stroke));
  if (isEffect || hasShine || style.mixBlendMode !== 'normal') unseen.push('effect');
  if ([...element.children].some(({ localName }) => ANIMATIONS.has(localName))) unseen.push('animation');
  if (!paints) return unseen;
  const { fill, stroke } = paints;
  if (fill.kind === 'unknown' || stroke.kind === 'unknown') unseen.push('pattern');
  if (repeats(fill, element, style.fill) || repeats(stroke, element, style.stroke)) unseen.push('pattern');
  if (hasMarkers(element, style)) unseen.push('marker');
  if (element.localName === 'text' && hasDecoration(element)) unseen.push('decoration');
  return unseen;
}
