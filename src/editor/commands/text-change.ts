import type { ElementRecord } from '@/canvas/model/record';
import { adjustSubfamilyForFamilyChanges, type TextFontAttrs } from '@/fonts';
import { fontManager } from '@/project/fonts';
import { useDisplayStore } from '@/project/stores/display-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { fromFontFamilyOptValue, LETTER_CASE } from '@/project/text-attributes';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';

export type TextAttribute =
  | 'fontFamily'
  | 'fontSubfamily'
  | 'fontSize'
  | 'leading'
  | 'letterSpacing'
  | 'align'
  | 'isUppercase'
  | 'isWeld'
  | 'text';

/** These are drawn with other letters, which have to be read first. */
const NEEDS_GLYPHS: readonly TextAttribute[] = ['fontFamily', 'fontSubfamily', 'isUppercase', 'text'];
export const needsGlyphs = (id: TextAttribute): boolean => NEEDS_GLYPHS.includes(id);

export const selectedTexts = (): ElementRecord[] =>
  useEditorStore().selected.data.filter(({ type }) => type === DISPLAY_TYPE.TEXT);

/** What the value changes in each of the texts. */
export function changeOf(id: TextAttribute, value: unknown, texts: readonly ElementRecord[]): ElementRecord {
  if (id === 'text') return { text: value };
  if (id === 'fontFamily') return { style: familyStyle(String(value), texts) };
  return { style: { [id]: id === 'isUppercase' ? value === true || value === LETTER_CASE.UPPERCASE : value } };
}

/** The family keeps the weight where it has it. Texts of different weights begin anew. */
function familyStyle(value: string, texts: readonly ElementRecord[]): Partial<TextFontAttrs> {
  const family = fromFontFamilyOptValue(value) as TextFontAttrs;
  const [first, ...others] = texts.map(({ style }) => style?.fontSubfamily as string | undefined);
  const common = others.every(name => name === first) ? (first ?? '') : '';
  return adjustSubfamilyForFamilyChanges(family, common, useDisplayStore().fonts);
}

export const withChange = (text: ElementRecord, change: ElementRecord) => ({
  ...text,
  ...change,
  style: { ...text.style, ...change.style } as ElementRecord,
});

export const readGlyphs = (texts: readonly ElementRecord[], change: ElementRecord): Promise<unknown> =>
  fontManager().preloadFontAndGlyphsForObjs(texts.map(text => withChange(text, change)));
