import { closeSync, openSync, writeSync } from 'node:fs';

const SIZE = 1 << 20;
const NEWLINE = 10;
/** No single call writes more than this without asking for room. */
const ROOM = 256;

/** Text that goes to a file in large pieces. Numbers are written without making strings: there are millions. */
export class TextOutput {
  private readonly buffer = Buffer.allocUnsafe(SIZE);
  private readonly file?: number;
  private used = 0;
  /** Written so far. */
  lines = 0;
  /** Called between two lines, each time that a large piece has been written. */
  onPiece?: () => void;

  /** Without a path nothing is kept. */
  constructor(path?: string) {
    if (path) this.file = openSync(path, 'w');
  }

  text(text: string): void {
    for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) this.lines++;
    if (text.length * 3 > SIZE - this.used) this.flush();
    if (text.length * 3 > SIZE) this.put(Buffer.from(text));
    else this.used += this.buffer.write(text, this.used);
  }

  /** A letter or sign by its code. Callers ask for room once a line. */
  byte(code: number): void {
    this.buffer[this.used++] = code;
  }

  endLine(): void {
    this.byte(NEWLINE);
    this.lines++;
  }

  makeRoom(): void {
    if (this.used + ROOM <= SIZE) return;
    this.flush();
    this.onPiece?.();
  }

  /** A number given in thousandths, as short as it can be written without an exponent. */
  thousandths(value: number): void {
    if (value < 0) {
      this.byte(45);
      value = -value;
    }
    const whole = Math.floor(value / 1000);
    if (whole > 0 || value === 0) this.integer(whole);
    const rest = value - whole * 1000;
    if (rest === 0) return;
    this.byte(46);
    const tenths = (rest / 100) | 0;
    const hundredths = ((rest / 10) | 0) % 10;
    const last = rest % 10;
    this.byte(48 + tenths);
    if (hundredths || last) this.byte(48 + hundredths);
    if (last) this.byte(48 + last);
  }

  integer(value: number): void {
    let digits = 1;
    for (let limit = 10; value >= limit; limit *= 10) digits++;
    for (let at = this.used + digits - 1; at >= this.used; at--) {
      const next = Math.floor(value / 10);
      this.buffer[at] = 48 + (value - next * 10);
      value = next;
    }
    this.used += digits;
  }

  close(): void {
    try {
      this.flush();
    } finally {
      if (this.file !== undefined) closeSync(this.file);
    }
  }

  private flush(): void {
    this.put(this.buffer.subarray(0, this.used));
    this.used = 0;
  }

  private put(bytes: Buffer): void {
    if (this.file === undefined) return;
    for (let done = 0; done < bytes.length;) done += writeSync(this.file, bytes, done);
  }
}
