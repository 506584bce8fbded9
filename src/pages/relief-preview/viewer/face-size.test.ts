import { expect, it } from 'vitest';
import { faceSize } from './face-size';

it.each([
  [500, 500, 2, 2, 600, 600],
  [1000, 500, 2, 1, 600, 300],
  [1000, 333, 2, 0.67, 600, 201],
  [100, 300, 0.67, 2, 201, 600],
  [5000, 2, 2, 0.01, 600, 3],
])('carves a picture of %i × %i', (pictureWidth, pictureHeight, width, height, columns, rows) => {
  expect(faceSize(pictureWidth, pictureHeight)).toEqual({ width, height, columns, rows });
});
