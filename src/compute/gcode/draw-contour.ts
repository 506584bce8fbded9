import type { Contour } from '../geometry/flatten-path';
import type { Plotter } from './gcode-writer';

/** Follows a contour from its first point; each pass begins where the last has ended. */
export const drawContour = (plotter: Plotter, { points, closed }: Contour, power: number, repeat: number): void => {
  const last = points.length - 2;
  plotter.travel(points[0]!, points[1]!);
  for (let pass = 0; pass < repeat; pass++) {
    const isBack = !closed && pass % 2 === 1;
    for (let step = 2; step <= last; step += 2) {
      const at = isBack ? last - step : step;
      plotter.burn(points[at]!, points[at + 1]!, power);
    }
    if (closed) plotter.burn(points[0]!, points[1]!, power);
  }
};
