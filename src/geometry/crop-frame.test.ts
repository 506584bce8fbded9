import { expect, it } from 'vitest';
import { keepInside, largestArea, pullHandle, ratioOf, sizeArea, zoomArea, type CropRatio } from './crop-frame';

const picture = { width: 300, height: 200 };

it.each([
  ['1:1', 200, 200],
  ['16:9', 300, 168.75],
  ['9:16', 112.5, 200],
  ['free', 300, 200],
  ['primary', 300, 200],
] as [CropRatio, number, number][])('begins with the largest part in the ratio %s', (ratio, width, height) => {
  const area = largestArea(picture, ratioOf(ratio, picture));
  expect(area).toEqual({ x: (300 - width) / 2, y: (200 - height) / 2, width, height });
});

it('never leaves the picture, however it is moved, zoomed, sized or pulled', () => {
  const area = { x: 100, y: 50, width: 100, height: 100 };
  expect(keepInside({ ...area, x: -20, y: 500 }, picture)).toMatchObject({ x: 0, y: 100 });
  expect(zoomArea(area, 9, picture)).toEqual({ x: 50, y: 0, width: 200, height: 200 });
  expect(zoomArea(area, 0.5, picture)).toEqual({ x: 125, y: 75, width: 50, height: 50 });
  expect(sizeArea(area, { width: 400 }, picture, 1)).toMatchObject({ width: 200, height: 200 });
  expect(sizeArea(area, { width: 50 }, picture)).toEqual({ x: 125, y: 50, width: 50, height: 100 });
  expect(pullHandle(area, [-1, -1], -500, -10, picture)).toEqual({ x: 0, y: 40, width: 200, height: 110 });
  expect(pullHandle(area, [1, 0], 300, 0, picture, 1)).toEqual({ x: 100, y: 50, width: 150, height: 150 });
  expect(pullHandle(area, [1, 1], -500, -500, picture)).toMatchObject({ width: 1, height: 1 });
});
