/*
 * Builds path text by adding commands to one growing string, which `toString` returns. `append`
 * and `appendBatch` return the writer for chaining; `stringifyCommand` formats a single command
 * and leaves the collected text alone.
 */
import type { PathCommand } from './path-command';

export interface PathWriterOptions {
  cmdSeparator?: string;
}

/** Writes path commands as text, one after the other. */
export class PathStringWriter {
  private text = '';
  private readonly cmdSeparator: string;

  constructor(options: PathWriterOptions = {}) {
    this.cmdSeparator = options.cmdSeparator ?? '';
  }

  append(command: PathCommand): this {
    // The separator goes between commands only, not before the first.
    if (this.text) this.text += this.cmdSeparator;
    this.text += this.stringifyCommand(command);
    return this;
  }

  appendBatch(commands: Iterable<PathCommand>): this {
    for (const command of commands) this.append(command);
    return this;
  }

  stringifyCommand({ type, values }: PathCommand, { ptSeparator = ',' } = {}): string {
    const count = values?.length ?? 0;
    // Only absolute commands in these forms are written; relative, smooth, `H` and `V` ones end in
    // the default branch and give an empty string.
    switch (type) {
      case 'M':
      case 'L':
      case 'Q':
      case 'C':
      case 'Z': {
        let text = type;
        // Values go in pairs: 0, 5, 5, 5, 5, 0 of a `C` become `C0,5 5,5 5,0`. Without values only
        // the letter remains.
        for (let i = 0; i < count; i += 2) {
          if (i) text += ' ';
          text += values[i];
          if (i + 1 < count) text += ptSeparator + values[i + 1];
        }
        return text;
      }
      case 'A': {
        // An arc's seven values don't form pairs, so they are grouped as radii, rotation with
        // flags, and end point: `A5,5 0,0,1 10,0`.
        const [rx, ry, rotation, large, sweep, x, y] = values;
        return `A${rx}${ptSeparator}${ry} ${rotation}${ptSeparator}${large}${ptSeparator}${sweep} ${x}${ptSeparator}${y}`;
      }
      default:
        console.error('Invalid Command', type, values);
        return '';
    }
  }

  toString(): string {
    return this.text;
  }
}
