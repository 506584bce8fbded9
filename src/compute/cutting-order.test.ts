/*
 * Checks the order in which a plane job's contours are cut, by running drawings from a shared
 * folder and reading the moves back from the G-code. Travel moves (g 0) tell where contours begin,
 * burning moves (g 1) what is cut. Contours inside others come first, also across files, and short
 * ways decide among the rest unless the job is told to keep the drawing's order.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { inRandomRounds } from '../../tests/helpers/random';
import { draw, folder, follow, run, sides, square, svg, type Move } from './testing/run-plane-job';

it('cuts what lies inside first, also across elements, and goes short ways', async () => {
  writeFileSync(
    join(folder, 'a.svg'),
    svg('<rect x="0" y="0" width="100" height="100"/><circle cx="90" cy="90" r="5"/>'),
  );
  writeFileSync(join(folder, 'b.svg'), svg('<path d="M10 10h5v5h-5z"/><path d="M200 0h1v1h-1z"/>'));
  const { lines } = await run([{}, { filename: 'b.svg' }]);
  const starts = follow(lines).filter(move => move.g === 0);
  // Contours are entered near the head: (86, 87) lies on the circle around (90, 90), the outline
  // begins at its corner (100, 100), and the last square at (200, 1) rather than (200, 0).
  expect(starts.map(({ x, y }) => [Math.round(x), Math.round(y)])).toEqual([
    [10, 10],
    [86, 87],
    [100, 100],
    [200, 1],
  ]);
});

it.each([
  ['of another colour', [square(0, 0, 100)]],
  ['drawn as four lines', sides(0, 0, 100)],
  ['whose lines hardly meet', sides(0, 0, 100, 0.08)],
  ['whose lines cross', ['M-1 0H101', 'M0 -1V101', 'M-1 100H101', 'M100 -1V101']],
])('cuts holes before an outline %s', async (_, outline) => {
  writeFileSync(join(folder, 'a.svg'), draw(...outline));
  // A washer in the sheet: hole, rim, sheet. The rim is drawn as lines as well.
  writeFileSync(join(folder, 'b.svg'), draw(...sides(40, 40, 20), square(45, 45, 10)));
  const { lines } = await run([{ blockConfig: { color: 'red' } }, { filename: 'b.svg', power: 20 }]);
  const isAround = (x: number, y: number, half: number) => Math.max(Math.abs(x - 50), Math.abs(y - 50)) < half;
  const places = follow(lines).filter(({ g }) => g === 1);
  // 0 for the hole, 1 for the rim, 2 for the sheet: (45, 45) is 5 from the centre, (40, 40) is 10
  // and (0, 0) is 50, so each falls under its own limit.
  const depths = places.map(({ x, y }) => [6, 11, 100].findIndex(half => isAround(x, y, half)));
  // Without this, a contour that was never cut would go unnoticed by the comparison below.
  expect(new Set(depths).size).toBe(3);
  expect(depths).toEqual([...depths].sort());
});

it('makes the same of touching parts, with holes in them, whether they are drawn as a whole or line by line', () =>
  inRandomRounds({ rounds: 20 }, async random => {
    const parts: [x: number, y: number, size: number][] = [];
    for (const x of [0, 20, 40])
      for (const y of [0, 20, 40]) {
        if (random.chance(0.3)) continue;
        parts.push([x, y, 20]);
        if (random.chance()) parts.push([x + 2, y + 2, 9]);
      }
    const lines = parts.flatMap(part => sides(...part)).sort(() => random.next() - 0.5);
    const beside = 'M99 0h1';
    writeFileSync(join(folder, 'whole.svg'), draw(beside + parts.map(part => square(...part)).join('')));
    // A dot is no outline.
    writeFileSync(join(folder, 'lines.svg'), draw(beside, 'M5 5L5 5', ...lines));
    /** Each stretch once, whichever way it is cut. */
    const cut = async (filename: string) => {
      const moves = follow((await run([{ filename, kerf: 0.2 }])).lines);
      const nameOf = ({ x, y }: Move) => `${x.toFixed(1)},${y.toFixed(1)}`;
      const stretches = moves.flatMap((to, at) => (to.g ? [[nameOf(moves[at - 1]), nameOf(to)].sort()] : []));
      return new Set(stretches.filter(([from, to]) => from !== to).map(stretch => stretch.join(' ')));
    };
    expect(await cut('lines.svg')).toEqual(await cut('whole.svg'));
  }));

it('scores all of a layer before anything is cut out', async () => {
  writeFileSync(join(folder, 'a.svg'), draw(square(0, 0, 20), square(40, 0, 20)));
  writeFileSync(join(folder, 'b.svg'), draw(square(-5, -5, 70)));
  const { lines } = await run([
    { kerf: 0, power: 100 },
    { filename: 'b.svg', power: 20 },
  ]);
  // Power 20 gives S200 and 100 gives S1000; the pattern passes over S0. The weak outer square
  // comes first although it surrounds the two others.
  expect(lines.join().match(/S[1-9]\d+/g)).toEqual(['S200', 'S1000', 'S1000']);
});

it('keeps to the order of the drawing when told, but for what lies inside', async () => {
  const places = [90, 10, 50].map(x => square(x, 0, 5));
  writeFileSync(join(folder, 'a.svg'), draw(...places, square(8, 0, 9), square(12, 2, 1)));
  const starts = async (greedyTsp?: boolean) => {
    const moves = follow((await run([{}], { params: { greedyTsp } })).lines);
    return moves.filter(({ g }) => g === 0).map(({ x }) => Math.floor(x / 10) * 10);
  };
  // The square at 12 is moved ahead of the one at 10 that holds it; the one from 8 to 17 stays
  // last and is entered at 17, which rounds down to 10.
  expect(await starts(false)).toEqual([90, 10, 10, 50, 10]);
  expect(await starts()).toEqual([10, 10, 0, 50, 90]);
});
