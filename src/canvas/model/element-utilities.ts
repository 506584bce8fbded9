import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneNode } from '../scene';
import type { CanvasElement } from './element';

/** Destroys a node, and the containers above it that held nothing else. */
export function destroyAndPrune(node: SceneNode): void {
  let top = node;
  while (top.parent && top.parent.children.length === 1) top = top.parent;
  top.destroy({ children: true });
}

/** Depth first. With a test, the nodes that pass it; else the leaves, a text or a picture counting as one. */
export function collectLeaves<T extends SceneNode>(root: SceneNode, test?: (node: SceneNode) => boolean): T[] {
  const found: SceneNode[] = [];
  const visit = (node: SceneNode) => {
    if (test?.(node)) found.push(node);
    else if (node.type === DISPLAY_TYPE.TEXT || node.type === DISPLAY_TYPE.BITMAP || !node.children.length) {
      if (!test) found.push(node);
    } else node.children.forEach(visit);
  };
  visit(root);
  return found as T[];
}

const isValid = (element: CanvasElement) => element.isVaild?.() ?? true;

function splitValid<T extends CanvasElement>(elements: readonly T[]) {
  return {
    validDisplays: elements.filter(isValid),
    invalidDisplays: elements.filter(element => !isValid(element)),
  };
}

export function dropInvalid<T extends CanvasElement>(elements: readonly T[]) {
  const { validDisplays, invalidDisplays } = splitValid(elements);
  const invalidData = invalidDisplays.map(({ id }) => ({ id }));
  for (const element of invalidDisplays) element.destroy();
  return { validDisplays, invalidData };
}

/** Before anything is made of elements: a picture may still be loading, a text's outlines still be united. */
export async function untilReady(elements: readonly CanvasElement[]): Promise<void> {
  await Promise.all(elements.map(element => element.whenReady?.()));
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
