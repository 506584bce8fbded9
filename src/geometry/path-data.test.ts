/*
 * Checks paths from text to text: most cases read a path, change or walk it, and compare the
 * written result, its points or its bounds with values worked out by hand. Round shapes are
 * checked by the distance of their points from the centre, since their exact commands do not
 * matter. Stroke, offset and union need the path library, which is loaded once before the first
 * test. Paths made directly with that library are freed by hand at the end of a test.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { loadPathKitForTests } from '../../tests/helpers/load-path-kit';
import { Matrix } from './matrix';
import { getPathBounds } from './path-bounds';
import { isArcDegenerate, PathData } from './path-data';
import { getPathFitMatrix } from './path-fit';
import { tokenizePathString } from './tokenize-path';
import { getPathKit } from './path-kit';
import { offsetPathString, pointsToPathString } from './path-operations';
import { foldPathOperation } from './path-union';

const parse = (d: string, options?: { unArc: boolean }) => new PathData(options).addString(d);

// The cases further down fetch the library with `getPathKit`, so it has to be there before they
// run.
beforeAll(loadPathKitForTests);

describe('reading and writing path text', () => {
  // T after a line takes the current point 30,40 as its control point; after Q5,0 10,10 it takes
  // the mirrored one, 2·10−5 and 2·10−0, thus 15,20. Relative steps add up from the current point,
  // which a close sets back to the start: after z at 1,2, `l1 1` ends at 2,3. A number left
  // without its partner is dropped, and reading stops at an unknown letter.
  it.each([
    ['M10,10 H30 V40 T50,50 Z', 'M10,10L30,10L30,40Q30,40 50,50Z'],
    ['M0 0Q5 0 10 10T20 20', 'M0,0Q5,0 10,10Q15,20 20,20'],
    ['M0 0C0 5 5 10 10 10S20 5 20 0', 'M0,0C0,5 5,10 10,10C15,10 20,5 20,0'],
    ['M0 0L5 0S20 5 20 0', 'M0,0L5,0C5,0 20,5 20,0'],
    ['m1 2 3 4-1-1z l1 1', 'M1,2L4,6L3,5ZL2,3'],
    ['M.5.5L1e1-1E-1,+3 4', 'M0.5,0.5L10,-0.1L3,4'],
    ['M0.1234567890123456789 1e-7', 'M0.12345678901234568,1e-7'],
    ['M-0 1L2,3 4', 'M0,1L2,3'],
    ['L1 1', ''],
    ['M1 1 X 2 2', 'M1,1'],
  ])('%s', (d, expected) => {
    expect(parse(d).toString()).toBe(expected);
  });

  it('keeps arcs on request and reads flags without separators', () => {
    const path = new PathData({ unArc: false });
    path.ellipse(5, 5, 5, 5);
    expect(path.toString()).toBe('M0,5A5,5 0,1,1 10,5A5,5 0,1,1 0,5Z');
    // The flags are one digit each, so `1110 5` reads as 1, 1, 10 and 5.
    expect(parse('M0 5A5 5 0 1110 5', { unArc: false }).toString()).toBe('M0,5A5,5 0,1,1 10,5');
    // A radius of zero turns the arc into a line, and an arc that ends where it starts is
    // degenerate as well.
    expect(parse('M0 5A0 5 0 1 1 10 5').toString()).toBe('M0,5L10,5');
    expect(isArcDegenerate('M10 5A5 5 0 1 1 10 5')).toBe(true);
  });

  it('maps arcs exactly, mirrors included', () => {
    // The determinant is 1·(−2) − 0.3·(−0.4) = −1.88; being negative, it mirrors, which also turns
    // the direction of the arc around.
    const matrix = new Matrix(1, 0.3, -0.4, -2, 7, 3);
    const d = 'M0 0A8 3 30 0 1 5 6';
    // One path keeps the arc and maps it as an arc, the other becomes curves first and is mapped
    // then; both have to draw the same shape.
    const mappedArc = parse(d, { unArc: false }).transform(matrix).getPoints({ adaptive: false });
    const mappedCurve = parse(d).transform(matrix).getPoints({ adaptive: false });
    // The two ways need not place their points at the same spots, so each point is compared with
    // the nearest one of the other path. The limit of 0.6 leaves room for the gaps between points.
    const near = (x: number, y: number) => {
      let best = Infinity;
      for (let i = 0; i < mappedCurve.length; i += 2) {
        best = Math.min(best, Math.hypot(mappedCurve[i] - x, mappedCurve[i + 1] - y));
      }
      return best;
    };
    for (let i = 0; i < mappedArc.length; i += 2) expect(near(mappedArc[i], mappedArc[i + 1])).toBeLessThan(0.6);
    expect(mappedArc.slice(-2)).toEqual(mappedCurve.slice(-2));
    const arc = getPathBounds(parse(d, { unArc: false }).transform(matrix), { isTight: true });
    const curve = getPathBounds(parse(d), { matrix, isTight: true });
    for (const key of ['x', 'y', 'width', 'height'] as const) expect(arc[key]).toBeCloseTo(curve[key], 2);
  });

  it('goes on smoothly from a curve, never from an arc', () => {
    // The first control point equals the current point 10,0, so nothing was mirrored.
    const smooth = / 10,0C10,0 20,5 20,0$/;
    expect(parse('M0 0A5 5 0 0 1 10 0S20 5 20 0').toString()).toMatch(smooth);
    const path = parse('M0 0A5 5 0 0 1 10 0');
    // The last stored command is a C, so its type alone would let the S mirror it; the path has to
    // remember that it came from an arc.
    expect(path.commands.at(-1)!.type).toBe('C');
    expect(path.addCommand({ type: 'S', values: [20, 5, 20, 0] }).toString()).toMatch(smooth);
  });

  it('maps an arc without radius to a line', () => {
    const turn = new Matrix().rotate(1);
    expect(parse('M5 5A0 7 0 1 0 16 10').transform(turn).toString()).toBe(
      parse('M5 5L16 10').transform(turn).toString(),
    );
    // Here the arc is mapped while it is read, before the path can turn it into a line; above, the
    // path is mapped after that.
    const mapped = new PathData().addString('M5 5A0 7 0 1 0 16 10', turn);
    expect(mapped.toString()).toBe(parse('M5 5L16 10').transform(turn).toString());
  });

  it('keeps circles of any size within a hundredth of a millimetre', () => {
    for (const radius of [30, 150, 1000]) {
      const path = new PathData();
      path.circle(0, 0, radius);
      const points = path.getPoints({ adaptive: false });
      // Only the points themselves are measured, so this checks the curves that replace the arcs
      // and not how far the straight pieces between points cut inside.
      for (let i = 0; i < points.length; i += 2)
        expect(Math.abs(Math.hypot(points[i], points[i + 1]) - radius)).toBeLessThan(0.01);
    }
  });

  it('rounds and maps relative to another matrix', () => {
    const matrix = new Matrix(1, 0, 0, 1, 1 / 3, 0);
    expect(tokenizePathString('M1 1H2', matrix, { fractionPrecision: 2 }).toString()).toBe('M1.33,1L2.33,1');
    // Relative to the same matrix the shift by a third cancels out, and the numbers come back as
    // written.
    expect(tokenizePathString('M1 1H2', matrix, { relMat: matrix }).toString()).toBe('M1,1L2,1');
  });
});

describe('contours', () => {
  it('cuts before a move and after a close', () => {
    const path = parse('M0,0 L1,1 M5,5 M6,6 L7,7 Z L9,9 L10,10');
    const texts = [...path.iterateContours()].map(contour => contour.map(c => c.type + c.values).join(' '));
    // The move to 5,5 draws nothing before the next move and is left out. The close ends its
    // contour, so the lines after it form a third one without a move.
    expect(texts).toEqual(['M0,0 L1,1', 'M6,6 L7,7 Z', 'L9,9 L10,10']);
    // As a path of its own that contour needs a move, and gets the start of the closed one, 6,6.
    expect([...path.iterateContoursAsPathData()][2].toString()).toBe('M6,6L9,9L10,10');
    expect(path.trimOpenedContour().toString()).toBe('M6,6L7,7Z');
  });

  it('knows the single line that follows a close', () => {
    const contours = [...parse('M0,0L5,0L5,5ZL9,9').iterateContoursAsPathData()];
    expect(contours.map(String)).toEqual(['M0,0L5,0L5,5Z', 'M0,0L9,9']);
    expect(parse('M0,0L5,0L5,5ZL9,9').trimOpenedContour().toString()).toBe('M0,0L5,0L5,5Z');
  });

  // The side that is missing gets 0.001, an empty path gets a short line at 0,0, and a path with
  // both sides stays as it is.
  it.each([
    ['M0,0L0,10', 'M0,0L0.001,10'],
    ['', 'M0,0L0.001,0'],
    ['M0,0L10,0', 'M0,0L10,0.001'],
    ['M0,0L10,5', 'M0,0L10,5'],
  ])('gives %j a size', (d, expected) => {
    expect(parse(d).convertZeroSizePath().toString()).toBe(expected);
  });
});

describe('walks', () => {
  it('gives points, infos and counts', () => {
    expect(parse('M0,0 L10,0 Z').getPoints()).toEqual([0, 0, 10, 0, 0, 0]);
    // `PointCounter` adds one for each call, so the 2 shows that the walk passes on no line of
    // zero length.
    expect(parse('M0,0 L10,0 L10,0').countPoints()).toBe(2);
    expect(parse('M0,0 L1,0 L1,1 Z').toPathInfo()).toMatchObject({ commands: 4, lCurves: 3, cCurves: 0, contours: 1 });
    const infos = [...parse('M0,0 L10,0 Q15,5 20,0 Z').getCommandInfos({ adaptive: false, defaultSegments: 2 })];
    // Each entry begins with the end of the command before it, except for the move. The middle of
    // the curve is 0.25·10 + 0.5·15 + 0.25·20 = 15 and 0.5·5 = 2.5.
    expect(infos.map(({ points }) => points)).toEqual([
      [0, 0],
      [0, 0, 10, 0],
      [10, 0, 15, 2.5, 20, 0],
      [20, 0, 0, 0],
    ]);
  });
});

describe('bounds', () => {
  // Tight bounds follow the curve, not its control points: at its middle the cubic reaches 0.75·10
  // = 7.5 and the quadratic 0.5·10 = 5.
  it.each([
    ['', false, [0, 0, 0, 0]],
    ['M0,0C0,10 10,10 10,0', false, [0, 0, 10, 10]],
    ['M0,0C0,10 10,10 10,0', true, [0, 0, 10, 7.5]],
    ['M0,0Q5,10 10,0', true, [0, 0, 10, 5]],
    ['M0,5A5,5 0 1 1 10,5A5,5 0 1 1 0,5Z', true, [0, 0, 10, 10]],
  ])('%s (tight: %s)', (d, isTight, expected) => {
    const { x, y, width, height } = getPathBounds(d, { isTight });
    [x, y, width, height].forEach((value, i) => expect(value).toBeCloseTo(expected[i], 9));
  });

  it('fits only what is too large and has an area', () => {
    expect(getPathFitMatrix({ dPath: 'M0,0L10,10', maxSize: 10 })).toBeUndefined();
    expect(getPathFitMatrix({ dPath: 'M0,0L100,0', maxSize: 10 })).toBeUndefined();
    // 100 by 50 into 10 gives a scale of 0.1, and the left edge at 10 goes to 0 by a shift of
    // −10·0.1 = −1.
    expect(getPathFitMatrix({ dPath: 'M10,0L110,50', maxSize: 10 })).toMatchObject({ a: 0.1, d: 0.1, tx: -1 });
  });
});

describe('stroke, offset and union', () => {
  const size = (d: string) => getPathBounds(d, { isTight: true });

  it('ends for a line that is much wider than all that it goes through', () => {
    // The steps come from remainders of `i`, so the tangled line is the same on each run.
    const steps = Array.from(
      { length: 150 },
      (_, i) => `c${i % 7} ${i % 5} ${-i % 11} 3 ${(i % 13) - 6} ${(i % 9) - 4}`,
    );
    const path = new PathData().addString(`M0 0${steps.join('')}`).stroke({ width: 1e8, cap: 'round', join: 'round' });
    const { minX, maxX } = path.getApproximateBounds().bounds;
    expect((maxX - minX) / 1e8).toBeCloseTo(1, 1);
  });

  it('grows and shrinks a square', () => {
    const square = 'M0,0L10,0L10,10L0,10Z';
    expect(size(offsetPathString(square, { offset: 5 }))).toMatchObject({ x: -5, y: -5, width: 20, height: 20 });
    expect(size(offsetPathString(square, { offset: -2 }))).toMatchObject({ x: 2, y: 2, width: 6, height: 6 });
    expect(offsetPathString(square, { matrix: new Matrix(2, 0, 0, 2, 1, 0) })).toBe('M1,0L21,0L21,20L1,20Z');
  });

  it('keeps small round shapes round', () => {
    const path = new PathData();
    path.circle(0, 0, 1);
    path.stroke({ width: 0.2 });
    const points = path.getPoints({ adaptive: false });
    for (let i = 0; i < points.length; i += 2) {
      // A stroke 0.2 wide on a radius of 1 has its edges at 0.9 and 1.1, each 0.1 away from the
      // circle.
      expect(Math.abs(Math.hypot(points[i], points[i + 1]) - 1)).toBeCloseTo(0.1, 3);
    }
  });

  it('leaves no holes where a curve bends more tightly than the offset', () => {
    const dot = new PathData();
    dot.circle(200, 100, 1);
    const grown = [...dot.offsetPath(5, { join: 'round' }).iterateContours()];
    // `stroke` changes the path itself, so it works on a clone; `dot` is needed again below. Half
    // the width, 5, is more than the radius of 1, so no inner edge may remain.
    const stroked = [...dot.clone().stroke({ width: 10 }).iterateContours()];
    expect([grown.length, stroked.length]).toEqual([1, 1]);
    expect(size(dot.offsetPath(5, { join: 'round' }).toString()).width).toBeCloseTo(12, 2);
    expect(dot.offsetPath(-5).toString()).toBe('');
  });

  it('loses no contour that the library drops at one size', () => {
    // Keep all the digits, as the case is tied to this very size.
    const [x, y, r, offset] = [27.777697438270643, 57.23304276225765, 1.7202953809035455, 1.761066110414018];
    const circle = parse(`M${x - r},${y}A${r},${r} 0 1 0 ${x + r},${y}A${r},${r} 0 1 0 ${x - r},${y}Z`);
    expect(size(circle.offsetPath(offset, { join: 'round' }).toString()).width).toBeCloseTo(2 * (r + offset), 2);
  });

  it('leaves holes open under the non-zero rule', () => {
    const ring = 'M0,0L30,0L30,30L0,30ZM10,10L10,20L20,20L20,10Z';
    const grown = parse(ring).offsetPath(2);
    let winding = 0;
    const points = [...grown.iterateContoursAsPathData()].map(contour => contour.getPoints());
    for (const flat of points) {
      for (let i = 0; i + 3 < flat.length; i += 2) {
        const [x0, y0, x1, y1] = flat.slice(i, i + 4);
        // Casts a ray from the middle of the hole, 15,15, to the right and adds 1 for an edge that
        // crosses it with growing y, and −1 for the other direction. The outer edge and the hole
        // run in opposite directions, so they cancel to 0. The flattened contour repeats its start
        // at the close, so the last edge is included.
        if (y0 <= 15 !== y1 <= 15 && x0 + ((15 - y0) * (x1 - x0)) / (y1 - y0) > 15) winding += y1 > y0 ? 1 : -1;
      }
    }
    expect(points).toHaveLength(2);
    expect(winding).toBe(0);
  });

  it('unites many paths at once and leaves them to the caller', async () => {
    const kit = getPathKit();
    const paths = Array.from({ length: 5 }, (_, i) => {
      const path = new PathData();
      path.rect(i * 5, 0, 10, 10);
      return kit.FromCmds(path.toLibraryCommands());
    });
    const union = await foldPathOperation(paths);
    // The squares start at 0, 5, 10, 15 and 20 and are 10 wide, so they overlap and end at 30. A
    // single move verb, 0, means a single contour.
    expect(union.getBounds()).toMatchObject({ fLeft: 0, fRight: 30 });
    expect(union.toCmds().filter(([verb]) => verb === 0)).toHaveLength(1);
    // Deletes the inputs as well as the union, which works only if the fold has left them alive.
    for (const path of [...paths, union]) path.delete();
  });
});

/** Where the library is left to itself, these unions take from half a minute to several. */
const AT_ONCE = { timeout: 15_000 };

it('unites copies that lie on each other at once', AT_ONCE, async () => {
  const paths = Array.from({ length: 200 }, (_, i) => {
    const circle = new PathData();
    // `i % 100` gives the second hundred circles the places of the first, so the union must equal
    // that of one hundred.
    circle.circle((i % 100) * 3, ((i % 100) % 7) * 3, 10);
    return getPathKit().FromCmds(circle.convertToLines({ adaptive: false }).toLibraryCommands());
  });
  const union = await foldPathOperation(paths);
  const single = await foldPathOperation(paths.slice(0, 100));
  expect(union.toCmds()).toEqual(single.toCmds());
  for (const path of [...paths, union, single]) path.delete();
});

// A letter is 16 wide: a step of 15 joins the 40 letters of a row, giving 10 outlines for 10 rows,
// while a step of 17 leaves 400 apart.
it.each([
  ['touch', 15, 10],
  ['lie apart', 17, 400],
])('unites hundreds of letters that %s at once, with the parts in them', AT_ONCE, async (_, step, outlines) => {
  const letter =
    'M0 0C0-8 4-12 8-12C14-12 16-6 16 0L12 0C12-5 11-8 8-8C5-8 4-5 4 0ZM6-3L10-3L10-1L6-1ZM7-2.5L7-1.5L9-1.5L9-2.5Z';
  const paths = Array.from({ length: 400 }, (_, i) => {
    // Rows are 20 apart, as (40 − 0) / 2 shows for the second one, and a letter is 12 high, so
    // rows do not touch.
    const place = new Matrix(1, 0, 0, 1, (i % 40) * step, (i - (i % 40)) / 2);
    return getPathKit().FromCmds(new PathData().addString(letter, place).toLibraryCommands());
  });
  const union = await foldPathOperation(paths);
  // The outlines, the bar in each letter and the hole in the bar.
  expect(union.toCmds().filter(([verb]) => verb === 0)).toHaveLength(outlines + 800);
  for (const path of [...paths, union]) path.delete();
});

it('writes point lists', () => {
  const square = [
    { x: 0, y: 0 },
    { x: 10, y: 0 },
    { x: 10, y: 10 },
  ];
  expect(pointsToPathString([square])).toBe('M0, 0L10, 0L10, 10Z');
  // Divided by 3, shifted by 1 in x and left open: 10 / 3 + 1 = 4.333.
  expect(pointsToPathString([square], 3, false, 1)).toBe('M1, 0L4.333, 0L4.333, 3.333');
  expect(pointsToPathString([])).toBe('M0,0');
});
