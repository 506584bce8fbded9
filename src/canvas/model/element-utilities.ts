import type { CanvasElement } from './element';

/** Before anything is made of elements: a picture may still be loading, a text's outlines still be united. */
export async function untilReady(elements: readonly CanvasElement[]): Promise<void> {
  await Promise.all(elements.map(element => element.whenReady?.()));
}

/** Before something is burnt or printed: a photograph that lacks its adjustments would come out as nobody wants it. */
export function insistOnAdjusted(elements: readonly CanvasElement[]): void {
  if (elements.some(({ isAdjusted }) => isAdjusted === false)) throw new Error('A picture could not be adjusted.');
}

export interface TypeFilter {
  include?: readonly string[];
  exclude?: readonly string[];
}

export function filterByType<T extends { type: string }>(
  elements: readonly T[],
  { include = [], exclude = [] }: TypeFilter = {},
): T[] {
  return elements.filter(({ type }) => (!include.length || include.includes(type)) && !exclude.includes(type));
}
