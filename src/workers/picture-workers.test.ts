import { describe, expect, it } from 'vitest';
import { imageProcess } from './bitmap-resize';
import { correctedImage, identifyCircleCode, secondCalib } from './camera';
import { edge } from './edge';

const greys = (values: number[], alpha = 255) => values.flatMap(value => [value, value, value, alpha]);
const process = (values: number[], width: number, bitmapMode?: string, more = {}) => {
  const [oWidth, oHeight] = [width, values.length / width];
  const size = { oWidth, oHeight, destWidth: oWidth, destHeight: oHeight };
  const { data } = imageProcess({ ...size, source: greys(values), bitmapMode, ...more });
  return Array.from({ length: data.length / 4 }, (_, i) => data[i * 4]);
};

describe('pictures for engraving', () => {
  it.each([
    [undefined, [100, 120, 130, 200]],
    ['GrayScale', [100, 120, 130, 200]],
    ['unknown', [100, 120, 130, 200]],
    ['Floyd', [0, 255, 0, 255]],
    ['Atkinson', [0, 255, 255, 255]],
    ['Bayer', [0, 0, 0, 255]],
  ])('are dithered by %s', (mode, expected) => {
    expect(process([100, 120, 130, 200], 4, mode)).toEqual(expected);
  });

  it('hand errors on around the end of a row', () => {
    // 126 more than white allows: the first pixel of the next row is reached.
    expect(process([255, 126, 20, 20], 2, 'Floyd')).toEqual([255, 0, 0, 0]);
    expect(process([255, 126, 80, 255], 2, 'Floyd')).toEqual([255, 0, 255, 255]);
  });

  it('lie on white, and keep their opacity when asked to', () => {
    const request = { oWidth: 2, oHeight: 1, destWidth: 1, destHeight: 1, source: [1, 1, 1, 255, 9, 9, 9, 0] };
    expect([...imageProcess(request).data]).toEqual([0, 0, 0, 255]);
    expect([...imageProcess({ ...request, source: [0, 0, 0, 0, 0, 0, 0, 0], keepAlpha: true }).data]).toEqual([
      255, 255, 255, 0,
    ]);
    expect(process([0, 100], 2, undefined, { destWidth: 4 })).toEqual([0, 50, 100, 100]);
  });
});

it('straightens photos by four points', () => {
  const [width, height] = [60, 40];
  // A bright sheet between these corners, its left half red.
  const corners = [
    { x: 20, y: 10 },
    { x: 40, y: 10 },
    { x: 50, y: 30 },
    { x: 10, y: 30 },
  ];
  const rgbaArr = new Uint8ClampedArray(width * height * 4);
  for (let y = 10; y < 30; y++)
    for (let x = 10; x < 50; x++)
      if (x > 20 - (y - 10) / 2 && x < 40 + (y - 10) / 2)
        rgbaArr.set(x < 30 ? [255, 0, 0, 255] : [255, 255, 255, 255], (y * width + x) * 4);
  const found = secondCalib({ rgbaArr, width, height, points: corners });
  if (!found) throw new Error('not straightened');
  const greenAt = ({ buffer }: { buffer: Uint8ClampedArray }, x: number, y: number) => buffer[(y * width + x) * 4 + 1];
  for (const picture of [found, correctedImage({ rgbaArr, points: found.points })])
    expect(
      [
        [3, 3],
        [27, 20],
        [33, 20],
        [56, 36],
      ].map(([x, y]) => greenAt(picture, x, y)),
    ).toEqual([0, 0, 255, 255]);
  expect(secondCalib({ rgbaArr, width, height, points: corners.map(() => corners[0]) })).toBe(false);
  expect(identifyCircleCode).toThrow('can’t be read');
});

it('finds edges', () => {
  const { rgbData } = edge({ data: greys([0, 0, 0, 255, 255, 255]), width: 6, height: 1 });
  expect(Array.from({ length: 6 }, (_, i) => rgbData[i * 3])).toEqual([0, 0, 255, 255, 0, 0]);
  expect(() => edge({ data: [], width: 0, height: 1 })).toThrow('Invalid width or height');
});
