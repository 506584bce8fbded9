import { hasInName } from '@/platform/search';
import { SingleLineGroupKey, type FamilyOption, type FontGroupOption } from '@/fonts';

export type FontRow =
  | { key: string; kind: 'title'; label: string }
  | { key: string; kind: 'family'; label: string; family: FamilyOption; isSingleLine: boolean };

/** Titles with their families; a search leaves the families that have it in their names, and their titles. */
export function listFontRows(groups: readonly FontGroupOption[], search = ''): FontRow[] {
  return groups.flatMap((group): FontRow[] => {
    const found = group.children.filter(({ label, names }) => hasInName(search, label, ...Object.values(names)));
    if (!found.length) return [];
    return [
      { key: group.key, kind: 'title', label: group.label },
      ...found.map((family): FontRow => {
        const { value, label } = family;
        return { key: value, kind: 'family', label, family, isSingleLine: group.key === SingleLineGroupKey };
      }),
    ];
  });
}

/** The family below or above; the ends hold. Without a known one, the first. */
export function stepInRows(rows: readonly FontRow[], from: string, step: 1 | -1): string {
  const families = rows.filter(({ kind }) => kind === 'family');
  const index = families.findIndex(({ key }) => key === from);
  return (index < 0 ? families[0] : (families[index + step] ?? families[index]))?.key ?? '';
}
