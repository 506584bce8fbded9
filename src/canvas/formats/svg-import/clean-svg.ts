/**
 * Drawings come from anywhere, and to be measured they have to be part of the page. So only listed elements and
 * attributes get there, and nothing in them can name an address: no script runs and nobody is asked for anything.
 */

const list = (names: string) => new Set(names.split(/\s+/));

const ELEMENTS = list(
  `svg g a switch symbol defs use path rect circle ellipse line polyline polygon image text tspan textPath title desc
   clipPath mask linearGradient radialGradient stop pattern marker style`,
);

/** These stay without anything in them, to tell what a drawing has that can't be shown. */
const SIGNS = list(
  `filter foreignObject flowRoot animate animateColor animateMotion animateTransform set meshgradient hatch solidcolor`,
);

/** Properties that can also stand in style sheets. */
const PROPERTIES = list(
  `fill fill-opacity fill-rule stroke stroke-width stroke-opacity stroke-linecap stroke-linejoin stroke-miterlimit
   stroke-dasharray stroke-dashoffset opacity color display visibility clip-path clip-rule mask mask-type filter mix-blend-mode transform
   transform-origin transform-box paint-order vector-effect overflow stop-color stop-opacity marker marker-start marker-mid
   marker-end font font-family font-size font-style font-weight font-stretch font-variant letter-spacing word-spacing
   text-anchor text-decoration text-decoration-line dominant-baseline alignment-baseline baseline-shift writing-mode direction white-space
   x y width height cx cy r rx ry d -inkscape-font-specification`,
);

const ATTRIBUTES = list(
  `id class style lang xml:lang xml:space version viewBox preserveAspectRatio x1 y1 x2 y2 fx fy fr dx dy rotate points
   pathLength textLength lengthAdjust startOffset offset gradientUnits gradientTransform spreadMethod clipPathUnits
   maskUnits maskContentUnits patternUnits patternContentUnits patternTransform markerUnits markerWidth markerHeight refX
   refY orient requiredFeatures requiredExtensions systemLanguage href xlink:href path-stroke`,
);

/** Notes of drawing programs, our own among them; the browser doesn't know them. */
const NOTES = /^(data-|kvx:|inkscape:|sodipodi:)/;

/** What a value needs to name an address; names such as "image1" and "Curlz MT" don't. Escapes could hide it. */
const SUSPICIOUS = /(?:url|src|image|image-set|expression)\(|\\/i;
/** No part of it can be read in two ways: else a long value that never ends would be read anew at each place in it. */
const LOCAL_URL =
  /url\(\s*(?:"(?:#|data:image\/(?!svg))[^"'()]*"\s*|'(?:#|data:image\/(?!svg))[^"'()]*'\s*|(?:#|data:image\/(?!svg))[^"'()]*)\)/gi;

/** Nothing but references within the document. */
function isLocal(value: string): boolean {
  return !SUSPICIOUS.test(value) || !SUSPICIOUS.test(value.replace(LOCAL_URL, ''));
}

const isPictureData = (address: string) => /^data:image\//i.test(address.trim());

function keepsReference(element: Element, address: string): boolean {
  return address.trim().startsWith('#') || (element.localName === 'image' && isPictureData(address));
}

/** A style sheet without anything but rules for what a drawing is made of. */
function cleanStyleSheet(text: string): string {
  // The browser reads it, so that no escape and no comment can mean something else here and there. Imports are dropped.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(text);
  return cleanRules(sheet.cssRules).join('\n');
}

function cleanRules(rules: CSSRuleList): string[] {
  return [...rules].flatMap(rule => {
    if (rule instanceof CSSMediaRule) return matchMedia(rule.conditionText).matches ? cleanRules(rule.cssRules) : [];
    if (!(rule instanceof CSSStyleRule)) return [];
    // Where the drawing is read, the root is the page.
    return `${rule.selectorText.replace(/:root\b/g, 'svg')}{${cleanDeclarations(rule.style)}}`;
  });
}

function cleanDeclarations(style: CSSStyleDeclaration): string {
  return (
    [...style]
      // Variables have names of their own.
      .filter(name => (PROPERTIES.has(name) || name.startsWith('--')) && isLocal(style.getPropertyValue(name)))
      .map(name => `${name}:${style.getPropertyValue(name)}${style.getPropertyPriority(name) && '!important'}`)
      .join(';')
  );
}

const scratch = () => document.implementation.createHTMLDocument('').createElement('i');

function cleanStyle(text: string): string {
  if (isLocal(text)) return text;
  const element = scratch();
  element.setAttribute('style', text);
  return cleanDeclarations(element.style);
}

function cleanAttributes(element: Element): void {
  for (const { name, value } of [...element.attributes]) {
    if (name.startsWith('xmlns') || NOTES.test(name)) continue;
    if (name === 'style') {
      const cleaned = cleanStyle(value);
      if (cleaned !== value) element.setAttribute(name, cleaned);
    } else if (name === 'href' || name === 'xlink:href') {
      if (!keepsReference(element, value)) element.removeAttribute(name);
    } else if (!(PROPERTIES.has(name) || ATTRIBUTES.has(name)) || !isLocal(value)) element.removeAttribute(name);
  }
}

/** What is counted when a part of the file itself is missing. */
export const DAMAGE = 'damage';

const SVG = 'http://www.w3.org/2000/svg';

const GRADIENTS = list('linearGradient radialGradient');
const WITHIN_GRADIENTS = new Set([...SIGNS, ...list('stop style title desc')]);

/** Takes out, in place, all that a drawing doesn't need. */
function cleanSvg(root: Element): void {
  cleanAttributes(root);
  for (const child of [...root.children]) {
    const name = child.namespaceURI === SVG ? child.localName : '';
    if (ELEMENTS.has(name) && name !== 'style') cleanSvg(child);
    else if (name === 'style') {
      cleanAttributes(child);
      child.textContent = cleanStyleSheet(child.textContent ?? '');
    } else if (SIGNS.has(name)) child.replaceWith(signOf(child));
    else child.remove();
  }
  if (GRADIENTS.has(root.localName)) emptyGradient(root);
}

/**
 * Where a gradient isn't closed, the rest of the drawing lies in it, with further gradients: the browser looks through all
 * of it for each of them, again and again. Beside it, it is as unseen, and can be referred to as before.
 */
function emptyGradient(gradient: Element): void {
  const strangers = [...gradient.children].filter(child => !WITHIN_GRADIENTS.has(child.localName));
  if (!strangers.length) return;
  const defs = gradient.ownerDocument.createElementNS(SVG, 'defs');
  defs.append(...strangers);
  gradient.after(defs);
}

function signOf(element: Element): Element {
  const sign = element.ownerDocument.createElementNS(SVG, element.localName);
  if (element.id) sign.id = element.id;
  if (element.hasAttribute('requiredExtensions')) sign.setAttribute('requiredExtensions', '');
  // Text that flows into a shape mostly comes with an empty one.
  if (element.localName.startsWith('flow') && !element.textContent?.trim()) sign.setAttribute('display', 'none');
  return sign;
}

/** More drawings begin than end: the rest of the file is missing. */
function isCutOff(text: string): boolean {
  // A tag that doesn't end reaches to the end of the text, so that nothing is read twice.
  const tags = text.match(/<svg\b(?:[^>"']+|"[^"]*(?:"|$)|'[^']*(?:'|$))*(?:>|$)/g) ?? [];
  return tags.filter(tag => !tag.endsWith('/>')).length > (text.match(/<\/svg\s*>/g)?.length ?? 0);
}

/** The drawing in a text, cleaned and outside the page; nothing when there is none. What is missing goes into `omitted`. */
export function parseSvg(text: string, omitted?: Map<string, number>): SVGSVGElement | null {
  const parser = new DOMParser();
  // Some programs leave blanks or a mark before the declaration, which XML forbids.
  const parsed = parser.parseFromString(text.replace(/^[\s\uFEFF]+/, ''), 'image/svg+xml');
  const { localName, namespaceURI } = parsed.documentElement;
  // Drawings that were copied from a web page lack the namespace.
  const isBroken = localName !== 'svg' || namespaceURI !== SVG || parsed.querySelector('parsererror');
  const root = isBroken ? parser.parseFromString(text, 'text/html').querySelector('svg') : parsed.documentElement;
  if (!root || root.namespaceURI !== SVG) return null;
  if (isBroken && isCutOff(text)) omitted?.set(DAMAGE, 1);
  cleanSvg(root);
  return root as SVGSVGElement;
}
