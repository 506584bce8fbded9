import { describe, expect, it } from 'vitest';
import { area, boolCalculate, type ClipTypeName, scaleOffsetPoints } from './polygon-clipping';

const square = (x: number, y: number, size = 10) => [
  [
    { x, y },
    { x: x + size, y },
    { x: x + size, y: y + size },
    { x, y: y + size },
  ],
];

/** The area that path data covers, holes taken off. */
const covered = (path: string) =>
  path
    .split('Z')
    .filter(Boolean)
    .map(contour => {
      const numbers = contour.match(/-?[\d.]+/g)!.map(Number);
      let sum = 0;
      for (let i = 0; i < numbers.length; i += 2) {
        const next = (i + 2) % numbers.length;
        sum += numbers[i] * numbers[next + 1] - numbers[next] * numbers[i + 1];
      }
      return sum / 2;
    })
    .reduce((sum, size) => sum + size, 0);

describe('polygon clipping', () => {
  it.each<[ClipTypeName, number]>([
    ['union', 175],
    ['intersection', 25],
    ['difference', 75],
    ['xor', 150],
  ])('%s of two squares', async (type, expected) => {
    const path = await boolCalculate({ type, info: { pointsList: [square(0, 0), square(5, 5)] } });
    expect(path).toMatch(/^M[\d.]+, [\d.]+L.*Z$/);
    expect(covered(path)).toBeCloseTo(expected);
  });

  it('subtracts all others from the chosen group', async () => {
    const pointsList = [square(0, 0, 2), square(0, 0), square(8, 8, 2)];
    expect(covered(await boolCalculate({ type: 'difference', info: { pointsList, bottomIndex: 1 } }))).toBeCloseTo(92);
  });

  it('gives back a single group, on its grid', async () => {
    const pointsList = [square(1.2345, 0, 1)];
    expect(await boolCalculate({ type: 'union', info: { pointsList } })).toMatch(/^M1\.235, 0L[^M]+Z$/);
  });

  it('answers what is missing or empty', async () => {
    expect(await boolCalculate({ type: 'union' })).toBe('');
    const pointsList = [square(0, 0), square(50, 50)];
    expect(await boolCalculate({ type: 'intersection', info: { pointsList } })).toBe('M0,0');
    const line = [
      [
        { x: 0, y: 0 },
        { x: 5, y: 5 },
        { x: 9, y: 9 },
      ],
    ];
    const path = await boolCalculate({ type: 'union', info: { pointsList: [square(0, 0), line] } });
    expect(covered(path)).toBeCloseTo(100);
    expect([area({ points: line[0] }), area({ points: line[0].slice(1) }), area({ points: square(0, 0)[0] })]).toEqual([
      0, 0, 100,
    ]);
  });

  it('grows outlines in scaled units', async () => {
    const [grown] = (await scaleOffsetPoints({
      pointsList: square(0, 0),
      options: { joinType: 'miter', pointScale: 100, offsetScale: 1 / 100, offset: 1 },
    }))!;
    expect([Math.min(...grown.map(({ x }) => x)), Math.max(...grown.map(({ x }) => x))]).toEqual([-100, 1100]);
    const open = [
      [
        { x: 0, y: 0 },
        { x: 10, y: 0 },
      ],
    ];
    expect(
      (await scaleOffsetPoints({ pointsList: open, options: { endType: 'openRound', pointScale: 100 } }))!.length,
    ).toBe(1);
  });
});
