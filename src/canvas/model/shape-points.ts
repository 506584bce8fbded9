import { CurvePoints } from '@/geometry/flatten';
import { Verb, VERB_SIZE, type ShapePath } from '../scene';

/** The points of a drawn shape, contour by contour; curves in as many pieces as the page's curve quality asks for. */
export function getShapePoints({ verbs, coordinates: c }: ShapePath, curves = new CurvePoints()): number[][] {
  const contours: number[][] = [];
  let points: number[] = [];
  const begin = (...start: number[]) => {
    points = start;
    contours.push(points);
  };
  let i = 0;
  for (const verb of verbs) {
    const [x, y] = points.slice(-2);
    if (verb === Verb.Move) begin(c[i], c[i + 1]);
    else if (verb === Verb.Line) points.push(c[i], c[i + 1]);
    else if (verb === Verb.Quad) curves.getQuadraticBezierPoints(x, y, c[i], c[i + 1], c[i + 2], c[i + 3], points);
    else if (verb === Verb.Cubic)
      curves.getCubicBezierPoints(x, y, c[i], c[i + 1], c[i + 2], c[i + 3], c[i + 4], c[i + 5], points);
    else if (points.length) begin(points[0], points[1]);
    i += VERB_SIZE[verb];
  }
  // What follows a close begins where the contour began; mostly nothing does.
  return contours.filter((contour, index) => contour.length > 2 || index === 0 || contours[index - 1].length <= 2);
}
