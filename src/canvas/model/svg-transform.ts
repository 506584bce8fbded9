/*
 * Turns matrices into SVG transform text and such text back into one matrix, and joins a further
 * transform to a node's attribute. Parsing starts from the identity and appends each function from
 * left to right, so the rightmost acts on a point first: translate(10 0) scale(2) takes x = 1 to
 * 12.
 */
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { matrixToArray } from '@/geometry/transforms';
import type { SvgNode } from './svg-hooks';

export function toMatrixText(matrix: MatrixLike, fractionPrecision?: number): string {
  return `matrix(${matrixToArray(matrix, { fractionPrecision }).join()})`;
}

const RADIANS = Math.PI / 180;
const TRANSFORM_FUNCTIONS: Record<string, (...values: number[]) => Matrix> = {
  matrix: (a, b, c, d, e, f) => new Matrix(a, b, c, d, e, f),
  translate: (x, y = 0) => new Matrix(1, 0, 0, 1, x, y),
  scale: (x, y = x) => new Matrix(x, 0, 0, y, 0, 0),
  rotate: (angle, x = 0, y = 0) =>
    new Matrix()
      .translate(-x, -y)
      .rotate(angle * RADIANS)
      .translate(x, y),
  skewX: angle => new Matrix(1, 0, Math.tan(angle * RADIANS), 1),
  skewY: angle => new Matrix(1, Math.tan(angle * RADIANS)),
};

/** One matrix for an SVG transform text, or the matrix of a transform object; nothing for anything else. */
export function parseSvgTransform(transform: unknown): Matrix | undefined {
  if (transform && typeof transform === 'object') {
    const { matrix } = transform as { matrix?: MatrixLike & Partial<Record<'e' | 'f', number>> };
    if (!matrix) return undefined;
    return new Matrix(matrix.a, matrix.b, matrix.c, matrix.d, matrix.tx ?? matrix.e, matrix.ty ?? matrix.f);
  }
  if (typeof transform !== 'string' || !transform.trim() || transform === 'none') return undefined;
  const result = new Matrix();
  for (const [, name, text] of transform.matchAll(/([a-z]+)\s*\(([^)]*)\)/gi)) {
    const values = text
      .split(/[\s,]+/)
      .filter(Boolean)
      .map(Number.parseFloat);
    // A function with an unknown name or a value that is no number is passed over while the others
    // still count; hasOwn keeps inherited names such as toString from being called.
    if (Object.hasOwn(TRANSFORM_FUNCTIONS, name) && values.every(Number.isFinite))
      result.append(TRANSFORM_FUNCTIONS[name](...values));
  }
  return result;
}

/** Adds a transform after the node's own, or before it. */
export function addTransform(node: SvgNode, transform: string, prepend = false): SvgNode {
  const own = node.attrs.transform;
  const parts = prepend ? [transform, own] : [own, transform];
  // A missing transform drops out, so a node without one doesn't get the word undefined in its
  // attribute.
  node.attrs.transform = parts.filter(Boolean).join(' ');
  return node;
}
