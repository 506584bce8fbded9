/** Rounds half away from zero; without `digits` only the noise of binary fractions goes. */
export function roundTo(value: number, digits?: number): number {
  if (!Number.isFinite(value)) return value;
  if (digits === undefined) return Number(value.toPrecision(12));
  const factor = 10 ** digits;
  const rounded = (Math.sign(value) * Math.round(Math.abs(value) * factor * (1 + Number.EPSILON))) / factor;
  return rounded || 0;
}

export interface UnitProps {
  /** Display units in one stored unit. */
  scale?: number;
  fractionDigits?: number;
}

export const toDisplay = (stored: number, { scale, fractionDigits }: UnitProps) =>
  roundTo(stored * (scale || 1), fractionDigits);

export const toStored = (shown: number, { scale }: UnitProps) => shown / (scale || 1);
