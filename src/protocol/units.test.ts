import { expect, it } from 'vitest';
import { getUnitScaleByDxfUnit, getUnitScaleBySVGLengthType } from './units';

it('gives all drawing units in millimetres', () => {
  expect([getUnitScaleBySVGLengthType(42), getUnitScaleBySVGLengthType(8)]).toEqual([1, 25.4]);
  expect([6, 17, 18, 21, 99].map(getUnitScaleByDxfUnit)).toEqual([1000, 1e12, 1.496e14, 304.80061, 1]);
});
