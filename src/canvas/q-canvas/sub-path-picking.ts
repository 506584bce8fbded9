/*
 * Answers geometric questions about elements in viewport coordinates: which contour lies near a
 * point, and which path strings describe their bounds or stroked outlines. Picking measures the
 * distance to each contour after placing it in the viewport. The two path methods first resolve a
 * query to elements and move each one to the display layer, then choose between plain corners and
 * real contours by element type and options.
 */
import type { PointLike } from '@/geometry/point';
import { distanceToPolylines } from '@/geometry/polylines';
import { rectCorners } from '@/geometry/points-and-rects';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { getElementPathString } from '../formats/element-path-string';
import { toPath, type OutlinePathOptions } from '../formats/svg/outline-path';
import { getMatrixWithin } from '../model/element-transform';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

export interface PickedSubPath {
  index: number;
  path: string;
  closestPoint: PointLike;
}

export interface BoundsPathOptions {
  accurateContours?: boolean;
  keepCurve?: boolean;
  ignoreFlipAngle?: boolean;
}

/** What others read of the elements' outlines. */
export class SubPathPickingMixin {
  /** The contour of an element that lies under a viewport point, within some screen pixels. */
  getSubPathIndexByPoint(
    this: QCanvas,
    point: PointLike,
    element: SceneElement,
    { distThreshold = 5 }: { distThreshold?: number } = {},
  ): PickedSubPath | undefined {
    const { scaled } = this.viewport;
    // Screen pixels become viewport units: 5 pixels at a zoom of 2 are 2.5 units.
    const threshold = distThreshold / scaled;
    const matrix = getMatrixWithin(element, this.viewport);
    let best: PickedSubPath | undefined;
    let distance = threshold;
    let index = -1;
    for (const contour of element.toPathData().iterateContoursAsPathData()) {
      // Counted before any contour is skipped, so the index is the contour's position in the whole
      // path.
      index++;
      // Written out before placing: the returned path is in the element's own coordinates, while
      // closestPoint is in the viewport's.
      const path = contour.toString();
      const placed = contour.transform(matrix);
      const { minX, minY, maxX, maxY } = placed.getApproximateBounds().bounds;
      // A cheap test against the box, widened by the threshold, spares far contours the flattening
      // into points.
      if (point.x < minX - threshold || point.x > maxX + threshold) continue;
      if (point.y < minY - threshold || point.y > maxY + threshold) continue;
      const closestPoint = { x: 0, y: 0 };
      const found = distanceToPolylines(point, [placed.getPoints({ scale: scaled / 10 })], undefined, closestPoint);
      // Of equally near contours the first one stays, and a distance of exactly the threshold
      // finds nothing.
      if (found >= distance) continue;
      distance = found;
      best = { index, path, closestPoint };
      // Near enough to stop: with a threshold of 5 units, a contour within 1.25 wins even if a
      // later one is nearer.
      if (distance < threshold / 4) break;
    }
    return best;
  }

  getDisplayBoundsPath(this: QCanvas, elements: string | SceneElement, options?: BoundsPathOptions): string;
  getDisplayBoundsPath(
    this: QCanvas,
    elements: readonly (string | SceneElement)[],
    options?: BoundsPathOptions,
  ): string[];
  getDisplayBoundsPath(
    this: QCanvas,
    elements: string | SceneElement | readonly (string | SceneElement)[],
    { accurateContours = false, keepCurve = true, ignoreFlipAngle = true }: BoundsPathOptions = {},
  ): string | string[] {
    const paths = this.getViewportDisplayObjects(elements as ElementQuery).map(element => {
      this.moveToDisplayLayer(element);
      const corners = () => rectCorners(element.getLocalBounds(), getMatrixWithin(element, this.viewport));
      if (element.type === DISPLAY_TYPE.BITMAP)
        return `${corners()
          .map(({ x, y }, i) => `${i ? 'L' : 'M'}${x}, ${y}`)
          .join('')}Z`;
      if (element.type === DISPLAY_TYPE.TEXT && !accurateContours) {
        // The box is closed by repeating its first corner instead of a Z, so the string holds five
        // points.
        const list = ignoreFlipAngle ? withoutFlip(corners()) : corners();
        return [...list, list[0]].map(({ x, y }, i) => `${i ? ' L' : 'M'} ${x}, ${y}`).join('');
      }
      return getElementPathString(element, this.viewport, { keepCurve });
    });
    // The shape of the answer follows the argument: a list for a list, otherwise one string, which
    // is empty if no element was found.
    return Array.isArray(elements) ? paths : (paths[0] ?? '');
  }

  /** Outlines with their strokes, for what follows a path as it is seen. */
  async getDisplaysPath(
    this: QCanvas,
    query?: ElementQuery,
    { prefer, ...options }: OutlinePathOptions & { prefer?: 'accuracy' | (string & {}) } = {},
  ): Promise<string[]> {
    const paths: string[] = [];
    for (const element of this.getViewportDisplayObjects(query)) {
      this.moveToDisplayLayer(element);
      // Texts get the box type even when accuracy is asked for.
      const accurate = prefer === 'accuracy' && element.type !== DISPLAY_TYPE.TEXT;
      const pathType = accurate ? 'path' : 'path-rotated-box';
      // The caller's options come last and can therefore override pathType and withStroke.
      const path = await toPath(element, { relativeObj: this.viewport, pathType, withStroke: true, ...options });
      paths.push(path.toString());
    }
    return paths;
  }
}

/** The corners in the order that an unflipped box has: clockwise on the screen from its top-left. */
function withoutFlip([topLeft, topRight, bottomRight, bottomLeft]: PointLike[]): PointLike[] {
  // The sign of the cross product tells the turning direction with y pointing down. An upright box
  // of 20 by 10 gives 20 * 10 = 200; mirrored top to bottom it gives 20 * -10 = -200, and the
  // corners are then read from bottomLeft on, which restores the clockwise order.
  const cross =
    (topRight.x - topLeft.x) * (bottomLeft.y - topLeft.y) - (topRight.y - topLeft.y) * (bottomLeft.x - topLeft.x);
  return cross < 0 ? [bottomLeft, bottomRight, topRight, topLeft] : [topLeft, topRight, bottomRight, bottomLeft];
}
