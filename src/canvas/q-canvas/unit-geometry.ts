import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { applyWorldMatrixToElements, mirrorAboutPointMatrix, rotateAboutPointMatrix } from '@/geometry/transforms';
import type { SceneElement } from '../contracts';
import type { CanvasViewport } from '../tools/view/canvas-viewport';
import { calculateGroupOrientedBounds } from '../tools/transformer/measure';
import { resizeElementsToSize } from '../tools/transformer/selection-transformer';

/** Size, place and turn of some elements as one unit, measured by their common upright box. */

export function sizeUnit(
  viewport: CanvasViewport,
  elements: SceneElement[],
  size: { width?: number; height?: number; lockAspectRatio?: boolean },
): void {
  resizeElementsToSize(viewport, elements, size);
}

/** Brings the box's top-left corner to a viewport point; a missing coordinate stays. */
export function moveUnit(
  viewport: CanvasViewport,
  elements: SceneElement[],
  { x, y }: { x?: number; y?: number },
): void {
  const corner = calculateGroupOrientedBounds(elements, 0).topLeft;
  const local = viewport.toLocal(corner);
  const target = viewport.toGlobal({ x: x ?? local.x, y: y ?? local.y });
  transformUnit(elements, new Matrix(1, 0, 0, 1, target.x - corner.x, target.y - corner.y));
}

/** Turns the elements by some degrees about a point of the screen, the box's centre when absent. */
export function rotateUnit(
  elements: SceneElement[],
  degrees: number,
  center: PointLike = calculateGroupOrientedBounds(elements, 0).center,
): void {
  if (degrees) transformUnit(elements, rotateAboutPointMatrix(center, degrees));
}

/** Turns the elements upside down about a point of the screen, so that they are mirrored. */
export function mirrorUnit(elements: SceneElement[], center: PointLike): void {
  transformUnit(elements, mirrorAboutPointMatrix(center));
}

function transformUnit(elements: SceneElement[], matrix: Matrix): void {
  applyWorldMatrixToElements(elements, matrix);
  for (const element of elements) element.transformUpdate?.();
}
