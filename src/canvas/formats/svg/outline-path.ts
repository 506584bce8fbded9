import { Matrix } from '@/geometry/matrix';
import { getPathBounds } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import type { Rectangle, RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { CanvasElement } from '../../model/element';
import { getMatrixWithin } from '../../model/element-transform';
import type { SceneNode } from '../../scene';

export interface OutlinePathOptions {
  /** The path is written in this node's coordinates; without it, in the element's own. */
  relativeObj?: SceneNode | null;
  /** The outline itself, its upright box, or its box turned with the element. */
  pathType?: 'path' | 'bounds' | 'path-rotated-box';
  withStroke?: boolean;
  /** Bitmaps count as their rectangle, not as what is painted in it. */
  useImageBounds?: boolean;
  pathEffects?: ((path: PathData) => PathData | Promise<PathData>)[];
}

interface OutlineSource {
  prepareOutlinePath?(): unknown;
  hasMask?: boolean | (() => boolean);
}

function toBox({ x, y, width, height }: RectangleLike): PathData {
  const box = new PathData();
  box.rect(x, y, width, height);
  return box;
}

function getSourcePath(element: CanvasElement, useImageBounds: boolean): PathData {
  if (element.type !== DISPLAY_TYPE.BITMAP) return element.toPathData({ useOutline: true }).clone();
  const { hasMask } = element as OutlineSource;
  if (typeof hasMask === 'function' ? hasMask.call(element) : hasMask)
    return element.toPathData({ withMask: true }).clone();
  return useImageBounds ? toBox(element.getLocalBounds()) : element.toPathData({ useOutline: true }).clone();
}

function encloses(outer: Rectangle, inner: Rectangle): boolean {
  return (
    outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right && outer.bottom >= inner.bottom
  );
}

/** The outline of an element for processing and export, with its stroke on request. */
export async function toPath(element: CanvasElement, options: OutlinePathOptions = {}): Promise<PathData> {
  const { relativeObj, pathType = 'path', withStroke = false, useImageBounds = true, pathEffects = [] } = options;
  await (element as OutlineSource).prepareOutlinePath?.();

  const matrix = relativeObj ? getMatrixWithin(element, relativeObj) : new Matrix();
  // The box of a turned element is measured before it is turned.
  const angle = pathType === 'path-rotated-box' ? Math.atan2(matrix.b, matrix.a) : 0;
  const place = matrix.clone().rotate(-angle);
  const source = getSourcePath(element, useImageBounds);

  let strokePath: PathData | undefined;
  if (withStroke && element.isStrokeStyleVisible()) {
    const isBoxedBitmap = element.type === DISPLAY_TYPE.BITMAP && useImageBounds;
    const outline = isBoxedBitmap ? element.toPathData({ useOutline: true }) : source;
    strokePath = await element.createStrokeEffectHandler()(outline.clone().transform(place));
  }
  let path = source.transform(place);
  for (const effect of pathEffects) path = await effect(path);

  if (pathType === 'path') {
    strokePath?.forEachCommand(command => path.addCommand(command));
    return path;
  }
  let box = getPathBounds(path, { isTight: true });
  const strokeBox = strokePath && getPathBounds(strokePath, { isTight: true });
  if (strokeBox && encloses(strokeBox, box)) box = strokeBox;
  const result = toBox(box);
  return angle ? result.transform(new Matrix().rotate(angle)) : result;
}
