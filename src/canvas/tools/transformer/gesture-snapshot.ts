import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { SceneElement } from '../../contracts';
import type { OrientedBounds } from './oriented-bounds';

/**
 * What a gesture begins with. Each step computes its matrix from this and from where the pointer is now, so it doesn't
 * matter by which way the pointer came. All in the drawing's units: the view may move and zoom meanwhile.
 */
export interface GestureSnapshot {
  readonly bounds: OrientedBounds;
  /** Where the gesture took hold: the handle, or the pointer. */
  readonly grip: PointLike;
  /** Of the skew handles, in radians. */
  readonly skewX: number;
  readonly skewY: number;
  /** What the last step did to the elements. */
  applied: Matrix;
}

/** Holds elements as they are. The answer brings them back. */
export function holdElements(elements: readonly SceneElement[]): () => void {
  const held = elements.map(element => {
    const { rotation, position, scale, skew, pivot } = element;
    const points = [position.clone(), scale.clone(), skew.clone(), pivot.clone()] as const;
    return { element, rotation, points, restoreForm: element.holdForm?.() };
  });
  return () => {
    for (const { element, rotation, points, restoreForm } of held) {
      if (element.destroyed) continue;
      restoreForm?.();
      const [position, scale, skew, pivot] = points;
      element.rotation = rotation;
      element.pivot.copyFrom(pivot);
      element.skew.copyFrom(skew);
      element.scale.copyFrom(scale);
      element.position.copyFrom(position);
    }
  };
}
