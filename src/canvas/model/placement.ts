import { Matrix } from '@/geometry/matrix';
import type { RectangleLike } from '@/geometry/rectangle';
import { relativeMatrix } from '@/geometry/transforms';
import type { SceneNode } from '../scene';

export interface ReparentOptions {
  keepTransform?: boolean;
  /** Next to where it was, instead of at the end. */
  insertNear?: boolean;
  /** Containers that are left empty go, too. */
  clearEmpty?: boolean;
}

/** Moves a node into another container without moving it on the screen. */
export function reparentKeepingTransform(
  element: SceneNode,
  target: SceneNode,
  { keepTransform = true, insertNear = true, clearEmpty = true }: ReparentOptions = {},
): void {
  const { parent } = element;
  if (parent === target) return;
  if (!parent) {
    target.addChild(element);
    return;
  }
  const local = keepTransform && relativeMatrix(element.worldTransform, target.worldTransform);
  parent.removeChild(element);
  if (local) element.setFromMatrix(local);

  const aboveTarget = new Set<SceneNode>();
  for (let up = target.parent; up; up = up.parent) aboveTarget.add(up);
  let emptied: SceneNode | null = null;
  for (let up = parent; up !== target && !aboveTarget.has(up) && up.parent; up = up.parent) {
    if (insertNear && up.parent === target) target.addChildAt(element, target.getChildIndex(up) + 1);
    // What stands beside the target, such as another layer, stays even when it is empty.
    const isEmpty = up.children.length === (emptied?.parent === up ? 1 : 0);
    if (clearEmpty && isEmpty && !aboveTarget.has(up.parent)) emptied = up;
  }
  if (!element.parent) target.addChild(element);
  emptied?.destroy();
  if (local) (element as { transformCommit?(): void }).transformCommit?.();
}

/** Fits a rectangle into another one and centres it there; other modes than these only centre it. */
export function fitRectMatrix(
  rect: RectangleLike,
  target: RectangleLike | readonly [number, number, number, number],
  mode: 'both' | 'shrink' | 'grow' | (string & {}) = 'both',
): Matrix {
  const [x, y, width, height] = 'length' in target ? target : [target.x, target.y, target.width, target.height];
  const fits =
    mode === 'both' ||
    (mode === 'shrink' && (rect.width > width || rect.height > height)) ||
    (mode === 'grow' && (rect.width < width || rect.height < height));
  const scale = fits ? Math.min(width / rect.width, height / rect.height) : 1;
  return new Matrix()
    .scale(scale, scale)
    .translate(x + width / 2 - (rect.x + rect.width / 2) * scale, y + height / 2 - (rect.y + rect.height / 2) * scale);
}
