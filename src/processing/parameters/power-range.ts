import type { Values } from '@/project/device-extension';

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

/** Pictures burn between two powers, of which the user may have set one. The darkest place has that in `power`. */
export function withPowers(values: Values, before: Values): Values {
  const { power, powerMinMaxRange: range = before.powerMinMaxRange } = values;
  if (!Array.isArray(range)) return values;
  if (values.powerMinMaxRange) return { power: Math.max(...(range as number[])), ...values };
  if (typeof power !== 'number') return values;
  return { ...values, powerMinMaxRange: [Math.min(...(range as number[]), power), power] };
}
