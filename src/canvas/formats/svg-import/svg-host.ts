import { DEFAULT_TEXT_STYLE } from '../../model/text/text-style';
import { expandUses } from './expand-uses';
import { joinPaints } from './join-paints';

/** The browser would load drawings within it at once, whatever they hold: until they are read, they wait here. */
const HELD = 'data-held-address';

function holdDrawings(source: SVGSVGElement): SVGSVGElement {
  const isDrawing = (image: Element) => /^\s*data:image\/svg/i.test(addressOf(image));
  if (![...source.querySelectorAll('image')].some(isDrawing)) return source;
  const held = source.cloneNode(true) as SVGSVGElement;
  for (const image of [...held.querySelectorAll('image')].filter(isDrawing)) {
    image.setAttribute(HELD, addressOf(image));
    for (const name of ['href', 'xlink:href']) image.removeAttribute(name);
  }
  return held;
}

/** What an image shows. */
export const addressOf = (image: Element): string =>
  (image.getAttribute(HELD) ?? image.getAttribute('href') ?? image.getAttribute('xlink:href') ?? '').trim();

/**
 * Shows a copy of a drawing to the browser, but to nobody else, while its styles, lengths and places are read. One unit of
 * the drawing is one pixel there.
 */
export async function withSvgOnPage<T>(
  source: SVGSVGElement,
  read: (copy: SVGSVGElement, lostReferences: number) => T | Promise<T>,
): Promise<T> {
  const host = document.createElement('div');
  host.id = 'load-svg-host';
  // Laid out, but never painted: the browser would follow clips within clips without end. What the drawing itself hides
  // can still be told from the rest.
  host.style.cssText =
    'position: fixed; left: 0; top: 0; width: 0; height: 0; overflow: hidden; content-visibility: hidden; pointer-events: none; z-index: -1;';
  const container = host.attachShadow({ mode: 'open' }).appendChild(document.createElement('div'));
  container.id = `load-svg-container-${Date.now()}`;
  container.style.cssText = `all: initial; display: block; visibility: visible; font-size: 16px; font-family: "${DEFAULT_TEXT_STYLE.fontFamily}";`;
  const copy = container.appendChild(document.importNode(holdDrawings(source), true));
  const { width, height } = source.viewBox.baseVal ?? {};
  if (width && height) {
    copy.setAttribute('width', String(width));
    copy.setAttribute('height', String(height));
    copy.setAttribute('preserveAspectRatio', 'none');
  }
  copy.style.overflow = 'visible';
  // Letters stand where they do in every size, not where they look best on this screen.
  copy.style.textRendering = 'geometricPrecision';
  // Before the browser sees it, which would follow every reference.
  const lostReferences = expandUses(copy);
  joinPaints(copy);
  document.body.append(host);
  try {
    return await read(copy, lostReferences);
  } finally {
    host.remove();
  }
}
