import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { tokenizePathString } from '@/geometry/tokenize-path';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { deepCopy, mergeDeep } from './deep-copy';
import type { CanvasElement, ElementRecord } from './element';
import type { ElementConfig } from './graphic';
import { createDisplayByType } from './kinds';
import type { PathElement } from './path-element';

export type ShapeElement = CanvasElement & { isFill?: boolean; fillRule?: string; config?: ElementConfig };

/** Numbers of merged paths keep this many decimals. */
const MERGED_PRECISION = 6;

/** Puts the outlines of elements side by side into one path; `matrix` is the frame that the path will lie in. */
export function mergeDisplaysToPath(
  displays: readonly CanvasElement[],
  matrix: MatrixLike,
  attributes: ElementRecord,
  extraMatrix?: MatrixLike | null,
): PathElement | undefined {
  if (!displays.length) return undefined;
  const extra = extraMatrix ? Matrix.from(extraMatrix) : new Matrix();
  const toFrame = Matrix.product(matrix, extra).invert();
  const texts = displays.map(display =>
    tokenizePathString(display.toPathString() ?? '', Matrix.product(toFrame, display.worldTransform), {
      fractionPrecision: MERGED_PRECISION,
    }).toString(),
  );
  const path = createDisplayByType<PathElement>(DISPLAY_TYPE.PATH, { ...attributes, dPath: texts.join('') });
  path?.setFromMatrix(Matrix.product(path.localTransform, extra));
  return path;
}

/** Merges elements and lets the result take after them: the style of the first, the place in order of the last. */
export function combineDisplaysToPath(
  displays: readonly ShapeElement[],
  matrix: MatrixLike,
  attributes: ElementRecord = {},
  extraMatrix?: MatrixLike | null,
): PathElement | undefined {
  const first = displays[0];
  const last = displays[displays.length - 1];
  if (!first || !last) return undefined;
  const record: ElementRecord = {
    layerColor: first.layerColor,
    layerTag: first.layerTag,
    ...deepCopy(first.displayStyle),
    groupTag: last.groupTag,
    zOrder: last.zOrder,
    isFill: displays.some(display => display.isFill) || last.isFill,
  };
  if (displays.length === 1) record.sourceId = first.id;
  return mergeDisplaysToPath(displays, matrix, mergeDeep(deepCopy(attributes), record), extraMatrix);
}
