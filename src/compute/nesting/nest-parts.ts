import { readFile } from 'node:fs/promises';
import { groupBy, intersection } from 'lodash-es';
import { UnionFind } from '@/geometry/union-find';
import { replaceFile } from '@/host/files/replace-file';
import { Areas } from '../geometry/areas';
import { loadClipper } from '../geometry/clipper';
import { flattenPath, type Contour } from '../geometry/flatten-path';
import { SheetPlan } from '../geometry/sheet-plan';
import { convexHull } from '../measure/convex-hull';
import {
  areaOf,
  QUARTERS,
  squareAround,
  sumOf,
  toConvexPieces,
  turnedShape,
  type Area,
  type Piece,
  type Shape,
} from './convex-pieces';
import { packParts, type Placing } from './packing';

interface Display {
  displayId: string;
  /** In millimetres of the canvas. */
  path: string;
  /** Cut beside the outline, and in nobody's way either. */
  tangentLineData?: { id: string; path?: string }[];
}

export interface SmartComposingRequest {
  element: { id: string; displays: Display[] }[];
  sheet: { w: number; h: number; regionsFile?: string };
  /** Parts may share their edges. */
  is_same_side?: boolean;
  spacing?: number;
  /** Members of groups are placed one by one. */
  scatter?: boolean;
  auto_rotate?: boolean;
  /** What lies inside another part goes with it. */
  includeIsOne?: boolean;
}

type PointPair = [x: number, y: number];
/** What may be used of a sheet, in millimetres. */
export interface SheetRegions {
  regions: { outline: PointPair[]; holes?: PointPair[][] }[];
}

export interface SmartComposingPlacement {
  id: string;
  displayId: string;
  matrix: { a: number; b: number; c: number; d: number; tx: number; ty: number };
  path: string;
  tangentLineData: { id: string }[];
  ratio?: number;
}
export type NestingResult = SmartComposingPlacement[] | [{ errorMode: true }];

/** Of curves, in millimetres. */
const TOLERANCE = 0.05;
/** Lengths that differ by less are the same. */
const FIT = 1e-3;
const LEAST_TIME = 500;
const TIME_FOR_EACH = 120;
const MOST_TIME = 5600;
const LONGEST_SEARCH = 10_000;

/** An element with its lead lines. */
interface Drawing {
  item: string;
  display: Display;
  contours: Contour[];
  leadLines: Contour[];
  areas: { piece: Piece; margin: number }[];
  corners: number[];
}

interface Part extends Area {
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

const areaOfAll = (pieces: readonly Piece[]) => pieces.reduce((sum, piece) => sum + areaOf(piece), 0);

/** Everything on the sheet that isn't a region, as one shape that stays where it is. */
function outsideOf({ regions }: SheetRegions): { width: number; height: number; pieces: Piece[] } {
  const contours = regions.flatMap(({ outline, holes = [] }) => [outline, ...holes].map(points => points.flat()));
  const most = (axis: number) => Math.max(...contours.flatMap(points => points.filter((_, i) => i % 2 === axis)));
  const [width, height] = [most(0), most(1)];
  return { width, height, pieces: toConvexPieces([[0, 0, width, 0, width, height, 0, height], ...contours]) };
}

const turnedByHalf = ({ pieces, width, height }: Shape) =>
  pieces.map(piece => piece.map((value, i) => (i % 2 ? height : width) - value));

/** A convex piece is known by its corners, whichever comes first. */
const keyOf = ({ pieces }: Pick<Shape, 'pieces'>) =>
  pieces
    .map(piece => {
      const corners: string[] = [];
      for (let i = 0; i < piece.length; i += 2) corners.push(`${piece[i].toFixed(2)} ${piece[i + 1].toFixed(2)}`);
      return corners.sort().join();
    })
    .sort()
    .join(';');

/** Copies share their shape, and a square needs no turning: what is worked out for one holds for all. */
function collectShapes() {
  const shapes: Shape[] = [];
  const known = new Map<string, number>();
  const add = (shape: Shape): number => {
    const key = keyOf(shape);
    const index = known.get(key) ?? shapes.push(shape) - 1;
    known.set(key, index);
    return index;
  };
  /** Once all are known. */
  const pair = () => {
    for (const shape of shapes) shape.opposite = known.get(keyOf({ pieces: turnedByHalf(shape) }));
  };
  return { shapes, add, pair };
}

export async function nestParts(request: SmartComposingRequest, regions?: SheetRegions): Promise<NestingResult> {
  const drawn = request.element.flatMap(({ id, displays }) => {
    const drawings = displays.map(display => readDrawing(id, display));
    return request.scatter ? drawings.map(drawing => [drawing]) : [drawings];
  });
  const surroundings = await findSurroundings(drawn.flat());
  const areas = new Areas(await loadClipper());
  const parts = (request.includeIsOne ? joinContained(drawn, surroundings) : drawn)
    .map(drawings => toPart(drawings, surroundings, areas))
    .filter(({ pieces }) => pieces.length);
  if (!parts.length) return [{ errorMode: true }];

  const outside = regions?.regions.length ? outsideOf(regions) : undefined;
  const { width, height } = outside ?? { width: request.sheet.w, height: request.sheet.h };
  const { shapes, add, pair } = collectShapes();
  const total = parts.reduce((sum, { size }) => sum + size, 0);
  const free = width * height - (outside ? areaOfAll(outside.pieces) : 0);
  const choices = parts.map(part => ({
    area: part.size,
    turned: (request.auto_rotate ? QUARTERS : [QUARTERS[0]])
      .map((_, quarter) => turnedShape(part, quarter))
      .filter(shape => shape.width <= width + FIT && shape.height <= height + FIT)
      .map(shape => ({ ...shape, index: add(shape) }))
      .filter(({ index }, at, all) => all.findIndex(other => other.index === index) === at),
  }));
  if (total > free + FIT * (width + height) || choices.some(({ turned }) => !turned.length))
    return [{ errorMode: true }];

  const fixed: Placing[] = [];
  if (outside?.pieces.length) {
    const shape = turnedShape(outside);
    fixed.push({ shape: add(shape), x: shape.x, y: shape.y });
  }
  pair();
  const places = packParts({
    parts: choices.map(({ area, turned }) => ({ area, shapes: turned.map(({ index }) => index) })),
    shapes,
    fixed,
    width,
    height,
    spacing: request.is_same_side ? 0 : (request.spacing ?? 0),
    time: Math.min(MOST_TIME, LEAST_TIME + TIME_FOR_EACH * parts.length),
    longest: LONGEST_SEARCH,
  });
  if (!places) return [{ errorMode: true }];

  const placements = parts.flatMap(({ drawings }, part): SmartComposingPlacement[] => {
    const place = places[part];
    // Its own corner, not that of the copy whose shape it shares.
    const { quarter, x, y } = choices[part].turned.find(({ index }) => index === place.shape)!;
    const [cos, sin] = QUARTERS[quarter];
    const matrix = { a: cos, b: sin, c: -sin, d: cos, tx: place.x - x, ty: place.y - y };
    return drawings.map(({ item, display: { displayId, path, tangentLineData = [] } }) => ({
      id: item,
      displayId,
      matrix,
      path,
      tangentLineData: tangentLineData.map(({ id }) => ({ id })),
    }));
  });
  placements[0].ratio = total / free;
  return placements;
}

/** From one file into another; 0 for success. */
export async function nestFile(source: string, target: string): Promise<{ code: number }> {
  const request = JSON.parse(await readFile(source, 'utf8')) as SmartComposingRequest;
  const { regionsFile } = request.sheet;
  const regions = regionsFile ? (JSON.parse(await readFile(regionsFile, 'utf8')) as SheetRegions) : undefined;
  await replaceFile(target, JSON.stringify(await nestParts(request, regions)));
  return { code: 0 };
}
