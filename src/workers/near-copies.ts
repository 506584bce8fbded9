import { exactCurves } from '@/geometry/curve-settings';
import { PathData } from '@/geometry/path-data';
import type { LibraryPath } from '@/geometry/path-kit';
import type { PointLike } from '@/geometry/point';

/** Millimetres. From outlines that nearly coincide the path library makes wrong areas, or none. */
const NEAR = 0.2;

/** Whether two of the paths have the same place and size but for a hair's breadth. */
export function haveNearCopies(paths: readonly LibraryPath[]): boolean {
  const boxes = paths.map(path => path.getBounds()).sort((one, other) => one.fLeft - other.fLeft);
  const sides = ['fLeft', 'fTop', 'fRight', 'fBottom'] as const;
  return boxes.some((box, at) => {
    for (let next = at + 1; next < boxes.length && boxes[next].fLeft - box.fLeft < NEAR; next++)
      if (sides.every(side => Math.abs(boxes[next][side] - box[side]) < NEAR)) return true;
    return false;
  });
}

/** The outlines as short lines; where a path crosses itself, its fill rule has been carried out. */
function toPolygons(path: LibraryPath): PointLike[][] {
  const filled = path.copy();
  try {
    if (!filled.simplify()) throw new Error('The path could not be simplified');
    const polygons: PointLike[][] = [];
    new PathData()
      .fromLibraryCommands(filled.toCmds())
      .convertToLines(exactCurves())
      .forEachCommand(({ type, values }) => {
        if (type === 'M') polygons.push([]);
        if (values.length) polygons.at(-1)!.push({ x: values[0], y: values[1] });
      });
    return polygons;
  } finally {
    filled.delete();
  }
}

/** Of the area that can't be told from a rounded one. */
const EXACTNESS = 0.002;

/** The union as lines, unless `united` covers the same area. */
export async function checkUnion(paths: readonly LibraryPath[], united?: LibraryPath): Promise<string | undefined> {
  const { unitePolygons } = await import('./polygon-clipping');
  const { dPath, area } = await unitePolygons(paths.map(toPolygons));
  if (!united) return dPath;
  const found = await unitePolygons([toPolygons(united)]);
  return Math.abs(found.area - area) > EXACTNESS * area ? dPath : undefined;
}
