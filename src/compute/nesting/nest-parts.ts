import { readFile } from 'node:fs/promises';
import { sumBy, uniqBy } from 'lodash-es';
import { replaceFile } from '@/host/files/replace-file';
import { areaOf, type Piece } from './convex-pieces';
import { toConvexPieces } from './join-triangles';
import { QUARTERS, turnedShape, type Shape } from './turned-shape';
import { KnownShapes } from './known-shapes';
import { packParts } from './packing';
import type { Placing } from './placing';
import { FIT, readParts, type DrawnParts, type Part } from './read-parts';

export interface SmartComposingRequest extends DrawnParts {
  sheet: { w: number; h: number; regionsFile?: string };
  /** Parts may share their edges. */
  is_same_side?: boolean;
  spacing?: number;
  auto_rotate?: boolean;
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

/** In milliseconds. */
const LEAST_TIME = 500;
const TIME_FOR_EACH = 120;
const MOST_TIME = 5600;
const LONGEST_SEARCH = 10_000;

interface Sheet {
  width: number;
  height: number;
  /** Everything on it that isn't a region. */
  taken?: Piece[];
}

function sheetOf({ sheet }: SmartComposingRequest, { regions }: SheetRegions = { regions: [] }): Sheet {
  if (!regions.length) return { width: sheet.w, height: sheet.h };
  const contours = regions.flatMap(({ outline, holes = [] }) => [outline, ...holes].map(points => points.flat()));
  const most = (axis: number) => Math.max(...contours.flatMap(points => points.filter((_, i) => i % 2 === axis)));
  const [width, height] = [most(0), most(1)];
  const taken = toConvexPieces([[0, 0, width, 0, width, height, 0, height], ...contours]);
  return { width, height, taken };
}

/** A shape that a part takes when it is turned, by its place among all shapes. */
interface Turned extends Shape {
  place: number;
}

/** All ways to turn a part in which it fits on the sheet, each shape once. */
function turnPart(part: Part, { width, height }: Sheet, mayTurn: boolean, shapes: KnownShapes): Turned[] {
  const turned = (mayTurn ? QUARTERS : [QUARTERS[0]])
    .map((_, quarter) => turnedShape(part, quarter))
    .filter(shape => shape.width <= width + FIT && shape.height <= height + FIT);
  return uniqBy(
    turned.map(shape => ({ ...shape, place: shapes.add(shape) })),
    ({ place }) => place,
  );
}

function toPlacements({ drawings }: Part, turned: readonly Turned[], placing: Placing): SmartComposingPlacement[] {
  // Its own corner, not that of the copy whose shape it shares.
  const { quarter, x, y } = turned.find(({ place }) => place === placing.shape)!;
  const [cos, sin] = QUARTERS[quarter];
  const matrix = { a: cos, b: sin, c: -sin, d: cos, tx: placing.x - x, ty: placing.y - y };
  return drawings.map(({ item, display: { displayId, path, tangentLineData = [] } }) => ({
    id: item,
    displayId,
    matrix,
    path,
    tangentLineData: tangentLineData.map(({ id }) => ({ id })),
  }));
}

export async function nestParts(request: SmartComposingRequest, regions?: SheetRegions): Promise<NestingResult> {
  const parts = await readParts(request);
  const sheet = sheetOf(request, regions);
  const { width, height, taken = [] } = sheet;
  const shapes = new KnownShapes();
  const turned = parts.map(part => turnPart(part, sheet, request.auto_rotate === true, shapes));
  const total = sumBy(parts, ({ size }) => size);
  const free = width * height - sumBy(taken, areaOf);
  if (!parts.length || total > free + FIT * (width + height) || turned.some(({ length }) => !length))
    return [{ errorMode: true }];

  const fixed: Placing[] = [];
  if (taken.length) {
    const shape = turnedShape({ pieces: taken });
    fixed.push({ shape: shapes.add(shape), x: shape.x, y: shape.y });
  }
  shapes.findOpposites();
  const places = packParts({
    parts: parts.map(({ size }, at) => ({ area: size, shapes: turned[at].map(({ place }) => place) })),
    shapes: shapes.list,
    fixed,
    width,
    height,
    spacing: request.is_same_side ? 0 : (request.spacing ?? 0),
    time: Math.min(MOST_TIME, LEAST_TIME + TIME_FOR_EACH * parts.length),
    longest: LONGEST_SEARCH,
  });
  if (!places) return [{ errorMode: true }];
  const placements = parts.flatMap((part, at) => toPlacements(part, turned[at], places[at]));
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
