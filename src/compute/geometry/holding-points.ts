import type { HoldingPoints } from '@/protocol/job-manifest';
import type { Contour } from './flatten-path';
import { lengthOf, lineOf, type Stretch } from './stretches';

const DEFAULT_SIZE = 0.5;

/** Where a place lies once what is skipped before it counts, too. */
const placeOn = (place: number, skipped: readonly Stretch[]): number =>
  skipped.reduce((sum, { from, to }) => (from <= sum ? sum + to - from : sum), place);

/**
 * Where an outline isn't cut through: evenly spread over what is cut of it, and never more than half of that. Open lines
 * free no part.
 */
export const holdingPoints = (
  contour: Contour,
  settings: HoldingPoints,
  skipped: readonly Stretch[] = [],
): Stretch[] => {
  const { enableBreakPoint, breakPointMode, breakPointCount = 0, breakPointDistance = 0, breakPointSize } = settings;
  if (!enableBreakPoint || !contour.closed) return [];
  const length = skipped.reduce((sum, { from, to }) => sum - to + from, lengthOf(lineOf(contour)));
  const byDistance = breakPointDistance > 0 ? Math.max(1, Math.round(length / breakPointDistance)) : 0;
  const count = breakPointMode === 'distance' ? byDistance : Math.round(breakPointCount);
  if (!(count > 0)) return [];
  const size = Math.min(breakPointSize || DEFAULT_SIZE, length / count / 2);
  return Array.from({ length: count }, (_, index) => {
    const middle = ((index + 0.5) * length) / count;
    return { from: placeOn(middle - size / 2, skipped), to: placeOn(middle + size / 2, skipped) };
  });
};
