export interface SvgTag {
  name: string;
  /** The name as it stands in the text. */
  place: SvgAttribute;
  kind: 'open' | 'close' | 'single';
  attributes: Map<string, SvgAttribute>;
}

export interface SvgAttribute {
  value: string;
  /** Where the value stands in the text, without its quotes. */
  start: number;
  end: number;
}

const TOKEN = /<!--[\s\S]*?-->|<!\[CDATA\[[\s\S]*?\]\]>|<[?!][^>]*>|<(\/?)([\w:.-]+)((?:"[^"]*"|'[^']*'|[^"'>])*)>/g;
const ATTRIBUTE = /([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** The tags of an SVG text, with the places of their attributes. */
export function* scanSvg(svg: string): Generator<SvgTag> {
  for (const token of svg.matchAll(TOKEN)) {
    const [all, slash = '', name, rest = ''] = token;
    if (!name) continue;
    const kind = slash ? 'close' : rest.trimEnd().endsWith('/') ? 'single' : 'open';
    const attributes = new Map<string, SvgAttribute>();
    const base = token.index + all.length - 1 - rest.length;
    for (const found of rest.matchAll(ATTRIBUTE)) {
      const value = found[2] ?? found[3] ?? '';
      const end = base + found.index + found[0].length - 1;
      attributes.set(found[1], { value, start: end - value.length, end });
    }
    const start = token.index + 1 + slash.length;
    const place = { value: name, start, end: start + name.length };
    yield { name: name.replace(/^svg:/, ''), place, kind, attributes };
  }
}

/** Puts new values in the place of attributes, given in the order of the text. */
export const replaceAttributes = (svg: string, changes: { attribute: SvgAttribute; value: string }[]): string => {
  let done = 0;
  const pieces = changes.map(({ attribute, value }) => {
    const piece = svg.slice(done, attribute.start) + value;
    done = attribute.end;
    return piece;
  });
  return pieces.join('') + svg.slice(done);
};
