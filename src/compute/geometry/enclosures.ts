import RBush from 'rbush';
import { loadClipper, penOutlines, type Clipper } from './clipper';
import { findClusters } from './clusters';
import type { Contour } from './flatten-path';
import { boxOf, findContainers, type Box } from './contour-nesting';

/** Contours that together go around others, by their places in the list. */
export interface Enclosure {
  outline: number[];
  insides: number[];
}

/** Ends of lines meet when they are no further apart, in millimetres. */
export const GAP = 0.1;
/** A drawing of more lines that hang together is a hatching, no outline of a part, and would take long to look through. */
const MOST_LINES = 10_000;

/** A closed contour is an outline by itself; so are lines that meet, when anything lies between them. */
export const findEnclosures = async (contours: Contour[]): Promise<Enclosure[]> => {
  const enclosures: Enclosure[] = contours.map((_, index) => ({ outline: [index], insides: [] }));
  findContainers(contours).forEach((containers, index) => {
    for (const outer of containers) enclosures[outer].insides.push(index);
  });
  const found = enclosures.filter(({ insides }) => insides.length > 0);

  const boxes = contours.map(boxOf);
  const lines = boxes.filter(({ index }) => !contours[index].closed);
  const clusters = findClusters(
    lines.map((box, index) => ({ ...box, index })),
    GAP,
  );
  const tree = new RBush<Box>().load(boxes);
  let clipper: Clipper | undefined;
  for (const cluster of clusters) {
    if (cluster.length > MOST_LINES) continue;
    const own = cluster.map(place => lines[place]);
    const room = own.reduce((all, box) => ({
      index: -1,
      minX: Math.min(all.minX, box.minX),
      minY: Math.min(all.minY, box.minY),
      maxX: Math.max(all.maxX, box.maxX),
      maxY: Math.max(all.maxY, box.maxY),
    }));
    const isWithin = (box: Box) =>
      box.minX > room.minX + GAP &&
      box.minY > room.minY + GAP &&
      box.maxX < room.maxX - GAP &&
      box.maxY < room.maxY - GAP;
    const within = tree.search(room).filter(isWithin);
    if (within.length === 0) continue;
    clipper ??= await loadClipper();
    found.push(
      ...enclosuresOfLines(
        clipper,
        contours,
        own.map(box => box.index),
        within.map(box => box.index),
      ),
    );
  }
  return found;
};

const enclosuresOfLines = (
  clipper: Clipper,
  contours: Contour[],
  lines: number[],
  candidates: number[],
): Enclosure[] => {
  const borders = penOutlines(
    clipper,
    lines.map(index => contours[index]),
    GAP,
  );
  const all = [...borders, ...[...lines, ...candidates].map(index => contours[index])];
  // Borders around borders: by turns the outside of what is drawn, and a hole in it.
  const around = findContainers(all).map(containers => containers.filter(border => border < borders.length));
  const isHole = (border: number) => around[border].length % 2 === 1;
  const nearest = (place: number) =>
    around[place].reduce((best, border) => (around[border].length > around[best].length ? border : best));

  const drawings = new Map<number, Enclosure>();
  const drawingOf = (border: number) => {
    const known = drawings.get(border) ?? { outline: [], insides: [] };
    drawings.set(border, known);
    return known;
  };
  lines.forEach((line, place) => {
    const at = borders.length + place;
    if (around[at].length > 0) drawingOf(nearest(at)).outline.push(line);
  });
  candidates.forEach((index, place) => {
    const at = borders.length + lines.length + place;
    for (const border of around[at]) if (isHole(border)) drawingOf(nearest(border)).insides.push(index);
  });
  return [...drawings.values()].filter(({ outline, insides }) => outline.length > 0 && insides.length > 0);
};
