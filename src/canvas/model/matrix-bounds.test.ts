/*
 * Checks the box around a turned square, and a point just past an edge.
 */
import { expect, it } from 'vitest';
import { Matrix } from '@/geometry/matrix';
import { MatrixBounds } from './matrix-bounds';

it('measures a placed box and finds points on its edge', () => {
  const bounds = new MatrixBounds({ minX: 0, minY: 0, maxX: 10, maxY: 10 }, new Matrix().rotate(Math.PI / 4));
  // By 45° the corner (0, 10) goes to x = -10 · sin 45° ≈ -7.071.
  expect(bounds.getMatrixBounds().minX).toBeCloseTo(-7.071, 3);
  expect(bounds.getMatrixBounds().maxX).toBeCloseTo(7.071, 3);
  expect(new MatrixBounds({ minX: 0, minY: 0, maxX: 10, maxY: 10 }).contains({ x: 10.0005, y: 5 })).toBe(true);
});
