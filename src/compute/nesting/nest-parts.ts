import { readFile } from 'node:fs/promises';
import { pointInOrOnPolygon } from '@/geometry/polylines';
import { replaceFile } from '@/host/files/replace-file';
import { flattenPath } from '../geometry/flatten-path';
import { areaOf, QUARTERS, toConvexPieces, turnedShape, type Piece, type Shape } from './convex-pieces';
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

/** Of curves, in millimetres; parts keep twice as much between them. */
const TOLERANCE = 0.05;
const LEAST_TIME = 500;
const TIME_FOR_EACH = 120;
const MOST_TIME = 5600;
const LONGEST_SEARCH = 10_000;

interface Part {
  displays: (Display & { item: string })[];
  contours: number[][];
  pieces: Piece[];
}

function readPart(item: string, displays: Display[]): Part {
  const flatten = (path = '') => flattenPath(path, '', TOLERANCE).map(({ points }) => points);
  const drawn = displays.map(({ path }) => flatten(path));
  const beside = displays.flatMap(({ tangentLineData = [] }) => tangentLineData.map(({ path }) => flatten(path)));
  return {
    displays: displays.map(display => ({ ...display, item })),
    contours: drawn.flat(),
    pieces: [...drawn, ...beside].flatMap(toConvexPieces),
  };
}

function isInside(inner: Part, outer: Part): boolean {
  return outer.contours.some(contour =>
    inner.contours.every(points => {
      for (let i = 0; i < points.length; i += 2)
        if (!pointInOrOnPolygon(contour, points[i]!, points[i + 1]!)) return false;
      return true;
    }),
  );
}

/** The largest take in what lies inside them. */
function joinContained(parts: Part[]): Part[] {
  const sizeOf = (part: Part) => Math.max(...part.contours.map(points => Math.abs(areaOf(points))));
  const joined: Part[] = [];
  for (const part of [...parts].sort((one, other) => sizeOf(other) - sizeOf(one))) {
    const outer = joined.find(other => isInside(part, other));
    if (!outer) joined.push({ ...part });
    else {
      outer.displays = [...outer.displays, ...part.displays];
      outer.pieces = [...outer.pieces, ...part.pieces];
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

/** A convex piece is known by its corners, whichever comes first. */
const keyOf = ({ pieces }: Shape) =>
  pieces
    .map(piece => {
      const corners: string[] = [];
      for (let i = 0; i < piece.length; i += 2) corners.push(`${piece[i]!.toFixed(2)} ${piece[i + 1]!.toFixed(2)}`);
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
    for (const shape of shapes) shape.opposite = known.get(keyOf(turnedShape(shape.pieces, 2)));
  };
  return { shapes, add, pair };
}

export function nestParts(request: SmartComposingRequest, regions?: SheetRegions): NestingResult {
  const groups = request.element.flatMap(({ id, displays }) =>
    request.scatter ? displays.map(display => readPart(id, [display])) : readPart(id, displays),
  );
  const drawn = groups.filter(({ pieces }) => pieces.length);
  const parts = request.includeIsOne ? joinContained(drawn) : drawn;
  if (!parts.length) return [{ errorMode: true }];

  const outside = regions?.regions.length ? outsideOf(regions) : undefined;
  const { width, height } = outside ?? { width: request.sheet.w, height: request.sheet.h };
  const { shapes, add, pair } = collectShapes();
  const areas = parts.map(({ pieces }) => areaOfAll(pieces));
  const total = areas.reduce((sum, area) => sum + area, 0);
  const free = width * height - (outside ? areaOfAll(outside.pieces) : 0);
  const choices = parts.map(({ pieces }, part) => ({
    area: areas[part]!,
    turned: (request.auto_rotate ? QUARTERS : [QUARTERS[0]])
      .map((_, quarter) => turnedShape(pieces, quarter))
      .filter(shape => shape.width <= width && shape.height <= height)
      .map(shape => ({ ...shape, index: add(shape) }))
      .filter(({ index }, at, all) => all.findIndex(other => other.index === index) === at),
  }));
  if (total > free || choices.some(({ turned }) => !turned.length)) return [{ errorMode: true }];

  const fixed: Placing[] = [];
  if (outside?.pieces.length) {
    const shape = turnedShape(outside.pieces);
    fixed.push({ shape: add(shape), x: shape.x, y: shape.y });
  }
  pair();
  const places = packParts({
    parts: choices.map(({ area, turned }) => ({ area, shapes: turned.map(({ index }) => index) })),
    shapes,
    fixed,
    width,
    height,
    spacing: (request.is_same_side ? 0 : (request.spacing ?? 0)) + 2 * TOLERANCE,
    time: Math.min(MOST_TIME, LEAST_TIME + TIME_FOR_EACH * parts.length),
    longest: LONGEST_SEARCH,
  });
  if (!places) return [{ errorMode: true }];

  const placements = parts.flatMap(({ displays }, part): SmartComposingPlacement[] => {
    const place = places[part]!;
    // Its own corner, not that of the copy whose shape it shares.
    const { quarter, x, y } = choices[part]!.turned.find(({ index }) => index === place.shape)!;
    const [cos, sin] = QUARTERS[quarter]!;
    const matrix = { a: cos, b: sin, c: -sin, d: cos, tx: place.x - x, ty: place.y - y };
    return displays.map(({ item, displayId, path, tangentLineData = [] }) => ({
      id: item,
      displayId,
      matrix,
      path,
      tangentLineData: tangentLineData.map(({ id }) => ({ id })),
    }));
  });
  placements[0]!.ratio = total / free;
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
