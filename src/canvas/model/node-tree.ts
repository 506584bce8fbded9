import type { SceneNode } from '../scene';

/** The node itself or its nearest ancestor that is the target, or passes the test. */
export function findAncestor(
  node: SceneNode | null | undefined,
  target: SceneNode | ((node: SceneNode) => boolean),
): SceneNode | undefined {
  const matches = typeof target === 'function' ? target : (candidate: SceneNode) => candidate === target;
  for (let up = node; up; up = up.parent) if (matches(up)) return up;
  return undefined;
}

export function isDescendantOf(ancestor: SceneNode, node: SceneNode | null | undefined): boolean {
  return Boolean(node) && node !== ancestor && findAncestor(node, ancestor) !== undefined;
}

/** Puts nodes, in order, in the place of another one; it may be among them. */
export function replaceChildWith(node: SceneNode, replacement: SceneNode | SceneNode[]): void {
  const { parent } = node;
  if (!parent) return;
  const index = parent.getChildIndex(node);
  parent.removeChild(node);
  [replacement].flat().forEach((added, i) => parent.addChildAt(added, index + i));
}
