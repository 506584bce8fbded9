import { expect, it } from 'vitest';
import { inRandomRounds, Random } from '../../../tests/helpers/random';
import { joinOutlines } from './whole-outlines';

type Corners = [x: number, y: number][];

/** The same text for the same outline, wherever it begins and whichever way it runs. */
function nameOf(corners: Corners): string {
  const names = corners.map(([x, y]) => `${x},${y}`);
  const turns = [names, [...names].reverse()].flatMap(list =>
    list.map((_, at) => [...list.slice(at), ...list.slice(0, at)].join(' ')),
  );
  return turns.sort()[0];
}

const linesOf = (part: Corners) => part.map((corner, at) => [...corner, ...part[(at + 1) % part.length]]);

/** Each line as an outline of its own, in any order and from either end. */
function draw(lines: number[][], random?: Random) {
  const drawn = lines.map(line => (random?.chance() ? [line[2], line[3], line[0], line[1]] : line));
  if (random) drawn.sort(() => random.next() - 0.5);
  return drawn.map(points => ({ contour: { points, closed: false } }));
}

const join = (outlines: ReturnType<typeof draw>) => joinOutlines(outlines, () => '');

const namesOf = (outlines: ReturnType<typeof draw>) =>
  outlines
    .filter(({ contour }) => contour.closed)
    .map(({ contour: { points } }) =>
      nameOf(points.flatMap((x, at) => (at % 2 ? [] : [[x, points[at + 1]]])) as unknown as Corners),
    )
    .sort();

const box = (x: number, y: number, width: number, height: number): Corners => [
  [x, y],
  [x + width, y],
  [x + width, y + height],
  [x, y + height],
];

/** With a tongue in each of its upright sides, where the next panel may have one, too. */
const panel = (x: number, y: number): Corners => [
  [x + 3, y],
  [x + 37, y],
  [x + 37, y + 10],
  [x + 40, y + 10],
  [x + 40, y + 20],
  [x + 37, y + 20],
  [x + 37, y + 30],
  [x + 3, y + 30],
  [x + 3, y + 20],
  [x, y + 20],
  [x, y + 10],
  [x + 3, y + 10],
];

const grid = (columns: number, rows: number, make: (column: number, row: number) => Corners) =>
  Array.from({ length: columns * rows }, (_, at) => make(at % columns, Math.floor(at / columns)));

it.each([
  ['a row', grid(3, 1, column => box(10 * column, 0, 10, 20))],
  ['a grid', grid(4, 3, (column, row) => box(10 * column, 20 * row, 10, 20))],
  ['panels with tongues', grid(3, 3, (column, row) => panel(40 * column, 30 * row))],
  ['parts of different heights', [10, 20, 15].map((height, at) => box(10 * at, 0, 10, height))],
  ['a brick wall', grid(4, 4, (column, row) => box(20 * column + 10 * (row % 2), 10 * row, 20, 10))],
  ['parts that touch at one corner', [box(0, 0, 10, 10), box(10, 10, 10, 10)]],
  ['a long row of such parts', Array.from({ length: 80 }, (_, at) => box(10 * at, 10 * at, 10, 10))],
  ['a part that was drawn twice', [box(0, 0, 10, 10), box(0, 0, 10, 10)]],
])('finds %s, drawn line by line', (_, parts) =>
  inRandomRounds({ rounds: 20 }, async random => {
    expect(namesOf(await join(draw(parts.flatMap(linesOf), random)))).toEqual(parts.map(nameOf).sort());
  }),
);

it.each([
  [
    'parts that have a line in common',
    [...linesOf(box(0, 0, 10, 10)), ...linesOf(box(10, 0, 10, 10)).slice(0, 3)],
    [box(0, 0, 20, 10)],
    [[10, 0, 10, 10]],
  ],
  [
    'a cross in a frame',
    [...linesOf(box(0, 0, 10, 10)), [0, 0, 10, 10], [0, 10, 10, 0]],
    [box(0, 0, 10, 10)],
    [
      [0, 0, 10, 10],
      [0, 10, 10, 0],
    ],
  ],
  [
    'lines that go on beyond a part',
    [
      [-5, 0, 10.5, 0],
      [0, -5, 0, 10],
      [10, 0, 10, 15],
      [0, 10, 10, 10],
    ],
    [box(0, 0, 10, 10)],
    [
      [-5, 0, 0, 0],
      [0, -5, 0, 0],
      [10, 10, 10, 15],
    ],
  ],
  [
    'an L whose inner sides go on as lines',
    [
      [0, 0, 20, 0],
      [20, 0, 20, 10],
      [20, 10, 0, 10],
      [10, 0, 10, 20],
      [10, 20, 0, 20],
      [0, 20, 0, 0],
    ],
    [
      [
        [0, 0],
        [20, 0],
        [20, 10],
        [10, 10],
        [10, 20],
        [0, 20],
      ] as Corners,
    ],
    [
      [10, 10, 0, 10],
      [10, 0, 10, 10],
    ],
  ],
  ['a dot', [[5, 5, 5, 5]], [], [[5, 5, 5, 5]]],
])('finds what goes around %s, and keeps the other lines', async (_, lines, around, others) => {
  const outlines = await join(draw(lines));
  expect(namesOf(outlines)).toEqual(around.map(nameOf));
  const open = outlines.filter(({ contour }) => !contour.closed).map(({ contour }) => contour.points);
  expect(new Set(open.map(points => points.map(value => Math.round(10 * value) / 10).join()))).toEqual(
    new Set(others.map(points => points.join())),
  );
});

it('finds no parts but those that were drawn', () =>
  inRandomRounds({ rounds: 300 }, async random => {
    const places = (count: number) => {
      const list = [0];
      for (let at = 0; at < count; at++) list.push(list[at] + 3 + random.below(20));
      return list;
    };
    const parts: Corners[] = [];
    const [across, down] = [places(5), places(5)];
    for (let row = 0; row < 5; row++)
      for (let column = 0; column < 5; column++) {
        if (random.chance(0.3)) continue;
        const [x, y] = [across[column], down[row]];
        const [width, height] = [across[column + 1] - x, down[row + 1] - y];
        const part = box(x, y, width, height);
        // Some lack a corner, or are smaller than their place.
        if (random.chance(0.2)) part.splice(random.below(4), 1);
        else if (random.chance(0.2)) part.splice(0, 4, ...box(x, y, width, height / 2));
        parts.push(part);
      }
    const names = parts.map(nameOf);
    for (const name of namesOf(await join(draw(parts.flatMap(linesOf), random)))) expect(names).toContain(name);
  }));

it('joins a curve of lines that are shorter than a gap may be', async () => {
  const corners = Array.from({ length: 400 }, (_, at): [number, number] => {
    const angle = (at * Math.PI) / 200;
    return [5 * Math.cos(angle), 5 * Math.sin(angle)];
  });
  expect(namesOf(await join(draw(linesOf(corners), new Random(1))))).toEqual([nameOf(corners)]);
});
