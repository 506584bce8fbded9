type Range = [number, number];

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** A range of which one end may have stayed as it was, which comes as no number. Ends never cross. */
export function changeRange(value: unknown, before: unknown): unknown {
  const [min, max] = Array.isArray(value) ? (value as unknown[]) : [];
  if (isNumber(min) && isNumber(max)) return value;
  const old = (Array.isArray(before) ? [...(before as number[])].sort((a, b) => a - b) : []) as Range;
  if (isNumber(max) && max > old[0]) return [old[0], max];
  if (isNumber(min) && min < old[1]) return [min, old[1]];
  return old;
}
