/** Rounded to a number of decimals; never -0. */
export function roundLabel(value: number, digits: number): number {
  return Number(value.toFixed(digits)) + 0;
}

/** Text of a ruler's mark. */
export function toMarkLabel(value: number | string): string {
  const text = String(value);
  return text === '-0' ? '0' : text;
}
