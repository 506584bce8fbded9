/*
 * Tests the numeric helpers of the geometry code: sizes, rounding, grid steps, angles, areas and
 * transforms. Most cases compare with worked values; the angle and matrix cases go there and back
 * instead, so they hold without knowing the values in between. The last group uses real scene
 * nodes, as world and local matrices must agree there.
 */
import { describe, expect, it } from 'vitest';
import { SceneNode } from '@/canvas/scene/scene-node';
import { Matrix } from './matrix';
import { anglesParallel, polygonArea, rotatedRectOrigin } from './points-and-rects';
import { applyWorldMatrixToElement, relativeMatrix, setTransformFromMatrix } from './transforms';
import { chooseGridStep } from './grid-step';
import { getGlobalAngleFromObjBoundAngle, getObjBoundAngleFromGlobalAngle, roundNumber } from './numbers';
import { clampSize, fitSizeTo } from './sizes';
import { inRandomRounds } from '../../tests/helpers/random';

describe('sizes', () => {
  // The last row has no width to scale by, so the height alone sets the factor: 25 / 50 = 0.5.
  it.each([
    [100, 50, { width: 20, height: 20 }, 20, 10],
    [100, 50, { width: 20, height: 20, fitMode: 'cover' }, 40, 20],
    [0, 50, { width: 20 }, 0, 50],
    [100, 50, { height: 10 }, 20, 10],
    [0, 50, { width: 20, height: 25 }, 0, 25],
  ])('fits %d × %d to %j', (width, height, target, fittedWidth, fittedHeight) => {
    expect(fitSizeTo({ width, height }, target)).toEqual({ width: fittedWidth, height: fittedHeight });
  });

  it('keeps sizes within limits, even swapped ones', () => {
    expect(clampSize({ width: 5, height: 5 }, { minWidth: 10, minHeight: 20 })).toEqual({ width: 20, height: 20 });
    expect(clampSize({ width: 5, height: 5 }, { minHeight: 50, maxHeight: 10 })).toEqual({ width: 10, height: 10 });
  });
});

// The first row keeps three digits counted from the first one that isn't zero, the second two
// decimals; a precision of NaN leaves the value alone.
it.each([
  [0.012345, 3, 0.0123],
  [12.3456, 2, 12.35],
  [5, Number.NaN, 5],
])('rounds %d to %d', (value, precision, expected) => {
  expect(roundNumber(value, precision)).toBe(expected);
});

it('chooses the grid step by what is visible', () => {
  // The height is far larger than each width and yet must not count. 20 and 21 lie on either side
  // of a change of step.
  const visible = (extent: number) => chooseGridStep({ width: extent, height: 9999, scale: 1, pixelPerUnit: 1 });
  expect([20, 21, 141, 1001].map(visible)).toEqual([1, 10, 100, 500]);
});

it('converts angles to a scaled frame and back', () => {
  // The steps include the quarter turns, and 360 must come back as 360, not as 0.
  for (let angle = 0; angle <= 360; angle += 15) {
    const there = getObjBoundAngleFromGlobalAngle(angle, 0.5);
    expect(getGlobalAngleFromObjBoundAngle(there, 0.5)).toBeCloseTo(angle, 6);
  }
});

it('compares directions and measures polygons', () => {
  expect(anglesParallel(0, Math.PI)).toBe(true);
  // Opposite directions count as parallel, and a tiny difference is tolerated.
  expect(anglesParallel(0.3, 0.3 - Math.PI + 0.000001)).toBe(true);
  expect(anglesParallel(0, 1)).toBe(false);
  expect(polygonArea([0, 0, 10, 0, 10, 10, 0, 10])).toBe(100);
  expect(polygonArea([0, 0, 10, 0])).toBe(0);
});

it('turns a rectangle as a whole', () => {
  // Seen from the centre (2, 1) the origin lies at (-2, -1); a quarter turn takes it to (1, -2),
  // which is (3, -1) again in full coordinates.
  const origin = rotatedRectOrigin({ x: 0, y: 0, width: 4, height: 2 }, Math.PI / 2, { x: 2, y: 1 });
  expect(origin.x).toBeCloseTo(3, 12);
  expect(origin.y).toBeCloseTo(-1, 12);
});

describe('matrices', () => {
  it('survive writing and reading a transform, mirrors and pivots included', () =>
    inRandomRounds({ rounds: 200 }, (random, i) => {
      const some = () => random.between(-2, 2);
      const matrix = new Matrix(some(), some(), some(), some(), some(), some());
      // Close to a determinant of zero the matrix nearly flattens the plane, so such draws are
      // skipped.
      if (Math.abs(matrix.determinant) < 0.05) return;
      const node = new SceneNode();
      // Odd rounds force a rotation, which leaves the rest to the skew; even rounds take the
      // matrix's own.
      setTransformFromMatrix(node, matrix, i % 2 ? some() : undefined, { x: some(), y: some() });
      expect(node.localTransform.equals(matrix, 1e-9)).toBe(true);
    }));

  it('move an element in world space below a turned parent', () => {
    const parent = new SceneNode();
    parent.rotation = 1;
    // The uneven, mirrored scale makes a move in world space differ from the one in the parent's
    // coordinates.
    parent.scale.set(2, -3);
    const child = parent.addChild(new SceneNode());
    child.position.set(5, 6);
    const before = child.toGlobal({ x: 1, y: 1 });
    applyWorldMatrixToElement(child, new Matrix(1, 0, 0, 1, 10, -4));
    const after = child.toGlobal({ x: 1, y: 1 });
    expect(after.x - before.x).toBeCloseTo(10, 9);
    expect(after.y - before.y).toBeCloseTo(-4, 9);
    expect(relativeMatrix(child.worldTransform, parent.worldTransform).equals(child.localTransform, 1e-9)).toBe(true);
  });
});
