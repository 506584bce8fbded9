import { expect, it } from 'vitest';
import { boxOf } from '@/geometry/outline-index';
import { inRandomRounds } from '../../../tests/helpers/random';
import { CutEdges } from './common-edges';
import { widenOutlines, type CutOutline } from './cut-width';
import { SheetPlan } from './sheet-plan';
import { lengthOf, lineOf } from './stretches';

const box = (x: number, y: number, width: number, height = width) => ({
  points: [x, y, x + width, y, x + width, y + height, x, y + height],
  closed: true,
});
const sidesOf = (contour: CutOutline['contour']) => {
  const { minX, minY, maxX, maxY } = boxOf(contour, 0);
  return [minX, minY, maxX, maxY].map(side => Math.round(side * 1000) / 1000);
};
const KERF = 0.2;
const cut = async (outlines: Partial<CutOutline>[], kerf = KERF) => {
  const all = outlines.map(outline => ({ kerf, contour: box(0, 0, 1), ...outline }));
  return widenOutlines(all, await SheetPlan.of(all.map(({ contour }) => contour)));
};

it('moves each outline to the side that falls away, whatever it belongs to', async () => {
  const plate = box(0, 0, 100);
  const moved = await cut([
    { contour: box(40, 40, 5), kerf: 0.4 },
    // Drawn twice, and not quite in the same place.
    { contour: plate },
    { contour: box(0.001, 0, 100) },
    { contour: box(30, 30, 30) },
    { contour: box(70, 70, 5), kerf: 0 },
    { contour: box(10, 10, 5), kerf: -0.2 },
    { contour: { points: [1, 1, 5, 5], closed: false } },
  ]);
  expect(moved.map(contours => contours.length)).toEqual([1, 1, 1, 1, 1, 1, 1]);
  expect(moved.map(([contour]) => sidesOf(contour))).toEqual([
    [39.8, 39.8, 45.2, 45.2],
    [-0.1, -0.1, 100.1, 100.1],
    [-0.099, -0.1, 100.101, 100.1],
    [30.1, 30.1, 59.9, 59.9],
    [70, 70, 75, 75],
    [9.9, 9.9, 15.1, 15.1],
    [1, 1, 5, 5],
  ]);
});

it('makes holes smaller in a plate that is cut line by line', async () => {
  const sides = [
    [0, 0, 60, 0],
    [60, 0, 60, 40],
    [60, 40, 0, 40],
    [0, 40, 0, 0],
    // Divides it in two.
    [30, 0, 30, 40],
  ];
  const lines = sides.map(points => ({ contour: { points, closed: false } }));
  const moved = await cut([
    ...lines,
    { contour: box(5, 5, 20) },
    { contour: box(10, 10, 5) },
    { contour: box(70, 0, 9) },
  ]);
  expect(moved.slice(5).map(([contour]) => sidesOf(contour))).toEqual([
    [5.1, 5.1, 24.9, 24.9],
    [9.9, 9.9, 15.1, 15.1],
    [69.9, -0.1, 79.1, 9.1],
  ]);
});

it.each([
  [
    'that lines divide',
    [
      [20, 0, 20, 60],
      [40, 0, 40, 60],
      [0, 20, 60, 20],
      [0, 40, 60, 40],
    ],
  ],
  [
    'that lines beyond its edge divide',
    [
      [20, -9, 20, 69],
      [40, -9, 40, 69],
      [-9, 20, 69, 20],
      [-9, 40, 69, 40],
    ],
  ],
  [
    'that is drawn once more line by line',
    [
      [0, 0, 60, 0],
      [60, 0, 60, 60],
      [60, 60, 0, 60],
      [0, 60, 0, 0],
    ],
  ],
])('makes all holes smaller in a plate %s', async (_, lines) => {
  const moved = await cut([
    { contour: box(5, 5, 5) },
    { contour: box(25, 25, 5) },
    { contour: box(0, 0, 60) },
    ...lines.map(points => ({ contour: { points, closed: false } })),
  ]);
  expect(moved.slice(0, 3).map(([contour]) => sidesOf(contour))).toEqual([
    [5.1, 5.1, 9.9, 9.9],
    [25.1, 25.1, 29.9, 29.9],
    [-0.1, -0.1, 60.1, 60.1],
  ]);
});

it('keeps the size of a part in a window that is cut line by line', async () => {
  const sides = [
    [10, 10, 50, 10],
    [50, 10, 50, 50],
    [50, 50, 10, 50],
    [10, 50, 10, 10],
  ];
  const moved = await cut([
    { contour: box(20, 20, 9) },
    { contour: box(0, 0, 60) },
    ...sides.map(points => ({ contour: { points, closed: false } })),
  ]);
  expect(sidesOf(moved[0][0])).toEqual([19.9, 19.9, 29.1, 29.1]);
});

it.each([
  // Where one runs through the other, nothing is left that could be too large.
  ['holes', [box(0, 0, 60)], [10.1, 28, 49.9, 32], [28, 20.1, 32, 39.9]],
  ['parts', [], [9.9, 27.9, 50.1, 32.1], [27.9, 19.9, 32.1, 40.1]],
])('cuts each of two %s that cross along its own outline', async (_, plate, ...expected) => {
  const crossing = [box(10, 28, 40, 4), box(28, 20, 4, 20)];
  const moved = await cut([...crossing, ...plate].map(contour => ({ contour })));
  expect(moved.slice(0, 2).map(found => found.map(sidesOf))).toEqual(expected.map(sides => [sides]));
});

it('tells a part from its mirror image that lies over it', async () => {
  const bar = { points: [0, 0, 4, 0, 20, 16, 20, 20, 16, 20, 0, 4], closed: true };
  const mirrored = { points: bar.points.map((value, at) => (at % 2 ? value : 20 - value)), closed: true };
  const plan = await SheetPlan.of([bar, mirrored]);
  expect(plan.neighbours(0)).toEqual({ beside: [mirrored], around: [], inside: [] });
});

it('cuts a hole that is narrower than the cut where it was drawn', async () => {
  const [, slot] = await cut([{ contour: box(0, 0, 20) }, { contour: box(5, 5, 10, 0.15) }]);
  expect(slot.map(sidesOf)).toEqual([[5, 5, 15, 5.15]]);
});

const PLATE = box(-5, -5, 50);

it.each([
  ['a slit from the edge', [], [0, 0, 20, 0, 20, 9.95, 5, 9.95, 5, 10.05, 20, 10.05, 20, 20, 0, 20], 30],
  ['a line from the edge', [], [0, 0, 20, 0, 20, 10, 5, 10, 20, 10, 20, 20, 0, 20], 30],
  [
    'a hole with a narrow middle',
    [PLATE],
    [2, 2, 8, 2, 8, 5, 14, 5, 14, 2, 18, 2, 18, 8, 14, 8, 14, 5.1, 8, 5.1, 8, 8, 2, 8],
    12,
  ],
  ['nothing, at corners', [], [0, 0, 20, 0, 12, 10, 20, 20, 10, 12, 0, 20, 5, 10], 0],
])('cuts where it was drawn what the cut can’t follow: %s', async (_, around, points, length) => {
  const [moved] = await cut([{ points, closed: true }, ...around].map(contour => ({ contour })));
  const lines = moved.filter(({ closed }) => !closed).reduce((sum, line) => sum + lengthOf(line.points), 0);
  expect(Math.abs(lines - length)).toBeLessThan(0.8);
});

it.each([
  ['beside each other', [box(0, 0, 10), box(10, 0, 10)], 10],
  ['that lie apart', [box(0, 0, 10), box(10.5, 0, 10)], 0],
  ['in a grid', [box(0, 0, 10), box(10, 0, 10), box(0, 10, 10), box(10, 10, 10)], 40],
  ['of different sizes', [box(0, 0, 10), box(10, 2, 5)], 5],
  ['holes beside each other', [PLATE, box(0, 0, 10), box(10, 0, 10)], 10],
  ['a part that fills one end of a hole', [PLATE, box(0, 0, 30, 10), box(0, 0, 10)], 30],
])('leaves the common edges of outlines where they were drawn, and cuts them once: %s', async (_, contours, common) => {
  const moved = (await cut(contours.map(contour => ({ contour })))).flat();
  const lengths = (list: typeof moved) => list.reduce((sum, contour) => sum + lengthOf(lineOf(contour)), 0);
  const edges = new CutEdges();
  const skipped = moved.flatMap(contour => edges.take(contour)).reduce((sum, { from, to }) => sum + to - from, 0);
  // Where two outlines part, both turn half a cut later, and count as one line until they are 0.05 mm apart.
  const offForEachPair = KERF / 2 + 0.05;
  expect(Math.abs(skipped - common)).toBeLessThan(offForEachPair * contours.length ** 2);
  // Half a cut further out, a box is 0.8 mm longer, and a little more where it turns towards its neighbour.
  const longerForEach = 1;
  expect(Math.abs(lengths(moved) - lengths(contours))).toBeLessThan(longerForEach * contours.length);
});

it('cuts a common edge again where the machine was told otherwise for the neighbour', () => {
  const [edges, contour] = [new CutEdges(), box(0, 0, 10)];
  edges.take(contour, 1, 'M8');
  expect(edges.take(contour, 1)).toEqual([]);
  expect(edges.take(contour, 1)).not.toEqual([]);
});

it('divides a sheet with one cut between two parts, however they lie', async () => {
  await inRandomRounds({ rounds: 40 }, async random => {
    const parts: CutOutline['contour'][] = [];
    let wanted = 0;
    const divide = (x: number, y: number, width: number, height: number): void => {
      if (Math.max(width, height) < 12 || (parts.length && random.chance(0.1)))
        return void parts.push(box(x, y, width, height));
      const isAcross = width < height;
      const share = random.between(0.3, 0.7);
      wanted += isAcross ? width : height;
      const [first, second] = [share, 1 - share].map(part => part * (isAcross ? height : width)) as [number, number];
      divide(x, y, isAcross ? width : first, isAcross ? first : height);
      if (isAcross) divide(x, y + first, width, second);
      else divide(x + first, y, second, height);
    };
    divide(10, 10, 60, 45);
    wanted += 2 * (60 + 45);
    const kerf = random.pick([-0.1, 0.1, 0.2, 0.5]);
    const moved = (
      await cut(
        parts.map(contour => ({ contour })),
        kerf,
      )
    ).flat();
    const edges = new CutEdges();
    const length = moved.reduce((sum, contour) => {
      const skipped = edges.take(contour).reduce((all, { from, to }) => all + to - from, 0);
      return sum + lengthOf(lineOf(contour)) - skipped;
    }, 0);
    expect(Math.abs(length - wanted)).toBeLessThan(4 * Math.abs(kerf) * parts.length + 0.5);
  });
});
