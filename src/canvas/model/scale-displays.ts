import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { applyWorldMatrixToElement } from '@/geometry/transforms';
import { parseAnchor } from './anchors';
import type { CanvasElement } from './element';
import { calcObjsBounds } from './element-set';

interface TransformHooks {
  transformUpdate?(): void;
  transformCommit?(type?: string): void;
}

function transformDisplays<T extends CanvasElement>(displays: readonly T[], matrix: MatrixLike): readonly T[] {
  for (const display of displays) {
    applyWorldMatrixToElement(display, matrix);
    const hooks = display as TransformHooks;
    hooks.transformUpdate?.();
    hooks.transformCommit?.('scale');
  }
  return displays;
}

export interface ScaleDisplaysOptions {
  scale?: PointLike;
  anchor?: string | PointLike;
  scaleStroke?: boolean;
}

export function scaleDisplays<T extends CanvasElement>(
  displays: readonly T[],
  { scale, anchor = 'left-top', scaleStroke = false }: ScaleDisplaysOptions = {},
): readonly T[] {
  if (!scale) return displays;
  const { x, y } = getAnchorPoint(displays, anchor);
  transformDisplays(displays, new Matrix().translate(-x, -y).scale(scale.x, scale.y).translate(x, y));
  if (!scaleStroke) return displays;
  for (const display of displays) {
    const width = (display.displayStyle?.stroke?.width ?? 0) * Math.min(scale.x, scale.y);
    if (!Number.isFinite(width) || width <= 0) continue;
    display.parseJSON({ stroke: { width } });
    display.redrawStroke();
  }
  return displays;
}

export function flipDisplays<T extends CanvasElement>(
  displays: readonly T[],
  { flipX = false, flipY = false } = {},
): readonly T[] {
  const { x, y } = getAnchorPoint(displays, 'center-center');
  const flip = new Matrix()
    .translate(-x, -y)
    .scale(flipX ? -1 : 1, flipY ? -1 : 1)
    .translate(x, y);
  return transformDisplays(displays, flip);
}

function getAnchorPoint(displays: Iterable<CanvasElement>, anchor?: string | PointLike | null): PointLike {
  if (typeof anchor !== 'string') return anchor ?? { x: 0, y: 0 };
  const { x, y, width, height } = calcObjsBounds(displays, { withStroke: true }).getRectangle();
  const fraction = parseAnchor(anchor);
  return { x: x + width * fraction.x, y: y + height * fraction.y };
}
