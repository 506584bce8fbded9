/** The row to which an arrow, Home or End leads from the one at `index`, or from none at −1. */
export function rowAfterKey<Row>(key: string, rows: readonly Row[], index: number): Row | undefined {
  const last = rows.length - 1;
  const steps: Record<string, number> = {
    ArrowDown: Math.min(index + 1, last),
    ArrowUp: index < 0 ? last : Math.max(index - 1, 0),
    Home: 0,
    End: last,
  };
  return Object.hasOwn(steps, key) ? rows[steps[key]] : undefined;
}
