import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';

const between = (from: PointLike, to: PointLike): PointLike => ({ x: to.x - from.x, y: to.y - from.y });
const lengthOf = ({ x, y }: PointLike) => Math.hypot(x, y);

/** How long the mitre of each corner is, in widths of the line. */
function findMitres(outline: PathData): number[] {
  const mitres: number[] = [];
  let contour: { start: PointLike; end: PointLike }[] = [];
  let [first, last]: PointLike[] = [
    { x: 0, y: 0 },
    { x: 0, y: 0 },
  ];
  const addCorner = ({ end: before }: { end: PointLike }, { start: after }: { start: PointLike }) => {
    const cosine = -(before.x * after.x + before.y * after.y) / (lengthOf(before) * lengthOf(after));
    mitres.push(Math.sqrt(2 / Math.max(0, 1 - cosine)));
  };
  const addSegment = (points: PointLike[]) => {
    const others = points.filter(point => lengthOf(between(last, point)));
    const to = points.at(-1)!;
    const control = [last, ...points].findLast(point => lengthOf(between(point, to)));
    if (others.length && control) {
      const segment = { start: between(last, others[0]), end: between(control, to) };
      if (contour.length) addCorner(contour.at(-1)!, segment);
      contour.push(segment);
    }
    last = to;
  };
  outline.forEachCommand(({ type, values }) => {
    if (type === 'Z') {
      addSegment([first]);
      if (contour.length > 1) addCorner(contour.at(-1)!, contour[0]);
      contour = [];
      return;
    }
    const points: PointLike[] = [];
    for (let i = 0; i + 1 < values.length; i += 2) points.push({ x: values[i], y: values[i + 1] });
    if (type !== 'M') return addSegment(points);
    contour = [];
    first = last = points[0]!;
  });
  return mitres;
}

/** Where curves are drawn as short lines, corners are this much sharper or blunter. */
const DOUBT = 0.1;

/**
 * The limit by which the canvas cuts off the same mitres as a browser does. Its own limit decides about corners that are
 * just below or above it; one in the middle between them leaves no doubt.
 */
export function fitMiterLimit(outline: PathData, limit: number): number {
  const mitres = findMitres(outline);
  const longest = Math.max(1, ...mitres.filter(mitre => mitre <= limit));
  const shortestCut = Math.min(...mitres.filter(mitre => mitre > limit));
  if (longest < limit * (1 - DOUBT) && shortestCut > limit * (1 + DOUBT)) return limit;
  return Math.sqrt(longest * Math.min(shortestCut, limit * 2));
}
