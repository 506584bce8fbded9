import { CONIC_VERB, getPathKit, PATH_VERB, type LibraryCommand, type LibraryEnum, type LibraryPath } from './path-kit';

interface Box {
  fLeft: number;
  fTop: number;
  fRight: number;
  fBottom: number;
}

interface Boxed {
  box: Box;
}

interface BoxedPath extends Boxed {
  path: LibraryPath;
}

interface Contour extends Boxed {
  commands: LibraryCommand[];
}

interface Piece extends BoxedPath {
  contours: readonly Contour[];
}

const checked = (path: LibraryPath | null): LibraryPath => {
  if (!path) throw new Error('The path could not be combined');
  return path;
};

/** Drops copies that lie exactly on each other: they change no union, but take the library minutes. */
function dropCopies(paths: readonly LibraryPath[]): BoxedPath[] {
  const byBox = new Map<string, LibraryPath[]>();
  const kept: BoxedPath[] = [];
  for (const path of paths) {
    const box = path.getBounds();
    const key = [box.fLeft, box.fTop, box.fRight, box.fBottom].join();
    const sameBox = byBox.get(key);
    if (sameBox?.some(other => other.equals(path))) continue;
    if (sameBox) sameBox.push(path);
    else byBox.set(key, [path]);
    kept.push({ path, box });
  }
  return kept;
}

/** Sorts things into groups whose boxes don't touch each other: a text falls apart into its letters. */
function separate<T extends Boxed>(items: readonly T[]): (readonly T[])[] {
  if (items.length < 2) return [items];
  for (const [start, end] of [
    ['fLeft', 'fRight'],
    ['fTop', 'fBottom'],
  ] as const) {
    const groups: T[][] = [];
    let farthest = -Infinity;
    for (const item of [...items].sort((one, other) => one.box[start] - other.box[start])) {
      if (item.box[start] <= farthest && groups.length) groups[groups.length - 1].push(item);
      else groups.push([item]);
      farthest = Math.max(farthest, item.box[end]);
    }
    if (groups.length > 1) return groups.flatMap(separate);
  }
  return [items];
}

/** Coordinates of a command, without a conic's weight. */
const pointsEnd = ([verb, ...values]: LibraryCommand) => (verb === CONIC_VERB ? 5 : values.length + 1);

function contoursOf(path: LibraryPath): Contour[] {
  const contours: Contour[] = [];
  for (const command of path.toCmds()) {
    if (command[0] === PATH_VERB.moveTo || !contours.length)
      contours.push({
        commands: [],
        box: { fLeft: Infinity, fTop: Infinity, fRight: -Infinity, fBottom: -Infinity },
      });
    const { commands, box } = contours[contours.length - 1];
    commands.push(command);
    for (let i = 1; i < pointsEnd(command); i += 2) {
      box.fLeft = Math.min(box.fLeft, command[i]);
      box.fRight = Math.max(box.fRight, command[i]);
      box.fTop = Math.min(box.fTop, command[i + 1]);
      box.fBottom = Math.max(box.fBottom, command[i + 1]);
    }
  }
  return contours;
}

/** The parts of a path that lie apart, as an earlier union leaves them; the path itself when it is all one. */
function splitApart({ path, box }: BoxedPath): Piece[] {
  const { FromCmds, FillType } = getPathKit();
  const islands = separate(contoursOf(path));
  if (islands.length < 2) return [{ path, box, contours: islands[0] }];
  const fillType = path.getFillTypeString() === 'evenodd' ? FillType.EVENODD : FillType.WINDING;
  return islands.map(contours => {
    const part = FromCmds(contours.flatMap(({ commands }) => commands));
    part.setFillType(fillType);
    return { path: part, box: part.getBounds(), contours };
  });
}

/** Whether there is one outline that always turns the same way; curves count by their control points. */
function turnsOneWay({ contours }: Piece): boolean {
  if (contours.length > 1) return false;
  const points: [number, number][] = [];
  for (const command of contours[0]?.commands ?? [])
    for (let i = 1; i < pointsEnd(command); i += 2) points.push([command[i], command[i + 1]]);
  let direction = 0;
  let [x0, y0] = points.at(-2) ?? [0, 0];
  let [x1, y1] = points.at(-1) ?? [0, 0];
  for (const [x2, y2] of points) {
    const turn = Math.sign((x1 - x0) * (y2 - y1) - (y1 - y0) * (x2 - x1));
    if (turn && direction && turn !== direction) return false;
    direction ||= turn;
    [x0, y0, x1, y1] = [x1, y1, x2, y2];
  }
  return true;
}

function simplified(path: LibraryPath): LibraryPath {
  const copy = path.copy();
  if (copy.simplify()) return copy;
  copy.delete();
  throw new Error('The path could not be simplified');
}

/** The library unites any number of convex paths at once, but others one after the other: halves are much quicker. */
function unite(paths: readonly LibraryPath[], areConvex: boolean): LibraryPath {
  const { PathOp, SkOpBuilder } = getPathKit();
  if (paths.length === 1) return simplified(paths[0]);
  if (areConvex) {
    const builder = new SkOpBuilder();
    try {
      for (const path of paths) builder.add(path, PathOp.UNION);
      return checked(builder.make());
    } finally {
      builder.delete();
    }
  }
  const result = unite(paths.slice(0, paths.length >> 1), false);
  let rest: LibraryPath | undefined;
  try {
    rest = unite(paths.slice(paths.length >> 1), false);
    checked(result.op(rest, PathOp.UNION));
    return result;
  } catch (error) {
    result.delete();
    throw error;
  } finally {
    rest?.delete();
  }
}

/** Only what touches is really united; the rest is put side by side. */
function uniteAll(paths: readonly LibraryPath[]): LibraryPath {
  const made: LibraryPath[] = [];
  const union = getPathKit().NewPath();
  try {
    const pieces = dropCopies(paths).flatMap(whole => {
      const parts = splitApart(whole);
      if (parts.length > 1) made.push(...parts.map(({ path }) => path));
      return parts;
    });
    union.setFillType(getPathKit().FillType.EVENODD);
    for (const group of separate(pieces)) {
      const part = unite(
        group.map(({ path }) => path),
        group.every(turnsOneWay),
      );
      union.addPath(part);
      part.delete();
    }
    return union;
  } catch (error) {
    union.delete();
    throw error;
  } finally {
    for (const path of made) path.delete();
  }
}

/** Combines library paths into a new one, which the caller owns as it owns the paths given. */
export async function foldPathOperation(
  paths: readonly LibraryPath[],
  op: LibraryEnum = getPathKit().PathOp.UNION,
): Promise<LibraryPath> {
  const { PathOp, NewPath } = getPathKit();
  if (!paths.length) return NewPath();
  if (op === PathOp.UNION && paths.length > 2) return uniteAll(paths);
  const result = paths[0].copy();
  try {
    for (const path of paths.slice(1)) checked(result.op(path, op));
    return result;
  } catch (error) {
    result.delete();
    throw error;
  }
}
