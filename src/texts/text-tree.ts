import { merge } from 'lodash-es';

/** Texts in nested groups, reached by dotted keys. */
export interface TextTree {
  [name: string]: string | TextTree;
}

const FORBIDDEN = new Set(['__proto__', 'constructor', 'prototype']);

/** Only the texts and groups of what came from outside. */
export function toTextTree(value: unknown): TextTree {
  const tree: TextTree = {};
  if (typeof value !== 'object' || value === null) return tree;
  for (const [name, item] of Object.entries(value)) {
    if (FORBIDDEN.has(name)) continue;
    if (typeof item === 'string') tree[name] = item;
    else if (typeof item === 'object' && item !== null) tree[name] = toTextTree(item);
  }
  return tree;
}

/** Later trees win, text by text. */
export function mergeTexts(...trees: (TextTree | undefined)[]): TextTree {
  return merge({}, ...trees) as TextTree;
}

/** The text or group under a dotted key. */
export function findText(tree: unknown, key: string): string | TextTree | null {
  let found: unknown = tree;
  for (const name of key.split('.')) {
    if (typeof found !== 'object' || found === null || !Object.hasOwn(found, name)) return null;
    found = (found as TextTree)[name];
  }
  return (found ?? null) as string | TextTree | null;
}

/** Puts values in place of `{name}`; braces without a value stay, as does everything else. */
export function fillText(text: string, values: Record<string, unknown> = {}): string {
  return text.replace(/\{\s*([\w-]+)\s*\}/g, (whole, name: string) =>
    Object.hasOwn(values, name) && values[name] != null ? String(values[name]) : whole,
  );
}
