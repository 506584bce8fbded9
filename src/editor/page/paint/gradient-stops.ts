import type { GradientStop } from '@/canvas/model/record';

const channels = (color: number) => [color >> 16, (color >> 8) & 255, color & 255];

/** The stop that a click between the others makes, and where in the list; nothing where one is already. */
export function stopAt(
  stops: readonly GradientStop[],
  offset: number,
): { index: number; stop: GradientStop } | undefined {
  const ordered = [...stops].sort((one, other) => one.offset - other.offset);
  if (ordered.some(stop => stop.offset === offset)) return undefined;
  const after = ordered.findIndex(stop => stop.offset > offset);
  if (after === 0) return { index: 0, stop: { ...ordered[0], offset } };
  if (after < 0) return { index: stops.length, stop: { ...ordered.at(-1)!, offset } };
  const [from, to] = [ordered[after - 1], ordered[after]];
  const share = (offset - from.offset) / (to.offset - from.offset);
  const mix = (one: number, other: number) => one + share * (other - one);
  const target = channels(to.color);
  const color = channels(from.color).reduce((sum, value, i) => sum * 256 + Math.round(mix(value, target[i])), 0);
  return { index: stops.indexOf(from) + 1, stop: { color, alpha: mix(from.alpha, to.alpha), offset } };
}

/** Which stop is selected when one has gone: the nearest of those that stay. */
export function nearestStop(stops: readonly GradientStop[], offset: number): number {
  const distances = stops.map(stop => Math.abs(stop.offset - offset));
  return Math.max(0, distances.indexOf(Math.min(...distances)));
}

export const reverseStops = (stops: readonly GradientStop[]): GradientStop[] =>
  stops.map(stop => ({ ...stop, offset: 1 - stop.offset })).reverse();

/** Files may hold others. */
export const isValidStop = (stop?: Partial<GradientStop>): stop is GradientStop =>
  [stop?.color, stop?.offset, stop?.alpha].every(value => typeof value === 'number');
