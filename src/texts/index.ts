import { localization, type TextValues } from './localization';
import type { TextKey } from './text-keys';

export { localization, type TextValues } from './localization';
export type { TextKey };

/** The text under a key that is only known while the page runs: any text without an entry is given back as it is. */
export function translate(key: string, values: TextValues = {}): string {
  return localization.i18n ? localization.i18n.global.t(key, values) : key;
}

/** The text under a key in the page's language. Templates follow a change of language by themselves. */
export function t(key: TextKey, values?: TextValues): string {
  return translate(key, values);
}
