/** Rounded to a number of decimals; never -0. */
export function roundLabel(value: number, digits: number): number {
  return Number(value.toFixed(digits)) + 0;
}

/** Text of a ruler's mark. */
export function toMarkLabel(value: number | string): string {
  const text = String(value);
  return text === '-0' ? '0' : text;
}

export function countDecimals(value: number): number {
  return String(value).split('.')[1]?.length ?? 0;
}

export function isWhole(value: number): boolean {
  return Math.abs(value - Math.round(value)) < 0.0000001;
}
