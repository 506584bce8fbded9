import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import type { DxfEntity } from './dxf-entity';
import { HatchReader } from './hatch-reader';
import { addCurves, addEllipse, addSpline, addVertices, FULL_TURN, type Point, toRadians } from './path-pieces';
import { throughPoints } from './spline-curves';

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

type Draw = (path: PathData, entity: DxfEntity) => void;

const drawArc: Draw = (path, entity) => {
  const isCircle = entity.type === 'CIRCLE';
  addEllipse(path, {
    center: entity.points(10)[0] ?? [0, 0],
    major: [entity.number(40), 0],
    ratio: 1,
    from: isCircle ? 0 : toRadians(entity.number(50)),
    to: isCircle ? FULL_TURN : toRadians(entity.number(51)),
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
      to: entity.number(42, FULL_TURN),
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
      addCurves(path, throughPoints(through));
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
