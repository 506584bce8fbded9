import { isGroupTag } from '@/canvas/grouping';
import { toJson } from './build';
import { differs } from './differs';
import { opened } from './opened-document';

export function hasChanged(...parts: Parameters<typeof toJson>): boolean {
  if (opened.isOnlyHere) return true;
  const document = toJson(...parts);
  const before = opened.unchanged ?? opened.latestJson;
  if (!before) return document.canvas.length > 1 || Boolean(document.canvas[0]?.displays.length);
  return differs(before, document);
}

/**
 * Whether an element has changed its group. The comparison of documents passes over that: the tags of elements
 * without a group come and go.
 */
export function hasRegrouped(elements: readonly { id: string; groupTag: string }[]): boolean {
  const records = opened.unchanged?.canvas.flatMap(({ displays }) => displays) ?? [];
  const tags = new Map(records.map(({ id, groupTag }) => [id, groupTag]));
  return elements.some(({ id, groupTag }) => {
    const before = tags.get(id);
    return tags.has(id) && before !== groupTag && (isGroupTag(before) || isGroupTag(groupTag));
  });
}
