import type { PointLike } from '@/geometry/point';
import type { BoxHandleName } from './handle-table';

/** Where the handles of a box stand: its corners, the middles of its edges, and its own. */
export function boxAnchors([topLeft, topRight, bottomRight, bottomLeft]: PointLike[]): Record<
  BoxHandleName | 'middleCenter',
  PointLike
> {
  const between = (a: PointLike, b: PointLike) => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
  return {
    topLeft: { ...topLeft },
    topRight: { ...topRight },
    bottomLeft: { ...bottomLeft },
    bottomRight: { ...bottomRight },
    topCenter: between(topLeft, topRight),
    middleLeft: between(topLeft, bottomLeft),
    middleCenter: between(topLeft, bottomRight),
    middleRight: between(topRight, bottomRight),
    bottomCenter: between(bottomLeft, bottomRight),
  };
}

/** Handles that would leave no room to grab a small selection, or a line, and move it. */
export function crowdedHandles({ width, height }: { width: number; height: number }, radius: number): string[] {
  const isThin = Math.min(width, height) < 1.5 * radius;
  const crowded: string[] = [];
  if (isThin || width < 3.5 * radius) crowded.push('topCenter', 'bottomCenter');
  if (isThin || height < 3.5 * radius) crowded.push('middleLeft', 'middleRight');
  if (crowded.length) crowded.push('middleCenter');
  if (Math.max(width, height) < 2 * radius) crowded.push('topLeft', 'topRight', 'bottomLeft');
  return crowded;
}
