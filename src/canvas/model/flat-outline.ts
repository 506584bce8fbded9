import { Bounds } from '@/geometry/bounds';
import { CurveSettings, graphicsCurveSettings } from '@/geometry/curve-settings';
import type { Matrix } from '@/geometry/matrix';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { distanceToRect, nearestInRange } from '@/geometry/polylines';
import { GraphicsNode, type SceneNode, type ShapePath } from '../scene';
import type { CanvasElement } from './element';
import { getMatrixWithin } from './element-transform';

/** So many points share a box that is tested first. */
const CHUNK = 64;

/** One contour in pieces short enough for the screen, in the container's coordinates. */
class FlatContour {
  /** minX, minY, maxX, maxY of each chunk. */
  readonly #boxes: Float64Array;

  constructor(readonly points: number[]) {
    const chunks = Math.max(1, Math.ceil((points.length / 2 - 1) / CHUNK));
    this.#boxes = new Float64Array(chunks * 4);
    for (let chunk = 0; chunk < chunks; chunk++) {
      const start = chunk * CHUNK * 2;
      const { minX, minY, maxX, maxY } = new Bounds().addPoints(points.slice(start, start + CHUNK * 2 + 2));
      this.#boxes.set([minX, minY, maxX, maxY], chunk * 4);
    }
  }

  /** Distance of a point to the contour; what lies farther than `reach` may count as infinite. */
  distanceTo({ x, y }: PointLike, reach: number): number {
    const boxes = this.#boxes;
    const { points } = this;
    let best = reach;
    let found = false;
    for (let chunk = 0; chunk * 4 < boxes.length; chunk++) {
      const i = chunk * 4;
      if (distanceToRect(x, y, boxes[i], boxes[i + 1], boxes[i + 2], boxes[i + 3]) > best) continue;
      const start = chunk * CHUNK * 2;
      const distance = Math.sqrt(nearestInRange(points, start, Math.min(points.length, start + CHUNK * 2 + 2), x, y));
      if (distance > best) continue;
      best = distance;
      found = true;
    }
    return found ? best : Infinity;
  }
}

/** All that an outline depends on. */
interface Origin {
  /** The first one, of a plain shape. */
  shape: ShapePath | undefined;
  /** Rises with each change of a shape. */
  version: number;
  matrix: Matrix;
  scale: number;
  quality: number;
}

interface Outline {
  origin: Origin;
  path: PathData;
  contours?: FlatContour[];
}

const isSame = (one: Origin, other: Origin) =>
  one.shape === other.shape &&
  one.version === other.version &&
  one.scale === other.scale &&
  one.quality === other.quality &&
  one.matrix.equals(other.matrix, 1e-9);

const outlines = new WeakMap<CanvasElement, Outline>();

function originOf(element: CanvasElement, container: SceneNode): Origin {
  const data = element instanceof GraphicsNode && !element.children.length ? element.graphicsData : [];
  return {
    shape: data[0]?.shape,
    version: data.reduce((sum, { shape }) => sum + shape.version, data.length),
    matrix: getMatrixWithin(element, container),
    scale: Math.abs(container.scale.x) || 1,
    quality: graphicsCurveSettings.minSegments,
  };
}

/**
 * The outline of an element in the container's coordinates. The pointer asks for the same ones many times a second, so
 * those of plain shapes are kept until shape, place or zoom change.
 */
function outlineOf(element: CanvasElement, container: SceneNode): Outline {
  const origin = originOf(element, container);
  const kept = outlines.get(element);
  if (origin.shape && kept && isSame(kept.origin, origin)) return kept;
  const outline: Outline = { origin, path: element.toPathData({ withMask: true }).clone().transform(origin.matrix) };
  if (origin.shape) outlines.set(element, outline);
  return outline;
}

/** The element's path in the container's coordinates; read only. */
export function getPathWithin(element: CanvasElement, container: SceneNode): PathData {
  return outlineOf(element, container).path;
}

/** The element's contours in pieces as short as the zoom asks for. */
export function getFlatContours(element: CanvasElement, container: SceneNode): FlatContour[] {
  const outline = outlineOf(element, container);
  if (!outline.contours) {
    const settings = new CurveSettings({ scale: outline.origin.scale / 10 });
    outline.contours = [...outline.path.iterateContoursAsPathData()].map(
      contour => new FlatContour(contour.getPoints(settings)),
    );
  }
  return outline.contours;
}
