import type { GroupEntry, SceneElement } from './contracts';
import { isGroupTag } from './scene/group-tag';

export { GROUP_PREFIX, isGroupTag, newGroupTag } from './scene/group-tag';

export function isGrouped(element: SceneElement): boolean {
  return isGroupTag(element.groupTag);
}

export function defaultGroupEntry(groupTag: string): GroupEntry {
  return { groupName: '', groupTag, visible: true, enableTransform: true, zOrder: undefined };
}

/** Tag to elements, in order of appearance. */
export function byGroupTag<T extends { groupTag: string }>(elements: readonly T[]): Map<string, T[]> {
  const groups = new Map<string, T[]>();
  for (const element of elements) {
    const members = groups.get(element.groupTag);
    if (members) members.push(element);
    else groups.set(element.groupTag, [element]);
  }
  return groups;
}

export const ascending = (one: { zOrder: number }, other: { zOrder: number }) => one.zOrder - other.zOrder;
export const descending = (one: { zOrder: number }, other: { zOrder: number }) => other.zOrder - one.zOrder;

/** Room for `count` elements between two whole numbers: 0.1 for up to 9, 0.01 for up to 99, … */
export function orderStep(count: number): number {
  return 10 ** -String(count).length;
}

/** What takes part when shapes are made of others: members of a selected group that are hidden stay as they are. */
export function shownAmong<T extends { visible: boolean }>(elements: readonly T[]): T[] {
  const shown = elements.filter(({ visible }) => visible);
  return shown.length ? shown : [...elements];
}
