/*
 * Fits pieces of different shapes into the same view twice, without and with a covered corner, and
 * compares where their edges come to lie in pixels.
 */
import { expect, it } from 'vitest';
import { GCodeCamera } from './gcode-camera';

const view = { width: 1400, height: 700 };
const covered = { width: 320, height: 260 };

// The strip stays put: it takes 0.86 of 1400, so 1204 pixels from 98 on, but its top at 335 lies
// below the covered 260.
it.each([
  ['wide', { x: 10, y: 10, width: 380, height: 180 }],
  ['as wide as high', { x: 0, y: 0, width: 100, height: 100 }],
  ['a strip', { x: 0, y: 0, width: 400, height: 10 }],
])('shows all of a piece that is %s beside the legend, as large as it fits', (_, piece) => {
  const camera = new GCodeCamera(view);
  const place = () => {
    const { origin, scale } = camera;
    const [left, top] = [origin.left + piece.x * scale, origin.top + piece.y * scale];
    return { left, top, right: left + piece.width * scale, bottom: top + piece.height * scale };
  };
  camera.fitToCenter(piece);
  const whole = place();
  camera.covered = covered;
  camera.fitToCenter(piece);
  const { left, top, right, bottom } = place();
  // A piece that is moved aside ends exactly at the covered width, so rounding needs a little
  // leeway.
  expect(left >= covered.width - 0.001 || top >= covered.height).toBe(true);
  expect(right).toBeLessThan(view.width);
  expect(bottom).toBeLessThan(view.height);
  // What lies clear of it stays.
  if (whole.left >= covered.width || whole.top >= covered.height) expect(place()).toEqual(whole);
  else expect(right - left).toBeGreaterThan(0.7 * (whole.right - whole.left));
});
