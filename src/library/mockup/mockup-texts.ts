/*
 * Turns raw catalogue values into display text through one table of translation keys, grouped by
 * kind; `satisfies` checks each key against `TextKey` yet keeps the exact kinds for the signature
 * of `textOf`.
 */
import { t, type TextKey } from '@/texts';

const LangKeyMap = {
  category: {
    '01': 'editor.v1_0.flat_lays',
    '02': 'editor.v1_0.tshirts',
    '03': 'editor.v1_0.hoodies_and_sweaters',
    '04': 'editor.v1_0.bags',
  },
  side: { Front: 'editor.v1_0.front', Back: 'editor.v1_0.back_2' },
  size: {
    XS: 'editor.v1_0.xs',
    S: 'editor.v1_0.s',
    M: 'editor.v1_0.m',
    L: 'editor.v1_0.l',
    XL: 'editor.v1_0.xl',
    XXL: 'editor.v1_0.xxl',
    Standard: 'editor.v1_0.standard',
    Small: 'editor.v1_0.small',
  },
  dimension: { shoulder_width: 'editor.v1_0.shoulder_width', length: 'editor.v1_0.length_3' },
} satisfies Record<string, Record<string, TextKey>>;

/** The text for a value of the catalogue, or the value itself. */
export function textOf(kind: keyof typeof LangKeyMap, value: string): string {
  // The cast lets a plain string index the table, so a size '3XL' finds no key and comes back as
  // '3XL'.
  const key = (LangKeyMap[kind] as Record<string, TextKey>)[value];
  return key ? t(key) : value;
}
