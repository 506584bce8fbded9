/*
 * Checks triangles by the area they cover. Shapes are flattened to contours and triangulated, and
 * the areas of their triangles are added up: a gap lowers the sum, an overlap raises it. The order
 * of the triangles doesn't matter.
 */
import { describe, expect, it } from 'vitest';
import { ShapePath } from '@/canvas/scene/shape-path';
import { triangulate } from './triangulate';

function area({ positions, indices }: ReturnType<typeof triangulate>): number {
  let sum = 0;
  for (let i = 0; i < indices.length; i += 3) {
    const [a, b, c] = [indices[i] * 2, indices[i + 1] * 2, indices[i + 2] * 2];
    const [ax, ay] = [positions[a], positions[a + 1]];
    // Half the cross product of two sides. Without the absolute value, triangles that turn
    // opposite ways would cancel out.
    sum += Math.abs((positions[b] - ax) * (positions[c + 1] - ay) - (positions[c] - ax) * (positions[b + 1] - ay)) / 2;
  }
  return sum;
}

describe('triangulate', () => {
  it.each([
    ['a square', new ShapePath().rect(0, 0, 10, 10), 100],
    ['a square with a hole', new ShapePath().rect(0, 0, 10, 10).rect(2, 2, 5, 5), 75],
    ['a bow tie that crosses itself', new ShapePath().polygon([0, 0, 10, 10, 10, 0, 0, 10]), 50],
    ['an L', new ShapePath().polygon([0, 0, 10, 0, 10, 5, 5, 5, 5, 10, 0, 10]), 75],
    ['a pentagram, hollow in the middle', new ShapePath().polygon(star()), starArea()],
  ])('fills %s', (_name, shape, expected) => {
    expect(area(triangulate(shape.flat()))).toBeCloseTo(expected, 3);
  });
});

it('fills what contours of one direction share when the rule is nonzero', () => {
  // Both rectangles run the same way, so the inner one is wound twice: filled here, while even-odd
  // would leave 75.
  const shape = new ShapePath().rect(0, 0, 10, 10).rect(2, 2, 5, 5);
  shape.fillRule = 'nonzero';
  expect(area(triangulate(shape.flat(), shape.fillRule))).toBeCloseTo(100, 3);
  expect([shape.contains(4, 4), shape.contains(11, 4)]).toEqual([true, false]);
});

function star(): number[] {
  // Takes every second corner in turn, so that the sides cross.
  return [0, 2, 4, 1, 3].flatMap(k => [Math.cos((k * 2 * Math.PI) / 5), Math.sin((k * 2 * Math.PI) / 5)]);
}

/** Five outer triangles of a pentagram of radius 1. */
function starArea(): number {
  // The radius of the inner corners, about 0.382. The outline of 1.123 less the pentagon of 0.347
  // then leaves 0.776.
  const inner = Math.cos((2 * Math.PI) / 5) / Math.cos(Math.PI / 5);
  const pentagon = (5 / 2) * inner ** 2 * Math.sin((2 * Math.PI) / 5);
  const outline = 5 * inner * Math.sin(Math.PI / 5);
  return outline - pentagon;
}
