const [TAB, LINE_FEED, RETURN, BLANK, ZERO, NINE] = [9, 10, 13, 32, 48, 57];

const isBlank = (character: number) => character === BLANK || character === TAB;
const isBreak = (character: number) => character === LINE_FEED || character === RETURN;

/**
 * The groups of a drawing in the order of the file: a code on one line, its value on the next. Values stay in the text
 * until somebody asks for them: large drawings have millions.
 */
export class DxfGroups {
  /** How many were kept. */
  length = 0;
  /** Of each group its code, and where its value begins and ends. */
  #kept = new Int32Array(3 * 1024);
  #at = 0;
  #line = 0;
  // The line that was read last, without the blanks around it.
  #start = 0;
  #end = 0;

  constructor(private readonly source: string) {}

  #readLine(): boolean {
    const { source } = this;
    const { length } = source;
    let at = this.#at;
    if (at > length) return false;
    while (at < length && isBlank(source.charCodeAt(at))) at++;
    this.#start = at;
    while (at < length && !isBreak(source.charCodeAt(at))) at++;
    let end = at;
    while (end > this.#start && isBlank(source.charCodeAt(end - 1))) end--;
    this.#end = end;
    this.#at = at + (source.charCodeAt(at) === RETURN && source.charCodeAt(at + 1) === LINE_FEED ? 2 : 1);
    this.#line++;
    return true;
  }

  #readCode(): number {
    const { source } = this;
    let code = 0;
    for (let i = this.#start; i < this.#end; i++) {
      const digit = source.charCodeAt(i);
      if (digit < ZERO || digit > NINE) return Number.parseInt(source.slice(this.#start, this.#end), 10);
      code = code * 10 + digit - ZERO;
    }
    return this.#end > this.#start ? code : Number.NaN;
  }

  /** The code of the next group, whose value is `value` then; nothing at the end. Fails when the text is no drawing. */
  next(): number | undefined {
    while (this.#readLine()) {
      const code = this.#readCode();
      const isEmpty = this.#start === this.#end;
      if (!this.#readLine()) return undefined;
      if (!Number.isNaN(code)) return code;
      if (!isEmpty || this.#start < this.#end) throw new Error(`The file is no DXF drawing (line ${this.#line - 1}).`);
    }
    return undefined;
  }

  get value(): string {
    return this.source.slice(this.#start, this.#end);
  }

  keep(code: number): void {
    const at = this.length++ * 3;
    if (at === this.#kept.length) {
      const larger = new Int32Array(at * 2);
      larger.set(this.#kept);
      this.#kept = larger;
    }
    this.#kept[at] = code;
    this.#kept[at + 1] = this.#start;
    this.#kept[at + 2] = this.#end;
  }

  codeAt(index: number): number {
    return this.#kept[index * 3];
  }

  valueAt(index: number): string {
    return this.source.slice(this.#kept[index * 3 + 1], this.#kept[index * 3 + 2]);
  }
}
