import { Bounds } from '@/geometry/bounds';
import type { Matrix, MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { Rectangle } from '@/geometry/rectangle';
import { GraphicsNode, type SceneNode } from '../../scene';
import { OrientedBounds } from './oriented-bounds';

interface Measurable {
  getTransformerBounds?(): { transform: Matrix; localBounds: Rectangle };
}

/** Corners of an element's local box on the screen, from the top left round; written into `corners` from `offset` on. */
export function calculateTransformedCorners(
  element: SceneNode & Measurable,
  _transform?: unknown,
  corners: PointLike[] = [],
  offset = 0,
): PointLike[] {
  if (element.destroyed) return corners;
  const { left, top, right, bottom, matrix } = measure(element);
  const places = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ];
  places.forEach(([x, y], i) => (corners[offset + i] = matrix.apply({ x, y })));
  return corners;
}

function measure(element: SceneNode & Measurable) {
  const own = element.getTransformerBounds?.();
  const { left, top, right, bottom } = own?.localBounds ?? element.getLocalBounds();
  return { left, top, right, bottom, matrix: own?.transform ?? element.worldTransform };
}

/** An element's own box, turned as the element is. */
export function calculateOrientedBounds(element: SceneNode & Measurable, out = new OrientedBounds()): OrientedBounds {
  if (element.destroyed) return out;
  const { a, b } = element.worldTransform;
  return boxOf([element], Math.atan2(b, a), out);
}

/** What is measured of an element: a container stands for its children that have a size. */
function measuredParts(elements: readonly SceneNode[]): SceneNode[] {
  const parts: SceneNode[] = [];
  for (const element of elements) {
    if (element.destroyed) continue;
    // The letters of a text may be turned: their boxes reach further than the text's own.
    if (element.isSprite || element instanceof GraphicsNode || !element.children.length) parts.push(element);
    else
      for (const child of element.children) {
        const { width, height } = child.getLocalBounds();
        if (width > 0 || height > 0) parts.push(child);
      }
  }
  return parts;
}

/** The smallest box of the given turn (radians) around some elements; without any its size is negative. */
export function calculateGroupOrientedBounds(
  elements: readonly SceneNode[],
  rotation = 0,
  out = new OrientedBounds(),
  _skipUpdate = false,
): OrientedBounds {
  return boxOf(measuredParts(elements), rotation, out);
}

function boxOf(parts: readonly SceneNode[], rotation: number, out: OrientedBounds): OrientedBounds {
  const box = new TurnedBox(rotation);
  for (const part of parts) {
    const { left, top, right, bottom, matrix } = measure(part);
    box.add(matrix, left, top);
    box.add(matrix, right, top);
    box.add(matrix, right, bottom);
    box.add(matrix, left, bottom);
  }
  return box.write(out);
}

/** Grows around places on the screen. Thousands are measured with every step of a drag, so it keeps none of them. */
class TurnedBox {
  readonly #bounds = new Bounds();
  readonly #cos: number;
  readonly #sin: number;

  constructor(private readonly rotation: number) {
    this.#cos = Math.cos(rotation);
    this.#sin = Math.sin(rotation);
  }

  add({ a, b, c, d, tx, ty }: MatrixLike, left: number, top: number): void {
    const x = a * left + c * top + tx;
    const y = b * left + d * top + ty;
    this.#bounds.add(x * this.#cos + y * this.#sin, y * this.#cos - x * this.#sin);
  }

  write(out: OrientedBounds): OrientedBounds {
    out.rotation = this.rotation;
    if (this.#bounds.isEmpty()) {
      out.innerBounds.copyFrom({ x: 0, y: 0, width: -1, height: -1 });
      return out;
    }
    const { center, width, height } = this.#bounds.getRectangle();
    const x = center.x * this.#cos - center.y * this.#sin - width / 2;
    const y = center.x * this.#sin + center.y * this.#cos - height / 2;
    out.innerBounds.copyFrom({ x, y, width, height });
    return out;
  }
}

export interface ScaleRatioOptions {
  bounds: OrientedBounds;
  xDir?: number;
  yDir?: number;
  lockAspectRatio?: boolean;
}

/** The factors by which a handle dragged to the pointer scales the frame. */
export function calculateScaleRatio(
  pointer: PointLike,
  handlePoint: PointLike,
  { bounds, xDir = 1, yDir = 1, lockAspectRatio = true }: ScaleRatioOptions,
): { sx: number; sy: number } {
  const { width, height } = bounds.innerBounds;
  const cos = Math.cos(bounds.rotation);
  const sin = Math.sin(bounds.rotation);
  const dx = pointer.x - handlePoint.x;
  const dy = pointer.y - handlePoint.y;
  const sx = 1 + ((dx * cos + dy * sin) * xDir) / width;
  const sy = 1 + ((dy * cos - dx * sin) * yDir) / height;
  if (!lockAspectRatio) return { sx, sy };
  const larger = Math.max(sx, sy);
  return { sx: larger, sy: larger };
}
