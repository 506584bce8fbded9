/*
 * Tests the geometry behind several workers by calling their functions directly, with no worker
 * started. Boolean operations, outlines, path groups and simplifying take path strings or SVG text
 * and are checked by bounds, point counts, covered area or exact text; shape matching gets a
 * bitmap drawn pixel by pixel. The path library is loaded once, before the first test, since the
 * boolean and outline tests depend on it. Exact text is compared only where the result has one
 * right form, and tolerances stand elsewhere.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { getPathBounds } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import { loadPathKitForTests } from '../../tests/helpers/load-path-kit';
import { genVectorCloseSvg, genVectorZeroOffsetPath, getRemoveSmallAreaSvg, getUniteResult } from './outline';
import { combineChunk, combinePaths } from './path-boolean';
import { combinedPath } from './path-groups';
import { getShapeMatchResult } from './shape-match';
import { simplifyPath } from './simplify-path';
import { Random } from '../../tests/helpers/random';

beforeAll(loadPathKitForTests);

/**
 * Relative commands keep the size apart from the place: square(5, 5, 10) gives "M5 5h10v10h-10Z".
 * All squares run the same way round, so under the nonzero rule overlapping ones add up and don't
 * cancel out.
 */
const square = (x: number, y: number, size: number) => `M${x} ${y}h${size}v${size}h${-size}Z`;
/**
 * Rounded to hundredths, so that toEqual can compare lists despite the small errors of curve
 * arithmetic.
 */
const boundsOf = (path: string) => {
  const { x, y, width, height } = getPathBounds(path, { isTight: true });
  return [x, y, width, height].map(value => Math.round(value * 100) / 100);
};
/**
 * Counts coordinate pairs, control points included: a line adds 1, a cubic curve 3, and a closing
 * command without values 0.
 */
const points = (path: string) =>
  [...new PathData().addString(path).commands].reduce((n, c) => n + c.values.length / 2, 0);

/** How many points of a grid lie inside of a path. */
function countInside(dPath: string, fillRule: string): number {
  // One list of corners for each "M". A command without values, such as a close, adds no corner,
  // because the test below joins the last corner to the first anyway.
  const contours: number[][][] = [];
  new PathData()
    .addString(dPath)
    .convertToLines()
    .forEachCommand(({ type, values }) => {
      if (type === 'M') contours.push([]);
      if (values.length) contours.at(-1)!.push([...values]);
    });
  // Casts a ray from the point towards greater x and notes each edge it meets: the number of
  // crossings decides for evenodd, their signed sum for nonzero.
  const isInside = (x: number, y: number) => {
    let [crossings, winding] = [0, 0];
    for (const points of contours)
      points.forEach(([x0, y0], at) => {
        const [x1, y1] = points[(at + 1) % points.length];
        // Skips edges whose ends lie on the same side of y, and those that cross at or left of x.
        // The first test also keeps horizontal edges away from the division by y1 - y0, and counts
        // a corner shared by two edges once when the contour passes through it.
        if (y0 > y === y1 > y || x >= ((x1 - x0) * (y - y0)) / (y1 - y0) + x0) return;
        crossings++;
        winding += y1 > y0 ? 1 : -1;
      });
    return fillRule === 'evenodd' ? crossings % 2 === 1 : winding !== 0;
  };
  let count = 0;
  // A grid of 60 by 47 points, each standing for 1.5 * 1.5 = 2.25 square units. The odd starts
  // keep the points off whole coordinates, where the test shapes have their corners.
  for (let x = 0.37; x < 90; x += 1.5) for (let y = 0.41; y < 70; y += 1.5) if (isInside(x, y)) count++;
  return count;
}

describe('boolean operations', () => {
  // They overlap from 5 to 10 on both axes. Matrix and fill rule are left out, so this also covers
  // entries that hold a path alone.
  const pathInfos = [[square(0, 0, 10)], [square(5, 5, 10)]] as [string][];

  // The difference keeps the bounds of the first square: only its corner from 5 to 10 goes, and
  // the remaining L still reaches 10 on both axes.
  it.each([
    ['union', [0, 0, 15, 15]],
    ['intersection', [5, 5, 5, 5]],
    ['difference', [0, 0, 10, 10]],
  ])('%s', async (op, bounds) => {
    const { dPath } = (await combinePaths({ op, pathInfos }))!;
    expect(boundsOf(dPath)).toEqual(bounds);
  });

  it.each([0.00001, 0.0001, 0.001])('unites copies that lie %d mm apart to one shape', async offset => {
    const circle =
      'M50 0C50 27.6 27.6 50 0 50C-27.6 50 -50 27.6 -50 0C-50 -27.6 -27.6 -50 0 -50C27.6 -50 50 -27.6 50 0Z';
    for (const shape of [circle, square(0, 0, 40), 'M0 3C0 0 80 0 80 30C80 60 40 60 40 40C40 10 10 60 0 3Z'])
      for (const count of [2, 3]) {
        const pathInfos = Array.from({ length: count }, (_, i) => {
          // Every copy moves a little further: at an offset of 0.001 the third lies 0.0006 to the
          // right and 0.0014 up. The first has no shift, so it can also serve as the expected
          // result.
          const matrix = [1, 0, 0.3 * i * offset, 0, 1, -0.7 * i * offset, 0, 0, 1];
          return [shape, matrix, 'nonzero'] as [string, number[], string];
        });
        const alone = (await combinePaths({ op: 'union', pathInfos: pathInfos.slice(0, 1) }))!;
        // Compares the text and not just the area, so slivers or doubled corners left between the
        // copies would fail here.
        expect((await combinePaths({ op: 'union', pathInfos }))!.dPath).toBe(alone.dPath);
      }
  });

  it('unites outlines that nearly coincide to the area that each of them has', async () => {
    const random = new Random(7);
    const slightly = () => random.between(-1 / 16, 1 / 16);
    for (const shape of ['M0 3C0 0 80 0 80 30C80 60 40 60 40 40C40 10 10 60 0 3Z', 'M0 0L60 40L60 0L0 40Z'])
      for (let round = 0; round < 15; round++) {
        // The rounds take turns with 3, 4 and 5 copies.
        const pathInfos = Array.from({ length: 3 + (round % 3) }, () => {
          const matrix = [1, 0, slightly(), 0, 1, slightly(), 0, 0, 1];
          return [shape, matrix, 'nonzero'] as [string, number[], string];
        });
        const { dPath, fillRule } = (await combinePaths({ op: 'union', pathInfos }))!;
        const alone = countInside(shape, 'nonzero');
        // Areas are compared by grid points, as the shifts change the exact outline. The crossed
        // shape covers 1200 square units, about 533 points, so some 10 points may differ.
        expect(Math.abs(countInside(dPath, fillRule) / alone - 1)).toBeLessThan(0.02);
      }
  });

  it('places paths by their matrices and the result by the last one', async () => {
    // Matrices are 3 by 3, row by row: the third number moves along x, the sixth along y.
    const moved = [1, 0, 20, 0, 1, 0, 0, 0, 1];
    const doubled = [2, 0, 0, 0, 2, 0, 0, 0, 1];
    const result = await combinePaths({
      op: 'union',
      pathInfos: [[square(0, 0, 10), moved, 'evenodd']],
      matrix: doubled,
    });
    // The square is moved to 20..30 first, then the result is doubled to 40..60. In the other
    // order it would start at 20.
    expect(boundsOf(result!.dPath)).toEqual([40, 0, 20, 20]);
    expect(result!.fillRule).toBe('evenodd');
  });

  it('answers nothing where there is nothing', async () => {
    // An operation that leaves no area gives an empty path, while an empty list or an unknown
    // operation gives null. combineChunk turns that null into an empty path, so its callers get an
    // object here too.
    const apart = [[square(0, 0, 1)], [square(5, 5, 1)]] as [string][];
    expect((await combinePaths({ op: 'intersection', pathInfos: apart }))!.dPath).toBe('');
    expect(await combinePaths({ op: 'union', pathInfos: [] })).toBeNull();
    expect(await combinePaths({ op: 'melt', pathInfos })).toBeNull();
    expect(await combineChunk({ op: 'union', pathInfos: [] })).toEqual({ dPath: '', fillRule: 'evenodd' });
  });
});

describe('outlines', () => {
  // The shapes reach far beyond this view box, yet the expected bounds are in plain path units.
  const document = (path: string) => `<svg viewBox="0 0 9 9"><path fill="none" d="${path}"/></svg>`;

  it('grows the union and leaves specks out', async () => {
    // The last square has an area of 0.25, below the limit of 1 under which outline.ts drops a
    // contour. The first two overlap and become one of 15 by 10.
    const svg = document(square(0, 0, 10) + square(5, 0, 10) + square(40, 40, 0.5));
    expect(boundsOf(await getRemoveSmallAreaSvg({ svg }))).toEqual([0, 0, 15, 10]);
    const grown = await genVectorCloseSvg({ svg, offset: 2 });
    // Only the near corner is checked: growing by 2 moves it from 0 to -2 on both axes.
    expect(boundsOf(grown).slice(0, 2)).toEqual([-2, -2]);
    // Bare path data works as well as a document: a text without "<" is taken as it is.
    expect(boundsOf(await getUniteResult({ svgList: [square(0, 0, 1), square(9, 0, 1)] }))).toEqual([0, 0, 10, 1]);
  });

  it('writes elements where they lie', () => {
    // The end point (10, 0) is scaled to (20, 0), turned by 90 degrees to (0, 20) and moved to (5,
    // 21). The start only moves, to (5, 1).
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
    // Whatever isn't a PATH is written from its point lists, and having none still gives a lone
    // move, whereas no elements give an empty text.
    expect(genVectorZeroOffsetPath({ vectorDisplays: [{ type: 'RECT', realPointList: [] }] })).toBe('M0,0');
    expect(genVectorZeroOffsetPath({ vectorDisplays: [] })).toBe('');
  });
});

describe('path groups', () => {
  it('joins an outline with its holes; what stands in a hole is a shape of its own', () => {
    // An outline, its hole, a small square inside that hole, and one apart from all. The third is
    // two levels deep, so it starts a group and isn't a hole of the first.
    const paths = [square(0, 0, 30), square(5, 5, 20), square(10, 10, 5), square(50, 0, 5)];
    const documents = paths.map(d => `<svg id="svg"><path d="${d}" stroke="black"/></svg>`);
    expect(combinedPath(documents)).toEqual([` ${paths[0]} ${paths[1]}`, ` ${paths[2]}`, ` ${paths[3]}`]);
  });

  it('leaves alone what encloses nothing', () => {
    const line = '<svg><path d="M0 0L1 1"/></svg>';
    // The whole document comes back unchanged here, not path data as for closed shapes.
    expect(combinedPath([line])).toEqual([line]);
  });
});

describe('simplifying', () => {
  // A sine of height 20 over a width of nearly 100, a little more than two full waves.
  const wave = Array.from(
    { length: 400 },
    (_, i) => `${i ? 'L' : 'M'}${i / 4} ${(Math.sin(i / 30) * 10).toFixed(3)}`,
  ).join('');

  it('keeps corners and leaves points between them out', () => {
    // The point at (5, 0.1) strays 0.1 from the line between its neighbours, within the threshold
    // of 0.5. Those at (10, 5) and (0, 5) lie right on an edge.
    expect(simplifyPath('M0 0L5 0.1L10 0L10 5L10 10L0 10L0 5Z', 0.5)).toBe('M0,0L10,0L10,10L0,10Z');
  });

  it('draws curves through many points, close to them', () => {
    const simple = simplifyPath(wave, 0.1, 30)!;
    expect(points(simple)).toBeLessThan(45);
    expect(simple).toContain('C');
    // A loose fit could meet the point limit by flattening the crests, so the height must stay
    // within 0.2 of 20.
    expect(Math.abs(boundsOf(simple)[3] - 20)).toBeLessThan(0.2);
    expect(points(simplifyPath(wave, 0.1)!)).toBeLessThan(80);
  });

  it('never adds points, whatever it is asked', () => {
    const circle = new PathData();
    circle.circle(50, 50, 40);
    // Covers many points, pure curves, corners only, a single line, and mixed commands with a
    // second contour. A threshold of 100 is larger than most of these shapes and must still give a
    // usable path.
    for (const path of [wave, circle.toString(), square(0, 0, 5), 'M0 0L1 1', 'M0 0C5 0 5 5 0 5M9 9Q3 3 1 1Z'])
      for (const threshold of [0, 0.01, 0.5, 100])
        for (const angle of [0, 45])
          expect(points(simplifyPath(path, threshold, angle, 2)!)).toBeLessThanOrEqual(points(path));
  });
});

describe('shape matching', () => {
  const [w, h] = [240, 160];
  /** An L on a light bed. */
  const isInL = (x: number, y: number) => Math.abs(x) < 20 && Math.abs(y) < 12 && !(x > -5 && y < 2);

  it('finds the same piece elsewhere, turned, and no other', () => {
    const pieces = [
      { x: 50, y: 50, angle: 0 },
      { x: 130, y: 50, angle: 90 },
      { x: 60, y: 115, angle: 200 },
    ];
    // Light pixels, four bytes each. Dark ones later overwrite just the first three, so the alpha
    // stays the same everywhere.
    const bitmap = new Uint8ClampedArray(w * h * 4).fill(240);
    for (let y = 0; y < h; y++)
      for (let x = 0; x < w; x++) {
        const isPiece = pieces.some(piece => {
          // The pixel is turned back by the angle of the piece, so one test in the piece's own
          // axes serves all three.
          const angle = (-piece.angle * Math.PI) / 180;
          const [dx, dy] = [x - piece.x, y - piece.y];
          return isInL(dx * Math.cos(angle) - dy * Math.sin(angle), dx * Math.sin(angle) + dy * Math.cos(angle));
        });
        // The dark disc of radius 14 is a decoy that differs in shape and must not be matched.
        if (isPiece || Math.hypot(x - 190, y - 110) < 14) bitmap.fill(30, (y * w + x) * 4, (y * w + x) * 4 + 3);
      }
    // On the long arm of the first piece.
    const displaysJSON = [{ x: 45, y: 57, angle: 10, id: 'a' }];
    // The start point lies at (-5, 7) from the centre of the first piece, which tells the matcher
    // which piece is meant.
    const placed = getShapeMatchResult({ displaysJSON, options: { x: 45, y: 57, bitmap, w, h } });
    // Three pieces are alike, but the first already carries the element and isn't answered again.
    expect(placed).toHaveLength(2);
    const [[second], [third]] = placed;
    // Turned by 90 degrees, the offset (-5, 7) becomes (-7, -5), which puts the element at (123,
    // 45). Its own angle of 10 adds to that of the piece: 100 here and 210 for the third.
    expect(Math.hypot(second.x - (130 - 7), second.y - (50 - 5))).toBeLessThan(2);
    expect(Math.abs(second.angle! - 100)).toBeLessThan(4);
    expect(Math.abs(third.angle! - 210)).toBeLessThan(4);
  });

  it('answers nothing on an empty bed', () => {
    const bitmap = new Uint8ClampedArray(w * h * 4).fill(240);
    expect(getShapeMatchResult({ displaysJSON: [], options: { x: 5, y: 5, bitmap, w, h } })).toEqual([]);
  });
});
