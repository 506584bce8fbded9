import { expect, it } from 'vitest';
import { traceOutlines } from '.';
import { ShapePath } from '@/canvas/scene';
import { getPathBounds } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';

const draw = (w: number, h: number, isInside: (x: number, y: number) => boolean) => ({
  w,
  h,
  data: Int8Array.from({ length: w * h }, (_, i) => Number(isInside((i % w) + 0.5, Math.floor(i / w) + 0.5))),
});
const drawText = (...rows: string[]) => draw(rows[0].length, rows.length, (x, y) => rows[y | 0][x | 0] === '#');
const pointsOf = (d: string) => {
  const shape = new ShapePath();
  new PathData().addString(`${d}Z`).runOn({ path: shape });
  const [points] = shape.flat(0.01);
  return Array.from({ length: points.length / 2 }, (_, i) => ({ x: points[i * 2], y: points[i * 2 + 1] }));
};
/** Its sign tells the way round. */
const areaOf = (d: string) =>
  pointsOf(d).reduce((sum, { x, y }, i, all) => {
    const next = all[(i + 1) % all.length];
    return sum + x * next.y - next.x * y;
  }, 0) / 2;

it('follows curves within a pixel, with few of them', () => {
  for (const radius of [6.3, 40, 250]) {
    const middle = radius + 3.3;
    const side = Math.ceil(2 * radius + 8);
    const [circle] = traceOutlines(
      draw(side, side, (x, y) => Math.hypot(x - middle, y - middle) < radius),
      2,
      1,
    );
    for (const { x, y } of pointsOf(circle))
      expect(Math.abs(Math.hypot(x - middle, y - middle) - radius)).toBeLessThan(0.9);
    expect(circle.match(/[CL]/g)!.length).toBeLessThan(8 + Math.sqrt(radius) * 2);
  }
});

it('keeps straight sides and sharp corners exactly', () => {
  const [square] = traceOutlines(
    draw(60, 40, (x, y) => x > 10 && x < 50 && y > 5 && y < 30),
    2,
    1,
  );
  expect(areaOf(square)).toBeCloseTo(1000, 3);
  const { x, y, width, height } = getPathBounds(square, { isTight: true });
  expect([x, y, width, height].map(value => Math.round(value * 1000) / 1000)).toEqual([10, 5, 40, 25]);
  const [triangle] = traceOutlines(
    draw(100, 100, (px, py) => py > 10 && py < 90 && px > 5 && px < 5 + py),
    2,
    1,
  );
  expect(triangle.match(/C/g)?.length ?? 0).toBeLessThan(2);
});

it('runs around holes the other way, and around islands in them like around the whole', () => {
  const rings = draw(60, 60, (x, y) => Math.floor(Math.max(Math.abs(x - 30), Math.abs(y - 30)) / 8) % 2 === 0);
  expect(traceOutlines(rings, 2, 1).map(d => Math.round(areaOf(d)))).toEqual([2304, 256, -1024]);
});

it('joins pixels that touch by their corners where few are drawn', () => {
  const line = ['#.....', '.#....', '..#...', '...#..', '....#.', '.....#'];
  expect(traceOutlines(drawText(...line), 2, 1)).toHaveLength(1);
  const gap = line.map(row => row.replaceAll('#', '-').replaceAll('.', '#'));
  expect(traceOutlines(drawText(...gap), 2, 1)).toHaveLength(2);
});

it('leaves specks out, and draws what is as thin as a pixel', () => {
  const thin = draw(40, 9, (x, y) => y > 4 && y < 5 && x > 3 && x < 37);
  expect(areaOf(traceOutlines(thin, 2, 1)[0])).toBeGreaterThan(25);
  expect(traceOutlines(thin, 34, 1)).toEqual([]);
  expect(traceOutlines(drawText('#'), 0, 1)).toHaveLength(1);
  expect(
    traceOutlines(
      draw(30, 30, () => false),
      0,
      1,
    ),
  ).toEqual([]);
  expect(
    traceOutlines(
      draw(30, 30, () => true),
      0,
      1,
    ),
  ).toHaveLength(1);
});
