/*
 * Checks the map generators on small synthetic pictures whose results can be worked out by hand,
 * then the frame and the whole set. Expected values are bytes after rounding.
 */
import { expect, it } from 'vitest';
import { AmbientOcclusionMapGenerator } from './ambient-occlusion-map-generator';
import { DisplacementMapGenerator } from './displacement-map-generator';
import { frameImage } from './frame-image';
import { grayscale } from './grayscale';
import { NormalMapGenerator } from './normal-map-generator';
import { emptyPixels, type Pixels } from './pixels';
import { ReliefMapSet } from './relief-map-set';

/**
 * Builds a grey picture from a function of column and row, with one alpha for all pixels.
 */
const picture = (width: number, height: number, grey: (column: number, row: number) => number, alpha = 255): Pixels => {
  const pixels = emptyPixels(width, height);
  for (let at = 0; at < width * height; at++) {
    const value = grey(at % width, Math.floor(at / width));
    pixels.data.set([value, value, value, alpha], 4 * at);
  }
  return pixels;
};
/**
 * The four channels of one pixel as a plain array, so that toEqual can compare them.
 */
const at = ({ data, width }: Pixels, column: number, row: number) => [
  ...data.subarray(4 * (row * width + column), 4 * (row * width + column) + 4),
];
/**
 * Gives z = (1 + 512) / 1.8 = 285, against which the slopes below are measured.
 */
const steep = { strength: 1.8, level: 9, normalType: 1 };

it('turns colours into heights', () => {
  const data = Uint8ClampedArray.from([255, 0, 0, 9, 0, 255, 0, 255, 0, 0, 255, 255]);
  const { data: greys } = grayscale({ data, width: 3, height: 1 });
  // The second figure is an alpha of 9, which must stay as it was.
  expect([greys[0], greys[3], greys[4], greys[8]]).toEqual([54, 9, 182, 18]);
});

it('finds the slopes of a picture, also over its edges', () => {
  const flat = new NormalMapGenerator().update(picture(4, 4, () => 77));
  expect(at(flat, 0, 0)).toEqual([128, 128, 255, 255]);
  // Beside the step the kernel adds up to 16 × 255 = 4080, far above 285, so red reaches 255 and
  // blue stays near the middle at 136.
  const edge = new NormalMapGenerator(steep).update(picture(8, 8, column => (column < 4 ? 0 : 255)));
  expect([at(edge, 3, 4), at(edge, 4, 4)]).toEqual([
    [255, 128, 136, 255],
    [255, 128, 136, 255],
  ]);
  // Column 0 has column 7 as its left neighbour, so the picture falls there as steeply as it rises
  // in the middle.
  expect(at(edge, 0, 4)[0]).toBe(0);
  const step = new NormalMapGenerator(steep).update(picture(8, 8, column => (column < 4 ? 0 : 1)));
  // A step of one grey gives x = 16, and 16 / √(16² + 285²) is 0.0561.
  expect(at(step, 3, 4)[0]).toBe(Math.round((0.5 + 0.0561 / 2) * 255));
});

it.each([
  [{ contrast: 0.5 }, 153, 204],
  [{ invert: true }, 153, 102],
])('moves places by their height: %j', (options, value, expected) => {
  const generator = new DisplacementMapGenerator(options);
  expect(at(generator.createDisplacementMap(picture(1, 1, () => value)), 0, 0)).toEqual([
    expected,
    expected,
    expected,
    255,
  ]);
  // With an alpha of 200 the height no longer matters: the pixel counts as white, 255, or 0 when
  // inverted.
  const clear = generator.createDisplacementMap(picture(1, 1, () => value, 200));
  expect(clear.data[0]).toBe('invert' in options ? 0 : 255);
});

it('dims what lies low', () => {
  const map = new AmbientOcclusionMapGenerator().createAmbientOcclusionTexture(picture(2, 1, column => column * 64));
  // For 64 the light is the root of 64 / 255, about 0.501, which makes 128.
  expect([map.data[0], map.data[4]]).toEqual([255, 128]);
});

it('sharpens and softens, and else leaves a map alone', () => {
  const draw = (smoothing: number) => {
    // On 40 × 40 pixels a smoothing of 5 sets the taps one pixel apart. At column 19 four of the
    // nine taps, with a weight of 0.418, fall on the bright side, so the blur is about 142 and the
    // sharpened value 200 − 142 = 58.
    const bar = picture(40, 40, column => (column >= 20 ? 200 : 100));
    return new DisplacementMapGenerator({ smoothing }).createDisplacementMap(bar);
  };
  expect(draw(0).data[4 * 19]).toBe(100);
  expect(draw(5).data[4 * 19]).toBeLessThan(70);
  expect(draw(-5).data[4 * 19]).toBeGreaterThan(130);
});

it.each([
  [1000, 500, 612, 356],
  [500, 1000, 356, 612],
  [300, 300, 612, 612],
  [1000, 333, 612, 271],
])('frames a picture of %i × %i', (width, height, framedWidth, framedHeight) => {
  // The white patch in the corner shows that the picture starts exactly at the border and isn't
  // turned.
  const framed = frameImage(
    picture(width, height, (column, row) => (column < 30 && row < 30 ? 255 : 90)),
    50,
    7,
  );
  expect([framed.width, framed.height]).toEqual([framedWidth, framedHeight]);
  // Column 49 is the last of the border; 52, 52 lies just inside the picture.
  expect([at(framed, 49, 60)[0], at(framed, 52, 52)[0], at(framed, 300, 150)[0]]).toEqual([7, 255, 90]);
});

it('carves a picture: black is deep, white and the rim are level', () => {
  const set = new ReliefMapSet({ invert: true }, steep);
  const { displacementMap, normalMap, ambientOcclusionMap } = set.getMapsByImage(
    picture(200, 100, column => (column < 100 ? 0 : 255)),
  );
  // In order: the rim, the black half, which inversion raises to 255, and the white half.
  expect([at(displacementMap, 10, 10)[0], at(displacementMap, 100, 150)[0], at(displacementMap, 500, 150)[0]]).toEqual([
    0, 255, 0,
  ]);
  expect([normalMap.width, ambientOcclusionMap.height]).toEqual([612, 356]);
});
