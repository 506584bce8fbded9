import { elementsOf, isGroupRow, type ListRow, type ObjectRows } from './object-rows';

/** Alone, added or taken away, or with everything up to the row of the click before. */
export type ClickKind = 'alone' | 'toggle' | 'range';

export interface ListSelection {
  elements: string[];
  /** Groups that are selected as a whole. */
  groups: string[];
  /** Where the next range begins. */
  anchor?: string;
}

const without = (list: readonly string[], taken: readonly string[]) => {
  const out = new Set(taken);
  return list.filter(key => !out.has(key));
};

function toggle(row: ListRow, elements: string[], groups: string[]): ListSelection {
  const own = elementsOf(row);
  const isWhole = row.parent !== undefined && groups.includes(row.parent);
  if (!row.selected)
    return {
      elements: [...new Set([...elements, ...own])],
      groups: isGroupRow(row) ? [...groups, row.key] : groups,
      anchor: row.key,
    };
  // A group that is selected as a whole is taken away by its own row.
  return isWhole ? { elements, groups } : { elements: without(elements, own), groups: without(groups, [row.key]) };
}

function extend(
  rows: ObjectRows,
  row: ListRow,
  from: ListRow,
  before: { elements: string[]; groups: string[] },
): ListSelection {
  const low = Math.min(from.zOrder, row.zOrder);
  const high = Math.max(from.zOrder, row.zOrder);
  const range = [...rows.byKey.values()].filter(({ zOrder }) => zOrder >= low && zOrder <= high);
  const elements = new Set([...before.elements, ...elementsOf(row)]);
  for (const one of range) if (!isGroupRow(one)) elements.add(one.key);
  const groups = new Set(before.groups);
  for (const one of range) {
    // The range may begin at a group's first member: then its members are meant.
    const isMeant = one.key === row.key || one.zOrder !== high;
    if (isGroupRow(one) && isMeant && elementsOf(one).every(key => elements.has(key))) groups.add(one.key);
  }
  return { elements: [...elements], groups: [...groups], anchor: row.key };
}

/** What is selected after a click on a row. */
export function selectByClick(rows: ObjectRows, row: ListRow, kind: ClickKind, anchor?: string): ListSelection {
  const isGroupKey = (key: string) => isGroupRow(rows.byKey.get(key)!);
  const groups = rows.selected.filter(isGroupKey);
  const elements = rows.selected.filter(key => !isGroupKey(key));
  const from = rows.byKey.get(anchor ?? '');

  let next: ListSelection;
  if (kind === 'toggle') next = toggle(row, elements, groups);
  else if (kind === 'range' && from) next = extend(rows, row, from, { elements, groups });
  else next = { elements: elementsOf(row), groups: isGroupRow(row) ? [row.key] : [], anchor: row.key };

  // The canvas takes the last one for the one that others are aligned to.
  const { anchor: last } = next;
  if (last !== undefined && next.elements.includes(last)) next.elements = [...without(next.elements, [last]), last];
  return next;
}
