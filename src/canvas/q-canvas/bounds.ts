/*
 * Measures elements of the canvas and exports them as they were before being turned. Elements come
 * from a query or are passed in. Box methods collect screen coordinates and convert two opposite
 * corners with `viewport.toLocal`, while the rotation and outline methods work in viewport
 * coordinates from the start. Exporting an unturned drawing needs a temporary copy on `tempLayer`,
 * so the element itself isn't touched.
 */
import { exactCurves } from '@/geometry/curve-settings';
import type { PointLike } from '@/geometry/point';
import { rectCorners, rotatePoint, toPoints } from '@/geometry/points-and-rects';
import { Rectangle } from '@/geometry/rectangle';
import { applyWorldMatrixToElement, mirrorAboutPointMatrix, rotateAboutPointMatrix } from '@/geometry/transforms';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { getMatrixWithin, isMirrored } from '../model/element-transform';
import { fitResolution } from '../formats/element-picture';
import type { OrientedBounds } from '../tools/transformer/oriented-bounds';
import { calculateGroupOrientedBounds } from '../tools/transformer/measure';
import type { ElementQuery } from './display-layer';
import { pathWithin } from './element-placement';
import type { QCanvas } from './q-canvas';

/**
 * Both methods are optional: an element without them falls through to the common box in
 * `getRealBoundsOf`.
 */
interface RealBoundsSource {
  getRealBounds?(): { minX: number; minY: number; maxX: number; maxY: number };
  getStrokeRealBounds?(): { minX: number; minY: number; maxX: number; maxY: number };
}

/** Where elements lie, measured in different ways. */
export class BoundsMixin {
  /** What the element covers, its stroke included, in millimetres. */
  getRealBoundsOf(this: QCanvas, element: SceneElement): Rectangle {
    const source = element as RealBoundsSource;
    // The box with the stroke wins when the stroke shows. Otherwise the plain real bounds are
    // used, except for bitmaps, which go on to the fallback below.
    const bounds =
      (element.isStrokeStyleVisible() && source.getStrokeRealBounds?.()) ||
      (element.type !== DISPLAY_TYPE.BITMAP && source.getRealBounds?.());
    // Written as a negated comparison so that NaN fails as well as an inverted box, such as minX =
    // Infinity and maxX = -Infinity for an empty one.
    if (!bounds || !(bounds.maxX >= bounds.minX)) return this.getDisplaysBounds([element]);
    const from = this.viewport.toLocal({ x: bounds.minX, y: bounds.minY });
    const to = this.viewport.toLocal({ x: bounds.maxX, y: bounds.maxY });
    return new Rectangle(from.x, from.y, to.x - from.x, to.y - from.y);
  }

  /** The elements' common upright box in millimetres. */
  getDisplaysBounds(this: QCanvas, query: ElementQuery): Rectangle {
    const elements = this.getViewportDisplayObjects(query);
    if (!elements.length) return new Rectangle();
    const { topLeft, bottomRight } = calculateGroupOrientedBounds(elements, 0);
    const from = this.viewport.toLocal(topLeft);
    const to = this.viewport.toLocal(bottomRight);
    return new Rectangle(from.x, from.y, to.x - from.x, to.y - from.y);
  }

  /** With the strokes as they are drawn. */
  getStrokeBoundsOf(this: QCanvas, elements: readonly SceneElement[]): Rectangle {
    const boxes = elements.map(element => element.getStrokeBounds());
    if (!boxes.length) return new Rectangle();
    // Merging starts from a clone, so the box that the first element returned isn't the one being
    // enlarged.
    const box = boxes.slice(1).reduce((all, next) => all.enlarge(next), boxes[0].clone());
    const from = this.viewport.toLocal({ x: box.left, y: box.top });
    const to = this.viewport.toLocal({ x: box.right, y: box.bottom });
    return new Rectangle(from.x, from.y, to.x - from.x, to.y - from.y);
  }

  getDisplayLayerBounds(this: QCanvas): Rectangle {
    return this.getDisplaysBounds('all');
  }

  /** Corners on the screen, relative to the canvas's place in the page. */
  getDisplayInnerBoundsByIds(this: QCanvas, ids: string[]): Record<string, { bounds: OrientedBounds }> {
    // Unlike in `getDisplaysBounds`, the element's own rotation is passed on, so the box is turned
    // with the element instead of being upright.
    return Object.fromEntries(
      this.getViewportDisplayObjects(ids).map(element => [
        element.id,
        { bounds: calculateGroupOrientedBounds([element], element.rotation) },
      ]),
    );
  }

  /** Each element's box as it was before it was turned, and where its corners are now; millimetres. */
  getDisplayCenterRotateBoundsInfo(this: QCanvas, { query }: { query: ElementQuery }) {
    // The angle can't be read off an upright box, so the corners are first turned back about the
    // centre, measured, and then turned forward again. Example: a 40 × 20 box turned by 90° about
    // (50, 50) covers x 40–60 and y 30–70. Turned back, it gives the rect x 30, y 40, width 40,
    // height 20, and its corner (30, 40) lands at (60, 30) in `ptsWithRotation`.
    return this.getViewportDisplayObjects(query).map(element => {
      const matrix = getMatrixWithin(element, this.viewport);
      const local = element.getLocalBounds();
      const center = matrix.apply(local.center);
      const angle = element.toJSON(this.viewport).angle ?? 0;
      const radians = (angle * Math.PI) / 180;
      const corners = rectCorners(local, matrix).map(corner => rotatePoint(corner, -radians, center));
      const xs = corners.map(({ x }) => x);
      const ys = corners.map(({ y }) => y);
      // Mirroring can change which corner is leftmost or topmost, so the minimum and maximum are
      // taken over all the corners.
      const [x, y] = [Math.min(...xs), Math.min(...ys)];
      const rect = { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
      const ptsNonRotation = rectCorners(rect);
      const ptsWithRotation = ptsNonRotation.map(point => rotatePoint(point, radians, center));
      return { id: element.id, center: { x: center.x, y: center.y }, angle, rect, ptsNonRotation, ptsWithRotation };
    });
  }

  /** Each element as it was before it was turned: bitmaps as pictures, all others as drawings. */
  exportDisplayNonRotationData(
    this: QCanvas,
    { query }: { query: ElementQuery },
  ): { id: string; type: 'base64' | 'svg'; data: string }[] {
    return this.getViewportDisplayObjects(query).map(element => {
      const { id } = element;
      if (element.type === DISPLAY_TYPE.BITMAP)
        return { id, type: 'base64' as const, data: element.toJSON(this.viewport, { texture: true }).base64 ?? '' };
      let data = '';
      // A failure costs only this element its drawing: its entry stays in the list with empty
      // data, and the others are still exported.
      try {
        data = this.exportUnturned(element);
      } catch (error) {
        console.warn('The element could not be exported:', error);
      }
      return { id, type: 'svg' as const, data };
    });
  }

  /**
   * Builds a copy from the element's record, undoes its turn and then its mirroring, and exports
   * the result as SVG. Returns an empty string if no copy can be built.
   */
  exportUnturned(this: QCanvas, element: SceneElement): string {
    const record = element.toJSON(this.viewport);
    const copy = this.buildElement(record);
    if (!copy) return '';
    try {
      // The copy has to hang below the viewport before its centre is taken, because `toGlobal` and
      // the world matrices below depend on its parents.
      this.tempLayer.addChild(copy);
      const { x, y } = copy.toGlobal(copy.getLocalBounds().center);
      // Turning comes before mirroring, since a mirror reverses the sense of a rotation. Both keep
      // the same centre fixed, so it is computed once.
      applyWorldMatrixToElement(copy, rotateAboutPointMatrix({ x, y }, -(record.angle ?? 0)));
      if (isMirrored(record)) applyWorldMatrixToElement(copy, mirrorAboutPointMatrix({ x, y }));
      return this.exportSVG({
        objs: [copy],
        autoEndEditMode: false,
        frame: { box: 'content', padding: 0.5 },
        getDataOptions: { fillStrokeExportMode: 'as-is' },
      }).data;
    } finally {
      // Runs after a failed export too, so the temporary copy doesn't outlive the call.
      copy.destroy();
    }
  }

  /** The points of each element's outline, in millimetres. */
  getDisplayPoints(this: QCanvas, { ids }: { ids: ElementQuery }): { id: string; points: PointLike[][] }[] {
    return this.getViewportDisplayObjects(ids).map(element => {
      // The path is taken relative to the viewport, which yields millimetres. Each contour keeps
      // its own list of points, so a ring gives two.
      const contours = [...pathWithin(element, this.viewport).iterateContoursAsPathData()];
      return { id: element.id, points: contours.map(contour => toPoints(contour.getPoints(exactCurves()))) };
    });
  }

  /** The largest resolution, at most the wanted one, at which an area fits into a picture. */
  fitResolution(this: QCanvas, area: { width: number; height: number }, wanted: number): number {
    // This calls the imported function, not the method itself. Without `contextInfo` the size
    // limit is passed as undefined.
    return fitResolution(area, wanted, this.contextInfo?.bitmapMaxSize);
  }
}
