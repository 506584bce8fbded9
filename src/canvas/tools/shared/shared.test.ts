// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import {
  angleBetween,
  createImageDataStore,
  getThemeConfig,
  projectionParameter,
  rotateAbout,
  roundLabel,
  toMarkLabel,
  type ImageDataHooks,
} from '.';

// The second and third points project to 9.9 and -0.3 and are clamped to the ends; the last axis
// has no length and must give 0, not NaN.
it.each([
  [[5, 5], [5, 0], [5, 10], 0.5],
  [[99, 0], [0, 0], [10, 0], 1],
  [[-3, 4], [0, 0], [10, 0], 0],
  [[1, 1], [2, 2], [2, 2], 0],
] as const)('finds %j on the axis from %j to %j', (point, begin, end, expected) => {
  expect(projectionParameter(point, begin, end)).toBe(expected);
});

it('measures angles all the way round', () => {
  expect(angleBetween([1, 0], [0, 1])).toBeCloseTo(Math.PI / 2);
  // The cosine is 0 as in the case above; only the sign of the cross product, here -1, tells the
  // two apart.
  expect(angleBetween([1, 0], [0, -1])).toBeCloseTo((3 * Math.PI) / 2);
  // Mixes a pair with a point object to cover both input forms, and rounds away the floating-point
  // error of the rotation.
  expect(rotateAbout([1, 1], { x: 2, y: 1 }, Math.PI / 2).map(value => Math.round(value))).toEqual([1, 2]);
});

it('writes labels without a lost minus', () => {
  // -0.04 becomes '-0.0' and then -0, which adding 0 turns into a plain 0.
  expect([roundLabel(12.345, 1), roundLabel(-0.04, 1), toMarkLabel('-0')]).toEqual([12.3, 0, '0']);
});

it('gives an unknown button theme the plain values', () => {
  expect(getThemeConfig('blue')).toMatchObject({ fill: 0, stroke: 0xffffff });
  expect(getThemeConfig()).toMatchObject({ fill: 0xf6f6f6, textStyle: { fill: 0x282828 } });
});

it('keeps the pixels when a hook has nothing to say', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => createImageDataStore({} as ImageDataHooks)).toThrow('must be a function');
  const data = { width: 1 } as ImageData;
  const store = createImageDataStore({ saveImageData: () => undefined, loadImageData: () => data });
  // The hook answers undefined, so the very same object has to come back, not a copy.
  expect(await store.save(data)).toBe(data);
  expect(log).toHaveBeenCalledWith('saveImageDataFn must return a not empty value');
});
