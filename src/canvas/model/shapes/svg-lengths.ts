/** A length of an SVG element in pixels; 0 when it has none. */
export function getSvgLength(element: Element, name: string): number {
  const animated = (element as unknown as Record<string, SVGAnimatedLength | undefined>)[name];
  const value = animated?.baseVal?.value ?? Number.parseFloat(element.getAttribute(name) ?? '');
  return Number.isFinite(value) ? value : 0;
}

/** The numbers of a `points` attribute, in pairs. Shortened files leave out blanks where a sign or point begins one. */
export function getSvgPoints(element: Element): number[] {
  const numbers = (element.getAttribute('points') ?? '').match(/[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi) ?? [];
  return numbers.slice(0, numbers.length - (numbers.length % 2)).map(Number);
}
