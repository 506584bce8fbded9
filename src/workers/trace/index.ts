import { PolygonFinder } from './border-polygon';
import { type Pixels, walkBorders } from './pixel-borders';
import { OutlineSmoother } from './smooth-outline';

export type { Pixels } from './pixel-borders';

/**
 * The outlines of what is drawn as path data, holes the other way round; those around up to `turdsize` pixels are left
 * out. Each border becomes the polygon with the fewest sides that follows it, and its blunt corners round.
 */
export function traceOutlines(pixels: Pixels, turdsize: number, alphamax: number): string[] {
  const outlines: string[] = [];
  const finder = new PolygonFinder();
  const smoother = new OutlineSmoother(alphamax);
  walkBorders(pixels, turdsize, border => outlines.push(smoother.smooth(finder.find(border))));
  return outlines;
}
