import { expect, it } from 'vitest';
import { orderContours } from './order-contours';

const box = (name: string, x: number, y: number, size: number) => ({
  name,
  points: [x, y, x + size, y, x + size, y + size, x, y + size],
  closed: true,
});
const line = (name: string, ...points: number[]) => ({ name, points, closed: false });

it.each([true, false])(
  'cuts a plate free last, though lines on it wait for each other: as drawn %s',
  async isAsDrawn => {
    const frame = [
      [10, 10, 60, 10],
      [60, 10, 60, 60],
      [60, 60, 10, 60],
      [10, 60, 10, 10],
    ];
    const contours = [
      box('plate', 0, 0, 100),
      ...frame.map(points => line('frame', ...points)),
      box('hole', 30, 30, 10),
      // From the frame into the hole that it encloses.
      line('way', 10, 35, 34, 35),
      line('end', 34, 35, 38, 35),
      box('corner', 90, 90, 5),
    ];
    const names = (await orderContours(contours, { isAsDrawn })).map(({ name }) => name);
    expect(names).toHaveLength(contours.length);
    expect(names.at(-1)).toBe('plate');
    expect(names.indexOf('hole')).toBeLessThan(names.lastIndexOf('frame'));
  },
);

it.each([
  ['a slit from the edge', line('inner', -0.001, 50, 30, 50)],
  ['a slit that is drawn longer than it will be', line('inner', 50, 20, 50, 130)],
  ['a line from edge to edge', line('inner', -20, 40, 120, 60)],
  ['a notch', box('inner', 80, 80, 40)],
])('cuts %s before the part falls out', async (_, inner) => {
  const beside = [box('beside', 100, 0, 100), line('beside', -50, 0, 100, 0), box('beside', 0, -10, 10)];
  const names = (await orderContours([box('part', 0, 0, 100), inner, ...beside])).map(({ name }) => name);
  expect(names).toHaveLength(5);
  expect(names.indexOf('inner')).toBeLessThan(names.indexOf('part'));
  // What only touches the part may come whenever it lies on the way.
  expect(names[0]).toBe('beside');
});
