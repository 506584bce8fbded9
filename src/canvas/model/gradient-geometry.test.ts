/*
 * Checks the arithmetic behind gradient textures, that is resolution, axis and stops, without
 * painting on a canvas.
 */
import { describe, expect, it } from 'vitest';
import { getGradientResolution, getLinearGradientAxis, getStopColor, spreadStops } from './gradient-geometry';

describe('gradient textures', () => {
  it.each([
    [100, 50, 5.12],
    [2000, 500, 0.0512],
    [500, 500, 1],
  ])('paints a box of %i × %i mm at %f pixels a millimetre', (width, height, expected) => {
    expect(getGradientResolution(width, height)).toBeCloseTo(expected, 10);
  });

  it('never asks for a huge surface', () => {
    // Without the cap the height of 1 would ask for 2 × 128 = 256 pixels a millimetre; 4096 / 900
    // ≈ 4.55 wins.
    expect(900 * getGradientResolution(900, 1)).toBeLessThanOrEqual(4096);
  });

  it('turns the axis with the proportions of the box', () => {
    const [start, end] = getLinearGradientAxis({ stops: [], angle: 45 }, 200, 100);
    expect((Math.atan2(end.y - start.y, end.x - start.x) * 180) / Math.PI).toBeCloseTo(63.43, 2);
    expect(getLinearGradientAxis({ stops: [], length: 0.5 }, 200, 100)).toEqual([
      { x: 50, y: 50 },
      { x: 150, y: 50 },
    ]);
  });

  it('keeps stops apart', () => {
    const stops = [0.5005, 0.5].map(offset => ({ offset, color: 0xff0000, alpha: 0.5 }));
    // The gap is 5 / 1000 = 0.005, so the lower stop moves from 0.5 to 0.5005 − 0.005.
    expect(spreadStops(stops, 1000)[0].offset).toBeCloseTo(0.4955, 10);
    expect(getStopColor(stops[0])).toBe('#ff000080');
  });
});
