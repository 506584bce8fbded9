import { readFile } from 'node:fs/promises';
import { Bounds } from '@/geometry/bounds';
import { pointInOrOnPolygon } from '@/geometry/polylines';
import { replaceFile } from '@/host/files/replace-file';
import { flattenPath } from '../geometry/flatten-path';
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
/** Points of a line's segment that are looked at. */
const STEPS = 4;
const LEAST_TIME = 500;
const TIME_FOR_EACH = 120;
const MOST_TIME = 5600;
const LONGEST_SEARCH = 10_000;

interface Part extends Area {
  displays: (Display & { item: string })[];
  contours: number[][];
  /** Open lines, which enclose nothing. */
  lines: number[][];
  /** Around all of these. */
  box: Bounds;
  margins: number[];
  corners: number[];
  size: number;
}

/** All that lies between the points of a line, a hair's breadth wider. */
function pieceAround(line: readonly number[]): Piece {
  const points = Float64Array.from(line);
  const count = convexHull(points, points.length / 2);
  return sumOf([...points.subarray(0, 2 * count)], squareAround(FIT));
}

function boxOf(contours: readonly number[][]): Bounds {
  const box = new Bounds();
  for (const points of contours) for (let i = 0; i < points.length; i += 2) box.add(points[i], points[i + 1]);
  return box;
}

/** What a drawing covers. */
interface Filled {
  contours: number[][];
  pieces: Piece[];
}

/** The area of several drawings together: what lies on another one needs no room of its own. */
function sizeOfAll(drawings: readonly Filled[]): number {
  const known = drawings
    .map(({ contours, pieces }) => ({ contours, box: boxOf(contours), size: areaOfAll(pieces) }))
    .sort((one, other) => other.size - one.size);
  const liesOnAnother = ({ contours, box }: (typeof known)[0], index: number) =>
    known
      .slice(0, index)
      .some(
        other =>
          isWithin(box, other.box) &&
          other.contours.some(contour => contours.every(points => shareInside(contour, points) === 1)),
      );
  return known.reduce((sum, drawing, index) => (liesOnAnother(drawing, index) ? sum : sum + drawing.size), 0);
}

function readPart(item: string, displays: Display[]): Part {
  const flatten = ({ path = '' }: { path?: string }) => ({ path, contours: flattenPath(path, '', TOLERANCE) });
  const drawn = displays.map(flatten);
  const beside = displays.flatMap(({ tangentLineData = [] }) => tangentLineData.map(flatten));
  const pick = (paths: typeof drawn, wanted: boolean) =>
    paths.flatMap(({ contours }) => contours.flatMap(({ points, closed }) => (closed === wanted ? [points] : [])));
  const [contours, lines] = [pick(drawn, true), pick(drawn, false)];
  const filled = [...drawn, ...beside].map(path => {
    const own = pick([path], true);
    return { contours: own, pieces: toConvexPieces(own), margin: isCurved(path) ? TOLERANCE : 0 };
  });
  const areas = filled.flatMap(({ pieces, margin }) => pieces.map(piece => ({ piece, margin })));
  const outside = lines.filter(line => !contours.some(contour => shareInside(contour, line) === 1));
  const thin = [...outside, ...pick(beside, false)].map(line => ({ piece: pieceAround(line), margin: 0 }));
  return {
    displays: displays.map(display => ({ ...display, item })),
    contours,
    lines,
    box: boxOf([...contours, ...lines]),
    pieces: [...areas, ...thin].map(({ piece }) => piece),
    margins: [...areas, ...thin].map(({ margin }) => margin),
    corners: [...drawn, ...beside].flatMap(({ path }) => flattenPath(path).flatMap(({ points }) => points)),
    size: sizeOfAll(filled),
  };
}

/** Straight lines stand for curves, and may lie within them. */
const isCurved = ({ path }: { path: string }) => /[acqst]/i.test(path);

/** How much of a line a contour encloses, its own edge included. */
function shareInside(contour: readonly number[], line: readonly number[]): number {
  let [inside, count] = [0, 0];
  const look = (x: number, y: number) => {
    count++;
    if (pointInOrOnPolygon(contour, x, y, FIT)) inside++;
  };
  for (let i = 0; i + 3 < line.length; i += 2) {
    const [x1, y1, x2, y2] = line.slice(i, i + 4) as [number, number, number, number];
    for (let step = 0; step < STEPS; step++) look(x1 + ((x2 - x1) * step) / STEPS, y1 + ((y2 - y1) * step) / STEPS);
  }
  look(line.at(-2)!, line.at(-1)!);
  return inside / count;
}

const isWithin = (inner: Bounds, outer: Bounds) =>
  inner.minX >= outer.minX - FIT &&
  inner.minY >= outer.minY - FIT &&
  inner.maxX <= outer.maxX + FIT &&
  inner.maxY <= outer.maxY + FIT;

const meet = (one: Bounds, other: Bounds) =>
  one.minX <= other.maxX && other.minX <= one.maxX && one.minY <= other.maxY && other.minY <= one.maxY;

/** A contour lies in another with all its points, a line on a part with more than half of it: it may reach beyond. */
function liesOn(inner: Part, outer: Part): boolean {
  // What can't be seen lies nowhere.
  if (inner.contours.length + inner.lines.length === 0 || !meet(inner.box, outer.box)) return false;
  return outer.contours.some(
    contour =>
      inner.contours.every(points => shareInside(contour, points) === 1) &&
      inner.lines.every(line => shareInside(contour, line) > 0.5),
  );
}

/** The largest take in what lies on them. */
function joinContained(parts: Part[]): Part[] {
  const sizeOf = (part: Part) => Math.max(0, ...part.contours.map(points => Math.abs(areaOf(points))));
  const joined: Part[] = [];
  for (const part of [...parts].sort((one, other) => sizeOf(other) - sizeOf(one))) {
    const outer = joined.find(other => liesOn(part, other));
    if (!outer) joined.push({ ...part });
    else {
      outer.displays = [...outer.displays, ...part.displays];
      outer.pieces = [...outer.pieces, ...part.pieces];
      outer.margins = [...outer.margins, ...part.margins];
      outer.corners = [...outer.corners, ...part.corners];
    }
  }
  return joined;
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

export function nestParts(request: SmartComposingRequest, regions?: SheetRegions): NestingResult {
  const drawn = request.element.flatMap(({ id, displays }) =>
    request.scatter ? displays.map(display => readPart(id, [display])) : readPart(id, displays),
  );
  const parts = (request.includeIsOne ? joinContained(drawn) : drawn).filter(({ pieces }) => pieces.length);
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

  const placements = parts.flatMap(({ displays }, part): SmartComposingPlacement[] => {
    const place = places[part];
    // Its own corner, not that of the copy whose shape it shares.
    const { quarter, x, y } = choices[part].turned.find(({ index }) => index === place.shape)!;
    const [cos, sin] = QUARTERS[quarter];
    const matrix = { a: cos, b: sin, c: -sin, d: cos, tx: place.x - x, ty: place.y - y };
    return displays.map(({ item, displayId, path, tangentLineData = [] }) => ({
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
  await replaceFile(target, JSON.stringify(nestParts(request, regions)));
  return { code: 0 };
}
