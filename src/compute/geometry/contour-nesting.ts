import RBush from 'rbush';
import type { Contour } from './flatten-path';

/** A contour's bounds, with its place in the list. */
export interface Box {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
  index: number;
}

export const boxOf = ({ points }: Contour, index: number): Box => {
  const box = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity, index };
  for (let at = 0; at < points.length; at += 2) {
    const [x, y] = [points[at], points[at + 1]];
    if (x < box.minX) box.minX = x;
    if (x > box.maxX) box.maxX = x;
    if (y < box.minY) box.minY = y;
    if (y > box.maxY) box.maxY = y;
  }
  return box;
};

const SLICES = 256;

/** Tests points against a polygon; its edges are sorted by height first, since many are asked about. */
export const insideTest = ({ points }: Contour): ((x: number, y: number) => boolean) => {
  const { minY, maxY } = boxOf({ points, closed: true }, 0);
  const slices: number[][] = Array.from({ length: points.length > 64 ? SLICES : 1 }, () => []);
  const sliceOf = (y: number) =>
    Math.min(slices.length - 1, Math.max(0, Math.floor(((y - minY) / (maxY - minY || 1)) * slices.length)));
  for (let at = 0; at < points.length; at += 2) {
    const next = (at + 2) % points.length;
    const [from, to] = [sliceOf(points[at + 1]), sliceOf(points[next + 1])];
    for (let slice = Math.min(from, to); slice <= Math.max(from, to); slice++) slices[slice].push(at);
  }
  return (x, y) => {
    if (y < minY || y > maxY) return false;
    let inside = false;
    for (const at of slices[sliceOf(y)]) {
      const next = (at + 2) % points.length;
      const [x0, y0, x1, y1] = [points[at], points[at + 1], points[next], points[next + 1]];
      if (y0 > y !== y1 > y && x < ((x1 - x0) * (y - y0)) / (y1 - y0) + x0) inside = !inside;
    }
    return inside;
  };
};

/** The middle of an edge: corners of neighbours often touch. */
const placeOnEdge = ({ points }: Contour): [x: number, y: number] => [
  (points[0] + points[2]) / 2,
  (points[1] + points[3]) / 2,
];

/** A place well within an outline: where a line through its middle has most room. */
export const innerPlace = (contour: Contour): [x: number, y: number] => {
  const { points } = contour;
  const { minY, maxY } = boxOf(contour, 0);
  // Corners often lie at the half.
  const y = minY + (maxY - minY) * 0.4871;
  const crossings: number[] = [];
  for (let at = 0; at < points.length; at += 2) {
    const next = (at + 2) % points.length;
    const [x0, y0, x1, y1] = [points[at], points[at + 1], points[next], points[next + 1]];
    if (y0 > y !== y1 > y) crossings.push(x0 + ((y - y0) * (x1 - x0)) / (y1 - y0));
  }
  crossings.sort((a, b) => a - b);
  let [best, width] = [points[0], -1];
  for (let at = 1; at < crossings.length; at += 2) {
    const room = crossings[at] - crossings[at - 1];
    if (room > width) [best, width] = [crossings[at] - room / 2, room];
  }
  return [best, y];
};

/** For each contour the closed ones around it, or around the place that stands for it. */
export const findContainers = (contours: Contour[], placeOf = placeOnEdge): number[][] => {
  const boxes = contours.map(boxOf);
  const containers: number[][] = contours.map(() => []);
  const tree = new RBush<Box>().load(boxes);
  contours.forEach((outer, index) => {
    if (!outer.closed || outer.points.length < 6) return;
    const box = boxes[index];
    const isWithin = (other: Box) =>
      other.index !== index &&
      other.minX >= box.minX &&
      other.minY >= box.minY &&
      other.maxX <= box.maxX &&
      other.maxY <= box.maxY;
    const candidates = tree.search(box).filter(isWithin);
    if (candidates.length === 0) return;
    const contains = insideTest(outer);
    for (const { index: inner } of candidates) {
      const [x, y] = placeOf(contours[inner]);
      // Of two equal contours neither is inside the other.
      const isSame = boxes[inner].minX === box.minX && boxes[inner].maxX === box.maxX && boxes[inner].minY === box.minY;
      if (contains(x, y) && !(isSame && boxes[inner].maxY === box.maxY)) containers[inner].push(index);
    }
  });
  return containers;
};
