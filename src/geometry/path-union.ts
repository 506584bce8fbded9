import { contoursOf, separate, type Boxed } from './islands';
import { PATH_VERB, type LibraryCommand } from './library-commands';
import { checked, getPathKit, type LibraryEnum, type LibraryPath } from './path-kit';

type PathReader = (path: LibraryPath) => readonly LibraryCommand[];

interface BoxedPath extends Boxed {
  path: LibraryPath;
}

/** Millimetres: no tool cuts finer. */
const NEARLY_SAME = 0.01;

function isNearCopy(one: LibraryPath, other: LibraryPath): boolean {
  if (one.equals(other)) return true;
  if (one.getFillTypeString() !== other.getFillTypeString()) return false;
  const [a, b] = [one.toCmds(), other.toCmds()];
  return (
    a.length === b.length &&
    a.every(
      ([verb, ...values], i) =>
        verb === b[i][0] && values.every((value, k) => Math.abs(value - b[i][k + 1]) < NEARLY_SAME),
    )
  );
}

/**
 * Drops copies that lie on each other, exactly or nearly: they change no union, but take the library minutes, and from
 * outlines that nearly coincide it makes wrong areas.
 */
function dropCopies(paths: readonly LibraryPath[]): BoxedPath[] {
  const byLeft = new Map<number, BoxedPath[]>();
  const kept: BoxedPath[] = [];
  for (const path of paths) {
    const box = path.getBounds();
    const cell = Math.round(box.fLeft / NEARLY_SAME);
    const near = [cell - 1, cell, cell + 1].flatMap(key => byLeft.get(key) ?? []);
    const isNear = (side: 'fLeft' | 'fTop' | 'fRight' | 'fBottom', other: BoxedPath) =>
      Math.abs(other.box[side] - box[side]) < NEARLY_SAME;
    const isCopy = near.some(
      other =>
        isNear('fTop', other) && isNear('fRight', other) && isNear('fBottom', other) && isNearCopy(other.path, path),
    );
    if (isCopy) continue;
    const entry = { path, box };
    byLeft.set(cell, [...(byLeft.get(cell) ?? []), entry]);
    kept.push(entry);
  }
  return kept;
}

/** The parts of a path that lie apart, as an earlier union leaves them; the path itself when it is all one. */
function splitApart(whole: BoxedPath): BoxedPath[] {
  const { FromCmds, FillType } = getPathKit();
  const islands = separate(contoursOf(whole.path.toCmds()));
  if (islands.length < 2) return [whole];
  const fillType = whole.path.getFillTypeString() === 'evenodd' ? FillType.EVENODD : FillType.WINDING;
  return islands.map(contours => {
    const path = FromCmds(contours.flatMap(({ commands }) => commands));
    path.setFillType(fillType);
    return { path, box: path.getBounds() };
  });
}

/** Whether there is one outline that always turns the same way; curves count by their control points. */
function turnsOneWay(commands: readonly LibraryCommand[]): boolean {
  const [[, startX, startY] = [0, 0, 0]] = commands;
  let [x0, y0, x1, y1] = [startX, startY, startX, startY];
  let direction = 0;
  const turnTo = (x: number, y: number) => {
    if (x === x1 && y === y1) return true;
    const turn = Math.sign((x1 - x0) * (y - y1) - (y1 - y0) * (x - x1));
    if (turn && direction && turn !== direction) return false;
    direction ||= turn;
    x0 = x1;
    y0 = y1;
    x1 = x;
    y1 = y;
    return true;
  };
  for (let i = 1; i < commands.length; i++) {
    const command = commands[i];
    if (command[0] === PATH_VERB.moveTo) return false;
    for (let k = 1; k + 1 < command.length; k += 2) if (!turnTo(command[k], command[k + 1])) return false;
  }
  return turnTo(startX, startY) && (commands.length < 2 || turnTo(commands[1][1] ?? startX, commands[1][2] ?? startY));
}

function simplified(path: LibraryPath): LibraryPath {
  const copy = path.copy();
  if (copy.simplify()) return copy;
  copy.delete();
  throw new Error('The path could not be simplified');
}

/** The quickest way for convex shapes, however many; others the library would add one after the other. */
function uniteAtOnce(group: readonly BoxedPath[]): LibraryPath {
  const { PathOp, SkOpBuilder } = getPathKit();
  const builder = new SkOpBuilder();
  try {
    for (const { path } of group) builder.add(path, PathOp.UNION);
    return checked(builder.make(), 'combined');
  } finally {
    builder.delete();
  }
}

function uniteHalves(group: readonly BoxedPath[]): LibraryPath {
  if (group.length === 1) return simplified(group[0].path);
  const result = uniteHalves(group.slice(0, group.length >> 1));
  let rest: LibraryPath | undefined;
  try {
    rest = uniteHalves(group.slice(group.length >> 1));
    checked(result.op(rest, getPathKit().PathOp.UNION), 'combined');
    return result;
  } catch (error) {
    result.delete();
    throw error;
  } finally {
    rest?.delete();
  }
}

/** Only what touches is really united; the rest is put side by side. */
function uniteGroups(paths: readonly BoxedPath[], unite: (group: readonly BoxedPath[]) => LibraryPath): LibraryPath {
  const { FillType, NewPath } = getPathKit();
  const union = NewPath();
  union.setFillType(FillType.EVENODD);
  try {
    for (const group of separate(paths)) {
      const part = unite(group);
      union.addPath(part);
      part.delete();
    }
    return union;
  } catch (error) {
    union.delete();
    throw error;
  }
}

function uniteShapes(group: readonly BoxedPath[], read: PathReader): LibraryPath {
  if (group.length === 1) return simplified(group[0].path);
  if (group.every(({ path }) => turnsOneWay(read(path)))) return uniteAtOnce(group);
  const parts = group.flatMap(splitApart);
  try {
    return uniteGroups(parts, uniteHalves);
  } finally {
    for (const part of parts) if (!group.includes(part)) part.path.delete();
  }
}

/**
 * Combines library paths into a new one, which the caller owns as it owns the paths given. Who still has the commands
 * that a path was made of can give them: the library takes its time to tell them.
 */
export async function foldPathOperation(
  paths: readonly LibraryPath[],
  op: LibraryEnum = getPathKit().PathOp.UNION,
  read: PathReader = path => path.toCmds(),
): Promise<LibraryPath> {
  const { PathOp, NewPath } = getPathKit();
  if (!paths.length) return NewPath();
  let [first, ...others] = paths;
  if (op === PathOp.UNION) {
    const different = dropCopies(paths);
    if (different.length !== 2) return uniteGroups(different, group => uniteShapes(group, read));
    [first, ...others] = different.map(({ path }) => path);
  }
  const result = first.copy();
  try {
    for (const path of others) checked(result.op(path, op), 'combined');
    return result;
  } catch (error) {
    result.delete();
    throw error;
  }
}
