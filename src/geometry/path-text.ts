import { transformArcValues } from './arc';
import type { CommandVisitor } from './command-list';
import { Matrix, type MatrixLike } from './matrix';
import type { PathCommand } from './path-command';

/** By the character code of the capital letter: long paths are read letter by letter, so no text is made of them. */
const COMMANDS: ({ type: string; count: number } | undefined)[] = [];
for (const [type, count] of Object.entries({ M: 2, L: 2, H: 1, V: 1, Q: 4, T: 2, C: 6, S: 4, A: 7, Z: 0 })) {
  COMMANDS[type.charCodeAt(0)] = { type, count };
}
const LOWER_CASE = 32;
const POWERS_OF_TEN = Array.from({ length: 23 }, (_, exponent) => 10 ** exponent);

/** Reads numbers of path text; `failed` tells that there was none at the position. */
class NumberReader {
  position = 0;
  failed = false;

  constructor(private readonly text: string) {}

  skipBlanks(): number {
    const { text } = this;
    for (;;) {
      const code = text.charCodeAt(this.position);
      if (code === 32 || (code >= 9 && code <= 13) || code === 160 || code === 0xfeff) this.position++;
      else return code;
    }
  }

  skipSeparator(): number {
    const code = this.skipBlanks();
    if (code !== 44) return code;
    this.position++;
    return this.skipBlanks();
  }

  flag(): number {
    const code = this.skipSeparator();
    if (code !== 48 && code !== 49) {
      this.failed = true;
      return 0;
    }
    this.position++;
    return code - 48;
  }

  number(): number {
    let code = this.skipSeparator();
    const { text } = this;
    const start = this.position;
    let at = start;
    const negative = code === 45;
    if (negative || code === 43) code = text.charCodeAt(++at);

    let mantissa = 0;
    let digits = 0;
    let decimals = 0;
    while (code >= 48 && code <= 57) {
      mantissa = mantissa * 10 + code - 48;
      digits++;
      code = text.charCodeAt(++at);
    }
    if (code === 46) {
      code = text.charCodeAt(++at);
      while (code >= 48 && code <= 57) {
        mantissa = mantissa * 10 + code - 48;
        decimals++;
        code = text.charCodeAt(++at);
      }
    }
    if (digits + decimals === 0) {
      this.failed = true;
      return 0;
    }
    let exact = digits + decimals <= 15;
    if (code === 101 || code === 69) {
      let end = at + 1;
      const sign = text.charCodeAt(end);
      if (sign === 43 || sign === 45) end++;
      const first = end;
      while (text.charCodeAt(end) >= 48 && text.charCodeAt(end) <= 57) end++;
      if (end > first) {
        at = end;
        exact = false;
      }
    }
    this.position = at;
    // Up to 15 digits, the quotient of two exact doubles is the nearest double to the decimal text.
    if (!exact) return Number(text.slice(start, at));
    const value = decimals ? mantissa / POWERS_OF_TEN[decimals] : mantissa;
    return negative ? -value : value;
  }
}

/**
 * Reads path text and visits its commands with absolute coordinates. As SVG asks, a path that breaks off in an error is
 * kept up to the last whole command.
 */
export function scanPathText(text: string, visit: CommandVisitor): void {
  const reader = new NumberReader(text);
  const reused: PathCommand[] = [];
  let isFirst = true;
  let x = 0;
  let y = 0;
  let startX = 0;
  let startY = 0;

  for (;;) {
    const code = reader.skipBlanks();
    let capital = code & ~LOWER_CASE;
    const kind = code >= 65 ? COMMANDS[capital] : undefined;
    if (!kind || (isFirst && kind.type !== 'M')) return;
    isFirst = false;
    reader.position++;
    const { type, count } = kind;
    const relative = (code & LOWER_CASE) !== 0;

    for (;;) {
      const command = (reused[capital] ??= { type: COMMANDS[capital]!.type, values: new Array(count).fill(0) });
      const { values } = command;
      for (let i = 0; i < count; i++) {
        values[i] = type === 'A' && (i === 3 || i === 4) ? reader.flag() : reader.number();
      }
      if (reader.failed) return;

      if (relative) {
        if (type === 'H') values[0] += x;
        else if (type === 'V') values[0] += y;
        else
          for (let i = type === 'A' ? 5 : 0; i < count; i += 2) {
            values[i] += x;
            values[i + 1] += y;
          }
      }
      if (type === 'H') x = values[0];
      else if (type === 'V') y = values[0];
      else if (type === 'Z') {
        x = startX;
        y = startY;
      } else {
        x = values[count - 2];
        y = values[count - 1];
      }
      if (command.type === 'M') {
        startX = x;
        startY = y;
        // Further pairs after a move are lines.
        capital = 76;
      }
      visit(command);

      if (!count) break;
      const next = reader.skipBlanks();
      if (!((next >= 48 && next <= 57) || (next >= 43 && next <= 46))) break;
    }
  }
}

export function readPathText(text: string): PathCommand[] {
  const commands: PathCommand[] = [];
  scanPathText(text, ({ type, values }) => commands.push({ type, values: values.slice() }));
  return commands;
}

export interface PathMatrixOptions {
  /** The matrix is taken relative to this one: it is followed by its inverse. */
  relMat?: MatrixLike;
  fractionPrecision?: number;
}

/** Maps and rounds the absolute commands that it is given one after the other, in place. */
export class CommandMapper {
  private x = 0;
  private y = 0;
  private startX = 0;
  private startY = 0;
  private readonly matrix: MatrixLike | undefined;
  private readonly roundingFactor: number;

  constructor(matrix?: MatrixLike | null, options?: PathMatrixOptions) {
    if (matrix) this.matrix = options?.relMat ? Matrix.from(options.relMat).invert().append(matrix) : matrix;
    const precision = options?.fractionPrecision;
    this.roundingFactor = precision && Number.isFinite(precision) && precision > 0 ? 10 ** precision : 0;
  }

  /** The mapped command; horizontal and vertical lines become plain ones. */
  map(command: PathCommand): PathCommand {
    if (this.matrix) command = this.transform(command, this.matrix);
    if (this.roundingFactor) this.round(command);
    return command;
  }

  private transform(command: PathCommand, matrix: MatrixLike): PathCommand {
    if (command.type === 'H') command = { type: 'L', values: [command.values[0], this.y] };
    else if (command.type === 'V') command = { type: 'L', values: [this.x, command.values[0]] };
    const { type, values } = command;
    const count = values?.length ?? 0;
    if (!count) {
      this.x = this.startX;
      this.y = this.startY;
      return command;
    }
    this.x = values[count - 2];
    this.y = values[count - 1];
    if (type === 'M') {
      this.startX = this.x;
      this.startY = this.y;
    }
    if (type === 'A') transformArcValues(values, matrix);
    else
      for (let i = 0; i < count; i += 2) {
        const px = values[i];
        const py = values[i + 1];
        values[i] = matrix.a * px + matrix.c * py + matrix.tx;
        values[i + 1] = matrix.b * px + matrix.d * py + matrix.ty;
      }
    return command;
  }

  private round({ type, values }: PathCommand): void {
    const factor = this.roundingFactor;
    const count = values?.length ?? 0;
    for (let i = 0; i < count; i++) {
      if (type !== 'A' || (i !== 3 && i !== 4)) values[i] = Math.round(values[i] * factor) / factor;
    }
  }
}

/** Writes path commands as text, one after the other. */
export class PathStringWriter {
  private text = '';
  private readonly cmdSeparator: string;

  constructor(options: PathWriterOptions = {}) {
    this.cmdSeparator = options.cmdSeparator ?? '';
  }

  append(command: PathCommand): this {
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
    switch (type) {
      case 'M':
      case 'L':
      case 'Q':
      case 'C':
      case 'Z': {
        let text = type;
        for (let i = 0; i < count; i += 2) {
          if (i) text += ' ';
          text += values[i];
          if (i + 1 < count) text += ptSeparator + values[i + 1];
        }
        return text;
      }
      case 'A': {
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

export interface PathWriterOptions {
  cmdSeparator?: string;
}
