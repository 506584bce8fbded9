/** What the attributes and styles of an element name. */
export interface References {
  /** Parts that are drawn with the element, and also with each one within it. */
  inherited: readonly Element[];
  /** Parts that are drawn with the element alone. */
  own: readonly Element[];
  /** Addresses of drawings within the drawing. */
  drawings: readonly string[];
}

type Property = readonly [name: string, value: string];

/** Their children paint nothing by themselves. */
const GRADIENT = /^(linear|radial)Gradient$/;
/** What is painted so is painted with it in all that lies within. */
const INHERITED = /^(fill|stroke|marker.*|--.*)$/;
/** Some programs name the parts of a drawing by their colours. */
const COLOUR = /^(fill|stroke)$|color$/i;

export function readReferences(drawing: Document): Map<Element, References> {
  const styled = readStyleSheets(drawing);
  const references = new Map<Element, References>();
  for (const element of drawing.querySelectorAll('*')) {
    const inherited: Element[] = [];
    const own: Element[] = [];
    const drawings: string[] = [];
    for (const [name, value] of [...propertiesOfElement(element), ...(styled.get(element) ?? [])])
      for (const address of addressesIn(name, value)) {
        const target = address.startsWith('#') && drawing.getElementById(address.slice(1));
        if (target && !GRADIENT.test(target.localName)) (INHERITED.test(name) ? inherited : own).push(target);
        else if (/^data:/i.test(address)) drawings.push(address);
      }
    // Thousands may lie within one that names thousands: they share its list.
    const outer = references.get(element.parentElement!)?.inherited ?? [];
    references.set(element, { inherited: inherited.length ? [...outer, ...inherited] : outer, own, drawings });
  }
  return references;
}

/** The addresses in the value of an attribute or a property. */
function addressesIn(name: string, value: string): string[] {
  if (/^\s*(#|data:)/i.test(value)) return COLOUR.test(name) ? [] : [value.trim()];
  if (!/url\(/i.test(value)) return [];
  return [...value.matchAll(/url\(\s*(?:"([^"]*)"|'([^']*)'|([^)]*))/gi)].map(([, ...forms]) => forms.join('').trim());
}

function propertiesOfElement(element: Element): Property[] {
  const attributes = [...element.attributes].map(({ name, value }): Property => [name, value]);
  const hasStyle = element.getAttribute('style')?.includes('(');
  return hasStyle ? [...attributes, ...propertiesOf((element as SVGElement).style)] : attributes;
}

const propertiesOf = (style: CSSStyleDeclaration): Property[] =>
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
function readStyleSheets(drawing: Document): Map<Element, Property[]> {
  const found = new Map<Element, Property[]>();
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
