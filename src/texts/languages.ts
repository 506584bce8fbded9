/** Codes of the system or of a request, and the catalogue language that serves them. */
export const SYSTEM_ALIASES: Readonly<Record<string, string>> = {
  zh: 'zh-CN',
  en: 'en-US',
  'zh-TW': 'zh-hant',
  'zh-HK': 'zh-hant',
  'ja-JP': 'ja',
  'ko-KR': 'ko',
  'uk-UA': 'uk',
};

export const REQUEST_ALIASES: Readonly<Record<string, string>> = {
  zh: 'zh-CN',
  en: 'en-US',
  'zh-CN': 'zh-CN',
  'en-US': 'en-US',
  'zh-hant': 'zh-hant',
  'zh-TW': 'zh-hant',
  'zh-HK': 'zh-hant',
  de: 'de',
  es: 'es',
  fr: 'fr',
  it: 'it',
  ja: 'ja',
  ko: 'ko',
  ru: 'ru',
  uk: 'uk',
  sl: 'Slovenian',
};

/** Under which key a device extension holds its texts for a language. */
export const EXTENSION_KEYS: Readonly<Record<string, string>> = {
  'zh-CN': 'zh',
  'en-US': 'en',
  'zh-TW': 'zh-hant',
  'zh-HK': 'zh-hant',
};

export const DEFAULT_LANGUAGE = 'en-US';

/** The entry of a code; nothing for names that every object has. */
export function lookUp(table: Readonly<Record<string, string>>, code: string): string | undefined {
  return Object.hasOwn(table, code) ? table[code] : undefined;
}
