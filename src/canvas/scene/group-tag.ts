import { nanoid } from 'nanoid';

/** Only tags that begin like this stand for groups; any other tag belongs to one element alone. */
export const GROUP_PREFIX = 'g-';

export function isGroupTag(tag: string | undefined | null): tag is string {
  return !!tag?.startsWith(GROUP_PREFIX);
}

export function newGroupTag(): string {
  return GROUP_PREFIX + nanoid();
}

/** For an element that is in no group. */
export function newSingleTag(): string {
  for (;;) {
    const tag = nanoid();
    if (!isGroupTag(tag)) return tag;
  }
}
