/// <reference path="../../geometry/clipper2-wasm.d.ts" />
import type { Contour } from './flatten-path';

/** Offsets are computed to so many decimals of a millimetre. */
export const DECIMALS = 4;
export const ARC_TOLERANCE = 0.005;

const load = async () => {
  const { default: loaded } = await import('clipper2-wasm/dist/umd/clipper2z.js');
  const factory = 'default' in loaded ? (loaded.default as typeof loaded) : loaded;
  return factory();
};
export type Clipper = Awaited<ReturnType<typeof load>>;

let clipper: ReturnType<typeof load> | undefined;
/** Loaded on first use: most jobs need no offsets. */
export const loadClipper = () => (clipper ??= load());

export const readPaths = (paths: ReturnType<Clipper['InflatePathsD']>): Contour[] =>
  Array.from({ length: paths.size() }, (_, index) => {
    const path = paths.get(index);
    const values = path.view();
    const points: number[] = [];
    for (let at = 0; at < values.length; at += 3) points.push(values[at], values[at + 1]);
    path.delete();
    return { points, closed: true };
  });

/** What lines cover when they are drawn with a pen: its outer borders, and the holes that they leave. */
export const penOutlines = (clipper: Clipper, lines: Contour[], width: number): Contour[] => {
  const paths = new clipper.PathsD();
  for (const { points } of lines) {
    const path = clipper.MakePathD(points);
    paths.push_back(path);
    path.delete();
  }
  const { Square } = clipper.EndType;
  const drawn = clipper.InflatePathsD(paths, width / 2, clipper.JoinType.Square, Square, 2, DECIMALS, ARC_TOLERANCE);
  const contours = readPaths(drawn);
  [paths, drawn].forEach(object => object.delete());
  return contours;
};

/** Areas in one, moved inwards and drawn with few corners: outlines, and holes that turn the other way. */
export const shrinkArea = (clipper: Clipper, areas: readonly number[][], distance: number): number[][] => {
  const paths = new clipper.PathsD();
  for (const points of areas) {
    const path = clipper.MakePathD(points);
    paths.push_back(path);
    path.delete();
  }
  const joined = clipper.UnionSelfD(paths, clipper.FillRule.NonZero, DECIMALS);
  const { Miter } = clipper.JoinType;
  const shrunk = clipper.InflatePathsD(joined, -distance, Miter, clipper.EndType.Polygon, 2, DECIMALS, ARC_TOLERANCE);
  const simple = clipper.SimplifyPathsD(shrunk, distance / 2, true);
  const contours = readPaths(simple).map(({ points }) => points);
  [paths, joined, shrunk, simple].forEach(object => object.delete());
  return contours;
};
