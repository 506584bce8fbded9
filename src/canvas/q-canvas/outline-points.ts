/*
 * Collects the outlines of chosen elements as lists of points. The public entries differ in how
 * they choose elements and meet in `getOutlineEleInfo`, which splits them into bitmaps and the
 * rest. Bitmaps are drawn together into one picture and traced, while the others give their own
 * paths, placed within the viewport. The offset is not applied to any point here; it decides the
 * form of the vector data.
 */
import { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { toPoints } from '@/geometry/points-and-rects';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { BitmapOutline, VectorOutline } from '@/workers/clients/outline';
import type { SceneElement } from '../contracts';
import { pictureOf } from '../formats/element-picture';
import { isBitmap } from './bitmap-masks';
import type { ElementQuery } from './display-layer';
import { pathWithin } from './element-placement';
import { traceCanvas } from './outline-routines';
import type { QCanvas } from './q-canvas';
import { isClosed } from './outlines';

/** What an outline is made from, in the form that the polygon worker takes. */
export interface OutlineInfo {
  bitmapData?: BitmapOutline & { pathPointsList: PointLike[][] };
  vectorData?: VectorOutline & { openPathPointsList: PointLike[][]; closePathPointsList: PointLike[][] };
}

/** Pixels for each millimetre of the pictures that are traced for a machine. */
const SHOT_SCALE = 10;

/** The outlines of elements as points, for machines. */
export class OutlinePointsMixin {
  getSelectedOutlineEleInfo(this: QCanvas, offset: number): Promise<OutlineInfo | null> {
    return this.getOutlineEleInfo(this.selected, offset);
  }

  getAllOutlineEleInfo(this: QCanvas, offset: number): Promise<OutlineInfo | null> {
    return this.getOutlineEleInfo(this.getInteractiveElements(), offset);
  }

  async getSpecifiedOutlineEleInfo(this: QCanvas, offset: number, ids: string[]): Promise<OutlineInfo | null> {
    // An empty list of ids ends here with null and never reaches the query.
    return ids.length ? this.getOutlineEleInfo(ids, offset) : null;
  }

  async getOutlineEleInfo(this: QCanvas, query: ElementQuery, offset: number): Promise<OutlineInfo | null> {
    const elements = this.getViewportDisplayObjects(query);
    if (!elements.length) return null;
    const bitmaps = elements.filter(isBitmap);
    const vectors = elements.filter(element => !isBitmap(element));
    // A count of 0 spreads to nothing, so a kind without elements leaves its key out instead of
    // holding an empty value.
    return {
      ...(bitmaps.length && { bitmapData: await this.getOutlineBitmapData(bitmaps) }),
      ...(vectors.length && { vectorData: this.getOutlineVectorData(vectors, offset) }),
    };
  }

  async getOutlineBitmapData(this: QCanvas, elements: readonly SceneElement[]): Promise<OutlineInfo['bitmapData']> {
    const bounds = this.getDisplaysBounds(elements);
    const canvas = await pictureOf(this, elements, { region: bounds, resolution: SHOT_SCALE });
    const dPath = await traceCanvas({ canvas });
    // `traceCanvas` has already taken its border off again, so these points are in pixels of the
    // picture, counted from its corner, and not in viewport units.
    const contours = [...new PathData().addString(dPath).iterateContoursAsPathData()].map(contour =>
      toPoints(contour.getPoints()),
    );
    // Measured on the picture that came back, not copied from `SHOT_SCALE`: one 200 pixels wide
    // for bounds 20 wide gives 10. Dividing a traced point by it leads back to the units of
    // `bounds`.
    const bitmapScale = canvas.width / bounds.width;
    return { bitmapShot: { width: bounds.width, canvas }, pathPointsList: contours, bitmapScale, bounds, dPath };
  }

  getOutlineVectorData(
    this: QCanvas,
    elements: readonly SceneElement[],
    offset: number,
  ): NonNullable<OutlineInfo['vectorData']> {
    const lists = { openPathPointsList: [] as PointLike[][], closePathPointsList: [] as PointLike[][] };
    const placed = elements.map(element => pathWithin(element, this.viewport));
    // Without an offset the paths go out whole as strings and both point lists stay empty; with
    // one, the lists are filled and `vectorDisplays` is absent.
    if (!offset) {
      const vectorDisplays = placed.map(path => ({ type: DISPLAY_TYPE.PATH, dPath: path.toString() }));
      return { ...lists, vectorDisplays };
    }
    // Sorted by contour, not by element, so a path with a closed ring and a loose line adds to
    // both lists.
    for (const path of placed)
      for (const contour of path.iterateContoursAsPathData())
        lists[isClosed(contour) ? 'closePathPointsList' : 'openPathPointsList'].push(toPoints(contour.getPoints()));
    return lists;
  }
}
