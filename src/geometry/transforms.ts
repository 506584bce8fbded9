import { Matrix, type MatrixLike } from './matrix';
import { degToRad, roundNumber } from './numbers';
import type { PointLike } from './point';

/** Position, scale, skew and rotation, as a scene node holds them. */
export interface TransformFields {
  readonly position: PointLike;
  readonly scale: PointLike;
  readonly pivot: PointLike;
  readonly skew: PointLike;
  rotation: number;
}

/** What these routines need of a scene node. */
export interface TransformNode extends TransformFields {
  readonly parent: TransformNode | null;
  readonly localTransform: Matrix;
  readonly worldTransform: Matrix;
}

/** A new matrix that applies `m`, then the inverse of `n`: `m` as seen from `n`. */
export function relativeMatrix(m: MatrixLike, n: MatrixLike): Matrix {
  return Matrix.from(n).invert().append(m);
}

export function matrixToArray(
  matrix: MatrixLike,
  { relMat, fractionPrecision }: { relMat?: MatrixLike; fractionPrecision?: number } = {},
): [number, number, number, number, number, number] {
  const { a, b, c, d, tx, ty } = relMat ? relativeMatrix(matrix, relMat) : matrix;
  const round = (value: number) => roundNumber(value, fractionPrecision);
  return [round(a), round(b), round(c), round(d), round(tx), round(ty)];
}

/** Takes a matrix over as position, scale, skew and rotation; a given rotation moves the rest into the skew. */
export function setTransformFromMatrix<T extends TransformFields>(
  transform: T,
  { a, b, c, d, tx, ty }: MatrixLike,
  rotation?: number | null,
  pivot: PointLike = transform.pivot,
): T {
  const matrixRotation = Math.atan2(b, a);
  const used = rotation ?? matrixRotation;
  const { x: pivotX, y: pivotY } = pivot;
  transform.pivot.x = pivotX;
  transform.pivot.y = pivotY;
  transform.rotation = used;
  transform.skew.x = used - Math.atan2(-c, d);
  transform.skew.y = matrixRotation - used;
  transform.scale.x = Math.hypot(a, b);
  transform.scale.y = Math.hypot(c, d);
  transform.position.x = tx + pivotX * a + pivotY * c;
  transform.position.y = ty + pivotX * b + pivotY * d;
  return transform;
}

/** Moves an element by a matrix in world space. World transforms are always fresh, so `skipUpdate` changes nothing. */
export function applyWorldMatrixToElement(element: TransformNode, matrix: MatrixLike, _skipUpdate = false): void {
  const local = Matrix.product(matrix, element.worldTransform);
  if (element.parent) local.prepend(Matrix.from(element.parent.worldTransform).invert());
  setTransformFromMatrix(element, local);
}

/** The same for many, with the least work for each. */
export function applyWorldMatrixToElements(elements: Iterable<TransformNode>, matrix: MatrixLike): void {
  const isMove = matrix.a === 1 && matrix.b === 0 && matrix.c === 0 && matrix.d === 1;
  /** What the matrix is in the coordinates of each parent. */
  const within = new Map<unknown, Matrix>();
  for (const element of elements) {
    const { parent } = element;
    let inner = within.get(parent);
    if (!inner) {
      const world = parent?.worldTransform;
      inner = world ? Matrix.product(matrix, world).prepend(Matrix.from(world).invert()) : Matrix.from(matrix);
      within.set(parent, inner);
    }
    if (isMove) {
      element.position.x += inner.tx;
      element.position.y += inner.ty;
    } else setTransformFromMatrix(element, Matrix.product(inner, element.localTransform));
  }
}

export function rotateAboutPointMatrix({ x, y }: PointLike, angle: number): Matrix {
  return new Matrix().translate(-x, -y).rotate(degToRad(angle)).translate(x, y);
}
