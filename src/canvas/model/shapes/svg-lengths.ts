/** A length of an SVG element in pixels; 0 when it has none. */
export function getSvgLength(element: Element, name: string): number {
  const animated = (element as unknown as Record<string, SVGAnimatedLength | undefined>)[name];
  const value = animated?.baseVal?.value ?? Number.parseFloat(element.getAttribute(name) ?? '');
  return Number.isFinite(value) ? value : 0;
}

/** The numbers of a `points` attribute. */
export function getSvgPoints(element: Element): number[] {
  const text = (element.getAttribute('points') ?? '').replaceAll(',', ' ').trim();
  return text ? text.split(/\s+/).map(Number.parseFloat) : [];
}
