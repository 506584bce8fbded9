import { Matrix } from '@/geometry/matrix';
import { measureCommands } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import { getPathKit, type LibraryPath, type PathFillRule } from '@/geometry/path-kit';
import { signedPolygonArea } from '@/geometry/points-and-rects';
import type { Rectangle } from '@/geometry/rectangle';
import { windingCommands } from '@/geometry/winding';

type Operation = 'UNION' | 'INTERSECT' | 'DIFFERENCE';

/** How paths are given to the library, which takes points for one that lie closer than a part of its numbers. */
interface Pose {
  size: number;
  /** In radians. */
  turn: number;
}

const USUAL: Pose = { size: 4096, turn: 0 };
const OTHERS: Pose[] = [3400, 2823, 9000]
  .map(size => ({ size, turn: 0 }))
  .concat([2, 4].map(turn => ({ ...USUAL, turn })));

export const boxOf = (path: PathData): Rectangle =>
  measureCommands(visit => path.forEachCommand(visit), { isTight: true }).getRectangle();

type Run = (paths: LibraryPath[], library: ReturnType<typeof getPathKit>) => LibraryPath | null;

/** Works on the paths in a size that suits the library, whatever the drawing's units. */
function withLibrary(paths: readonly PathData[], run: Run, { size, turn } = USUAL): PathData {
  const library = getPathKit();
  const extents = paths.map(boxOf).map(({ x, y, width, height }) => Math.max(Math.abs(x), Math.abs(y), width, height));
  const scale = size / (Math.max(...extents) || 1);
  const enlarge = new Matrix().scale(scale, scale).rotate(turn);
  const own = paths.map(path => library.FromCmds(path.clone().transform(enlarge).toLibraryCommands()));
  try {
    const result = run(own, library);
    return result ? PathData.fromCommands(windingCommands(result)).transform(enlarge.invert()) : new PathData();
  } finally {
    for (const path of own) path.delete();
  }
}

/** Now and then the library loses a contour and says nothing. In another size, or turned, it may do better. */
function untilSound(work: (pose: Pose) => PathData, isSound: (result: PathData, pose: Pose) => boolean): PathData {
  const first = work(USUAL);
  if (isSound(first, USUAL)) return first;
  for (const pose of OTHERS) {
    const result = work(pose);
    if (isSound(result, pose)) return result;
  }
  return first;
}

const isNear = (one: number, other: number, whole: number) => Math.abs(one - other) <= 2e-3 * whole;

/** The area that a path fills, without contours that overlap. */
export function areaOf(path: PathData, fillRule: PathFillRule | string): PathData {
  const box = boxOf(path);
  const simplify: Run = ([one], { FillType }) => {
    one.setFillType(fillRule === 'evenodd' ? FillType.EVENODD : FillType.WINDING);
    return one.simplify();
  };
  return untilSound(
    pose => withLibrary([path], simplify, pose),
    result => {
      const { width, height } = boxOf(result);
      return isNear(width, box.width, box.width) && isNear(height, box.height, box.height);
    },
  );
}

/** How much of the page an area without overlapping contours takes. */
export const sizeOf = (path: PathData) =>
  Math.abs(
    [...path.iterateContoursAsPathData()].reduce((sum, contour) => sum + signedPolygonArea(contour.getPoints()), 0),
  );

function isWithin({ left, top, right, bottom }: Rectangle, around: Rectangle): boolean {
  const hair = 2e-3 * Math.max(around.width, around.height);
  return (
    left >= around.left - hair &&
    top >= around.top - hair &&
    right <= around.right + hair &&
    bottom <= around.bottom + hair
  );
}

/** Of areas whose contours don't overlap. */
export function combineAreas(one: PathData, other: PathData, operation: Operation): PathData {
  const combine = (name: Operation, pose?: Pose) =>
    withLibrary([one, other], ([first, second], { PathOp }) => first.op(second, PathOp[name]), pose);
  if (operation === 'UNION') return combine(operation);
  const whole = sizeOf(one);
  const around = boxOf(other);
  return untilSound(
    pose => combine(operation, pose),
    (result, pose) => {
      const rest = combine(operation === 'INTERSECT' ? 'DIFFERENCE' : 'INTERSECT', pose);
      const shared = operation === 'INTERSECT' ? result : rest;
      const isInside = !shared.commandCount || isWithin(boxOf(shared), around);
      return isInside && isNear(sizeOf(result) + sizeOf(rest), whole, whole);
    },
  );
}

export function rectangleArea({ x, y, width, height }: Pick<Rectangle, 'x' | 'y' | 'width' | 'height'>): PathData {
  const path = new PathData();
  path.rect(x, y, width, height);
  return path;
}
