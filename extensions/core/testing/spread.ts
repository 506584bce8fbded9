export type Place = readonly [x: number, y: number];
export type Box = [left: number, top: number, right: number, bottom: number];

/** How much there is, where its middle lies, and how far it reaches. */
export interface Spread {
  amount: number;
  middle: Place;
  box: Box;
}

/** Adds up stretches of lines. */
export class Measure {
  #amount = 0;
  #x = 0;
  #y = 0;
  #box: Box = [Infinity, Infinity, -Infinity, -Infinity];

  add([x0, y0]: Place, [x1, y1]: Place, weight = 1): void {
    const amount = Math.hypot(x1 - x0, y1 - y0) * weight;
    this.#amount += amount;
    this.#x += (amount * (x0 + x1)) / 2;
    this.#y += (amount * (y0 + y1)) / 2;
    const [left, top, right, bottom] = this.#box;
    this.#box = [Math.min(left, x0, x1), Math.min(top, y0, y1), Math.max(right, x0, x1), Math.max(bottom, y0, y1)];
  }

  get spread(): Spread {
    const amount = this.#amount;
    return { amount, middle: [this.#x / (amount || 1), this.#y / (amount || 1)], box: this.#box };
  }
}

export const write = (values: readonly number[]): string =>
  values.map(value => Math.round(value * 100) / 100).join(' ');

/** In words; nothing where both are the same but for a share of the amount and some millimetres. */
export function differ(found: Spread, wanted: Spread, share: number, distance: number): string {
  const isFar = (one: readonly number[], other: readonly number[]) =>
    one.some((value, at) => !(Math.abs(value - other[at]) <= distance));
  if (Math.abs(found.amount - wanted.amount) > share * wanted.amount + 0.5)
    return `${write([found.amount])} in the place of ${write([wanted.amount])}`;
  if (isFar(found.box, wanted.box)) return `reaches over ${write(found.box)}, not ${write(wanted.box)}`;
  if (isFar(found.middle, wanted.middle))
    return `its middle lies at ${write(found.middle)}, not ${write(wanted.middle)}`;
  return '';
}
