import type { Plotter } from './gcode-writer';

/** One scan line: stretches of equal power between rising edges. */
export interface ScanLine {
  y: number;
  /** One more than there are stretches. */
  edges: ArrayLike<number>;
  powers: ArrayLike<number>;
  count: number;
}

export interface ScanWay {
  /** Length of the run-ups, in millimetres. */
  overscan: number;
  /** Run-ups end here. */
  left?: number;
  right?: number;
  /** Burns only from left to right. */
  isOneWay?: boolean;
}

/** The way on which the head gains its speed, in millimetres a minute; nothing where the acceleration isn't known. */
export const runUpFor = (speed: number, acceleration = 0): number =>
  acceleration > 0 ? (speed / 60) ** 2 / (2 * acceleration) : 0;

/** White stretches longer than this, and longer than the run-ups cost, are crossed at travelling speed. */
const LONG_GAP = 20;

/** The first and the last stretch that burn. */
function burntPart(powers: ArrayLike<number>, count: number): [first: number, last: number] {
  let [first, last] = [0, count - 1];
  while (first <= last && powers[first] === 0) first++;
  while (last >= first && powers[last] === 0) last--;
  return [first, last];
}

/** Draws scan lines, each with a run-up, so that the head keeps its speed over the material. */
export class ScanLinePlotter {
  private forward = true;

  constructor(
    private readonly plotter: Plotter,
    private readonly way: ScanWay,
  ) {}

  draw({ y, edges, powers, count }: ScanLine): void {
    const [first, last] = burntPart(powers, count);
    if (first > last) return;

    const { plotter, forward } = this;
    const { overscan, left = -Infinity, right = Infinity, isOneWay } = this.way;
    const step = forward ? 1 : -1;
    const enter = forward ? 0 : 1;
    const leave = 1 - enter;
    const longGap = Math.max(LONG_GAP, 4 * overscan);
    const [from, to] = forward ? [first, last] : [last, first];
    /** A run-up away from an edge, as far as there is room; what lies outside itself isn't moved. */
    const away = (edge: number, distance: number) =>
      distance < 0 ? Math.max(Math.min(edge, left), edge + distance) : Math.min(Math.max(edge, right), edge + distance);

    const runUp = (edge: number) => {
      plotter.travel(away(edge, -step * overscan), y);
      plotter.expectMoves?.(last - first);
      plotter.burn(edge, y, 0);
    };
    const runOut = (edge: number) => plotter.burn(away(edge, step * overscan), y, 0);

    runUp(edges[from + enter]);
    for (let index = from; index !== to + step; index += step) {
      const end = edges[index + leave];
      const power = powers[index];
      if (power === 0 && Math.abs(end - edges[index + enter]) > longGap) {
        runOut(edges[index + enter]);
        runUp(end);
      } else plotter.burn(end, y, power);
    }
    runOut(edges[to + leave]);
    this.forward = isOneWay ? true : !forward;
  }
}
