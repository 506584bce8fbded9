/*
 * Finds the end point nearest to a given point, either as a bare position or together with its
 * element's id, its command and the one before. Both searches take the last two values of a
 * command as its end and narrow the accepted distance with each closer hit.
 */
import type { PathCommand } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';

/** The nearest end point of a command within the radius. */
export function findNodeNearPoint(paths: readonly PathData[], point: PointLike, radius: number): PointLike | null {
  let best: PointLike | null = null;
  // With a radius of 5, an end at distance 5 is passed over and one at 3 is taken; a later one at
  // 3 doesn't replace it.
  let bestDistance = radius;
  for (const path of paths) {
    path.forEachCommand(({ values }) => {
      if (!values?.length) return;
      const x = values[values.length - 2];
      const y = values[values.length - 1];
      const distance = Math.hypot(x - point.x, y - point.y);
      if (distance >= bestDistance) return;
      best = { x, y };
      bestDistance = distance;
    });
  }
  return best;
}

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
  let bestDistance = radius;
  for (const { pathData, display } of entries) {
    // Starts anew for each entry, so the first command of a path has no `preCommand`, even after
    // another path.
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
      previous = command;
    }
  }
  return best;
}
