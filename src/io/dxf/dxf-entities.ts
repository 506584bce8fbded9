import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import type { DxfEntity } from './dxf-entity';
import { splineToCurves, throughPoints } from './spline-curves';

type Point = [x: number, y: number];

const FULL = Math.PI * 2;
/** Where an arc's ends nearly meet, its middle can't be told from them once they are rounded: it is written as two. */
const LARGEST_SWEEP = 0.8 * FULL;
const LARGEST_BULGE = Math.tan(LARGEST_SWEEP / 4);
/** As many decimals as are written. */
const SMALLEST_GAP = 1e-5;
const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

/** From the plane in which an entity was drawn to the page, as seen from above. Mostly a mirror, or nothing. */
export function extrusionOf(entity: DxfEntity): Matrix {
  const [nx, ny, nz] = [entity.number(210), entity.number(220), entity.number(230, 1)];
  const length = Math.hypot(nx, ny, nz) || 1;
  const [x, y, z] = [nx / length, ny / length, nz / length];
  if (!x && !y) return z < 0 ? new Matrix(-1, 0, 0, 1) : new Matrix();
  // The format's own rule for the axes of such a plane.
  const isSteep = Math.abs(x) < 1 / 64 && Math.abs(y) < 1 / 64;
  const ax = isSteep ? [z, 0, -x] : [-y, x, 0];
  const size = Math.hypot(...ax);
  const [a, b, c] = ax.map(value => value / size) as [number, number, number];
  return new Matrix(a, b, y * c - z * b, z * a - x * c);
}

// ---- pieces

/** A bulge is the tangent of a quarter of the arc's angle; it turns to the left when positive. */
function addBulged(path: PathData, [fromX, fromY]: Point, [x, y]: Point, bulge: number): void {
  const chord = Math.hypot(x - fromX, y - fromY);
  if (!bulge || !chord) path.lineTo(x, y);
  else if (Math.abs(bulge) > LARGEST_BULGE) {
    const middle: Point = [(fromX + x + bulge * (y - fromY)) / 2, (fromY + y - bulge * (x - fromX)) / 2];
    const half = Math.tan(Math.atan(bulge) / 2);
    addBulged(path, [fromX, fromY], middle, half);
    addBulged(path, middle, [x, y], half);
  } else {
    const radius = (chord * (1 + bulge * bulge)) / (4 * Math.abs(bulge));
    path.ellipticalArcTo(radius, radius, 0, Math.abs(bulge) > 1 ? 1 : 0, bulge > 0 ? 1 : 0, x, y);
  }
}

function addVertices(path: PathData, points: Point[], bulges: number[], isClosed: boolean): void {
  if (!points.length) return;
  path.moveTo(...points[0]);
  for (let i = 1; i < points.length; i++) addBulged(path, points[i - 1], points[i], bulges[i - 1] ?? 0);
  if (!isClosed || points.length < 2) return;
  const bulge = bulges[points.length - 1] ?? 0;
  if (bulge) addBulged(path, points.at(-1)!, points[0], bulge);
  path.closePath();
}

interface Ellipse {
  center: Point;
  /** From the centre to the end of the longer axis. */
  major: Point;
  ratio: number;
  /** Parameters; the arc runs upwards from the first one. */
  from: number;
  to: number;
  isMirrored?: boolean;
}

/** `isOpen`: a new contour begins here. */
function addEllipse(path: PathData, ellipse: Ellipse, isOpen = true): void {
  const { center, major, ratio, from, isMirrored = false } = ellipse;
  const [cx, cy] = center;
  const [mx, my] = major;
  const side = isMirrored ? -ratio : ratio;
  const at = (t: number): Point => [
    cx + Math.cos(t) * mx - Math.sin(t) * side * my,
    cy + Math.cos(t) * my + Math.sin(t) * side * mx,
  ];
  const longer = Math.hypot(mx, my);
  const rotation = (Math.atan2(my, mx) * 180) / Math.PI;
  let sweep = (((ellipse.to - from) % FULL) + FULL) % FULL;
  if (sweep < 1e-9) sweep = FULL;
  const isWhole = (FULL - sweep) * longer < SMALLEST_GAP;
  const arcTo = (t: number, isLarge: boolean) =>
    path.ellipticalArcTo(longer, longer * ratio, rotation, isLarge ? 1 : 0, isMirrored ? 0 : 1, ...at(t));
  if (isOpen) path.moveTo(...at(from));
  if (isWhole) {
    // An arc that ends where it begins would be none.
    arcTo(from + Math.PI, false);
    arcTo(from + FULL, false);
    path.closePath();
  } else if (sweep > LARGEST_SWEEP) {
    arcTo(from + sweep / 2, false);
    arcTo(from + sweep, false);
  } else arcTo(from + sweep, sweep > Math.PI);
}

function addSpline(path: PathData, spline: Parameters<typeof splineToCurves>[0], isOpen = true): boolean {
  const converted = splineToCurves(spline);
  if (!converted) return false;
  if (isOpen) path.moveTo(...converted.start);
  for (const curve of converted.curves)
    path.bezierCurveTo(...(curve as [number, number, number, number, number, number]));
  return true;
}

// ---- entities

type Draw = (path: PathData, entity: DxfEntity) => void;

const drawArc: Draw = (path, entity) => {
  const isCircle = entity.type === 'CIRCLE';
  addEllipse(path, {
    center: entity.points(10)[0] ?? [0, 0],
    major: [entity.number(40), 0],
    ratio: 1,
    from: isCircle ? 0 : toRadians(entity.number(50)),
    to: isCircle ? FULL : toRadians(entity.number(51)),
  });
};

const drawSolid: Draw = (path, entity) => {
  const corners = [10, 11, 12, 13].flatMap(code => entity.points(code).slice(0, 1));
  const [a, b, c, d = c] = corners;
  // The file gives the last two corners crosswise.
  if (a && b && c && d) addVertices(path, [a, b, d, c], [], true);
};

const DRAW: Record<string, Draw> = {
  LINE: (path, entity) => {
    const [from] = entity.points(10);
    const [to] = entity.points(11);
    if (!from || !to) return;
    path.moveTo(...from);
    path.lineTo(...to);
  },
  ARC: drawArc,
  CIRCLE: drawArc,
  SOLID: drawSolid,
  TRACE: drawSolid,
  ELLIPSE: (path, entity) =>
    addEllipse(path, {
      center: entity.points(10)[0] ?? [0, 0],
      major: entity.points(11)[0] ?? [0, 0],
      ratio: entity.number(40, 1),
      from: entity.number(41),
      to: entity.number(42, FULL),
      isMirrored: entity.number(230, 1) < 0,
    }),
  LWPOLYLINE: (path, entity) => {
    const points: Point[] = [];
    const bulges: number[] = [];
    for (let i = entity.start; i < entity.end; i++) {
      const code = entity.codeAt(i);
      if (code === 10) points.push([entity.numberAt(i), 0]);
      else if (code === 20 && points.length) points.at(-1)![1] = entity.numberAt(i);
      else if (code === 42 && points.length) bulges[points.length - 1] = entity.numberAt(i);
    }
    addVertices(path, points, bulges, (entity.number(70) & 1) !== 0);
  },
  POLYLINE: (path, entity) => {
    const flags = entity.number(70);
    // Nets of surfaces are no lines; frames of curves aren't seen.
    if (flags & (16 | 64)) return;
    const vertices = entity.parts.filter(part => !(part.number(70) & 16));
    const points = vertices.map(vertex => vertex.points(10)[0] ?? ([0, 0] as Point));
    addVertices(
      path,
      points,
      vertices.map(vertex => vertex.number(42)),
      (flags & 1) !== 0,
    );
  },
  SPLINE: (path, entity) => {
    const points = entity.points(10);
    const weights = entity.has(41) ? entity.numbers(41) : undefined;
    const isDrawn =
      points.length > 1 &&
      addSpline(path, { degree: entity.number(71, 3), knots: entity.numbers(40), points, weights });
    const through = entity.points(11);
    if (!isDrawn && through.length > 1) {
      path.moveTo(...through[0]);
      for (const curve of throughPoints(through))
        path.bezierCurveTo(...(curve as [number, number, number, number, number, number]));
    }
    if (path.commandCount && entity.number(70) & 1) path.closePath();
  },
  HATCH: (path, entity) => new HatchReader(entity, path).read(),
};

/** These are given in the world's coordinates, whatever their extrusion. */
const IN_WORLD = new Set(['LINE', 'ELLIPSE', 'SPLINE']);

export const isFilledEntity = ({ type }: DxfEntity) => ['HATCH', 'SOLID', 'TRACE'].includes(type);

/** A miscalculated value reads "1.#QNAN" or the like in the file. */
const hasPlaces = ({ commands }: PathData) => commands.every(({ values }) => values.every(Number.isFinite));

/** The entity's outline, arcs as arcs; nothing for what has none, or a point that is nowhere. */
export function drawEntity(entity: DxfEntity): PathData | undefined {
  const draw = Object.hasOwn(DRAW, entity.type) ? DRAW[entity.type] : undefined;
  if (!draw) return undefined;
  const path = new PathData({ unArc: false });
  // As records: for thousands of paths with a few commands each, that's much quicker.
  path.commands = [];
  draw(path, entity);
  if (!hasPlaces(path)) return undefined;
  const isFlat = IN_WORLD.has(entity.type) || (entity.type === 'POLYLINE' && (entity.number(70) & 8) !== 0);
  return isFlat || !entity.has(230) ? path : path.transform(extrusionOf(entity));
}

/** The boundaries of a hatch: their groups mean something only in their order. */
class HatchReader {
  #at: number;

  constructor(
    readonly entity: DxfEntity,
    readonly path: PathData,
  ) {
    this.#at = entity.start;
  }

  /** The next value of this code, skipping others; the place stays when there is none. */
  #take(code: number): number {
    const index = this.entity.find(code, this.#at);
    if (index < 0) return 0;
    this.#at = index + 1;
    return this.entity.numberAt(index);
  }

  #has(code: number): boolean {
    return this.entity.codeAt(this.#at) === code;
  }

  #point(code: number): Point {
    return [this.#take(code), this.#take(code + 10)];
  }

  /** So many of something. Damaged files may name any number: where nothing more is found, it ends. */
  #list<T>(count: number, read: (index: number) => T): T[] {
    const found: T[] = [];
    while (found.length < count) {
      const before = this.#at;
      const next = read(found.length);
      if (this.#at === before) break;
      found.push(next);
    }
    return found;
  }

  read(): void {
    this.#list(this.#take(91), () => {
      const isPolyline = (this.#take(92) & 2) !== 0;
      if (isPolyline) this.#readPolyline();
      else this.#readEdges();
    });
  }

  #readPolyline(): void {
    const hasBulges = this.#take(72) !== 0;
    const isClosed = this.#take(73) !== 0;
    const bulges: number[] = [];
    const points = this.#list(this.#take(93), () => {
      const point = this.#point(10);
      bulges.push(hasBulges && this.#has(42) ? this.#take(42) : 0);
      return point;
    });
    addVertices(this.path, points, bulges, isClosed || points.length > 2);
  }

  #readEdges(): void {
    const { path } = this;
    this.#list(this.#take(93), index => {
      const kind = this.#take(72);
      // The edges follow each other: only the first one begins a contour.
      const isFirst = index === 0;
      if (kind === 1) {
        const from = this.#point(10);
        if (isFirst) path.moveTo(...from);
        path.lineTo(...this.#point(11));
      } else if (kind === 2 || kind === 3) this.#readArc(kind === 3, isFirst);
      else if (kind === 4) this.#readSpline(isFirst);
    });
    const last = path.commands.at(-1);
    if (last && last.type !== 'Z') path.closePath();
  }

  #readArc(isEllipse: boolean, isFirst: boolean): void {
    const center = this.#point(10);
    const major: Point = isEllipse ? this.#point(11) : [this.#take(40), 0];
    const ratio = isEllipse ? this.#take(40) : 1;
    // Here, other than for ellipses by themselves, the file gives the directions in which the ends lie.
    const parameterOf = (angle: number) => (ratio === 1 ? angle : Math.atan2(Math.sin(angle) / ratio, Math.cos(angle)));
    const [from, to] = [this.#take(50), this.#take(51)].map(angle => parameterOf(toRadians(angle))) as [number, number];
    const isMirrored = this.#take(73) === 0;
    // Clockwise arcs count their angles the other way round.
    addEllipse(this.path, { center, major, ratio, from, to, isMirrored }, isFirst);
  }

  #readSpline(isFirst: boolean): void {
    const degree = this.#take(94);
    const isRational = this.#take(73) !== 0;
    const [knotCount, pointCount] = [this.#take(95), this.#take(96)];
    const knots = this.#list(knotCount, () => this.#take(40));
    const weights: number[] = [];
    const points = this.#list(pointCount, () => {
      const point = this.#point(10);
      if (isRational && this.#has(42)) weights.push(this.#take(42));
      return point;
    });
    addSpline(this.path, { degree, knots, points, weights: weights.length ? weights : undefined }, isFirst);
  }
}
