const LETTERS = 26;
const [A, E, S] = [65, 69, 83];
const [ZERO, MINUS, POINT] = [48, 45, 46];
const POWERS = Array.from({ length: 16 }, (_, power) => 10 ** power);

const isDigit = (code: number) => code >= ZERO && code <= ZERO + 9;
const indexOf = (letter: string) => letter.charCodeAt(0) - A;

/**
 * The words of one command: a capital letter and a number. Of several with the same letter the first counts. The record
 * is used again for each line, since there are millions.
 */
export class GCodeWords {
  private readonly values = new Float64Array(LETTERS);
  /** One bit for each letter that has a number, and for each that occurs at all. */
  private numbers = 0;
  private letters = 0;
  /** As it stands there: "01" isn't "1". */
  command = '';

  read(text: string): void {
    this.numbers = this.letters = 0;
    this.command = '';
    const { length } = text;
    for (let at = 0; at < length;) {
      let index = text.charCodeAt(at++) - A;
      if (index < 0 || index >= LETTERS) continue;
      // Amounts of extruders are read as power.
      if (index === E - A) index = S - A;
      const bit = 1 << index;
      this.letters |= bit;
      if (this.numbers & bit) continue;
      at = this.readNumber(text, at, index);
    }
  }

  has(letter: string): boolean {
    return (this.numbers & (1 << indexOf(letter))) !== 0;
  }

  /** Also without a number. */
  mentions(letter: string): boolean {
    return (this.letters & (1 << indexOf(letter))) !== 0;
  }

  /** 0 for a word that isn't there. */
  get(letter: string): number {
    return this.has(letter) ? this.values[indexOf(letter)] : 0;
  }

  /** Gives the place after the number, or the one that it was given. */
  private readNumber(text: string, start: number, index: number): number {
    let at = start;
    const isNegative = text.charCodeAt(at) === MINUS;
    if (isNegative) at++;
    const first = at;
    let digits = 0;
    let code = text.charCodeAt(at);
    for (; isDigit(code); code = text.charCodeAt(++at)) digits = digits * 10 + code - ZERO;
    let decimals = 0;
    if (code === POINT && isDigit(text.charCodeAt(at + 1))) {
      const point = at;
      for (code = text.charCodeAt(++at); isDigit(code); code = text.charCodeAt(++at))
        digits = digits * 10 + code - ZERO;
      decimals = at - point - 1;
    }
    if (at === first) return start;
    const isLong = at - first > POWERS.length;
    const value = isLong ? Number(text.slice(first, at)) : digits / POWERS[decimals];
    this.values[index] = isNegative ? -value : value;
    this.numbers |= 1 << index;
    if (index === indexOf('G')) this.command = text.slice(start, at);
    return at;
  }
}
