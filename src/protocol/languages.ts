/** The languages that Loomwork speaks, as their speakers call them. */
export const LANGUAGES: Readonly<Record<string, string>> = {
  'en-US': 'English',
  'zh-CN': '简体中文',
  'zh-hant': '繁體中文',
  de: 'Deutsch',
  es: 'Español',
  fr: 'Français',
  it: 'Italiano',
  ja: '日本語',
  ko: '한국어',
  pt: 'Português',
  ru: 'Русский',
  Slovenian: 'Slovenščina',
  uk: 'Українська',
};

export const DEFAULT_LANGUAGE = 'en-US';

/** Codes of systems and requests, and the catalogue that serves them. A code that isn't here may be one itself. */
export const ALIASES: Readonly<Record<string, string>> = {
  zh: 'zh-CN',
  'zh-Hans': 'zh-CN',
  'zh-Hant': 'zh-hant',
  'zh-TW': 'zh-hant',
  'zh-HK': 'zh-hant',
  'zh-MO': 'zh-hant',
  en: 'en-US',
  sl: 'Slovenian',
};

/** Under which key a device extension holds its texts for a language. */
export const EXTENSION_KEYS: Readonly<Record<string, string>> = {
  'zh-CN': 'zh',
  'en-US': 'en',
  'zh-TW': 'zh-hant',
  'zh-HK': 'zh-hant',
};

/** The entry of a code; nothing for names that every object has. */
export function lookUp(table: Readonly<Record<string, string>>, code: string): string | undefined {
  return Object.hasOwn(table, code) ? table[code] : undefined;
}

/** The code itself, then what stands before its last hyphen: "fr-FR" is served by "fr", "zh-Hant-TW" by "zh-hant". */
export function findLanguage(
  code: string,
  isKnown: (language: string) => boolean = language => Object.hasOwn(LANGUAGES, language),
  aliases: Readonly<Record<string, string>> = ALIASES,
): string | undefined {
  const language = lookUp(aliases, code) ?? code;
  if (isKnown(language)) return language;
  const end = code.lastIndexOf('-');
  return end > 0 ? findLanguage(code.slice(0, end), isKnown, aliases) : undefined;
}

/** The tag under which `Intl`, fonts and screen readers know a catalogue's language. */
export function languageTag(language: string): string {
  if (language === 'Slovenian') return 'sl';
  if (language === 'zh-hant') return 'zh-Hant';
  return /^[a-z]{2,3}(-[a-z\d]{2,8})*$/i.test(language) ? language : DEFAULT_LANGUAGE;
}
