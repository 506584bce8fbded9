import { describe, expect, it } from 'vitest';
import { arcEndpointToCenter } from './arc';
import { BezierCurveUtil, distanceToSegment } from './bezier';
import { graphicsCurveSettings, setGraphicsCurvesSetting, withCurveSetting } from './curve-settings';
import { calculateArcLength, CurvePoints } from './flatten';

const points = (...flat: number[]) =>
  Array.from({ length: flat.length / 2 }, (_, i) => ({ x: flat[2 * i], y: flat[2 * i + 1] }));
const util = new BezierCurveUtil();

describe('Bézier curves', () => {
  it('finds the nearest parameter, never outside the curve', () => {
    const straight = points(0, 0, 1, 0, 2, 0, 3, 0);
    expect(util.computeT(straight, { x: 1.5, y: 1 })).toBeCloseTo(0.5, 9);
    expect(util.computeT(straight, { x: 9, y: 1 })).toBe(1);
    expect(util.computeT(straight, { x: -9, y: 1 })).toBe(0);
  });

  it('splits at the middle', () => {
    const levels = util.calculateControlPoints(0.5, points(0, 0, 0, 10, 10, 10, 10, 0));
    expect(levels.map(level => level.length)).toEqual([3, 2, 1]);
    expect(levels[2][0]).toEqual({ x: 5, y: 7.5 });
  });

  it.each([
    [[0, 0, 20, 0, 10, 0], true],
    [[0, 0, 5, 1e-11, 10, 0], true],
    [[0, 0, 5, 1e-9, 10, 0], false],
    [[0, 0, 0, 5, 0, 0], false],
  ])('tells whether %j is straight', (flat, straight) => {
    expect(BezierCurveUtil.isBezierDegenerateToLine(points(...flat))).toBe(straight);
  });

  it('refuses two points', () => {
    expect(() => BezierCurveUtil.isBezierDegenerateToLine(points(0, 0, 1, 1))).toThrow('贝塞尔');
  });
});

it('converts arcs to centre form and enlarges radii', () => {
  const arc = arcEndpointToCenter(0, 0, 10, 0, 1, 1);
  expect(arc).toMatchObject({ rx: 5, ry: 5, cx: 5 });
  expect(arc.startAngle).toBeCloseTo(Math.PI, 12);
  expect(arc.endAngle).toBeCloseTo(2 * Math.PI, 12);
});

it.each([
  [5, 5, 5],
  [15, 0, 5],
])('measures the distance of %d, %d to a segment', (x, y, distance) => {
  expect(distanceToSegment({ x, y }, { x: 0, y: 0 }, { x: 10, y: 0 })).toBe(distance);
});

describe('flattening', () => {
  const high = { maxLength: 10, minSegments: 30, maxSegments: 2048 };

  it('chooses the number of segments by length and zoom', () => {
    expect(new CurvePoints(high).countQuadraticBezierPoints(0, 0, 2.5, 0, 5, 0)).toBe(30);
    expect(new CurvePoints(high).countCubicBezierPoints(0, 0, 300, 0, 600, 0, 1000, 0)).toBe(100);
    expect(new CurvePoints({ ...high, scale: 0.5 }).countCubicBezierPoints(0, 0, 300, 0, 600, 0, 1000, 0)).toBe(50);
    expect(new CurvePoints(high).getCubicBezierPoints(2, 2, 2, 2, 2, 2, 2, 2)).toHaveLength(40);
  });

  it('draws an arc to its end even with radii that are too small', () => {
    const flat = new CurvePoints({ adaptive: false }).getEllipseArcPoints(0, 0, 1, 1, 0, false, false, 10, 0);
    expect(flat).toHaveLength(38);
    expect(flat[36]).toBeCloseTo(10, 9);
    expect(flat[19]).toBeLessThan(-4);
  });

  it('sums arc lengths in whole steps', () => {
    expect(calculateArcLength(1, 1, 0, Math.PI / 2)).toBeCloseTo(1.6, 9);
  });

  it('changes the quality for one task only', () => {
    const before = { ...graphicsCurveSettings };
    expect(withCurveSetting(() => graphicsCurveSettings.minSegments, { maxLength: 0, minSegments: 4 })).toBe(4);
    expect(graphicsCurveSettings).toEqual(before);
    const settings = { ...high };
    setGraphicsCurvesSetting({ maxLength: 0, minSegments: 4 }, settings);
    expect(settings).toEqual({ ...high, minSegments: 4 });
  });
});
