import { CommandMapper, type PathMatrixOptions } from './command-mapper';
import type { MatrixLike } from './matrix';
import type { PathCommand } from './path-command';
import { PathData } from './path-data';
import { scanPathText } from './path-text';

/** Commands with absolute coordinates, and their text. */
class PathTokens {
  constructor(readonly commands: PathCommand[]) {}

  toString(): string {
    // Adding them to a path resolves the short forms, which the writer doesn't know.
    const path = new PathData({ unArc: false });
    for (const command of this.commands) path.addCommand(command);
    return path.toString();
  }
}

/** Reads a path, mapped by a matrix and rounded to a number of decimals when these are given. */
export function tokenizePathString(
  pathOrText: PathData | string,
  matrix?: MatrixLike | null,
  options?: PathMatrixOptions,
): PathTokens {
  const mapper = new CommandMapper(matrix, options);
  const commands: PathCommand[] = [];
  const add = ({ type, values }: PathCommand) => commands.push(mapper.map({ type, values: values?.slice() ?? [] }));
  if (pathOrText instanceof PathData) pathOrText.forEachCommand(add);
  else scanPathText(String(pathOrText ?? ''), add);
  return new PathTokens(commands);
}
