import { cloneDeep } from 'lodash-es';
import { newGroupTag } from '../../scene/group-tag';
import { clonePickDisplayStyle } from '../display-style';
import { pickInheritableAttributes } from '../inherited-attributes';
import type { ElementRecord } from '../record';
import { splitTextToLines } from './characters';
import { mmToPT, REFERENCE_FONT_SIZE } from './text-units';

/** A stored element; only the fields that are read here are named. */
export interface StoredRecord {
  id?: string;
  type?: string;
  text?: string;
  style?: Record<string, unknown>;
  [field: string]: unknown;
}

const SUBFAMILY_WORDS =
  /^(?:(?:extra|ultra|semi|demi)?(?:light|bold|black)|regular|thin|medium|heavy|condensed|italic|oblique|single|line)+$/i;

/** Splits "Caveat Bold" or "Lato-BoldItalic" into family and sub-family; without one the second is empty. */
export function splitFontFamily(fontFamily: string): { fontFamily: string; fontSubfamily: string } {
  const family = fontFamily.trim().replace(/^["']|["']$/g, '');
  const hyphen = /^(.+)-([A-Za-z]+)$/.exec(family);
  if (hyphen && SUBFAMILY_WORDS.test(hyphen[2]))
    return { fontFamily: hyphen[1], fontSubfamily: hyphen[2].replace(/([a-z])(Italic|Oblique)$/, '$1 $2') };
  const words = family.split(/\s+/);
  let first = words.length;
  while (first > 1 && SUBFAMILY_WORDS.test(words[first - 1])) first--;
  return { fontFamily: words.slice(0, first).join(' '), fontSubfamily: words.slice(first).join(' ') };
}

export function converStyleToSubFamily(fontWeight?: unknown, fontStyle?: unknown): string {
  const weight = Number(fontWeight) === 700 ? 'Bold' : Number(fontWeight) === 200 ? 'Thin' : '';
  return `${weight} ${fontStyle === 'italic' ? 'Italic' : ''}`.trim() || 'Regular';
}

/** True for texts stored by the first releases, which placed them by line boxes. */
export function isTextNeededAdapt(record: StoredRecord): boolean {
  return record.type === 'TEXT' && Boolean(record.style?.lineSize);
}

export function adaptQText<T extends StoredRecord>(record: T): T {
  const { lineSize: _, ...style } = record.style ?? {};
  const oldHeight = Number(record.height);
  const height = oldHeight * 0.8;
  const shift = oldHeight * 0.2;
  const angle = (Number(record.angle ?? 0) * Math.PI) / 180;
  const { fontFamily, fontSubfamily } = splitFontFamily(String(style.fontFamily ?? ''));
  const fontSize = mmToPT(height / splitTextToLines(record.text ?? '').length);
  // The scale carries the size now; only how far the text was stretched stays of the old one.
  const { x = 1, y = 1 } = (record.scale ?? {}) as { x?: number; y?: number };
  const vertical = fontSize / REFERENCE_FONT_SIZE;
  return {
    ...record,
    scale: { x: vertical * (x / y || 1), y: vertical },
    x: Number(record.x) - shift * Math.sin(angle),
    y: Number(record.y) + shift * Math.cos(angle),
    height,
    style: {
      ...style,
      fontSize,
      fontFamily,
      fontSubfamily: fontSubfamily || converStyleToSubFamily(style.fontWeight, style.fontStyle),
      letterSpacing: 0,
      leading: 0,
    },
  };
}

/** The record carries its glyph outlines, so it can become paths without any font. */
export function detectSupportTextToPath(record: StoredRecord): boolean {
  return 'fontData' in record && 'charJSONs' in record;
}

export function convertTextJSONToPathJSONs(record: StoredRecord): StoredRecord[] {
  if (!record.text || !record.fontData || !record.charJSONs) {
    console.warn('can not covert textJSON with an empty text, fontData or charJSONs');
    return [];
  }
  const own = pickInheritableAttributes(record);
  own.groupTag ||= newGroupTag();
  return (record.charJSONs as StoredRecord[]).map(glyph => ({
    ...cloneDeep(glyph),
    ...own,
    // A gradient runs through the whole text.
    ...clonePickDisplayStyle(glyph as ElementRecord),
    sourceId: record.id,
  }));
}
