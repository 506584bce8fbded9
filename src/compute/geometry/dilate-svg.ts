/// <reference path="./clipper2-wasm.d.ts" />
import type { Contour } from './flatten-path';
import { findContainers } from './nesting';
import { readSvg } from './read-svg';
import { replaceAttributes } from './scan-svg';
import { changeShape, toOwnCoordinates } from './write-shape';

const DECIMALS = 4;
const ARC_TOLERANCE = 0.005;

/** Loaded on first use: most jobs need no offsets. */
const loadClipper = async () => {
  const { default: loaded } = await import('clipper2-wasm/dist/umd/clipper2z.js');
  const factory = 'default' in loaded ? (loaded.default as typeof loaded) : loaded;
  return factory();
};
type Clipper = Awaited<ReturnType<typeof loadClipper>>;

const offsetContour = (clipper: Clipper, { points }: Contour, distance: number): Contour[] => {
  const path = clipper.MakePathD(points);
  const paths = new clipper.PathsD();
  paths.push_back(path);
  // One direction for all, and no loops, or the offset would turn inside out.
  const simple = clipper.UnionSelfD(paths, clipper.FillRule.NonZero, DECIMALS);
  const { Round } = clipper.JoinType;
  const moved = clipper.InflatePathsD(simple, distance, Round, clipper.EndType.Polygon, 2, DECIMALS, ARC_TOLERANCE);
  const contours = Array.from({ length: moved.size() }, (_, index) => {
    const result = moved.get(index);
    const values = result.view();
    const flat: number[] = [];
    for (let at = 0; at < values.length; at += 3) flat.push(values[at]!, values[at + 1]!);
    result.delete();
    return { points: flat, closed: true };
  });
  [path, paths, simple, moved].forEach(object => object.delete());
  return contours;
};

const writePath = (contours: Contour[]): string =>
  contours
    .map(({ points, closed }) => {
      const pairs: string[] = [];
      for (let at = 0; at < points.length; at += 2) pairs.push(`${points[at]} ${points[at + 1]}`);
      return `M${pairs.join('L')}${closed ? 'Z' : ''}`;
    })
    .join('');

/**
 * Moves the outlines of a drawing by half the width of the cut: parts grow, holes in them shrink, so that both come out
 * in the size that was drawn. Open lines stay.
 */
export const dilateSvg = async (svg: string, distance: number): Promise<string> => {
  if (!distance) return svg;
  const shapes = readSvg(svg);
  const all = shapes.flatMap(shape => shape.contours);
  const containers = findContainers(all);
  const clipper = await loadClipper();
  const depths = new Map(all.map((contour, index) => [contour, containers[index]!.length]));
  const changes = shapes.flatMap(shape => {
    const moved = shape.contours.flatMap(contour => {
      if (!contour.closed) return [contour];
      return offsetContour(clipper, contour, depths.get(contour)! % 2 ? -distance : distance);
    });
    return changeShape(shape, toOwnCoordinates(writePath(moved), shape.transform, DECIMALS));
  });
  return replaceAttributes(svg, changes);
};
