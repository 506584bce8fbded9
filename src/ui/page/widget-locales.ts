import {
  dateDeDE,
  dateEnUS,
  dateEsAR,
  dateFrFR,
  dateItIT,
  dateJaJP,
  dateKoKR,
  datePtBR,
  dateRuRU,
  dateUkUA,
  dateZhCN,
  dateZhTW,
  deDE,
  enUS,
  esAR,
  frFR,
  itIT,
  jaJP,
  koKR,
  ptBR,
  ruRU,
  ukUA,
  zhCN,
  zhTW,
} from 'naive-ui';
import type { NDateLocale, NLocale } from 'naive-ui';

/** The widget library's own few texts, by language of the page. */
const locales: Record<string, [NLocale, NDateLocale]> = {
  'en-US': [enUS, dateEnUS],
  'zh-CN': [zhCN, dateZhCN],
  'zh-hant': [zhTW, dateZhTW],
  de: [deDE, dateDeDE],
  es: [esAR, dateEsAR],
  fr: [frFR, dateFrFR],
  it: [itIT, dateItIT],
  ja: [jaJP, dateJaJP],
  ko: [koKR, dateKoKR],
  pt: [ptBR, datePtBR],
  ru: [ruRU, dateRuRU],
  uk: [ukUA, dateUkUA],
};

/**
 * The code has to match a key exactly, capitals included: 'de' gives German, but 'de-DE' falls
 * back to American English. Where a language has one entry, its regions share it, so 'es' gets the
 * Argentinian texts and 'pt' the Brazilian ones.
 */
export const widgetLocale = (language: string) => locales[language] ?? locales['en-US'];
