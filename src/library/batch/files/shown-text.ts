import type { CellObject } from '@e965/xlsx';
import type * as Formats from 'numfmt';

/** Days between the two days from which workbooks count. */
const DAYS_UNTIL_1904 = 1462;
/** Written so in every file, and shown as the reader's system writes dates. */
const SYSTEM_FORMATS: Record<string, number> = { 'm/d/yy': 14, 'm/d/yy h:mm': 22 };
/** Languages whose months have another form beside a day, by their numbers in formats. */
const BENT_MONTHS: Record<number, string> = {
  0x05: 'cs',
  0x08: 'el',
  0x0b: 'fi',
  0x15: 'pl',
  0x19: 'ru',
  0x1a: 'hr',
  0x1b: 'sk',
  0x22: 'uk',
  0x23: 'be',
  0x27: 'lt',
};

/** Countries that also count years by eras of their own, by their numbers in formats. */
const ERAS: Record<number, string> = { 0x404: 'zh-TW-u-ca-roc', 0x411: 'ja-u-ca-japanese' };

export interface Reader {
  numfmt: typeof Formats;
  /** Counts where a cell's format names no language. */
  locale: string;
  is1904?: boolean;
}

/** A day's era, or its year there: "令和" or "8". */
function showEra(raw: string, calendar: string, time: number): string {
  const isYear = /e/i.test(raw);
  const era = raw.length === 1 ? 'narrow' : 'short';
  const parts = new Intl.DateTimeFormat(calendar, { era, year: 'numeric', timeZone: 'UTC' }).formatToParts(time);
  const text = parts.find(({ type }) => type === (isYear ? 'year' : 'era'))?.value ?? '';
  if (isYear) return text.padStart(raw.length, '0');
  return raw.length === 2 ? text.slice(0, 1) : text;
}

function showMonth(locale: string, time: number): string | undefined {
  const beside = new Intl.DateTimeFormat(locale, { day: 'numeric', month: 'long', timeZone: 'UTC' });
  return beside.formatToParts(time).find(({ type }) => type === 'month')?.value;
}

/** How a date is written: in the language that its format names, else as the reader's system does it. */
function readLanguage(tokens: ReturnType<typeof Formats.tokenize>, { numfmt, locale }: Reader) {
  const markOf = (known: string | number) => numfmt.getLocale(known)?.format?.dateSep ?? '/';
  const named = String(tokens.find(({ type }) => type === numfmt.TOKEN_LOCALE)?.value ?? '');
  const given = parseInt(/-[\da-f]*?([\da-f]{1,4})$/i.exec(named)?.[1] ?? '0', 16);
  // In the last ten bits; before them stands the country.
  const language = given & 0x3ff;
  if (!language) {
    const calendar = Object.values(ERAS).find(known => locale.startsWith(known.replace(/-u.*/, '')));
    return { mark: markOf(locale), months: locale, calendar };
  }
  const code = numfmt.getLocale(given) ? given : language | 0x400;
  return { code, mark: markOf(code), months: BENT_MONTHS[language], calendar: ERAS[code] };
}

function showDate(format: string, day: number, reader: Reader): string {
  const { numfmt, locale } = reader;
  const options = { locale, throws: false };
  const known = SYSTEM_FORMATS[format];
  if (known) return numfmt.format(numfmt.getFormatFromId(known, locale) ?? format, day, options);
  const tokens = numfmt.tokenize(format);
  const { code, mark, months, calendar } = readLanguage(tokens, reader);
  const hasDay = tokens.some(({ type, raw }) => type === numfmt.TOKEN_DATETIME && /^d{1,2}$/i.test(raw));
  const [year, month, date] = numfmt.dateFromSerial(day) as number[];
  const time = Date.UTC(year, month - 1, date);
  const pattern = tokens.map(({ type, raw }) => {
    // A slash stands for the mark between the parts of a date.
    if (type === numfmt.TOKEN_SLASH) return `"${mark}"`;
    if (type === numfmt.TOKEN_LOCALE && code) return `[$-${code.toString(16)}]`;
    if (calendar && /^(e+|g+)$/i.test(raw)) return `"${showEra(raw, calendar, time)}"`;
    return months && hasDay && /^mmmm$/i.test(raw) ? `"${showMonth(months, time)}"` : raw;
  });
  return numfmt.format(pattern.join(''), day, options);
}

/** What office programs show in a cell. */
export function showCell({ t, v, z, w }: CellObject, reader: Reader): string {
  if ((t !== 'n' && t !== 'b') || v === undefined) return w ?? String(v ?? '');
  const { numfmt, locale, is1904 } = reader;
  const format = String(z ?? 'General');
  if (t === 'n' && numfmt.isDateFormat(format))
    return showDate(format, Number(v) + (is1904 ? DAYS_UNTIL_1904 : 0), reader);
  const show = (pattern: string) => numfmt.format(pattern, v, { locale, throws: false });
  const text = show(format);
  // Programs shorten what has more than eleven digits, such as bar codes and phone numbers. Here each digit counts.
  const isShortened = /\dE/.test(text) && !/E[+-]/i.test(format);
  const language = /^\[\$-[^\]]+\]/.exec(format)?.[0] ?? '';
  if (isShortened) return show(`${language}${Number.isInteger(v) ? '0' : `0.${'#'.repeat(20)}`}`);
  // Spaces only line up numbers that stand below each other.
  return text.trim();
}
