import { expect, it } from 'vitest';
import { collision } from './layers';

it('lets a box touch the edge of its area', () => {
  const area = { x: -Infinity, y: 10, width: 100, height: 100 };
  expect(collision({ x: -0.009, y: 10, width: 100, height: 100 }, area)).toBe(true);
  expect(collision({ x: 1, y: 10, width: 100, height: 100 }, area)).toBe(false);
});
