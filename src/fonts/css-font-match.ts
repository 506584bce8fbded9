/*
 * Picks the face of a font family that suits a CSS description. The faces are narrowed by weight,
 * then by style, then by stretch, and each step is skipped once a single face is left. No step
 * empties a list that had faces, so a family with at least one face gives a result.
 */
import type { SubFontRecord } from './types';

export type CssFontStyle = Partial<Record<'font-family' | 'font-weight' | 'font-stretch' | 'font-style', string>>;

/**
 * Keywords and percentages both lead to the width classes 1 to 9 of a font's OS/2 table.
 */
const STRETCHES: Record<string, number> = {
  'ultra-condensed': 1,
  'extra-condensed': 2,
  condensed: 3,
  'semi-condensed': 4,
  normal: 5,
  'semi-expanded': 6,
  expanded: 7,
  'extra-expanded': 8,
  'ultra-expanded': 9,
  '50%': 1,
  '62.5%': 2,
  '75%': 3,
  '87.5%': 4,
  '100%': 5,
  '112.5%': 6,
  '125%': 7,
  '150%': 8,
  '200%': 9,
};

/**
 * Gives the names in their order without quotes: `"Open Sans", Arial` becomes Open Sans and Arial,
 * and empty entries vanish.
 */
export function cssFamilies(family = ''): string[] {
  return family
    .split(',')
    .map(name => name.trim().replace(/^["']|["']$/g, ''))
    .filter(Boolean);
}

function cssWeight(weight = 'normal'): number {
  if (weight === 'bold') return 700;
  const number = Number(weight);
  // A blank text would become 0 as a number, hence the check with trim. Words other than "bold"
  // count as 400.
  return Number.isFinite(number) && weight.trim() ? number : 400;
}

/** The faces of the wanted class, else of the next higher one, else of the highest; those without one come last. */
function narrowByClass(
  faces: SubFontRecord[],
  wanted: number,
  classOf: (face: SubFontRecord) => number | undefined,
): SubFontRecord[] {
  const groups = new Map<number, SubFontRecord[]>();
  for (const face of faces) {
    // Infinity sorts faces without a class behind all others.
    const value = classOf(face) ?? Infinity;
    groups.set(value, [...(groups.get(value) ?? []), face]);
  }
  const ascending = [...groups].sort(([one], [other]) => one - other);
  // With classes 400 and 700, a wanted 500 gives 700, and so does 900, as nothing higher exists.
  // The list must not be empty, or there is no last group to take.
  const [, narrowed] = ascending.find(([value]) => value >= wanted) ?? ascending.at(-1)!;
  return narrowed;
}

const narrowByWeight = (faces: SubFontRecord[], weight: number) =>
  narrowByClass(faces, weight, face => face['OS/2'].usWeightClass);

const narrowByStretch = (faces: SubFontRecord[], stretch: string) =>
  narrowByClass(faces, STRETCHES[stretch] ?? Number(stretch), face => face['OS/2'].usWidthClass);

function narrowByStyle(faces: SubFontRecord[], style: string): SubFontRecord[] {
  const flag = (face: SubFontRecord) => face['OS/2'].fsSelection;
  let kept = faces;
  if (style === 'normal') kept = faces.filter(face => !flag(face)?.italic && !flag(face)?.oblique);
  else if (style === 'italic' || style.startsWith('oblique'))
    kept = [...faces.filter(face => flag(face)?.italic), ...faces.filter(face => flag(face)?.oblique)];
  // If no face has the wanted style, the style is ignored rather than leaving nothing.
  return kept.length ? kept : faces;
}

/** The face of a family that fits a CSS description best. */
export function matchFace(faces: SubFontRecord[], css: CssFontStyle): SubFontRecord | undefined {
  const style = css['font-style'] || 'normal';
  let left = faces;
  if (left.length > 1) left = narrowByWeight(left, cssWeight(css['font-weight'] || undefined));
  if (left.length > 1) left = narrowByStyle(left, style);
  if (left.length > 1) left = narrowByStretch(left, css['font-stretch'] || 'normal');
  // The order that the steps keep matters here: an upright style takes the first face left, any
  // other the last. An empty family gives undefined.
  return style === 'normal' ? left[0] : left.at(-1);
}
