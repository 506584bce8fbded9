import { PATH_VERB, type LibraryCommand } from './library-commands';
import type { LibraryBox } from './path-kit';

export interface Boxed {
  box: LibraryBox;
}

interface Contour extends Boxed {
  commands: LibraryCommand[];
}

/** Sorts things into groups whose boxes don't touch each other: a text falls apart into its letters. */
export function separate<T extends Boxed>(items: readonly T[]): (readonly T[])[] {
  if (items.length < 2) return [items];
  for (const [start, end] of [
    ['fLeft', 'fRight'],
    ['fTop', 'fBottom'],
  ] as const) {
    const groupOf = new Map<T, number>();
    let count = 0;
    let farthest = -Infinity;
    for (const item of [...items].sort((one, other) => one.box[start] - other.box[start])) {
      if (!count || item.box[start] > farthest) count++;
      groupOf.set(item, count - 1);
      farthest = Math.max(farthest, item.box[end]);
    }
    if (count === 1) continue;
    // Within a group the order stays: the library is quicker with shapes that lie about than with a row of them.
    const groups = Array.from({ length: count }, (): T[] => []);
    for (const item of items) groups[groupOf.get(item)!].push(item);
    return groups.flatMap(separate);
  }
  return [items];
}

/** The contours of a path; their boxes have a margin, and hold the control points, too. */
export function contoursOf(commands: readonly LibraryCommand[], margin = 0): Contour[] {
  const contours: Contour[] = [];
  for (const command of commands) {
    if (command[0] === PATH_VERB.moveTo || !contours.length)
      contours.push({
        commands: [],
        box: { fLeft: Infinity, fTop: Infinity, fRight: -Infinity, fBottom: -Infinity },
      });
    const { commands: own, box } = contours[contours.length - 1];
    own.push(command);
    // A conic's weight stands alone at its end.
    for (let i = 1; i + 1 < command.length; i += 2) {
      box.fLeft = Math.min(box.fLeft, command[i] - margin);
      box.fRight = Math.max(box.fRight, command[i] + margin);
      box.fTop = Math.min(box.fTop, command[i + 1] - margin);
      box.fBottom = Math.max(box.fBottom, command[i + 1] + margin);
    }
  }
  return contours;
}
