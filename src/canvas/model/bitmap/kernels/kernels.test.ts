/*
 * Checks the kernels on tiny pictures whose results can be worked out by hand. Most colour changes
 * and effects run through `KERNELS` by name, as a picture's steps do, while blurs, dots, ink
 * layers and clearing are called directly. The blur cases pin down exact whole numbers because the
 * effects depend on the blur reading its own results. Where an effect is random or only a tendency
 * matters, the cases compare or leave it out.
 */
import { describe, expect, it } from 'vitest';
import {
  applySteps,
  boxBlur,
  floodClear,
  gaussianBlur,
  grayDots,
  KERNELS,
  neighbourhoodOffsets,
  rgbToCmyk,
  separateCMYKLayers,
} from '.';

/** A picture of one row. */
const pixels = (...colours: number[][]) => new Uint8ClampedArray(colours.flatMap(([r, g, b, a = 255]) => [r, g, b, a]));
/**
 * Runs one kernel over a picture one pixel high and returns an [r, g, b, a] for each colour given.
 */
const run = (name: string, parameter: unknown, ...colours: number[][]) => {
  const { data } = KERNELS[name](pixels(...colours), colours.length, 1, parameter);
  return Array.from({ length: colours.length }, (_, i) => [...data.slice(i * 4, i * 4 + 4)]);
};

/**
 * Its gray is 86, which the grayValue cases start from.
 */
const RED = [200, 40, 30];
/**
 * Half transparent, to show that alpha passes through unchanged.
 */
const LIGHT = [220, 230, 240, 128];

describe('adjustments', () => {
  // In the second saturation case the colour has a saturation of 0.2, which the factor 2 raises to
  // 0.4: the channels move from 150 and 100 to 175 and 75, around the same lightness.
  it.each<[string, unknown, number[], number[]]>([
    ['grayValue', [255, 0], RED, [86, 86, 86, 255]],
    ['grayValue', [100, 100], RED, [100, 100, 100, 255]],
    ['grayValue', [50, 150], RED, [91, 91, 91, 255]],
    ['colorInverted', true, LIGHT, [35, 25, 15, 128]],
    ['brightness', 50, RED, [255, 240, 230, 255]],
    ['brightness', -50, RED, [0, 0, 0, 255]],
    ['brightness', 1, LIGHT, [224, 234, 244, 128]],
    ['saturation', -50, RED, [115, 115, 115, 255]],
    ['saturation', 50, [150, 100, 100], [175, 75, 75, 255]],
    ['tone', 0, RED, [200, 40, 30, 255]],
    ['tone', 40, [255, 0, 0], [255, 0, 170, 255]],
    ['contrast', 30, [90, 90, 90, 0], [90, 90, 90, 0]],
    ['binary', undefined, [126, 126, 126], [0, 0, 0, 255]],
    ['binary', undefined, [128, 128, 128], [255, 255, 255, 255]],
  ])('%s %j', (name, parameter, colour, expected) => {
    expect(run(name, parameter, colour)).toEqual([expected]);
  });

  it('shifts the hue by 50 degrees at most', () => {
    expect(run('tone', 80, RED)).toEqual(run('tone', 50, RED));
  });

  // Takes two pixels, as the mean has to lie between them, here at about 120.
  it('spreads contrast around the mean gray', () => {
    const [dark, light] = run('contrast', 50, [80, 80, 80], [160, 160, 160]);
    expect(dark[0]).toBeLessThan(80);
    expect(light[0]).toBeGreaterThan(160);
  });

  // At 2000 kelvin blue is scaled by about 14 / 255, so 200 falls to about 11 while red stays. At
  // 8000 kelvin blue stays and red falls to about 173.
  it('warms and cools', () => {
    const [warm] = run('temperature', -50, [200, 200, 200]);
    const [cold] = run('temperature', 50, [200, 200, 200]);
    expect(warm[0]).toBeGreaterThan(warm[2] + 100);
    expect(cold[2]).toBeGreaterThan(cold[0]);
  });

  it('starts from the given pixels each time', () => {
    const image = { data: pixels(RED, LIGHT), width: 2, height: 1 };
    const before = [...image.data];
    // binary may write into the pixels it gets, so the copy in applySteps is what keeps the image.
    // "constructor" is a name that any object inherits; without the check for own keys it would be
    // run as a kernel.
    applySteps(image, [
      { type: 'binary', params: 127 },
      { type: 'constructor', params: 0 },
    ]);
    expect([...image.data]).toEqual(before);
    expect([...applySteps(image, []).data]).toEqual(before);
  });
});

describe('blurs', () => {
  it('reads already blurred neighbours, without fractions', () => {
    const values = [0, 0, 255, 0, 0];
    // From the left: 255 * 0.2741 = 69.9 gives 69, then 69 * 0.2741 + 255 * 0.4519 = 134.1 gives
    // 134. At the end the weights are divided by their sum 0.726, so 36 gives 13. The column pass
    // over a single row changes nothing.
    gaussianBlur(values, 5, 1, 1, 1);
    // Weights 0.2741, 0.4519, 0.2741; the value before is the new one.
    expect(values).toEqual([0, 69, 134, 36, 13]);
  });

  it.each([1, 3, 5, 20])('leaves white as it is, also behind what is dark (radius %i)', radius => {
    const [width, height] = [160, 160];
    // A dark square of 5 by 5 in the corner. If values just below 255 were floored, the loss would
    // be handed on to the far side.
    const values = Array.from({ length: width * height }, (_, at) => (at % width < 5 && at < 5 * width ? 0 : 255));
    gaussianBlur(values, width, height, radius, Math.sqrt(radius));
    const isFar = (_value: number, at: number) => Math.max(at % width, at / width) > 100;
    expect(new Set(values.filter(isFar))).toEqual(new Set([255]));
  });

  it('takes a radius below one as three', () => {
    const one = [9, 200, 30, 40, 50];
    const other = [...one];
    // Both calls get the same sigma, so that the radius alone could make a difference.
    gaussianBlur(one, 5, 1, 0.5, Math.SQRT1_2);
    gaussianBlur(other, 5, 1, 3, Math.SQRT1_2);
    expect(one).toEqual(other);
  });

  it('reads outside neighbours from the first column and row', () => {
    const values = [9, 0, 0, 0, 0, 0, 0, 0, 90];
    boxBlur(values, 3, 3, 1);
    // The three neighbours beyond the corner, and itself, have its own value.
    expect(values[0]).toBe(4);
  });
});

describe('effects', () => {
  it('makes a drawing of an edge', () => {
    // Black has no tone to lighten and white is clamped, so the outer pixels come out the same
    // however far the blur reaches.
    const [left, , , right] = run('sketch', {}, [0, 0, 0], [0, 0, 0], [255, 255, 255], [255, 255, 255]);
    expect(left[0]).toBe(0);
    expect(right[0]).toBe(255);
  });

  it('keeps transparent black in a flat comic black and transparent', () => {
    expect(run('comic', 'comic3', [0, 0, 0, 0])).toEqual([[0, 0, 0, 0]]);
  });

  it('draws comics in black and white', () => {
    // comic2 is not among them: it has middle tones and random hatching.
    for (const variant of [undefined, 'comic3'])
      for (const [r, g, b] of run('comic', variant, RED, LIGHT, [0, 0, 0], [255, 255, 255])) {
        expect([0, 255]).toContain(r);
        expect([g, b]).toEqual([r, r]);
      }
  });

  it('sizes halftone dots by the ink around them, none where nothing is', () => {
    const size = 24;
    const image = new Uint8ClampedArray(size * size * 4);
    // All pixels are black, the right half transparent. The ink around a point is thus the same
    // everywhere, and alpha alone decides whether its dot has a size.
    for (let i = 0; i < size * size; i++) image[i * 4 + 3] = i % size < size / 2 ? 255 : 0;
    const [dots] = grayDots(image, size, size, 4, 45);
    // The cube root of the ink, about 0.4, times twice the radius of 4: about 3.2.
    const full = Math.cbrt(255 / 4000) * 8;
    expect(dots.length).toBeGreaterThan(10);
    for (const { x, radius } of dots) expect(radius).toBeCloseTo(x < size / 2 ? full : 0);
  });

  // Unclamped, −2 would make the grid's step 0 and −1.999999 almost 0. Clamped to a radius of 0
  // the step is 2, which gives at most 8 by 8 points here. A word counts as 0 too.
  it.each([-2, -1.999999, 1e9, 'wide'])('ends with halftone dots of any size: %s', radius => {
    expect(grayDots(new Uint8ClampedArray(400), 10, 10, radius as number, 45)[0].length).toBeLessThan(100);
  });

  it('separates inks', () => {
    expect(rgbToCmyk(255, 0, 0)).toEqual([0, 1, 1, 0]);
    const layers = separateCMYKLayers({ data: pixels([255, 255, 255], [0, 0, 0, 0]), width: 2, height: 1 });
    // The amount of ink in both pixels, then the alpha of the second, which is opaque although its
    // pixel was transparent.
    expect(layers.map(({ data }) => [data[0], data[4], data[7]])).toEqual([
      [0, 0, 255],
      [0, 0, 255],
      [0, 0, 255],
      [0, 255, 255],
    ]);
  });
});

describe('clearing an area', () => {
  it('stops at other colours and at transparent pixels', () => {
    const row = pixels(RED, RED, [0, 0, 0], RED, [200, 40, 30, 0], RED);
    // A tolerance of 1 accepts equal colours alone. The first call clears two pixels and stops at
    // black; the second clears its own and stops at the transparent one, so the last pixel stays.
    floodClear(row, 6, 1, 0, 0, 1);
    floodClear(row, 6, 1, 3, 0, 1);
    expect([3, 7, 11, 15, 19, 23].map(i => row[i])).toEqual([0, 0, 255, 0, 0, 255]);
  });

  it('knows the neighbours of a pixel', () => {
    expect(neighbourhoodOffsets(1)).toEqual([]);
    expect(neighbourhoodOffsets(3)).toHaveLength(8);
    // Offsets run row by row from the top left, so the second is the pixel straight above.
    expect(neighbourhoodOffsets(3)[1]).toEqual([0, -1]);
  });
});
