/** A few lines of a drawing can ask for more copies than the browser makes in a day, while the page stands still. */

/** In parts that are drawn once more because another one names them. The browser takes some seconds for as many. */
const MOST_WORK = 1e6;
/** Of a part that a `use` copies: the browser keeps each of these. */
const WORK_OF_COPY = 10;

const SVG_TYPE = /^image\/svg\+xml\b/i;
/** Their children paint nothing by themselves. */
const GRADIENT = /^(linear|radial)Gradient$/;
/** What is painted so is painted with it in all that lies within. */
const INHERITED = /^(fill|stroke|marker.*|--.*)$/;

/** As the browser reads it; nothing for what it wouldn't show as a drawing. */
async function readDrawing(address: string): Promise<Document | null> {
  const request = new XMLHttpRequest();
  request.open('GET', address);
  request.responseType = 'document';
  await new Promise(resolve => {
    request.onloadend = resolve;
    request.send();
  });
  return SVG_TYPE.test(request.getResponseHeader('Content-Type') ?? '') ? (request.response as Document | null) : null;
}

/** Some programs name the parts of a drawing by their colours. */
const COLOUR = /^(fill|stroke)$|color$/i;

/** The addresses in the value of an attribute or a property. */
function addressesIn(name: string, value: string): string[] {
  if (/^\s*(#|data:)/i.test(value)) return COLOUR.test(name) ? [] : [value.trim()];
  if (!/url\(/i.test(value)) return [];
  return [...value.matchAll(/url\(\s*(?:"([^"]*)"|'([^']*)'|([^)]*))/gi)].map(([, ...forms]) => forms.join('').trim());
}

const propertiesOf = (style: CSSStyleDeclaration): [string, string][] =>
  [...style].map(name => [name, style.getPropertyValue(name)]);

function* styleRules(rules: CSSRuleList): Generator<CSSStyleRule> {
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule) yield rule;
    if ('cssRules' in rule) yield* styleRules(rule.cssRules as CSSRuleList);
  }
}

function findAll(drawing: Document, selector: string): Iterable<Element> {
  try {
    return drawing.querySelectorAll(selector);
  } catch {
    // With a name of the sheet's own in it, it may mean any.
    return drawing.querySelectorAll('*');
  }
}

/** What style sheets say of elements, where that names something. */
function readStyleSheets(drawing: Document): Map<Element, [string, string][]> {
  const found = new Map<Element, [string, string][]>();
  for (const { textContent } of drawing.querySelectorAll('style')) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent ?? '');
    for (const { selectorText, style } of styleRules(sheet.cssRules)) {
      const naming = propertiesOf(style).filter(([name, value]) => addressesIn(name, value).length);
      if (!naming.length) continue;
      for (const element of findAll(drawing, selectorText))
        found.set(element, [...(found.get(element) ?? []), ...naming]);
    }
  }
  return found;
}

interface Names {
  /** What is drawn with the element, and also with each one within it. */
  inherited: readonly Element[];
  own: Element[];
  /** For drawings within the drawing. */
  work: number;
}

async function readNames(drawing: Document): Promise<Map<Element, Names>> {
  const styled = readStyleSheets(drawing);
  const names = new Map<Element, Names>();
  for (const element of drawing.querySelectorAll('*')) {
    const style = element.getAttribute('style')?.includes('(') ? propertiesOf((element as SVGElement).style) : [];
    const attributes = [...element.attributes].map(({ name, value }): [string, string] => [name, value]);
    const inherited: Element[] = [];
    const own: Element[] = [];
    let work = 0;
    for (const [name, value] of [...attributes, ...style, ...(styled.get(element) ?? [])])
      for (const address of addressesIn(name, value)) {
        const target = address.startsWith('#') && drawing.getElementById(address.slice(1));
        if (target && !GRADIENT.test(target.localName)) (INHERITED.test(name) ? inherited : own).push(target);
        else if (/^data:/i.test(address)) work += await measureWork(address);
      }
    const outer = names.get(element.parentElement!)?.inherited ?? [];
    names.set(element, { inherited: inherited.length ? [...outer, ...inherited] : outer, own, work });
  }
  return names;
}

/** How much the browser draws because parts of a drawing name one another; infinite from a certain amount on. */
async function measureWork(address: string): Promise<number> {
  if (hasPixels(address)) return 0;
  const drawing = await readDrawing(address);
  if (!drawing) return 0;
  const names = await readNames(drawing);
  const open = new Set<Element>();
  let work = 0;
  const follow = (target: Element, outer: readonly Element[], cost: number) => {
    // The browser goes round no circle, but takes each way into it.
    if (open.has(target)) return;
    open.add(target);
    draw(target, outer, cost);
    open.delete(target);
  };
  /** `outer` is what a copy inherits where it is shown. */
  const draw = (element: Element, outer: readonly Element[], cost: number) => {
    const { inherited, own, work: within } = names.get(element)!;
    work += cost + within;
    if (work > MOST_WORK) throw new RangeError('The drawing has too many parts');
    const isCopied = element.localName === 'use';
    for (const target of outer) follow(target, [], cost || 1);
    for (const target of inherited) follow(target, [], cost || 1);
    for (const target of own)
      if (isCopied) follow(target, [...outer, ...inherited], WORK_OF_COPY);
      else follow(target, [], cost || 1);
    for (const child of element.children) draw(child, outer, cost);
  };
  try {
    draw(drawing.documentElement, [], 0);
    return work;
  } catch (error) {
    // Also where names lead deeper than any program follows.
    if (error instanceof RangeError) return Infinity;
    throw error;
  }
}

const hasPixels = (address: string) => /^\s*data:image\/(?!svg)[\w.+-]+[;,]/i.test(address.slice(0, 100));

/** Whether the page would stand still for the picture at an address. */
export const isEndless = async (address: string): Promise<boolean> => (await measureWork(address)) > MOST_WORK;
