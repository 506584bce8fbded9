import { get, set, isPlainObject } from 'lodash-es';
import { ref } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import { DEFAULT_TEXT_ATTRIBUTES, TextAttrsPaths } from '@/fonts';

export interface TextAttributes {
  text: string;
  style: Record<string, any>;
}

/** The form of the text panel before anything is selected. */
export function getDefaultTextAttrsViewModel(): TextAttributes {
  const model: TextAttributes = { text: '', style: {} };
  for (const [path, value] of Object.entries(DEFAULT_TEXT_ATTRIBUTES)) set(model, path, value);
  return model;
}

export const getDefaultTextAttrsInfo = () => ({
  attrs: getDefaultTextAttrsViewModel(),
  multiplePaths: new Set<string>(),
  multipleAttrs: new Map<string, unknown[]>(),
});

/** Copies every listed path that both have. */
export function updateTextAttrsModel(model: TextAttributes, values: unknown, paths = TextAttrsPaths): void {
  if (!isPlainObject(values)) return;
  for (const path of paths) {
    const value: unknown = get(values, path);
    if (value !== undefined && get(model, path) !== undefined) set(model, path, value);
  }
}

export function getElementTextStyle(elements: readonly ElementRecord[]): { id?: string; style: TextAttributes }[] {
  return elements.map(element => {
    const style = getDefaultTextAttrsViewModel();
    updateTextAttrsModel(style, element);
    return { id: element.id, style };
  });
}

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
/** What can be typed. A size of nothing would make a text vanish, one below it would mirror it. */
export const TEXT_NUMBER_LIMITS = {
  fontSize: { min: 1, max: 3000 },
  leading: { min: -20, max: 100 },
  letterSpacing: { min: -20, max: 100 },
};
export const getInputNumberOptions = (values: readonly number[]) =>
  values.map(value => ({ label: String(value), value, key: value }));
export const fontOptionsMap = {
  fontSize: getInputNumberOptions(FONT_RANGES.FONT_SIZE),
  leading: getInputNumberOptions(FONT_RANGES.LEADING),
  letterSpacing: getInputNumberOptions(FONT_RANGES.LETTER_SPACING),
};

export const LETTER_CASE = { ORIGIN: 'origin', UPPERCASE: 'uppercase' } as const;
/** Empty while the selection mixes both. */
export const isUppercaseRef = ref<'origin' | 'uppercase' | ''>(LETTER_CASE.ORIGIN);

export const createRadioGroup = (
  item: { id: string; value?: unknown; multiple?: boolean; label?: string; disabled?: boolean; options?: unknown[] },
  attrs: Record<string, unknown> = {},
) => ({
  id: item.id,
  value: item.multiple ? undefined : item.value,
  type: 'radioGroup',
  label: item.label ?? '',
  disabled: item.disabled ?? false,
  attrs: { radioType: 'button', defaultValue: 'center', options: item.options, ...attrs },
});
