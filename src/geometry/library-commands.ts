import { Bounds } from './bounds';
import type { MatrixLike } from './matrix';
import type { PathCommand } from './path-command';
import type { Rectangle } from './rectangle';

/** Codes of the path-geometry library's commands. */
export const PATH_VERB = {
  moveTo: 0,
  lineTo: 1,
  quadraticCurveTo: 2,
  bezierCurveTo: 4,
  closePath: 5,
} as const;

/** A `PATH_VERB` code followed by the command's coordinates. */
export type LibraryCommand = number[];

const VERB_OF_TYPE: Record<string, number> = { M: 0, L: 1, Q: 2, C: 4, Z: 5 };
const TYPE_OF_VERB = ['M', 'L', 'Q', '', 'C', 'Z'];
/** It only comes back from the library: a curve whose last number is the weight of its control point. */
export const CONIC_VERB = 3;

export function toLibraryCommand({ type, values }: PathCommand): LibraryCommand | undefined {
  const verb = VERB_OF_TYPE[type];
  return verb === undefined ? undefined : verb === PATH_VERB.closePath ? [verb] : [verb, ...values];
}

/** Path commands of library commands; conics, which circles and round joins come as, become cubic curves. */
export function fromLibraryCommandList(commands: readonly LibraryCommand[]): PathCommand[] {
  const result: PathCommand[] = [];
  let x = 0;
  let y = 0;
  let startX = 0;
  let startY = 0;
  for (const [verb, ...values] of commands) {
    if (verb === CONIC_VERB) {
      const [cx, cy, endX, endY, weight] = values;
      const k = (4 * weight) / (3 * (1 + weight));
      result.push({
        type: 'C',
        values: [x + k * (cx - x), y + k * (cy - y), endX + k * (cx - endX), endY + k * (cy - endY), endX, endY],
      });
      x = endX;
      y = endY;
      continue;
    }
    const type = TYPE_OF_VERB[verb];
    if (!type) continue;
    result.push({ type, values });
    if (type === 'Z') {
      x = startX;
      y = startY;
      continue;
    }
    x = values[values.length - 2];
    y = values[values.length - 1];
    if (type === 'M') {
      startX = x;
      startY = y;
    }
  }
  return result;
}

export function mapLibraryCommands(commands: readonly LibraryCommand[], m: MatrixLike): LibraryCommand[] {
  return commands.map(command => {
    const mapped = command.slice();
    // A conic's weight stands alone at its end.
    for (let i = 1; i + 1 < command.length; i += 2) {
      mapped[i] = m.a * command[i] + m.c * command[i + 1] + m.tx;
      mapped[i + 1] = m.b * command[i] + m.d * command[i + 1] + m.ty;
    }
    return mapped;
  });
}

/** Around all points, control points included. */
export function boxOfCommands(commands: readonly LibraryCommand[]): Rectangle {
  const bounds = new Bounds();
  for (const command of commands) {
    for (let i = 1; i + 1 < command.length; i += 2) bounds.add(command[i], command[i + 1]);
  }
  return bounds.getRectangle();
}
