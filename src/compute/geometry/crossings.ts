import RBush from 'rbush';
import { boxOf, insideTest, type Box } from './contour-nesting';
import { GAP, type Enclosure } from './enclosures';
import type { Contour } from './flatten-path';
import { lineOf } from './stretches';

/** Of a piece, the part that lies in a box, as shares of its length. */
const shareWithin = (from: number, to: number, min: number, max: number): [number, number] => {
  if (from === to) return from < min || from > max ? [1, 0] : [0, 1];
  const [a, b] = [(min - from) / (to - from), (max - from) / (to - from)];
  return a < b ? [a, b] : [b, a];
};

/** So many pieces of a line are looked at, evenly spread. */
const MOST_PIECES = 64;
/** More lines that leave an outline are a hatching, and would take long to look through. */
const MOST_LINES = 1000;

/** Whether a line runs through an outline, and not just along its edge. */
function runsThrough(line: readonly number[], box: Box, contains: (x: number, y: number) => boolean): boolean {
  const step = 2 * Math.ceil(line.length / 2 / MOST_PIECES);
  for (let at = 2; at < line.length; at += step) {
    const [x0, y0, x1, y1] = [line[at - 2], line[at - 1], line[at], line[at + 1]];
    const [acrossFrom, acrossTo] = shareWithin(x0, x1, box.minX, box.maxX);
    const [downFrom, downTo] = shareWithin(y0, y1, box.minY, box.maxY);
    const [from, to] = [Math.max(0, acrossFrom, downFrom), Math.min(1, acrossTo, downTo)];
    const length = Math.hypot(x1 - x0, y1 - y0);
    if (from >= to || !length) continue;
    const [asideX, asideY] = [((y0 - y1) / length) * GAP, ((x1 - x0) / length) * GAP];
    for (const part of length > 10 * GAP ? [0.25, 0.5, 0.75] : [0.5]) {
      const share = from + (to - from) * part;
      const [x, y] = [x0 + (x1 - x0) * share, y0 + (y1 - y0) * share];
      if (contains(x + asideX, y + asideY) && contains(x - asideX, y - asideY)) return true;
    }
  }
  return false;
}

const areaOf = ({ minX, minY, maxX, maxY }: Box) => (maxX - minX) * (maxY - minY);

/** What begins within an outline and ends beyond it: slits, and notches that are smaller than the part. */
export function findCrossings(contours: readonly Contour[]): Enclosure[] {
  const boxes = contours.map(boxOf);
  const tree = new RBush<Box>().load(boxes);
  return contours.flatMap((outer, index) => {
    if (!outer.closed) return [];
    const box = boxes[index];
    const isBeyond = ({ minX, minY, maxX, maxY }: Box) =>
      minX < box.minX || minY < box.minY || maxX > box.maxX || maxY > box.maxY;
    const others = tree
      .search(box)
      .filter(other => isBeyond(other) && (!contours[other.index].closed || areaOf(other) < areaOf(box)));
    if (!others.length || others.length > MOST_LINES) return [];
    const contains = insideTest(outer);
    const insides = others.filter(other => runsThrough(lineOf(contours[other.index]), box, contains));
    return insides.length ? { outline: [index], insides: insides.map(other => other.index) } : [];
  });
}
