import { graphicsCurveSettings } from '@/geometry/curve-settings';

/** Above the first limit a traced path is slow to fill, above the second it can't be filled. */
const LIMITS: { measure: (path: string) => number; hard: number; most: number }[] = [
  { measure: path => path.length, hard: 2_000_000, most: 6_000_000 },
  { measure: path => count(path, 'C'), hard: 70_000, most: 100_000 },
  { measure: path => count(path, 'M'), hard: 8000, most: 10_000 },
];
const MOST_PATHS = 2000;
const MOST_POINTS = 1_500_000;

function count(path: string, command: 'C' | 'L' | 'M'): number {
  const [upper, lower] = [command.charCodeAt(0), command.toLowerCase().charCodeAt(0)];
  let found = 0;
  for (let i = 0; i < path.length; i++) {
    const code = path.charCodeAt(i);
    if (code === upper || code === lower) found++;
  }
  return found;
}

type TracedPath = string | { path?: string | string[] };

/** Whether traced paths are hard to fill, and whether they can't be filled at all. */
export function enableToFillSvg(paths: unknown): [isHard: boolean, isImpossible: boolean] {
  const texts = Array.isArray(paths)
    ? (paths as TracedPath[]).flatMap(item => (typeof item === 'string' ? item : (item?.path ?? [])))
    : [];
  const exceeds = (limit: 'hard' | 'most') =>
    texts.some(text => LIMITS.some(({ measure, [limit]: value }) => measure(text) > value));
  return [exceeds('hard'), texts.length > MOST_PATHS || exceeds('most')];
}

/** What a traced path becomes when it is drawn: its curves are short, so each gets the fewest pieces. */
export const drawnPoints = (path: string): { points: { length: number } } => ({
  points: { length: count(path, 'C') * graphicsCurveSettings.minSegments + count(path, 'L') },
});
export const displayPointsOverSize = (elements?: readonly { points: { length: number } }[] | null): boolean =>
  elements?.some(({ points }) => points.length > MOST_POINTS) ?? false;
