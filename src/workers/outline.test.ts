/*
 * Checks outlines from SVG text, path data and element records, by bounds where the path library
 * computes them and by exact text where elements are merely written out.
 */
import { beforeAll, expect, it } from 'vitest';
import { loadPathKitForTests } from '../../tests/helpers/load-path-kit';
import { genVectorCloseSvg, genVectorZeroOffsetPath, getRemoveSmallAreaSvg, getUniteResult } from './outline';
import { boundsOf, square } from './paths.test-helper';

beforeAll(loadPathKitForTests);

const document = (path: string) => `<svg viewBox="0 0 9 9"><path fill="none" d="${path}"/></svg>`;

it('grows the union and leaves specks out', async () => {
  // The two large squares overlap by half and unite to 15 by 10. The third has an area of 0.25 and
  // falls under the speck limit of 1.
  const svg = document(square(0, 0, 10) + square(5, 0, 10) + square(40, 40, 0.5));
  expect(boundsOf(await getRemoveSmallAreaSvg({ svg }))).toEqual([0, 0, 15, 10]);
  const grown = await genVectorCloseSvg({ svg, offset: 2 });
  // Width and height are left out; the corner alone shows that the outline grew outwards by 2.
  expect(boundsOf(grown).slice(0, 2)).toEqual([-2, -2]);
  expect(boundsOf(await getUniteResult({ svgList: [square(0, 0, 1), square(9, 0, 1)] }))).toEqual([0, 0, 10, 1]);
});

it('writes elements where they lie', () => {
  // Scaling comes before turning: (10, 0) becomes (20, 0), then (0, 20), and lands on (5, 21).
  const path = { type: 'PATH', dPath: 'M0 0L10 0', angle: 90, x: 5, y: 1, scale: { x: 2, y: 1 } };
  const points = [
    [
      { x: 0, y: 0 },
      { x: 1, y: 2 },
    ],
  ];
  expect(genVectorZeroOffsetPath({ vectorDisplays: [path, { type: 'LINE', realPointList: points }] })).toBe(
    'M5,1L5,21M0, 0L1, 2Z',
  );
  // An element without points still writes a move to the origin; only an empty list of elements
  // writes nothing.
  expect(genVectorZeroOffsetPath({ vectorDisplays: [{ type: 'RECT', realPointList: [] }] })).toBe('M0,0');
  expect(genVectorZeroOffsetPath({ vectorDisplays: [] })).toBe('');
});
