/*
 * Burns a track pass by pass, treating each stretch by its purpose: cut at the given power, held
 * at holdingPower, or skipped with the beam off. A plain contour goes the same way, as a track
 * without purposes.
 */
import { lineOf, type Track } from '../geometry/stretches';
import type { Contour } from '../geometry/flatten-path';
import type { Plotter } from './gcode-writer';

export interface Strength {
  power: number;
  /** Where the part is held in its sheet. */
  holdingPower?: number;
  passes: number;
}

/** Follows a track from its beginning; each pass begins where the last has ended. */
export const drawTrack = (plotter: Plotter, track: Track, { power, holdingPower = 0, passes }: Strength): void => {
  const { points, purposes } = track;
  const last = points.length - 2;
  const isClosed = points[0] === points[last] && points[1] === points[last + 1];
  plotter.expectMoves?.(0);
  for (let pass = 0; pass < passes; pass++) {
    const isBack = !isClosed && pass % 2 === 1;
    const [start, end, step] = isBack ? [last, 0, -2] : [0, last, 2];
    let isOnTrack = false;
    let isHolding = false;
    for (let at = start; at !== end; at += step) {
      // A stretch is numbered by its lower end: between points 1 and 2 it is 2 / 2 = 1, whether at
      // goes from 2 to 4 or from 4 to 2.
      const purpose = purposes?.[Math.min(at, at + step) / 2] ?? 'cut';
      if (purpose === 'skip') {
        isOnTrack = false;
        continue;
      }
      if ((purpose === 'hold') !== isHolding) plotter.hold?.((isHolding = !isHolding));
      // After a skipped stretch the head has to catch up first.
      if (!isOnTrack) plotter.travel(points[at], points[at + 1]);
      isOnTrack = true;
      plotter.burn(points[at + step], points[at + step + 1], isHolding ? holdingPower : power);
    }
    if (isHolding) plotter.hold?.(false);
  }
};

export const drawContour = (plotter: Plotter, contour: Contour, strength: Strength): void =>
  drawTrack(plotter, { points: lineOf(contour) }, strength);
