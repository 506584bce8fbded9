/*
 * Tests uniting, intersecting and subtracting paths, with most weight on copies that coincide
 * almost but not quite. Simple cases are checked by bounds and tiny shifts by the exact path text.
 * For larger shifts the outline may vary, so the covered area is measured by counting grid points
 * inside the result under the fill rule it came with.
 */
import { beforeAll, expect, it } from 'vitest';
import { PathData } from '@/geometry/path-data';
import { loadPathKitForTests } from '../../tests/helpers/load-path-kit';
import { Random } from '../../tests/helpers/random';
import { combineChunk, combinePaths, type PathInfo } from './path-boolean';
import { boundsOf, square } from './paths.test-helper';

beforeAll(loadPathKitForTests);

/** How many points of a grid lie inside of a path. */
function countInside(dPath: string, fillRule: string): number {
  const contours: number[][][] = [];
  new PathData()
    .addString(dPath)
    .convertToLines()
    .forEachCommand(({ type, values }) => {
      // A contour must be opened before its first point is stored, so the "M" that opens it also
      // adds its own values below.
      if (type === 'M') contours.push([]);
      if (values.length) contours.at(-1)!.push([...values]);
    });
  const isInside = (x: number, y: number) => {
    let [crossings, winding] = [0, 0];
    for (const points of contours)
      points.forEach(([x0, y0], at) => {
        const [x1, y1] = points[(at + 1) % points.length];
        // Only edges that pass from one side of y to the other, right of x, count. Horizontal
        // edges drop out before the division, which would be by zero for them.
        if (y0 > y === y1 > y || x >= ((x1 - x0) * (y - y0)) / (y1 - y0) + x0) return;
        crossings++;
        // Up and down crossings cancel out in the winding but not in the count, which is where the
        // two fill rules part.
        winding += y1 > y0 ? 1 : -1;
      });
    return fillRule === 'evenodd' ? crossings % 2 === 1 : winding !== 0;
  };
  let count = 0;
  // Covers x below 90 and y below 70, enough for the shapes counted here, which reach 80 and 60 at
  // most.
  for (let x = 0.37; x < 90; x += 1.5) for (let y = 0.41; y < 70; y += 1.5) if (isInside(x, y)) count++;
  return count;
}

const pathInfos: PathInfo[] = [[square(0, 0, 10)], [square(5, 5, 10)]];

// Two squares of 10, shifted by 5: together they span 15 and share 5. Cutting the second from the
// first takes a corner and leaves the bounds alone.
it.each([
  ['union', [0, 0, 15, 15]],
  ['intersection', [5, 5, 5, 5]],
  ['difference', [0, 0, 10, 10]],
])('gives the %s of two squares', async (op, bounds) => {
  const { dPath } = (await combinePaths({ op, pathInfos }))!;
  expect(boundsOf(dPath)).toEqual(bounds);
});

it.each([0.00001, 0.0001, 0.001])('unites copies that lie %d mm apart to one shape', async offset => {
  const circle = 'M50 0C50 27.6 27.6 50 0 50C-27.6 50 -50 27.6 -50 0C-50 -27.6 -27.6 -50 0 -50C27.6 -50 50 -27.6 50 0Z';
  for (const shape of [circle, square(0, 0, 40), 'M0 3C0 0 80 0 80 30C80 60 40 60 40 40C40 10 10 60 0 3Z'])
    for (const count of [2, 3]) {
      const pathInfos = Array.from({ length: count }, (_, i): PathInfo => {
        // The shift grows with the index and is zero for the first copy, whose union alone is the
        // expected result.
        const matrix = [1, 0, 0.3 * i * offset, 0, 1, -0.7 * i * offset, 0, 0, 1];
        return [shape, matrix, 'nonzero'];
      });
      const alone = (await combinePaths({ op: 'union', pathInfos: pathInfos.slice(0, 1) }))!;
      // Even the largest shift here, 0.0014, must leave no trace in the text of the path.
      expect((await combinePaths({ op: 'union', pathInfos }))!.dPath).toBe(alone.dPath);
    }
});

it('unites outlines that nearly coincide to the area that each of them has', async () => {
  const random = new Random(7);
  // Far more than in the test above, so the outlines really cross each other, but still under the
  // 0.2 that near-copies.ts treats as near.
  const slightly = () => random.between(-1 / 16, 1 / 16);
  for (const shape of ['M0 3C0 0 80 0 80 30C80 60 40 60 40 40C40 10 10 60 0 3Z', 'M0 0L60 40L60 0L0 40Z'])
    for (let round = 0; round < 15; round++) {
      const pathInfos = Array.from({ length: 3 + (round % 3) }, (): PathInfo => {
        const matrix = [1, 0, slightly(), 0, 1, slightly(), 0, 0, 1];
        return [shape, matrix, 'nonzero'];
      });
      const { dPath, fillRule } = (await combinePaths({ op: 'union', pathInfos }))!;
      const alone = countInside(shape, 'nonzero');
      // Both a lost area and a filled gap move the ratio away from 1; 2 percent leaves room for
      // the shifted edges.
      expect(Math.abs(countInside(dPath, fillRule) / alone - 1)).toBeLessThan(0.02);
    }
});

it('places paths by their matrices and the result by the last one', async () => {
  const moved = [1, 0, 20, 0, 1, 0, 0, 0, 1];
  const doubled = [2, 0, 0, 0, 2, 0, 0, 0, 1];
  // The path's own matrix applies first: 0..10 moves to 20..30, and the outer matrix doubles that
  // to 40..60.
  const result = await combinePaths({
    op: 'union',
    pathInfos: [[square(0, 0, 10), moved, 'evenodd']],
    matrix: doubled,
  });
  expect(boundsOf(result!.dPath)).toEqual([40, 0, 20, 20]);
  expect(result!.fillRule).toBe('evenodd');
});

it('answers nothing where there is nothing', async () => {
  const apart: PathInfo[] = [[square(0, 0, 1)], [square(5, 5, 1)]];
  // Empty and null differ: a known operation on given paths answers with an object even when no
  // area is left, while no paths or an unknown name answer null.
  expect((await combinePaths({ op: 'intersection', pathInfos: apart }))!.dPath).toBe('');
  expect(await combinePaths({ op: 'union', pathInfos: [] })).toBeNull();
  expect(await combinePaths({ op: 'melt', pathInfos })).toBeNull();
  expect(await combineChunk({ op: 'union', pathInfos: [] })).toEqual({ dPath: '', fillRule: 'evenodd' });
});
