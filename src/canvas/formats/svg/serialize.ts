import type { SvgNode } from '../../model/svg-hooks';

/** Text stands as it is: it is markup that was written already, or a style sheet. */
export type SvgContent = SvgNode | string | readonly (SvgNode | string)[] | null | undefined;

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

function escapeValue(value: unknown): string {
  // Control characters may not stand in a document at all.
  // eslint-disable-next-line no-control-regex
  return String(value)
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f]/g, '')
    .replace(/[&<>"]/g, sign => ENTITIES[sign]);
}

export function serializeSvg(content: SvgContent): string {
  if (!content) return '';
  if (typeof content === 'string') return content;
  if (Array.isArray(content)) return content.map(serializeSvg).join('\n');
  const { tag, attrs, children } = content as SvgNode;
  if (!tag) return '';
  let attributes = '';
  for (const [name, value] of Object.entries(attrs ?? {})) {
    if (value !== undefined && value !== null && value !== '') attributes += ` ${name}="${escapeValue(value)}"`;
  }
  return `<${tag}${attributes}>${serializeSvg(children)}</${tag}>`;
}

export const childNodes = ({ children }: SvgNode) =>
  [children ?? []].flat().filter((child): child is SvgNode => typeof child === 'object');
