import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { relativeMatrix } from '@/geometry/transforms';
import type { SceneNode } from '../scene';
import type { ElementRecord } from './record';

/** From the node's coordinates to the container's, or to the world's without one. */
export function getMatrixWithin(node: SceneNode, container?: SceneNode | null): Matrix {
  if (node === container) return new Matrix();
  // Going up step by step keeps the viewport's zoom, and its rounding errors, out of what is stored.
  const matrix = node.localTransform.clone();
  for (let up = node.parent; up; up = up.parent) {
    if (up === container) return matrix;
    matrix.prepend(up.localTransform);
  }
  return container ? relativeMatrix(matrix, container.worldTransform) : matrix;
}

export interface DecomposedTransform {
  position: PointLike;
  /** Never negative: a mirror becomes a rotation and a skew. */
  scale: PointLike;
  /** `y` is always 0. */
  skew: PointLike;
  /** Radians. */
  rotation: number;
  matrix: Matrix;
}

export function decomposeMatrix(matrix: MatrixLike): DecomposedTransform {
  const { a, b, c, d, tx, ty } = matrix;
  // Adding 0 turns -0 into 0: half a turn is then always the same one.
  const rotation = Math.atan2(b + 0, a);
  return {
    position: { x: tx, y: ty },
    scale: { x: Math.hypot(a, b), y: Math.hypot(c, d) },
    skew: { x: rotation - Math.atan2(-c, d), y: 0 },
    rotation,
    matrix: Matrix.from(matrix),
  };
}

/** Top-left corner of the node's own box, in the container's coordinates. */
export function getPointToRelativeElement(node: SceneNode, container?: SceneNode | null): PointLike {
  const { x, y } = getMatrixWithin(node, container).apply(node.getLocalBounds());
  return { x, y };
}

/** The fields of a record that say where the element is. */
export function writeTransform(node: SceneNode, container?: SceneNode | null) {
  const matrix = getMatrixWithin(node, container);
  const { x, y } = matrix.apply(node.getLocalBounds());
  const { rotation, scale, skew } = decomposeMatrix(matrix);
  const { position, parent } = node;
  const offset =
    !parent || parent === container
      ? position
      : getMatrixWithin(parent, container).apply({ x: position.x, y: position.y });
  return {
    x,
    y,
    angle: (rotation * 180) / Math.PI,
    scale,
    skew,
    pivot: { x: 0, y: 0 },
    localSkew: { x: node.skew.x, y: node.skew.y },
    offsetX: offset.x,
    offsetY: offset.y,
  };
}

/** In records, a mirror is a turn of one axis against the other. */
export const isMirrored = ({ skew }: ElementRecord): boolean => Math.cos(skew?.x ?? 0) < 0;

/** Takes over what a record says of the place; what it leaves out stays. */
export function readTransform(node: SceneNode, record: ElementRecord): void {
  if (
    record.x === undefined &&
    record.y === undefined &&
    record.angle === undefined &&
    !record.scale &&
    !record.skew &&
    !record.pivot
  )
    return;
  const scale = { x: node.scale.x, y: node.scale.y, ...record.scale };
  const skew = { x: node.skew.x, y: node.skew.y, ...record.skew };
  const pivot = { x: node.pivot.x, y: node.pivot.y, ...record.pivot };
  const rotation = record.angle === undefined ? node.rotation : (record.angle * Math.PI) / 180;
  const a = Math.cos(rotation + skew.y) * scale.x;
  const b = Math.sin(rotation + skew.y) * scale.x;
  const c = -Math.sin(rotation - skew.x) * scale.y;
  const d = Math.cos(rotation - skew.x) * scale.y;
  const x = record.x ?? node.x;
  const y = record.y ?? node.y;
  node.setFromMatrix({
    a,
    b,
    c,
    d,
    tx: x - (pivot.x * a + pivot.y * c),
    ty: y - (pivot.x * b + pivot.y * d),
  });
}
