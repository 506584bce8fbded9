import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { Clip } from './clip';

/** What holds for everything inside a group. */
export interface Surroundings {
  opacity: number;
  clip?: Clip;
  scale: number;
  /** To the drawing's units. */
  matrix: Matrix;
}

export const matrixOf = (matrix: DOMMatrix | SVGMatrix | null): Matrix =>
  matrix ? new Matrix(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f) : new Matrix();

/** How much longer lines become; a turn or a mirror makes no difference. */
export const scaleOf = ({ a, b, c, d }: MatrixLike) => Math.sqrt(Math.abs(a * d - b * c));

/** Lines become wider in one direction than in the other. */
export function isUneven({ a, b, c, d }: MatrixLike): boolean {
  const [one, other] = [a * a + b * b, c * c + d * d];
  return Math.abs(one - other) > 0.04 * (one + other) || Math.abs(a * c + b * d) > 0.02 * (one + other);
}
