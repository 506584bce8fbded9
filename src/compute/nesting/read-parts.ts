import { groupBy, intersection } from 'lodash-es';
import { UnionFind } from '@/geometry/union-find';
import { Areas } from '../geometry/areas';
import { loadClipper } from '../geometry/clipper';
import { flattenPath, type Contour } from '../geometry/flatten-path';
import { SheetPlan } from '../geometry/sheet-plan';
import { convexHull } from '../measure/convex-hull';
import { squareAround, sumOf, type Piece } from './convex-pieces';
import { toConvexPieces } from './join-triangles';
import type { Area } from './turned-shape';

interface Display {
  displayId: string;
  /** In millimetres of the canvas. */
  path: string;
  /** Cut beside the outline, and in nobody's way either. */
  tangentLineData?: { id: string; path?: string }[];
}

export interface DrawnParts {
  element: { id: string; displays: Display[] }[];
  /** Members of groups are placed one by one. */
  scatter?: boolean;
  /** What lies inside another part goes with it. */
  includeIsOne?: boolean;
}

/** Of curves, in millimetres. */
const TOLERANCE = 0.05;
/** Lengths that differ by less are the same. */
export const FIT = 1e-3;

/** An element with its lead lines. */
interface Drawing {
  item: string;
  display: Display;
  contours: Contour[];
  leadLines: Contour[];
  areas: { piece: Piece; margin: number }[];
  corners: number[];
}

/** Drawings that keep their places to each other, and what they cover. */
export interface Part extends Area {
  drawings: Drawing[];
  size: number;
}

/** All that lies between the points of a line, a hair's breadth wider. */
function pieceAround(line: readonly number[]): Piece {
  const points = Float64Array.from(line);
  const count = convexHull(points, points.length / 2);
  return sumOf([...points.subarray(0, 2 * count)], squareAround(FIT));
}

/** Straight lines stand for curves, and may lie within them. */
const isCurved = (path: string) => /[acqst]/i.test(path);

function readDrawing(item: string, display: Display): Drawing {
  const paths = [display, ...(display.tangentLineData ?? [])].map(({ path = '' }) => path);
  const [contours, ...beside] = paths.map(path => flattenPath(path, '', TOLERANCE));
  return {
    item,
    display,
    contours,
    leadLines: beside.flat().filter(({ closed }) => !closed),
    areas: [contours, ...beside].flatMap((drawn, at) => {
      const pieces = toConvexPieces(drawn.flatMap(({ points, closed }) => (closed ? [points] : [])));
      return pieces.map(piece => ({ piece, margin: isCurved(paths[at]) ? TOLERANCE : 0 }));
    }),
    corners: paths.flatMap(path => flattenPath(path).flatMap(({ points }) => points)),
  };
}

/** Of each line, how much of it lies within which outlines. */
type Surroundings = ReadonlyMap<Contour, ReadonlyMap<Contour, number>>;

async function findSurroundings(drawings: readonly Drawing[]): Promise<Surroundings> {
  const lines = drawings.flatMap(({ contours }) => contours);
  const plan = await SheetPlan.of(lines);
  return new Map(lines.map((line, at) => [line, plan.around(at)]));
}

/** Whatever lies on a part goes with it. A line may reach beyond the part, if most of it doesn't. */
function joinContained(parts: readonly Drawing[][], surroundings: Surroundings): Drawing[][] {
  const linesOf = (part: readonly Drawing[]) => part.flatMap(({ contours }) => contours);
  const places = new Map(parts.flatMap((part, at) => linesOf(part).map(line => [line, at] as const)));
  const sets = new UnionFind(parts.length);
  parts.forEach((part, at) => {
    const grounds = linesOf(part).map(line =>
      [...surroundings.get(line)!].flatMap(([outline, share]) => (share > (line.closed ? 0.999 : 0.5) ? outline : [])),
    );
    for (const outline of intersection(...grounds)) sets.union(at, places.get(outline)!);
  });
  return Object.values(groupBy([...parts.keys()], at => sets.find(at))).map(joined => joined.flatMap(at => parts[at]));
}

function toPart(drawings: Drawing[], surroundings: Surroundings, areas: Areas): Part {
  const own = new Set(drawings.flatMap(({ contours }) => contours));
  const isCovered = (line: Contour) =>
    line.closed || [...surroundings.get(line)!].some(([outline, share]) => share === 1 && own.has(outline));
  const lines = [...[...own].filter(line => !isCovered(line)), ...drawings.flatMap(({ leadLines }) => leadLines)];
  const filled = drawings.flatMap(drawing => drawing.areas);
  // What lies on something else needs no room of its own.
  const size = areas.sizeOf(areas.of(filled.map(({ piece }) => ({ points: [...piece], closed: true }))));
  areas.free();
  const pieces = [...filled, ...lines.map(({ points }) => ({ piece: pieceAround(points), margin: 0 }))];
  return {
    drawings,
    pieces: pieces.map(({ piece }) => piece),
    margins: pieces.map(({ margin }) => margin),
    corners: drawings.flatMap(({ corners }) => corners),
    size,
  };
}

/** What has to be placed; nothing of what covers nothing. */
export async function readParts({ element, scatter, includeIsOne }: DrawnParts): Promise<Part[]> {
  const drawn = element.flatMap(({ id, displays }) => {
    const drawings = displays.map(display => readDrawing(id, display));
    return scatter ? drawings.map(drawing => [drawing]) : [drawings];
  });
  const surroundings = await findSurroundings(drawn.flat());
  const areas = new Areas(await loadClipper());
  const joined = includeIsOne ? joinContained(drawn, surroundings) : drawn;
  return joined.map(drawings => toPart(drawings, surroundings, areas)).filter(({ pieces }) => pieces.length);
}
