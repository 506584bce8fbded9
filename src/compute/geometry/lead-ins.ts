import type { Contour } from './flatten-path';
import { reversed } from './stretches';

/** An outline that is cut from a given place, and the way that the beam takes to it. */
export interface LedContour extends Contour {
  /** x0, y0, x1, y1, …; the outline's first point comes after the last one. */
  leadIn?: number[];
}

/** How far an outline may lie from where its lead-in ends, in millimetres: the width of the cut has moved it. */
const REACH = 1;

interface Place {
  contour: number;
  /** The piece that begins at this point. */
  index: number;
  x: number;
  y: number;
  distance: number;
}

function nearestPlace(contours: readonly Contour[], x: number, y: number): Place | undefined {
  let best: Place | undefined;
  contours.forEach(({ points, closed }, contour) => {
    for (let at = 0; closed && at < points.length; at += 2) {
      const next = (at + 2) % points.length;
      const [fromX, fromY] = [points[at], points[at + 1]];
      const [dx, dy] = [points[next] - fromX, points[next + 1] - fromY];
      const square = dx * dx + dy * dy;
      const share = square ? Math.max(0, Math.min(1, ((x - fromX) * dx + (y - fromY) * dy) / square)) : 0;
      const [px, py] = [fromX + dx * share, fromY + dy * share];
      const distance = Math.hypot(px - x, py - y);
      if (distance < (best?.distance ?? REACH)) best = { contour, index: at, x: px, y: py, distance };
    }
  });
  return best;
}

/** Begins at a place on a piece, and goes on in the direction that the lead-in comes from. */
function begin({ points }: Contour, { index, x, y }: Place, leadIn: readonly number[]): Contour {
  const next = (index + 2) % points.length;
  const [dx, dy] = [points[next] - points[index], points[next + 1] - points[index + 1]];
  const [fromX, fromY, toX, toY] = leadIn.slice(-4) as [number, number, number, number];
  const isForwards = dx * (toX - fromX) + dy * (toY - fromY) >= 0;
  const after = [...points.slice(index + 2), ...points.slice(0, index + 2)];
  const rest = isForwards ? after : reversed(after);
  const isAt = (at: number) => Math.hypot(rest.at(at)! - x, rest.at(at + 1)! - y) < 1e-6;
  if (isAt(0)) return { points: rest, closed: true };
  return { points: [x, y, ...(isAt(-2) ? rest.slice(0, -2) : rest)], closed: true };
}

/** Each lead-in ends on an outline, which is cut from there. One that ends nowhere is left out. */
export function addLeadIns<T extends Contour>(
  contours: readonly T[],
  leadIns: readonly (readonly number[])[] = [],
): (T & LedContour)[] {
  const result: (T & LedContour)[] = [...contours];
  for (const leadIn of leadIns) {
    const place = nearestPlace(contours, leadIn.at(-2)!, leadIn.at(-1)!);
    if (!place) continue;
    const contour = contours[place.contour];
    // It moves as far as its outline has.
    const shift = [place.x - leadIn.at(-2)!, place.y - leadIn.at(-1)!];
    const way = leadIn.slice(0, -2).map((value, i) => value + shift[i % 2]);
    result[place.contour] = { ...contour, ...begin(contour, place, leadIn), leadIn: way };
  }
  return result;
}
