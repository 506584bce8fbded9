import type { Matrix } from '@/geometry/matrix';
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
  const { transform, localBounds } = element.getTransformerBounds?.() ?? {
    transform: element.worldTransform,
    localBounds: element.getLocalBounds(),
  };
  const { left, top, right, bottom } = localBounds;
  const { a, b, c, d, tx, ty } = transform;
  const put = (index: number, x: number, y: number) =>
    (corners[offset + index] = { x: a * x + c * y + tx, y: b * x + d * y + ty });
  put(0, left, top);
  put(1, right, top);
  put(2, right, bottom);
  put(3, left, bottom);
  return corners;
}

/** An element's own box, turned as the element is. */
export function calculateOrientedBounds(element: SceneNode & Measurable, out = new OrientedBounds()): OrientedBounds {
  if (element.destroyed) return out;
  const { a, b } = element.worldTransform;
  const rotation = Math.atan2(b, a);
  const corners = calculateTransformedCorners(element);
  const center = { x: 0, y: 0 };
  for (const { x, y } of corners) {
    center.x += x / 4;
    center.y += y / 4;
  }
  return enclose(corners, rotation, center, out);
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
  const corners: PointLike[] = [];
  for (const part of measuredParts(elements)) calculateTransformedCorners(part, undefined, corners, corners.length);
  return enclose(corners, rotation, { x: 0, y: 0 }, out);
}

function enclose(corners: readonly PointLike[], rotation: number, about: PointLike, out: OrientedBounds) {
  const cos = Math.cos(rotation);
  const sin = Math.sin(rotation);
  let [minX, minY, maxX, maxY] = [Number.MAX_VALUE, Number.MAX_VALUE, -Number.MAX_VALUE, -Number.MAX_VALUE];
  for (const { x, y } of corners) {
    const dx = x - about.x;
    const dy = y - about.y;
    const turnedX = dx * cos + dy * sin;
    const turnedY = dy * cos - dx * sin;
    if (turnedX < minX) minX = turnedX;
    if (turnedX > maxX) maxX = turnedX;
    if (turnedY < minY) minY = turnedY;
    if (turnedY > maxY) maxY = turnedY;
  }
  out.rotation = rotation;
  if (!corners.length) {
    out.innerBounds.copyFrom({ x: 0, y: 0, width: -1, height: -1 });
    return out;
  }
  const centerX = (minX + maxX) / 2;
  const centerY = (minY + maxY) / 2;
  const width = maxX - minX;
  const height = maxY - minY;
  out.innerBounds.copyFrom({
    x: about.x + centerX * cos - centerY * sin - width / 2,
    y: about.y + centerX * sin + centerY * cos - height / 2,
    width,
    height,
  });
  return out;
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
