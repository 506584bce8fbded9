import type { PathCommand } from './path-command';

/** Takes commands one by one. Their lists of values are used again for the next ones: copy what has to stay. */
export type CommandVisitor = (command: PathCommand) => void;

export const CommandKind = { Move: 0, Line: 1, Quadratic: 2, Cubic: 3, Arc: 4, Close: 5 } as const;

const TYPES = ['M', 'L', 'Q', 'C', 'A', 'Z'];
const VALUE_COUNTS = [2, 2, 4, 6, 7, 0];
const MOST_VALUES = 7;
const NO_KINDS = new Uint8Array(0);
const NO_NUMBERS = new Float64Array(0);

/** A command as a record of its own; only as many values count as its kind has. */
export const commandOf = (kind: number, values: number[]): PathCommand => ({
  type: TYPES[kind],
  values: values.slice(0, VALUE_COUNTS[kind]),
});

/**
 * Path commands in two flat lists of numbers. A record for each would take several times the time and the memory, which
 * counts for traced pictures with hundreds of thousands of points.
 */
export class CommandList {
  length = 0;
  // Made with the first command: typed lists take their time, and many a path gets its commands as records.
  private kinds = NO_KINDS;
  private numbers = NO_NUMBERS;
  private end = 0;

  /** Adds a command; only as many values count as its kind has. */
  push(kind: number, a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0): void {
    if (this.length === this.kinds.length) {
      const kinds = new Uint8Array(this.length * 2 || 8);
      kinds.set(this.kinds);
      this.kinds = kinds;
    }
    if (this.end + MOST_VALUES > this.numbers.length) {
      const numbers = new Float64Array(this.numbers.length * 2 || 24);
      numbers.set(this.numbers);
      this.numbers = numbers;
    }
    const { numbers, end } = this;
    numbers[end] = a;
    numbers[end + 1] = b;
    if (kind > CommandKind.Line) {
      numbers[end + 2] = c;
      numbers[end + 3] = d;
      numbers[end + 4] = e;
      numbers[end + 5] = f;
      numbers[end + 6] = g;
    }
    this.kinds[this.length++] = kind;
    this.end += VALUE_COUNTS[kind];
  }

  forEach(visit: CommandVisitor): void {
    const reused = TYPES.map((type, kind) => ({ type, values: new Array<number>(VALUE_COUNTS[kind]).fill(0) }));
    const { kinds, numbers, length } = this;
    for (let i = 0, at = 0; i < length; i++) {
      const command = reused[kinds[i]];
      const { values } = command;
      for (let k = 0; k < values.length; k++) values[k] = numbers[at++];
      visit(command);
    }
  }

  /** The last command, to read only. */
  last(): PathCommand | undefined {
    if (!this.length) return undefined;
    const kind = this.kinds[this.length - 1];
    return { type: TYPES[kind], values: [...this.numbers.subarray(this.end - VALUE_COUNTS[kind], this.end)] };
  }
}
