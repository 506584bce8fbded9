import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import type { JobElement } from '@/protocol/job-manifest';
import { draw, folder, follow, run, sides, square, type Move } from './testing/run-plane-job';

it('gives a part that is drawn line by line its size, and holds it, like one that is drawn as a whole', async () => {
  const cut = { kerf: 0.2, enableBreakPoint: true, breakPointCount: 4, breakPointSize: 1, breakPointPower: 0 };
  const elements = sides(10, 10, 50, 0.08).map((side, index) => {
    writeFileSync(join(folder, `${index}.svg`), draw(side));
    return { ...cut, filename: `${index}.svg`, blockConfig: { displayId: `side ${index}` } };
  });
  const moves = follow((await run(elements)).lines);
  const [across, down] = [moves.map(({ x }) => x), moves.map(({ y }) => y)];
  const bounds = [Math.min(...across), Math.min(...down), Math.max(...across), Math.max(...down)];
  for (const [at, side] of [9.9, 9.9, 60.1, 60.1].entries()) expect(bounds[at]).toBeCloseTo(side, 1);
  expect(moves.filter(({ g, s }) => g === 1 && s === 0)).toHaveLength(4);
});

it('cuts a common edge once, whoever it belongs to', async () => {
  writeFileSync(join(folder, 'a.svg'), draw(square(0, 0, 10), square(10, 2, 10)));
  const length = (moves: Move[]) =>
    moves.slice(1).reduce((sum, { g, x, y }, at) => sum + (g ? Math.hypot(x - moves[at].x, y - moves[at].y) : 0), 0);
  const cut = async (common_edge: boolean) => length(follow((await run([{ common_edge }])).lines));
  expect(await cut(false)).toBeCloseTo(80);
  expect(await cut(true)).toBeCloseTo(72);
});

it('cuts a common edge through, also where a neighbour was only scored', async () => {
  const files = { 'a.svg': square(0, 0, 10), 'b.svg': square(10, 0, 10) };
  for (const [file, path] of Object.entries(files)) writeFileSync(join(folder, file), draw(path));
  const cut = { common_edge: true, power: 90, repeat: 2 };
  for (const scored of [{ power: 20 }, { repeat: 1 }])
    for (const elements of [
      [{ ...cut, ...scored }, cut],
      [cut, { ...cut, ...scored }],
    ]) {
      const { lines } = await run(elements.map((element, at) => ({ ...element, filename: Object.keys(files)[at] })));
      const moves = follow(lines);
      const isThrough = ({ g, x, y, s }: Move, at: number) =>
        g === 1 && s === 900 && x === 10 && moves[at - 1].x === 10 && Math.abs(y - moves[at - 1].y) === 10;
      expect(moves.filter(isThrough).length, JSON.stringify(elements)).toBeGreaterThanOrEqual(2);
    }
});

it.each<[string, Partial<JobElement>, Partial<JobElement>]>([
  ['with more power', { common_edge: true }, { power: 90 }],
  ['along the same edge again', {}, {}],
  ['in another layer', { common_edge: true, kerf: 0 }, { layer_id: 1 }],
])('leaves a part held where a neighbour is cut %s', async (_, both, neighbour) => {
  writeFileSync(join(folder, 'a.svg'), draw(square(0, 0, 10)));
  writeFileSync(join(folder, 'b.svg'), draw(square(10, 0, 20)));
  const held = { ...both, enableBreakPoint: true, breakPointCount: 4, breakPointSize: 1, power: 80 };
  const { lines } = await run([held, { ...held, filename: 'b.svg', ...neighbour }]);
  const moves = follow(lines);
  const isAcross = ({ s, x, y }: Move, at: number) =>
    s > 0 && x === 10 && moves[at - 1].x === 10 && (y - 5) * (moves[at - 1].y - 5) < 0;
  expect(moves.filter(isAcross)).toEqual([]);
});

it.each([
  [{ breakPointMode: 'count', breakPointCount: 4 }, 4],
  [{ breakPointMode: 'distance', breakPointDistance: 10 }, 8],
] as const)('holds a part in its sheet: %o', async (settings, count) => {
  writeFileSync(join(folder, 'a.svg'), draw(square(0, 0, 20), 'M30 0V50'));
  const holding = { enableBreakPoint: true, breakPointSize: 1, breakPointPower: 10, ...settings };
  const { lines } = await run([{ ...holding, repeat: 2 }]);
  const moves = follow(lines);
  const held = moves.reduce(
    (sum, { s, x, y }, at) => sum + (s === 100 ? Math.hypot(x - moves[at - 1].x, y - moves[at - 1].y) : 0),
    0,
  );
  expect(held).toBeCloseTo(2 * count);
  expect(lines.filter(line => line === '# breakPoint Start')).toHaveLength(2 * count);
  // Viewers take the power for 0 until they are told another.
  lines.forEach((line, at) => line === '# breakPoint End' && expect(lines[at + 1]).toMatch(/S\d+$|^#/));
});
