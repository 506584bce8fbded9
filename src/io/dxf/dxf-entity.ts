import { DxfGroups } from './dxf-groups';

/** One thing that a drawing holds: a stretch of its groups. */
export class DxfEntity {
  /** Points of a polyline that stand as entities of their own in the file. */
  readonly parts: DxfEntity[] = [];
  end: number;

  constructor(
    readonly type: string,
    private readonly groups: DxfGroups,
    readonly start: number,
  ) {
    this.end = start;
  }

  /** The next place of a code, from a place on; -1 when there is none. */
  find(code: number, from = this.start): number {
    for (let i = from; i < this.end; i++) if (this.groups.codeAt(i) === code) return i;
    return -1;
  }

  codeAt(index: number): number | undefined {
    return index < this.end ? this.groups.codeAt(index) : undefined;
  }

  numberAt(index: number): number {
    return Number(this.groups.valueAt(index));
  }

  text(code: number): string | undefined {
    const index = this.find(code);
    return index < 0 ? undefined : this.groups.valueAt(index);
  }

  number(code: number, otherwise = 0): number {
    const index = this.find(code);
    if (index < 0) return otherwise;
    const value = Number.parseFloat(this.groups.valueAt(index));
    return Number.isFinite(value) ? value : otherwise;
  }

  has(code: number): boolean {
    return this.find(code) >= 0;
  }

  numbers(code: number): number[] {
    const found: number[] = [];
    for (let i = this.find(code); i >= 0; i = this.find(code, i + 1)) found.push(this.numberAt(i));
    return found;
  }

  /** The points whose x has this code. */
  points(code: number): [x: number, y: number][] {
    const ys = this.numbers(code + 10);
    return this.numbers(code).map((x, i) => [x, ys[i] ?? 0]);
  }
}
