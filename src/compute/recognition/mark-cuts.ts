import { joinLines } from './join-lines';
import { areasOf } from './pixel-areas';

/** Pixels a millimetre: a cut has to stay a line. */
export const SCALE = 4;
/** Of the sheet's usual brightness: what is darker than that isn't the sheet. */
const DARKEST = 0.4;
/**
 * How far a line stands out from what is around it, in steps of 255: more than the sheet's own grain and flecks, which
 * nearly all lie within their usual contrast, and more than the edge of a reflection.
 */
const CONTRAST = { least: 14, more: 4, timesUsual: 2.5, share: 0.2 };
/** Of that contrast: enough beside what stands out fully. */
const FAINT = 0.5;
/** How far a line is followed so, in millimetres. */
const REACH = 3;
/** What is followed further is so much clearer than the grain within so many millimetres. */
const CLEARER = 2.2;
const AROUND_LINE = 2;
const FAINTEST = 0.15;
/** In millimetres that stand out fully: less is a fleck. */
const SMALLEST_MARK = 1.5;
/** In millimetres: where it ends, its other end is looked for. */
const SHORTEST_LINE = 4;
const WIDEST_GAP = 20;

const sorted = (values: number[]) => values.sort((one, other) => one - other);

/** The mean of the values around each place, so many to each side. */
function meansAround(values: Float32Array, width: number, reach: number): Float32Array {
  const along = (from: Float32Array, length: number, step: number, nextLine: number) => {
    const means = new Float32Array(from.length);
    for (let line = 0; line < from.length / length; line++) {
      const start = line * nextLine;
      let sum = 0;
      for (let at = -reach; at < length; at++) {
        if (at + reach < length) sum += from[start + (at + reach) * step];
        if (at > reach) sum -= from[start + (at - reach - 1) * step];
        if (at >= 0) means[start + at * step] = sum / (Math.min(at + reach, length - 1) - Math.max(at - reach, 0) + 1);
      }
    }
    return means;
  };
  return along(along(values, width, 1, width), values.length / width, width, 1);
}

/**
 * Marks what stands out, and what goes on from there faintly: a cut does where it crosses dark grain. It is followed as
 * long as it is clearer than the grain around it.
 */
function followFaintly(strengths: Float32Array, width: number): Uint8Array {
  const means = meansAround(strengths, width, AROUND_LINE * SCALE);
  const marks = new Uint8Array(strengths.length);
  let ends: number[] = [];
  strengths.forEach((strength, pixel) => {
    if (strength <= 1) return;
    marks[pixel] = 1;
    ends.push(pixel);
  });
  for (let step = 0; ends.length > 0; step++) {
    const next: number[] = [];
    for (const pixel of ends)
      for (const row of [-width, 0, width])
        for (const other of [pixel + row - 1, pixel + row, pixel + row + 1]) {
          if (marks[other]) continue;
          const isClear = strengths[other] > Math.max(FAINTEST, CLEARER * means[other]);
          if (!isClear && !(step < REACH * SCALE && strengths[other] > FAINT)) continue;
          marks[other] = 1;
          next.push(other);
        }
    ends = next;
  }
  return marks;
}

/** How far each place stands out from what is `around` it, where 1 is more than the sheet's own grain does. */
function findStrengths(data: Uint8Array, around: Uint8Array): Float32Array {
  const sample = Array.from({ length: Math.ceil(data.length / 37) }, (_, index) => index * 37);
  const middle = sorted(sample.map(pixel => around[pixel]))[sample.length >> 1];
  const contrasts = sorted(sample.map(pixel => data[pixel] - around[pixel]));
  const limitFor = (usual: number) => Math.max(CONTRAST.least, CONTRAST.timesUsual * usual + CONTRAST.more);
  // On a dark sheet cuts are lighter than what is around them.
  const darker = limitFor(-contrasts[Math.floor(contrasts.length * 0.05)]);
  const lighter = limitFor(contrasts[Math.floor(contrasts.length * 0.95)]);
  return Float32Array.from(data, (grey, pixel) => {
    const contrast = grey - around[pixel];
    const least = around[pixel] * CONTRAST.share;
    if (around[pixel] < middle * DARKEST) return 2;
    return contrast < 0 ? -contrast / Math.max(darker, least) : contrast / Math.max(lighter, least);
  });
}

/** Marks pixels that don't look like the sheet itself: what was cut or burned there, and what lies on it. */
export function markCuts(data: Uint8Array, around: Uint8Array, width: number): Uint8Array {
  const strengths = findStrengths(data, around);
  const marks = followFaintly(strengths, width);
  const lines: number[] = [];
  for (const { pixels, extent } of areasOf(marks, width, { isLine: true })) {
    if (pixels.filter(pixel => strengths[pixel] > 1).length < SMALLEST_MARK * SCALE)
      for (const pixel of pixels) marks[pixel] = 0;
    else if (extent >= SHORTEST_LINE * SCALE) for (const pixel of pixels) lines.push(pixel);
  }
  joinLines(marks, width, lines, { clear: 2 * SCALE, widest: WIDEST_GAP * SCALE });
  return marks;
}
