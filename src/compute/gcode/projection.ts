import type { CylinderDescription, SurfaceDescription, SurfacePoint } from '@/protocol/job-manifest';

/** In the units of the axes. */
export type Place = [number, number, number];

/** Where the head has to stand for a place of the drawing. */
export interface Projection {
  axes: 'XYZ' | 'XUZ';
  /** Settings that tell a viewer how to read the axes. */
  settings: object;
  /** Here the head passes over everything. */
  top: number;
  place(x: number, y: number): Place;
  /** Millimetres on the workpiece between two places of the head that lie close together. */
  distance(from: Place, to: Place): number;
}

/** The interval of a rising list that holds a value, and how far into it the value lies, from 0 to 1. */
const locate = (list: number[], value: number): [index: number, part: number] => {
  if (list.length < 2) return [0, 0];
  let [low, high] = [0, list.length - 1];
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (list[middle] <= value) low = middle;
    else high = middle;
  }
  const part = (value - list[low]) / (list[high] - list[low]);
  return [low, Math.min(1, Math.max(0, part))];
};

/** As the machine measures it: degrees count like millimetres. */
export const lengthOfMove = (from: Place, to: Place): number =>
  Math.hypot(to[0] - from[0], to[1] - from[1], to[2] - from[2]);

const rising = (values: number[]) => [...new Set(values)].sort((a, b) => a - b);

/** Heights between the measured points; beyond them the nearest edge goes on. */
const heightOf = (points: SurfacePoint[]): ((x: number, y: number) => number) => {
  if (points.length === 0) throw new Error('The surface has no measured points.');
  const [columns, rows] = [rising(points.map(point => point.x)), rising(points.map(point => point.y))];
  if (columns.length * rows.length === points.length) {
    const heights = new Map(points.map(({ x, y, z }) => [`${x} ${y}`, z]));
    const at = (column: number, row: number) =>
      heights.get(`${columns[Math.min(column, columns.length - 1)]} ${rows[Math.min(row, rows.length - 1)]}`)!;
    return (x, y) => {
      const [column, right] = locate(columns, x);
      const [row, down] = locate(rows, y);
      const upper = at(column, row) * (1 - right) + at(column + 1, row) * right;
      const lower = at(column, row + 1) * (1 - right) + at(column + 1, row + 1) * right;
      return upper * (1 - down) + lower * down;
    };
  }
  return (x, y) => {
    let [sum, weights] = [0, 0];
    for (const point of points) {
      const distance = (point.x - x) ** 2 + (point.y - y) ** 2;
      if (distance < 1e-9) return point.z;
      const weight = 1 / distance ** 2;
      sum += point.z * weight;
      weights += weight;
    }
    return sum / weights;
  };
};

export const overSurface = (surface: SurfaceDescription, highest = Infinity): Projection => {
  const points = Array.isArray(surface) ? surface : surface.points;
  const height = heightOf(points);
  const top = points.reduce((most, { z }) => Math.max(most, z), -Infinity);
  const place: Projection['place'] = (x, y) => [x, y, Math.min(highest, height(x, y))];
  return { axes: 'XYZ', settings: {}, top: Math.min(highest, top), place, distance: lengthOfMove };
};

/**
 * Around a body: the drawing's y becomes an angle in degrees. With the same arc lengths nothing is stretched where the
 * body is thinner; else a line along the axis stays at one angle.
 */
export const aroundCylinder = (
  { diameter, profile = [] }: CylinderDescription,
  highest = Infinity,
  useSameArc = false,
): Projection => {
  const points = [...profile].sort((a, b) => a.x - b.x);
  const places = points.map(point => point.x);
  const widest = points.length > 0 ? Math.max(...points.map(point => point.r)) : (diameter ?? 0) / 2;
  if (!(widest > 0) || points.some(point => !(point.r > 0))) throw new Error('The cylinder has no diameter.');
  const radius = (x: number) => {
    if (points.length < 2) return widest;
    const [index, part] = locate(places, x);
    return points[index].r * (1 - part) + points[index + 1].r * part;
  };
  const degrees = 180 / Math.PI;
  return {
    axes: 'XUZ',
    settings: { keys: ['x', 'u'], rm: Number((degrees / widest).toFixed(6)) },
    top: Math.min(highest, widest),
    place: (x, y) => {
      const own = radius(x);
      return [x, (y / (useSameArc ? own : widest)) * degrees, Math.min(highest, own)];
    },
    distance: (from, to) => {
      const turned = ((to[1] - from[1]) / degrees) * radius((from[0] + to[0]) / 2);
      return Math.hypot(to[0] - from[0], turned, radius(to[0]) - radius(from[0]));
    },
  };
};
