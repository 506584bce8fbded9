import type { PointLike } from '@/geometry/point';
import { ANCHOR_COLOR, ANCHOR_RADIUS } from '../../defaults';
import type { GraphicsNode, SceneNode } from '../../scene';

/** Handles of an anchor whose neighbours give no distance of their own. */
const HANDLE_DISTANCE = 20;
const CLOSING_TOLERANCE = 3;

export interface HandlePair {
  /** Towards the previous anchor. */
  cp1: PointLike;
  /** Towards the next anchor. */
  cp2: PointLike;
}

function placeHandles(
  prev: PointLike | undefined,
  point: PointLike,
  next: PointLike | undefined,
  [first, second]: [number, number],
): HandlePair {
  const at = (x: number, y: number, distance: number) => ({ x: point.x + x * distance, y: point.y + y * distance });
  const dx = prev && next ? next.x - prev.x : 0;
  const dy = prev && next ? next.y - prev.y : 0;
  const length = Math.hypot(dx, dy);
  if (!dx || !dy) {
    const [x, y] = length ? [dx / length, dy / length] : [0, 1];
    return { cp1: at(-x, -y, first * HANDLE_DISTANCE), cp2: at(x, y, second * HANDLE_DISTANCE) };
  }
  return {
    cp1: at(-dx / length, -dy / length, (first * length) / 4),
    cp2: at(dx / length, dy / length, (second * length) / 4),
  };
}

/** Handles on the line through the anchor that runs as its neighbours lie. */
export function defaultControlPoints(prev: PointLike | undefined, point: PointLike, next: PointLike | undefined) {
  return placeHandles(prev, point, next, [1, 1]);
}

/** The same with the first handle twice as far away as the second. */
export function defaultAsymmetricControlPoints(
  prev: PointLike | undefined,
  point: PointLike,
  next: PointLike | undefined,
) {
  return placeHandles(prev, point, next, [2, 1]);
}

/** Whether a click here closes the path: near its first anchor, once another one lies elsewhere. */
export function isClosingPoint(point: PointLike, points: readonly PointLike[]): boolean {
  if (points.length < 2) return false;
  const [first] = points;
  const isNear = ({ x, y }: PointLike) =>
    Math.abs(x - first.x) < CLOSING_TOLERANCE && Math.abs(y - first.y) < CLOSING_TOLERANCE;
  return isNear(point) && !points.every(isNear);
}

export interface HandlePointOptions {
  color?: number;
  radius?: number;
  hollow?: boolean;
  hollowColor?: number;
  position?: PointLike;
}

export function drawHandlePoint(
  node: GraphicsNode,
  {
    color = ANCHOR_COLOR.Point,
    radius = ANCHOR_RADIUS,
    hollow = false,
    hollowColor = ANCHOR_COLOR.Hollow,
    position,
  }: HandlePointOptions = {},
): void {
  node.clear().beginFill(color).drawCircle(0, 0, radius);
  if (hollow) node.beginFill(hollowColor).drawCircle(0, 0, (radius * 2) / 3);
  node.endFill();
  if (position) node.position.copyFrom(position);
}

export function removePointerHandlers(node: SceneNode): void {
  for (const event of ['pointerdown', 'pointermove', 'pointerup']) node.removeAllListeners(event);
}
