import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { RectangleLike } from '@/geometry/rectangle';
import { pixelsOf } from '../../../tests/helpers/canvas-context';
import { drawPictures } from '../../../tests/helpers/draw-pictures';
import type { Pixels } from '../../../tests/helpers/png';
import { Measure, type Spread } from './spread';

/** What a garment printer gets, and where on the film. */
export interface Film extends RectangleLike {
  colours: Pixels;
  /** Black where white ink comes below the colours. */
  white: Pixels;
}

/** Pixels within areas that differ; edges may. */
const FEW = 3;

/** Counts those whose neighbours differ as well. */
function countDifferent({ width, height }: Pixels, differs: (pixel: number) => boolean): number {
  const found = Uint8Array.from({ length: width * height }, (_, pixel) => Number(differs(pixel)));
  const around = [-1, 0, 1].flatMap(row => [-1, 0, 1].map(column => row * width + column));
  return found.reduce((sum, value, pixel) => sum + Number(value && around.every(by => found[pixel + by])), 0);
}

/** The colour as one number; 0 where there is none. */
const colourAt = ({ data }: Pixels, pixel: number): number =>
  data[pixel * 4 + 3] && 1 + data[pixel * 4] * 65536 + data[pixel * 4 + 1] * 256 + data[pixel * 4 + 2];

/** By their boxes. */
export function isAnyCovered(canvas: QCanvas): boolean {
  const boxes = canvas.getInteractiveElements().flatMap(one => (one.visible ? [canvas.getRealBoundsOf(one)] : []));
  const isOver = (one: RectangleLike, other: RectangleLike) =>
    one.x < other.x + other.width &&
    other.x < one.x + one.width &&
    one.y < other.y + other.height &&
    other.y < one.y + one.height;
  return boxes.some((box, at) => boxes.slice(at + 1).some(other => isOver(box, other)));
}

/** Holds what is seen on a canvas beside the film, which is pressed on face down. */
export function compareFilm(canvas: QCanvas, film?: Film): string[] {
  const seen = canvas.getInteractiveElements().filter(({ visible }) => visible);
  if (!film) return seen.length ? ['nothing is printed'] : [];
  const { colours, white, ...place } = film;
  const { width } = colours;
  const resolution = width / place.width;
  const region = canvas.getDisplaysBounds(seen);
  const whole = pixelsOf(drawPictures(canvas.viewport.displayLayer, { region, resolution }));
  const left = Math.round((place.x - region.x) * resolution);
  const top = Math.round((place.y - region.y) * resolution);
  const shownAt = (pixel: number) => {
    const column = left + width - 1 - (pixel % width);
    const row = top + Math.floor(pixel / width);
    const isOnFilm = column >= 0 && row >= 0 && column < whole.width && row < whole.height;
    return isOnFilm ? colourAt(whole, row * whole.width + column) : 0;
  };
  const count = ({ data }: Pixels) => {
    let sum = 0;
    for (let at = 3; at < data.length; at += 4) if (data[at]) sum++;
    return sum;
  };
  const wrong = countDifferent(colours, pixel => shownAt(pixel) !== colourAt(colours, pixel));
  const bare = countDifferent(white, pixel => Boolean(shownAt(pixel)) !== (white.data[pixel * 4] === 0));
  const beside = count(whole) - count(colours);
  return [
    wrong > FEW && `${wrong} pixels are printed otherwise than shown`,
    bare > FEW && `${bare} pixels have white ink without colours, or the other way round`,
    beside > 0.04 * count(whole) + 20 && `${beside} pixels that are shown aren’t on the film`,
  ].filter(fault => fault !== false);
}

/** How much there is of each colour, as it will be read. */
export function filmTotals({ colours, x, y, width, height }: Film): Record<string, Spread> {
  const measures = new Map<number, Measure>();
  const [across, down] = [width / colours.width, height / colours.height];
  for (let pixel = 0; pixel < colours.width * colours.height; pixel++) {
    const colour = colourAt(colours, pixel);
    if (!colour) continue;
    if (!measures.has(colour)) measures.set(colour, new Measure());
    const right = x + width - (pixel % colours.width) * across;
    const middle = y + (Math.floor(pixel / colours.width) + 0.5) * down;
    measures.get(colour)!.add([right - across, middle], [right, middle], down);
  }
  return Object.fromEntries(
    [...measures].map(([colour, { spread }]) => [`what is printed in ${(colour - 1).toString(16)}`, spread]),
  );
}
