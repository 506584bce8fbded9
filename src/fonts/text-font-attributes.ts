import { type FontData, FontSource, type TextFontAttrs } from './types';

const text = (value: unknown) => (typeof value === 'string' ? value : '');

/** The font of a stored text; what the record doesn't say is empty. */
export function getTextFontAttrs(record: { style?: unknown }): TextFontAttrs {
  const style = (record.style ?? {}) as Record<string, unknown>;
  return {
    fontFamily: text([style.fontFamily].flat()[0]),
    fontSubfamily: text(style.fontSubfamily),
    fontSource: text(style.fontSource) as FontSource,
    isUppercase: Boolean(style.isUppercase),
  };
}

export const textFontAttrsToFontData = ({ fontFamily, fontSubfamily, fontSource }: TextFontAttrs): FontData => ({
  familyName: fontFamily,
  subfamilyName: fontSubfamily,
  source: fontSource,
});

export const toTextFontAttrs = ({ familyName, subfamilyName, source }: FontData): TextFontAttrs => ({
  fontSource: source,
  fontFamily: familyName,
  fontSubfamily: subfamilyName,
});
