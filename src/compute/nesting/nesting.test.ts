import { expect, it } from 'vitest';
import { letterPath } from '../../../tests/helpers/letter-path';
import { nestParts, type SmartComposingPlacement, type SmartComposingRequest } from './nest-parts';

const square = (x: number, y: number, size: number) => `M${x} ${y}h${size}v${size}h${-size}Z`;
const part = (id: string, path: string) => ({ id, displays: [{ displayId: id, path }] });
const nest = async (element: SmartComposingRequest['element'], more: Partial<SmartComposingRequest> = {}) =>
  (await nestParts({ element, sheet: { w: 100, h: 100 }, is_same_side: true, ...more })) as SmartComposingPlacement[];

/** Boxes of upright squares after they have been moved. */
const boxesOf = (placements: SmartComposingPlacement[], from: Record<string, [x: number, y: number, size: number]>) =>
  placements.map(({ displayId, matrix: { a, b, c, d, tx, ty } }) => {
    const [x, y, size] = from[displayId];
    const corners = [x, x + size].flatMap(px =>
      [y, y + size].map(py => [a * px + c * py + tx, b * px + d * py + ty] as const),
    );
    return [0, 1].map(axis => Math.min(...corners.map(corner => corner[axis]))).concat(size) as number[];
  });

it('keeps the distance, stays on the sheet and says how much is used', async () => {
  const from: Record<string, [number, number, number]> = {};
  for (let i = 0; i < 9; i++) from[`p${i}`] = [300 - i * 7, i * 5, 24];
  const elements = Object.entries(from).map(([id, place]) => part(id, square(...place)));
  const placements = await nest(elements, { is_same_side: false, spacing: 3, auto_rotate: true });
  expect(placements).toHaveLength(9);
  expect(placements[0].ratio).toBeCloseTo((9 * 24 * 24) / 10_000);
  const boxes = boxesOf(placements, from);
  boxes.forEach(([x, y, size], i) => {
    expect(Math.min(x, y)).toBeGreaterThan(-1e-6);
    expect(Math.max(x, y) + size).toBeLessThan(100 + 1e-6);
    for (const [ox, oy] of boxes.slice(i + 1))
      expect(Math.max(Math.abs(x - ox), Math.abs(y - oy)) - 24).toBeGreaterThanOrEqual(3 * 0.7);
  });
});

it('keeps no more distance than was asked for', async () => {
  const from: Record<string, [number, number, number]> = {};
  for (let i = 0; i < 8; i++) from[`p${i}`] = [300 + i * 31.7, i * 0.3, 20];
  const elements = Object.entries(from).map(([id, place]) => part(id, square(...place)));
  const boxes = boxesOf(await nest(elements, { is_same_side: false, spacing: 5 }), from);
  for (const place of boxes.flatMap(([x, y]) => [x, y])) expect(place - 25 * Math.round(place / 25)).toBeCloseTo(0, 3);
});

it.each([
  ['tiles that share their edges', 16, 200, (x: number, y: number) => square(x, y, 50)],
  ['discs that fit in rows', 200, 150, (x: number, y: number) => `M${x} ${y}a5 5 0 1 0 10 0a5 5 0 1 0 -10 0z`],
])('places %s', async (_, count, side, draw) => {
  const elements = Array.from({ length: count }, (_, i) => part(`p${i}`, draw((i % 7) * 71.3, Math.floor(i / 7) * 60)));
  expect(await nest(elements, { sheet: { w: side, h: side } })).toHaveLength(count);
});

it.each([
  [280, 90, 0],
  [210, 120, 0],
  [286, 94, 2],
])('places a dozen written tags on %s × %s mm, %s mm apart', async (w, h, spacing) => {
  const tags = Array.from({ length: 12 }, (_, i) => {
    const [x, y] = [(i % 4) * 71, Math.floor(i / 4) * 31];
    const paths = [
      `M${x} ${y}h70v30h-70Z`,
      `M${x + 5} ${y + 5}h50v20h-50Z`,
      `M${x + 60} ${y + 5}a2 2 0 1 0 4 0a2 2 0 1 0 -4 0Z`,
    ];
    return { id: `${i}`, displays: paths.map((path, at) => ({ displayId: `${i} ${at}`, path })) };
  });
  const placements = await nest(tags, { sheet: { w, h }, spacing, is_same_side: !spacing, auto_rotate: true });
  expect(placements).toHaveLength(36);
  expect(placements[0].ratio).toBeCloseTo((12 * 70 * 30) / w / h);
});

it('lays letters into each other’s bays', async () => {
  const alphabet = Array.from({ length: 26 }, (_, i) => String.fromCharCode(65 + i));
  const letters = alphabet.map((letter, i) => part(letter, letterPath(letter, 30 * i, 0, 25.4)));
  expect(await nest(letters, { sheet: { w: 90, h: 70 }, auto_rotate: true })).toHaveLength(26);
});

it('takes along what lies on a part, and gives other lines a place of their own', async () => {
  const card = part('card', square(300, 300, 60));
  const fold = part('fold', 'M300 330h61');
  const apart = part('apart', 'M0 0h40');
  const [first, ...rest] = await nest([fold, apart, card], { includeIsOne: true });
  const matrixOf = Object.fromEntries([first, ...rest].map(({ displayId, matrix }) => [displayId, matrix]));
  expect(matrixOf.fold).toEqual(matrixOf.card);
  expect(Object.keys(matrixOf).sort()).toEqual(['apart', 'card', 'fold']);
  expect(matrixOf.apart).not.toEqual(matrixOf.card);
});

it('begins at the corner, and leaves no gaps between a few parts', async () => {
  const from: Record<string, [number, number, number]> = { a: [50, 50, 10], b: [0, 0, 12], c: [70, 5, 11] };
  const placements = await nest(Object.entries(from).map(([id, place]) => part(id, square(...place))));
  const boxes = boxesOf(placements, from).sort(([, one], [, other]) => one - other);
  expect(Math.max(...boxes.map(([x]) => x))).toBeLessThan(0.5);
  let end = 0;
  for (const [, y, size] of boxes) {
    expect(y - end).toBeLessThan(1);
    end = y + size;
  }
});

it('uses the hole of a frame, unless what lies in it belongs to it', async () => {
  const frame = part('frame', `${square(0, 0, 96)}${square(10, 10, 76)}`);
  const inner = part('inner', square(200, 200, 60));
  const [, placed] = await nest([frame, inner]);
  const { tx, ty } = placed.matrix;
  expect(Math.min(200 + tx, 200 + ty)).toBeGreaterThan(9);

  const together = await nest([frame, part('own', square(20, 20, 30))], { includeIsOne: true });
  expect(together[1].matrix).toEqual(together[0].matrix);
});

it('refuses what has no room', async () => {
  expect(await nest([part('a', square(0, 0, 101))])).toEqual([{ errorMode: true }]);
  expect(await nest([part('a', square(0, 0, 60)), part('b', square(0, 0, 60))])).toEqual([{ errorMode: true }]);
});

it('leaves out what a photo shows to be used up', async () => {
  const hole = [
    [0, 0],
    [60, 0],
    [60, 100],
    [0, 100],
  ] as [number, number][];
  const outline = [
    [0, 0],
    [100, 0],
    [100, 100],
    [0, 100],
  ] as [number, number][];
  const [placed] = (await nestParts(
    { element: [part('a', square(0, 0, 30))], sheet: { w: 100, h: 100 }, is_same_side: true },
    { regions: [{ outline, holes: [hole] }] },
  )) as SmartComposingPlacement[];
  expect(placed.matrix.tx).toBeGreaterThanOrEqual(60);
});
