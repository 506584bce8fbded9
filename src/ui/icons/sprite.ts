import { glyphs } from './glyphs';

const SPRITE_ID = 'kvxIcons';
const SYMBOL_PREFIX = 'icon-new';

/** The id of an icon's symbol. A leading "new-" in the name and the prefix "icon" lead to the same drawing. */
export function symbolId(name: string, prefix = SYMBOL_PREFIX): string {
  const plainName = name.replace(/^new-/, '');
  return `${prefix === 'icon' ? SYMBOL_PREFIX : prefix}-${plainName}`;
}

/** Turns an SVG file into a symbol; small icons get the kit's own, slightly lighter stroke. */
export function toSymbol(name: string, svg: string): string {
  const root = svg.match(/<svg([^>]*)>([\s\S]*)<\/svg>/);
  if (!root) throw new Error(`The icon "${name}" has no drawing`);
  const attribute = (key: string) => root[1].match(new RegExp(`\\s${key}="([^"]*)"`))?.[1];
  const viewBox = attribute('viewBox') ?? '0 0 24 24';
  const stroke = attribute('stroke');
  const strokeWidth = viewBox === '0 0 24 24' ? '1.75' : (attribute('stroke-width') ?? '2');
  const paint = stroke
    ? `fill="none" stroke="${stroke}" stroke-width="${strokeWidth}" stroke-linecap="round" stroke-linejoin="round"`
    : 'fill="currentColor" stroke="none"';
  const shapes = root[2].replace(/<path stroke="none" d="M0 0h24v24H0z" fill="none" \/>/, '').replace(/>\s+</g, '><');
  return `<symbol id="${symbolId(name)}" viewBox="${viewBox}" ${paint}>${shapes.trim()}</symbol>`;
}

function insertSprite(page: Document): void {
  if (page.getElementById(SPRITE_ID)) return;
  const sprite = page.createElementNS('http://www.w3.org/2000/svg', 'svg');
  sprite.setAttribute('id', SPRITE_ID);
  sprite.setAttribute('xmlns:xlink', 'http://www.w3.org/1999/xlink');
  sprite.setAttribute('width', '0');
  sprite.setAttribute('height', '0');
  sprite.setAttribute('aria-hidden', 'true');
  sprite.style.position = 'absolute';
  sprite.innerHTML = Object.entries(glyphs)
    .map(([name, svg]) => toSymbol(name, svg))
    .join('');
  page.body.insertBefore(sprite, page.body.lastChild);
}

/** Puts the hidden sprite into the page once its document has loaded. */
export function placeIconSprite(page: Document = document): void {
  if (page.readyState === 'complete') insertSprite(page);
  else page.defaultView?.addEventListener('load', () => insertSprite(page), { once: true });
}
