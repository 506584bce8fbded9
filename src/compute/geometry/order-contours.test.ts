import { expect, it } from 'vitest';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import { findEnclosures } from './enclosures';
import { orderContours, type OrderOptions } from './order-contours';
import { SheetPlan } from './sheet-plan';

const box = (name: string, x: number, y: number, size: number) => ({
  name,
  points: [x, y, x + size, y, x + size, y + size, x, y + size],
  closed: true,
});
const line = (name: string, ...points: number[]) => ({ name, points, closed: false });

const order = async (contours: ReturnType<typeof box>[], options: OrderOptions = {}) => {
  const cuts = contours.map((contour, line) => ({ ...contour, line }));
  return orderContours(cuts, { ...options, enclosures: findEnclosures(await SheetPlan.of(contours), cuts) });
};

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
    const names = (await order(contours, { isAsDrawn })).map(({ name }) => name);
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
  const names = (await order([box('part', 0, 0, 100), inner, ...beside])).map(({ name }) => name);
  expect(names).toHaveLength(5);
  expect(names.indexOf('inner')).toBeLessThan(names.indexOf('part'));
  // What only touches the part may come whenever it lies on the way.
  expect(names[0]).toBe('beside');
});

it.each([true, false])(
  'cuts a part free last, though another outline crosses its edge: as drawn %s',
  async isAsDrawn => {
    const contours = [
      box('part', 0, 0, 100),
      box('hole', 40, 40, 10),
      box('notch', 80, 0, 40),
      box('at the edge', 20, 0, 10),
    ];
    expect((await order(contours, { isAsDrawn })).map(({ name }) => name).at(-1)).toBe('part');
  },
);

/** Random plates, holes, dividing lines, slits and parts that touch, along the lines of a grid. */
const drawAtRandom = (random: Random) => {
  const drawn: ReturnType<typeof box>[] = [];
  const frame = (x: number, y: number, w: number, h: number) => {
    const points = [x, y, x + w, y, x + w, y + h, x, y + h];
    if (random.chance(0.6)) drawn.push({ name: 'frame', points, closed: true });
    else for (let at = 0; at < 8; at += 2) drawn.push(line('frame', ...[0, 1, 2, 3].map(i => points[(at + i) % 8])));
  };
  const fill = (x: number, y: number, w: number, h: number): void => {
    if (w < 9 || h < 9 || random.chance(0.15)) return;
    const across = 3 + random.below(w - 5);
    const down = 3 + random.below(h - 5);
    random.pick([
      () => {
        frame(x + 2, y + 2, w - 4, h - 4);
        fill(x + 2, y + 2, w - 4, h - 4);
      },
      () => {
        drawn.push(line('across', x, y + down, x + w, y + down));
        fill(x, y, w, down);
        fill(x, y + down, w, h - down);
      },
      () => {
        drawn.push(line('slit', x + across, y, x + across, y + down));
      },
      () => {
        frame(x + 2, y + 2, across, h - 4);
        frame(x + 2 + across, y + 2, w - 4 - across, h - 4);
        fill(x + 2, y + 2, across, h - 4);
        fill(x + 2 + across, y + 2, w - 4 - across, h - 4);
      },
    ])();
  };
  frame(2, 2, 56, 46);
  fill(2, 2, 56, 46);
  return drawn.sort(() => random.next() - 0.5);
};

/** Squares of a sheet, and which of them are divided. */
class Sheet {
  private readonly walls = new Set<string>();

  /** The squares on both sides of a line, by pairs. */
  private pairsOf({ points, closed }: ReturnType<typeof box>): [number, number, number, number][] {
    const way = closed ? [...points, points[0], points[1]] : points;
    const pairs: [number, number, number, number][] = [];
    for (let at = 2; at < way.length; at += 2) {
      const [x0, x1] = [way[at - 2], way[at]].sort((a, b) => a - b);
      const [y0, y1] = [way[at - 1], way[at + 1]].sort((a, b) => a - b);
      for (let x = x0; x < x1; x++) pairs.push([x, y0 - 1, x, y0]);
      for (let y = y0; y < y1; y++) pairs.push([x0 - 1, y, x0, y]);
    }
    return pairs;
  }

  /** How much of a line would be cut in a piece that is loose. */
  looseAt(contour: ReturnType<typeof box>): number {
    const held = new Set(['0,0']);
    for (const place of held) {
      const [x, y] = place.split(',').map(Number);
      for (const [nextX, nextY] of [
        [x + 1, y],
        [x - 1, y],
        [x, y + 1],
        [x, y - 1],
      ]) {
        if (nextX < 0 || nextY < 0 || nextX > 60 || nextY > 50) continue;
        const pair = x + y < nextX + nextY ? [x, y, nextX, nextY] : [nextX, nextY, x, y];
        if (!this.walls.has(pair.join())) held.add(`${nextX},${nextY}`);
      }
    }
    return this.pairsOf(contour).filter(pair => !this.walls.has(pair.join()) && !held.has(`${pair[0]},${pair[1]}`))
      .length;
  }

  cut(contour: ReturnType<typeof box>): void {
    for (const pair of this.pairsOf(contour)) this.walls.add(pair.join());
  }
}

it.each([true, false])('cuts nothing in a piece that is loose already: as drawn %s', isAsDrawn =>
  inRandomRounds({ rounds: 100 }, async random => {
    const contours = drawAtRandom(random);
    const sheet = new Sheet();
    for (const contour of await order(contours, { isAsDrawn, x: random.below(60), y: random.below(50) })) {
      expect(sheet.looseAt(contour), `${contour.name} ${contour.points.join(' ')}`).toBe(0);
      sheet.cut(contour);
    }
  }),
);

/** Neither beside each other nor one within the other. */
const areCrossing = ({ points: one }: ReturnType<typeof box>, { points: other }: ReturnType<typeof box>): boolean => {
  const isWithin = (inner: number[], outer: number[]) =>
    [0, 1].every(axis => inner[axis] >= outer[axis] && inner[axis + 4] <= outer[axis + 4]);
  const areApart = [0, 1].some(axis => one[axis] >= other[axis + 4] || other[axis] >= one[axis + 4]);
  return !areApart && !isWithin(one, other) && !isWithin(other, one);
};

it.each([true, false])(
  'cuts what crosses nothing before it is loose, whatever crosses beside it: as drawn %s',
  isAsDrawn =>
    inRandomRounds({ rounds: 100 }, async random => {
      const place = (from: number, size: number) => {
        const start = from + random.below(size - 4);
        return [start, start + 2 + random.below(from + size - start - 2)];
      };
      const contours = Array.from({ length: 3 + random.below(6) }, () => {
        const [[x0, x1], [y0, y1]] = [place(1, 24), place(1, 20)];
        return { name: 'box', points: [x0, y0, x1, y0, x1, y1, x0, y1], closed: true };
      });
      const sheet = new Sheet();
      for (const contour of await order(contours, { isAsDrawn, x: random.below(60), y: random.below(50) })) {
        const drawn = contours[contour.line];
        if (!contours.some(other => areCrossing(drawn, other)))
          expect(sheet.looseAt(contour), contour.points.join(' ')).toBe(0);
        sheet.cut(contour);
      }
    }),
);
