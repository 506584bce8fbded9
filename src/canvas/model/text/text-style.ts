import { isUndefined, omitBy } from 'lodash-es';

/** Where a font comes from. */
export const FontSource = { BUILD_IN: 'build-in', SYSTEM: 'system' } as const;
export type FontSource = (typeof FontSource)[keyof typeof FontSource];

export type TextAlign = 'left' | 'center' | 'right';

export interface TextStyle {
  /** Points. */
  fontSize: number;
  fontFamily: string;
  fontSubfamily: string;
  fontSource: FontSource;
  /** Extra space after each character, in tenths of the font size. */
  letterSpacing: number;
  /** Extra space between lines, in tenths of the font size. */
  leading: number;
  align: TextAlign;
  /** Where the handle that bends the text lies from its anchor, in millimetres at 72 points; y = 0 is straight text. */
  curveX: number;
  curveY: number;
  isUppercase: boolean;
  /** The outlines of the glyphs are united into one. */
  isWeld: boolean;
}

export const DEFAULT_TEXT = 'HELLO';

export const DEFAULT_TEXT_STYLE: TextStyle = {
  fontSize: 72,
  fontFamily: 'Lato',
  fontSubfamily: 'Regular',
  fontSource: FontSource.BUILD_IN,
  letterSpacing: 0,
  leading: 0,
  align: 'center',
  curveX: 56,
  curveY: 0,
  isUppercase: false,
  isWeld: false,
};

/** The style with every missing field at its default; the given object stays as it is. */
export function completeTextStyle(style?: Partial<TextStyle> | null): TextStyle {
  return { ...DEFAULT_TEXT_STYLE, ...omitBy(style, isUndefined) };
}
