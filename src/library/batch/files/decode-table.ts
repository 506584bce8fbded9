/** Codings of text files that don't say which one they have. Programs take that of the system's language. */
const CODINGS: Record<string, string> = {
  'windows-1250': 'cs hr hu pl ro sk sl sq bs',
  'windows-1251': 'be bg kk mk ru sr uk',
  'windows-1253': 'el',
  'windows-1254': 'az tr',
  'windows-1255': 'he',
  'windows-1256': 'ar fa ur',
  'windows-1257': 'et lt lv',
  'windows-1258': 'vi',
  'windows-874': 'th',
  shift_jis: 'ja',
  'euc-kr': 'ko',
};
const WESTERN = 'windows-1252';
/** Of older Macs, in the same countries. */
const MAC = 'macintosh';
const CHINESE = 'gb18030';
/** Letters of these stand beside one another, as those of Chinese do. */
const ALPHABETS = [
  'windows-1251',
  'windows-1253',
  'windows-1255',
  'windows-1256',
  'windows-874',
  'shift_jis',
  'euc-kr',
];

function codingOf(locale: string): string {
  const { language, script, region } = new Intl.Locale(locale).maximize();
  if (language === 'zh') return script === 'Hant' || region === 'TW' || region === 'HK' ? 'big5' : CHINESE;
  return Object.keys(CODINGS).find(coding => CODINGS[coding].split(' ').includes(language)) ?? WESTERN;
}

/** Nothing when the bytes mean nothing in this coding. */
function read(bytes: Uint8Array, coding: string): string | undefined {
  try {
    const text = new TextDecoder(coding, { fatal: true }).decode(bytes);
    return /[\x80-\x9f\ue000-\uf8ff]/.test(text) ? undefined : text;
  } catch {
    return undefined;
  }
}

/** No capital follows a small letter, and no sign stands between letters. */
const hasWords = (text: string): boolean =>
  !/\p{Ll}\p{Lu}|\p{L}[^\p{L}\p{M}\p{N}\p{Zs}\p{Cc}!-/:-@’–—]+\p{L}/u.test(text);

/** What no word has: a capital or a sign in its middle, or “š” in place of a vowel. */
const ODD = new RegExp(
  [
    /\p{Ll}\p{Lu}|[A-Z][^A-Z\P{Lu}](?=\p{Ll})/u,
    /(?<=[^\W\daeiou_])[šœ](?=[^\W\daeiou_])/iu,
    /\p{Ll}[–—]\p{Ll}|\p{L}{3}(?<!qu|rd)’(?!(?:[stdm]|re|ll|ve)(?!\p{L}))\p{Ll}/u,
    /[^\p{L}\p{M}\p{N}\p{Zs}\p{Cc}\x20-\x7e’‘‚“”„«»‹¿¡–—]\p{L}|ƒ|\p{L}‹\p{L}/u,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gu',
);
const oddities = (text: string | undefined): number => (text === undefined ? Infinity : [...text.matchAll(ODD)].length);

const isSmallLetter = (byte = 0) => byte >= 0x61 && byte <= 0x7a;

/** Chinese characters are pairs of high bytes, and most are common ones. None stands within a word of Latin letters. */
function looksChinese(bytes: Uint8Array, isBig5: boolean): boolean {
  let [all, common, commonInBig5] = [0, 0, 0];
  for (let i = 0; i < bytes.length; i++) {
    const byte = bytes[i];
    if (byte < 0x80) continue;
    all++;
    if (byte >= 0xa4 && byte <= 0xc6) commonInBig5++;
    if (!(bytes[i + 1] >= 0xa1)) continue;
    const isInWord = isSmallLetter(bytes[i - 1]) || isSmallLetter(bytes[i + 2]);
    if (byte >= 0xb0 && byte <= 0xd7 && !isInWord) common++;
    i++;
  }
  return common > all * 0.6 && !(isBig5 && commonInBig5 >= common);
}

/** Accented letters stand alone. */
function looksWestern(bytes: Uint8Array): boolean {
  const isHigh = (byte = 0) => byte >= 0x80;
  const high = [...bytes.keys()].filter(i => isHigh(bytes[i]));
  const alone = high.filter(i => bytes[i] >= 0xc0 && !isHigh(bytes[i - 1]) && !isHigh(bytes[i + 1]));
  return alone.length > high.length / 2;
}

/** A table that was saved as text, anywhere. */
export function decodeTable(bytes: Uint8Array, locale: string): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const text = read(bytes, 'utf-8');
  if (text !== undefined) return text;
  const coding = codingOf(locale);
  const own = read(bytes, coding === CHINESE && looksWestern(bytes) ? WESTERN : coding);
  if (coding === WESTERN && !looksChinese(bytes, false)) {
    const older = read(bytes, MAC);
    if (oddities(older) < oddities(own)) return older!;
  }
  const isOwn = own !== undefined && (coding === CHINESE || !looksChinese(bytes, coding === 'big5'));
  if (isOwn || (own !== undefined && ALPHABETS.includes(coding) && hasWords(own))) return own;
  return read(bytes, CHINESE) ?? own ?? new TextDecoder(WESTERN).decode(bytes);
}
