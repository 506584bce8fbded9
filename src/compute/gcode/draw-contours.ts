/*
 * Draws a set of contours in the order that orderContours finds from where the head now stands.
 */
import type { Contour } from '../geometry/flatten-path';
import { orderContours } from '../geometry/order-contours';
import type { Plotter } from './gcode-writer';

/** Follows the contours by short ways; each pass over one begins where the last has ended. */
export const drawContours = (plotter: Plotter, contours: Contour[], power: number, repeat: number): void => {
  const { x, y } = plotter.position;
  for (const { points, closed } of orderContours(contours, x, y)) {
    const last = points.length - 2;
    plotter.travel(points[0]!, points[1]!);
    for (let pass = 0; pass < repeat; pass++) {
      const isBack = !closed && pass % 2 === 1;
      for (let step = 2; step <= last; step += 2) {
        // On the way back over points 0, 1, 2, last is 4: step 2 gives point 1 and step 4 point 0,
        // so no travel is needed between passes.
        const at = isBack ? last - step : step;
        plotter.burn(points[at]!, points[at + 1]!, power);
      }
      if (closed) plotter.burn(points[0]!, points[1]!, power);
    }
  }
};
