import type { PointLike } from '@/geometry/point';
import type { ScenePointerEvent } from '../../scene';

export interface DraggedBox {
  /** Sides with the direction in which the pointer went. */
  dx: number;
  dy: number;
  /** 1 or -1. */
  directionX: number;
  directionY: number;
}

/** The box between a start point and the pointer; with the shift key its sides are as long as the drag is wide. */
export function getDraggedBox(start: PointLike, point: PointLike, event?: ScenePointerEvent): DraggedBox {
  const dx = point.x - start.x;
  const directionX = dx < 0 ? -1 : 1;
  const directionY = point.y < start.y ? -1 : 1;
  const dy = event?.shiftKey ? Math.abs(dx) * directionY : point.y - start.y;
  return { dx, dy, directionX, directionY };
}
