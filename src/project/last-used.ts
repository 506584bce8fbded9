import type { UsedDevice } from './neighbours';

/** In milliseconds, whichever version has written the record. */
function timeOf({ updateTime }: UsedDevice): number {
  if (typeof updateTime === 'number') return updateTime;
  const parts = String(updateTime ?? '')
    .split('_')
    .map(Number);
  if (parts.length !== 6 || parts.some(Number.isNaN)) return Date.now();
  const [year, month, ...rest] = parts as [number, number, number, number, number, number];
  return new Date(year, month - 1, ...rest).getTime();
}

/** The machine that was worked with last comes first. */
export const byLastUse = (one: UsedDevice, other: UsedDevice): number => timeOf(other) - timeOf(one);
