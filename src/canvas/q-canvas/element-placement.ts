import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { setTransformFromMatrix } from '@/geometry/transforms';
import type { ElementRecord, SceneElement } from '../contracts';
import { getMatrixWithin, getPointToRelativeElement } from '../model/element-transform';
import type { SceneNode } from '../scene';

/**
 * Places the element so that this is its matrix within the frame, whatever its parent's transform is now. One matrix can
 * be held in two ways, by a turn or by skews alone: `localSkew` tells which one the element had.
 */
export function setMatrixWithin(element: SceneNode, frame: SceneNode, matrix: MatrixLike, localSkew?: PointLike): void {
  const parent = element.parent ? getMatrixWithin(element.parent, frame) : new Matrix();
  const local = parent.invert().append(matrix);
  if (localSkew?.y === 0) setTransformFromMatrix(element, local);
  else element.setFromMatrix(local);
}

/** The element's outline in the coordinates of the frame. */
export const pathWithin = (element: SceneElement, frame: SceneNode): PathData =>
  element.toPathData().clone().transform(getMatrixWithin(element, frame));

/** Moves the element so that the top-left corner of its local bounds lies on a point of the frame. */
export function moveCornerTo(element: SceneNode, frame: SceneNode, point: PointLike, localSkew?: PointLike): void {
  const corner = getPointToRelativeElement(element, frame);
  const matrix = getMatrixWithin(element, frame).translate(point.x - corner.x, point.y - corner.y);
  setMatrixWithin(element, frame, matrix, localSkew);
}

/** Lets an element read a record; a `matrixByViewport` in it wins over the record's own placement. */
export function applyRecord(element: SceneElement, record: ElementRecord, viewport: SceneNode): void {
  const { matrixByViewport, ...attributes } = record;
  element.parseJSON(attributes);
  if (matrixByViewport && element.parent)
    setMatrixWithin(element, viewport, placeOfShown(element, record), record.localSkew);
}

interface ShownPicture {
  awaitedPicture?: string;
  contentWidth?: number;
  contentHeight?: number;
}

/** Until its own picture has come, another one takes the place of that, perhaps with more or fewer pixels. */
function placeOfShown(element: SceneElement, { matrixByViewport, originWidth, originHeight }: ElementRecord): Matrix {
  const { awaitedPicture, contentWidth, contentHeight } = element as ShownPicture;
  const matrix = Matrix.from(matrixByViewport as MatrixLike);
  if (!awaitedPicture || !contentWidth || !contentHeight || !originWidth || !originHeight) return matrix;
  return matrix.append(new Matrix(originWidth / contentWidth, 0, 0, originHeight / contentHeight));
}
