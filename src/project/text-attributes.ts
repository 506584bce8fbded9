export const toFontFamilyOptValue = ({ fontSource, fontFamily }: { fontSource: string; fontFamily: string }): string =>
  JSON.stringify({ fontSource, fontFamily });

export function fromFontFamilyOptValue(text: string): { fontSource: string; fontFamily: string } {
  try {
    const { fontSource = '', fontFamily = '' } = JSON.parse(text) as Record<string, string>;
    return { fontSource, fontFamily };
  } catch {
    return { fontSource: '', fontFamily: '' };
  }
}

const SPACINGS = [-20, -15, -10, -5, 0, 5, 10, 25, 50, 75, 100];
export const FONT_RANGES = {
  FONT_SIZE: [6, 8, 10, 12, 14, 16, 20, 24, 36, 48, 72],
  LEADING: SPACINGS,
  LETTER_SPACING: SPACINGS,
};
const getInputNumberOptions = (values: readonly number[]) =>
  values.map(value => ({ label: String(value), value, key: value }));
export const fontOptionsMap = {
  fontSize: getInputNumberOptions(FONT_RANGES.FONT_SIZE),
  leading: getInputNumberOptions(FONT_RANGES.LEADING),
  letterSpacing: getInputNumberOptions(FONT_RANGES.LETTER_SPACING),
};

export const LETTER_CASE = { ORIGIN: 'origin', UPPERCASE: 'uppercase' } as const;
