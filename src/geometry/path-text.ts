import type { CommandVisitor } from './command-list';
import type { PathCommand } from './path-command';

const LOWER_CASE = 32;
const CAPITAL_A = 65;
const CAPITAL_L = 76;

/** By the character code of the capital letter: long paths are read letter by letter, so no text is made of them. */
const COMMANDS: ({ type: string; count: number } | undefined)[] = [];
for (const [type, count] of Object.entries({ M: 2, L: 2, H: 1, V: 1, Q: 4, T: 2, C: 6, S: 4, A: 7, Z: 0 })) {
  COMMANDS[type.charCodeAt(0)] = { type, count };
}

/** Where a path stands, and where its contour began. */
interface Pen {
  x: number;
  y: number;
  startX: number;
  startY: number;
}

/**
 * Reads path text and visits its commands with absolute coordinates. As SVG asks, a path that breaks off in an error is
 * kept up to the last whole command.
 */
export function scanPathText(text: string, visit: CommandVisitor): void {
  const reader = new ValueReader(text);
  const reused: PathCommand[] = [];
  const pen: Pen = { x: 0, y: 0, startX: 0, startY: 0 };
  let isFirst = true;
  for (;;) {
    const code = reader.skipBlanks();
    let capital = code & ~LOWER_CASE;
    const kind = code >= CAPITAL_A ? COMMANDS[capital] : undefined;
    if (!kind || (isFirst && kind.type !== 'M')) return;
    isFirst = false;
    reader.position++;
    do {
      const { type, count } = COMMANDS[capital]!;
      const command = (reused[capital] ??= { type, values: new Array<number>(count).fill(0) });
      if (!reader.readValues(command)) return;
      if (code & LOWER_CASE) makeAbsolute(command, pen);
      follow(pen, command);
      visit(command);
      // Further pairs after a move are lines.
      if (type === 'M') capital = CAPITAL_L;
    } while (kind.count && reader.isAtValue());
  }
}

export function readPathText(text: string): PathCommand[] {
  const commands: PathCommand[] = [];
  scanPathText(text, ({ type, values }) => commands.push({ type, values: values.slice() }));
  return commands;
}

function makeAbsolute({ type, values }: PathCommand, { x, y }: Pen): void {
  if (type === 'H') values[0] += x;
  else if (type === 'V') values[0] += y;
  else
    for (let i = type === 'A' ? 5 : 0; i < values.length; i += 2) {
      values[i] += x;
      values[i + 1] += y;
    }
}

function follow(pen: Pen, { type, values }: PathCommand): void {
  if (type === 'H') pen.x = values[0];
  else if (type === 'V') pen.y = values[0];
  else if (type === 'Z') {
    pen.x = pen.startX;
    pen.y = pen.startY;
  } else {
    pen.x = values[values.length - 2];
    pen.y = values[values.length - 1];
  }
  if (type === 'M') {
    pen.startX = pen.x;
    pen.startY = pen.y;
  }
}

// Character codes.
const PLUS = 43;
const COMMA = 44;
const MINUS = 45;
const POINT = 46;
const ZERO = 48;
const ONE = 49;
const NINE = 57;

const isDigit = (code: number) => code >= ZERO && code <= NINE;

const POWERS_OF_TEN = Array.from({ length: 23 }, (_, exponent) => 10 ** exponent);

/** Reads what stands between the letters of path text. */
class ValueReader {
  position = 0;
  private hasFailed = false;

  constructor(private readonly text: string) {}

  /** Fills in what a command needs; false when that isn't all there. */
  readValues({ type, values }: PathCommand): boolean {
    for (let i = 0; i < values.length; i++) {
      const isFlag = type === 'A' && (i === 3 || i === 4);
      values[i] = isFlag ? this.readFlag() : this.readNumber();
    }
    return !this.hasFailed;
  }

  isAtValue(): boolean {
    const code = this.skipBlanks();
    return isDigit(code) || (code >= PLUS && code <= POINT);
  }

  /** The code of what comes after them. */
  skipBlanks(): number {
    const { text } = this;
    for (;;) {
      const code = text.charCodeAt(this.position);
      if (code === 32 || (code >= 9 && code <= 13) || code === 160 || code === 0xfeff) this.position++;
      else return code;
    }
  }

  private skipSeparator(): number {
    const code = this.skipBlanks();
    if (code !== COMMA) return code;
    this.position++;
    return this.skipBlanks();
  }

  private fail(): number {
    this.hasFailed = true;
    return 0;
  }

  private readFlag(): number {
    const code = this.skipSeparator();
    if (code !== ZERO && code !== ONE) return this.fail();
    this.position++;
    return code - ZERO;
  }

  private readNumber(): number {
    let code = this.skipSeparator();
    const { text } = this;
    const start = this.position;
    let at = start;
    const isNegative = code === MINUS;
    if (isNegative || code === PLUS) code = text.charCodeAt(++at);

    let mantissa = 0;
    let digits = 0;
    let decimals = 0;
    while (isDigit(code)) {
      mantissa = mantissa * 10 + code - ZERO;
      digits++;
      code = text.charCodeAt(++at);
    }
    if (code === POINT) {
      code = text.charCodeAt(++at);
      while (isDigit(code)) {
        mantissa = mantissa * 10 + code - ZERO;
        decimals++;
        code = text.charCodeAt(++at);
      }
    }
    if (digits + decimals === 0) return this.fail();
    const end = this.skipExponent(at);
    this.position = end;
    // Up to 15 digits, the quotient of two exact doubles is the nearest double to the decimal text.
    if (end > at || digits + decimals > 15) return Number(text.slice(start, end));
    const value = decimals ? mantissa / POWERS_OF_TEN[decimals] : mantissa;
    return isNegative ? -value : value;
  }

  /** Where the number ends that may have an exponent at a position. */
  private skipExponent(at: number): number {
    const { text } = this;
    // An "e", whatever its case.
    if ((text.charCodeAt(at) | LOWER_CASE) !== 101) return at;
    const sign = text.charCodeAt(at + 1);
    const first = at + (sign === PLUS || sign === MINUS ? 2 : 1);
    let end = first;
    while (isDigit(text.charCodeAt(end))) end++;
    return end > first ? end : at;
  }
}
