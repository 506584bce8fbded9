import { exactCurves } from '@/geometry/curve-settings';
import { pointsToPathString } from '@/geometry/path-operations';
import type { PointLike } from '@/geometry/point';
import type { CanvasElement } from '../model/element';
import { getMatrixWithin } from '../model/element-transform';
import type { SceneNode } from '../scene';

export interface PathStringOptions {
  /** Curves and arcs stay; else they become points. */
  keepCurve?: boolean;
  fractionPrecision?: number;
  optimizePathInterpolation?: boolean;
}

interface RealPointSource {
  toRealPathString?(reference: SceneNode | null | undefined, options: PathStringOptions): string;
  getRealPoints?(container?: SceneNode | null): PointLike[][];
}

/** An element's outline as path text in the coordinates of another node. */
export function getElementPathString(
  element: CanvasElement,
  reference?: SceneNode | null,
  options: PathStringOptions = {},
): string {
  const { keepCurve = false, fractionPrecision, optimizePathInterpolation = false } = options;
  const source = element as RealPointSource;
  if (!keepCurve && source.toRealPathString) return source.toRealPathString(reference, options);
  const ownPath = () =>
    element.toPathData({ unArc: false }).clone().transform(getMatrixWithin(element, reference), { fractionPrecision });
  if (keepCurve) return ownPath().toString();
  // Flattened where it lies: large elements get as many points as their size asks for.
  const interpolated = optimizePathInterpolation ? ownPath().convertToLines(exactCurves()).toString() : '';
  if (interpolated) return interpolated;
  const points = source.getRealPoints?.(reference);
  if (!points) return ownPath().convertToLines(exactCurves()).toString();
  return pointsToPathString(points, 1, element.isClosePath, 0, 0, fractionPrecision);
}
