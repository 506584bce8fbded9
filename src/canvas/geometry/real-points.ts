import { Matrix } from './matrix';
import type { PointLike } from './point';

/** What drawn points are taken from. */
export interface PointSource {
  readonly worldTransform: Matrix;
  readonly exportOption?: { removeSamePoint?: boolean };
  /** The point lists of all drawn shapes in one: x0, y0, x1, y1, … */
  getOriginalPoints(): ArrayLike<number>;
}

/** Maps points from the element's coordinates to the container's, in place. */
export function mapPointsToContainer<T extends PointLike>(
  points: T[],
  element: { readonly worldTransform: Matrix },
  container: { readonly worldTransform: Matrix },
): T[] {
  const matrix = Matrix.from(container.worldTransform).invert().append(element.worldTransform);
  for (const point of points) matrix.apply(point, point);
  return points;
}

/** The drawn points of a vector element as one contour, in its own coordinates or in a container's. */
export function getGraphicRealPoints(
  graphic: PointSource,
  container?: { readonly worldTransform: Matrix } | null,
): PointLike[][] {
  const flat = graphic.getOriginalPoints();
  let points: PointLike[] = [];
  for (let i = 0; i + 1 < flat.length; i += 2) {
    if (Number.isNaN(flat[i]) || Number.isNaN(flat[i + 1]))
      console.error('pathPointUtils combinePoints points is NaN!!');
    else points.push({ x: flat[i], y: flat[i + 1] });
  }
  if (container) mapPointsToContainer(points, graphic, container);
  if (graphic.exportOption?.removeSamePoint) {
    const seen = new Set<string>();
    points = points.filter(({ x, y }) => {
      const key = `${x},${y}`;
      return !seen.has(key) && seen.add(key);
    });
  }
  return [points];
}
