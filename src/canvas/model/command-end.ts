/*
 * Searches the paths of several elements for the command end nearest to a point, and tells which
 * element and commands it belongs to.
 */
import type { PathCommand } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';

export interface CommandEnd {
  displayId: string;
  position: PointLike;
  preCommand: PathCommand | null;
  curCommand: PathCommand;
}

/** The command whose end lies nearest to the point, within the radius. */
export function findCommandEndNearPoint(
  entries: readonly { pathData: PathData; display: { id: string } }[],
  point: PointLike,
  radius: number,
): CommandEnd | undefined {
  let best: CommandEnd | undefined;
  // Starting from the radius with a strict comparison means that an end exactly on the radius is
  // not found, and that the first of two equally near ends wins.
  let bestDistance = radius;
  for (const { pathData, display } of entries) {
    let previous: PathCommand | null = null;
    for (const command of pathData.iterateCommands()) {
      if (command.values?.length) {
        const [x, y] = command.values.slice(-2);
        const distance = Math.hypot(x - point.x, y - point.y);
        if (distance < bestDistance) {
          bestDistance = distance;
          best = { displayId: display.id, position: { x, y }, preCommand: previous, curCommand: command };
        }
      }
      // Commands without values can't be found themselves, but they still count as the previous
      // one.
      previous = command;
    }
  }
  return best;
}
