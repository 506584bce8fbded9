import { Bounds } from './bounds';
import { Matrix, type MatrixLike } from './matrix';
import { degToRad, radToDeg, roundNumber } from './numbers';
import type { PointLike } from './point';
import { addRectToBounds, type BoundsLike } from './points-and-rects';
import type { RectangleLike } from './rectangle';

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

/** A new matrix that applies `n` first, then `m`. */
export function multiplyMatrices(m: MatrixLike, n: MatrixLike): Matrix {
  return Matrix.product(m, n);
}

/** A new matrix that applies `m`, then the inverse of `n`: `m` as seen from `n`. */
export function relativeMatrix(m: MatrixLike, n: MatrixLike): Matrix {
  return Matrix.from(n).invert().append(m);
}

/** From the element's coordinates to those of another node, or of the world; nothing for the element itself. */
export function getRelativeMatrix(
  element: Pick<TransformNode, 'parent' | 'localTransform' | 'worldTransform'>,
  relativeTo?: Pick<TransformNode, 'worldTransform'> | null,
): Matrix | undefined {
  if (!relativeTo) return element.worldTransform;
  if (relativeTo === element) return undefined;
  if (relativeTo === element.parent) return element.localTransform;
  return relativeMatrix(element.worldTransform, relativeTo.worldTransform);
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

/** Upside down. */
export function mirrorAboutPointMatrix({ y }: PointLike): Matrix {
  return new Matrix(1, 0, 0, -1, 0, 2 * y);
}

/** Turns elements together to an angle, in degrees, about the centre of the box around them. */
export function rotateToAngleMatrix(
  elements: Iterable<{ worldTransform: Matrix; getLocalBounds(): RectangleLike }>,
  angle: number,
): Matrix {
  const bounds = new Bounds();
  const matrices: Matrix[] = [];
  for (const element of elements) {
    addRectToBounds(bounds, element.getLocalBounds(), element.worldTransform);
    matrices.push(element.worldTransform);
  }
  // Several elements stand upright in their common frame; one alone has the angle that it was turned to.
  const present = matrices.length === 1 ? radToDeg(Math.atan2(matrices[0].b, matrices[0].a)) : 0;
  return rotateAboutPointMatrix(bounds.getRectangle().center, angle - present);
}

/** Maps the two corners of world bounds into a node's coordinates, in place. */
export function boundsToLocal<T extends BoundsLike>(node: { worldTransform: Matrix }, bounds: T): T {
  const min = node.worldTransform.applyInverse({ x: bounds.minX, y: bounds.minY });
  const max = node.worldTransform.applyInverse({ x: bounds.maxX, y: bounds.maxY });
  return Object.assign(bounds, { minX: min.x, minY: min.y, maxX: max.x, maxY: max.y });
}
