import RBush from 'rbush';
import { PathData } from '@/geometry/path-data';
import { pathsInDocument } from './svg-paths';

interface Contour {
  index: number;
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
  points: number[];
  area: number;
}

const pathOf = (document: string) => pathsInDocument(document)[0] ?? '';

function contourOf(document: string, index: number): Contour | undefined {
  const points = new PathData().addString(pathOf(document)).getPoints();
  if (points.length < 6) return undefined;
  const contour = { index, minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity, points, area: 0 };
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
    contour.minX = Math.min(contour.minX, points[i]);
    contour.maxX = Math.max(contour.maxX, points[i]);
    contour.minY = Math.min(contour.minY, points[i + 1]);
    contour.maxY = Math.max(contour.maxY, points[i + 1]);
    contour.area += (points[j] * points[i + 1] - points[i] * points[j + 1]) / 2;
  }
  contour.area = Math.abs(contour.area);
  return contour;
}

function contains({ points }: Contour, x: number, y: number): boolean {
  let inside = false;
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
    const [xi, yi, xj, yj] = [points[i], points[i + 1], points[j], points[j + 1]];
    if (yi > y !== yj > y && x < ((xj - xi) * (y - yi)) / (yj - yi) + xi) inside = !inside;
  }
  return inside;
}

/** Each outline with its direct holes, as indices of the documents; what stands inside a hole begins anew. */
function groupContours(documents: string[]): number[][] {
  const contours = documents.map(contourOf).filter(contour => contour !== undefined);
  const boxes = new RBush<Contour>().load(contours);
  const groups = new Map<number, number[]>();
  const holes: [outline: number, hole: number][] = [];
  for (const contour of contours) {
    const [x, y] = contour.points;
    const around = boxes
      .search({ minX: x, minY: y, maxX: x, maxY: y })
      .filter(other => other !== contour && other.area > contour.area && contains(other, x, y));
    if (around.length % 2 === 0) groups.set(contour.index, [contour.index]);
    else holes.push([around.reduce((inner, other) => (other.area < inner.area ? other : inner)).index, contour.index]);
  }
  for (const [outline, hole] of holes) groups.get(outline)?.push(hole);
  return [...groups.values()];
}

/** Joins the documents of each group into one path text; a document without a group stays as it is. */
export function combinedPath(documents: string[]): string[] {
  try {
    const groups = groupContours(documents);
    const used = new Set(groups.flat());
    return [
      ...groups.map(group => group.map(index => ` ${pathOf(documents[index])}`).join('')),
      ...documents.filter((_, index) => !used.has(index)),
    ];
  } catch (error) {
    console.error(error);
    return documents;
  }
}
