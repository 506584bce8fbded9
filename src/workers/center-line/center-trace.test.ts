/*
 * Checks the way from pixels to path data on small drawn pictures, and the thinning by itself
 * against a slow, plain form of the same rule. A picture goes through `genCenterTrace`, and its
 * path text is read back into lines, whose number, length and place are compared. The limits leave
 * some room, as thinning shortens strokes and curve fitting may miss a line slightly.
 */
import { describe, expect, it } from 'vitest';
import { fixTransparentPix, genCenterTrace } from '.';
import { inRandomRounds, Random } from '../../../tests/helpers/random';
import { evenLight } from './even-light';
import { thinStrokes } from './thin-strokes';

/** A picture drawn by a rule that says where the ink is. */
function picture(width: number, height: number, isInk: (x: number, y: number) => boolean) {
  const data = new Uint8ClampedArray(width * height * 4).fill(255);
  // Only three of the four bytes become 0, so ink is black and alpha stays 255.
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) if (isInk(x, y)) data.fill(0, (y * width + x) * 4, (y * width + x) * 4 + 3);
  return { data, width, height };
}

/** The curves of a path, each as [x0, y0, …, x3, y3]; those that go on from the one before belong to its line. */
function linesOf(path: string) {
  // Each curve has a move of its own, so a match gives eight numbers: two from the move, six from
  // the curve. Indexes 6 and 7 are where it ends.
  const curves = [...path.matchAll(/M([^C]+)C([^M]+)/g)].map(([, move, curve]) =>
    `${move} ${curve}`.trim().split(/\s+/).map(Number),
  );
  const lines: number[][][] = [];
  for (const curve of curves) {
    const previous = lines.at(-1)?.at(-1);
    if (previous && previous[6] === curve[0] && previous[7] === curve[1]) lines.at(-1)!.push(curve);
    else lines.push([curve]);
  }
  return lines;
}

describe('centre lines', () => {
  it('thins a bar to one line along its middle', () => {
    // Ink fills rows 8 to 12, so the middle is row 10. Of the 50 columns more than 42 must be
    // left, since thinning also eats at the ends.
    const path = genCenterTrace(picture(60, 20, (x, y) => x >= 5 && x < 55 && y >= 8 && y < 13));
    expect(path).toMatch(/^ {2}M {5}\d+ \d+ C( -?[\d.e-]+){6}/);
    const [line, ...others] = linesOf(path);
    expect(others).toEqual([]);
    // Odd places hold y values, those of the control points included.
    expect(line.flat().filter((_, i) => i % 2)).toSatisfy((ys: number[]) => ys.every(y => Math.abs(y - 10) <= 1));
    expect(Math.abs(line.at(-1)![6] - line[0][0])).toBeGreaterThan(42);
  });

  it('finds the pencil on ruled paper, however the light falls on it', () => {
    const [width, height] = [400, 300];
    const data = new Uint8ClampedArray(width * height * 4).fill(255);
    for (let y = 0; y < height; y++)
      for (let x = 0; x < width; x++) {
        // The paper falls from 235 at the left to about 135 at the right. Pencil at the left is
        // about 117, above the threshold of 100, so a fixed value would miss it. Once evened,
        // pencil is 0.5 / 0.65 * 100 = 77, which is ink, and the ruling 0.85 / 0.65 * 100 = 131,
        // which isn't.
        const paper = 235 - (x / width) * 100;
        const mark = x >= 20 && x < 380 && Math.abs(y - 150) < 3 ? 0.5 : y % 40 < 2 ? 0.85 : 1;
        data.fill(paper * mark, (y * width + x) * 4, (y * width + x) * 4 + 3);
      }
    const lines = linesOf(genCenterTrace({ data, width, height }, 100));
    expect(lines).toHaveLength(1);
    expect(Math.abs(lines[0].at(-1)![6] - lines[0][0][0])).toBeGreaterThan(350);
  });

  it('leaves what was drawn on white, and black areas, as they are', () => {
    const drawn = picture(300, 200, (x, y) => x > 100 && y > 50);
    // Eleven of the twenty squares of 64 pixels still read as white, so the median is above
    // `WHITE` and the same object must come back, not a copy.
    expect(evenLight(drawn, 100)).toBe(drawn);
    const onGray = picture(300, 200, (_, y) => y >= 140);
    // White becomes 200, while ink and alpha stay. Ten of twenty squares then read as 200, which
    // is the median, so this picture is evened. Black squares count as 0.6 * 200 = 120, and 0 /
    // 120 stays 0.
    onGray.data = onGray.data.map((value, i) => (value && i % 4 < 3 ? 200 : value));
    expect(evenLight(onGray, 100).data[(180 * 300 + 250) * 4]).toBe(0);
  });

  it('draws a cross as two strokes', () => {
    const lines = linesOf(
      genCenterTrace(
        picture(80, 80, (x, y) => {
          const inside = x > 5 && x < 75 && y > 5 && y < 75;
          return inside && (Math.abs(x - 40) < 2 || Math.abs(y - 40) < 2);
        }),
      ),
    );
    // The junction is cut out, and `joinLines` puts opposite arms together: they meet at about π,
    // whereas neighbouring arms meet at about π/2, below its limit of 0.6π.
    expect(lines).toHaveLength(2);
  });

  it('opens a ring', () => {
    const ring = picture(60, 60, (x, y) => Math.abs(Math.hypot(x - 30, y - 30) - 20) < 2);
    const [line, ...others] = linesOf(genCenterTrace(ring));
    expect(others).toEqual([]);
    // A loop has no end until `openLoop` marks one of its pixels; the line runs round from there
    // and stops beside it.
    expect(Math.hypot(line[0][0] - line.at(-1)![6], line[0][1] - line.at(-1)![7])).toBeLessThan(3);
  });

  it('finds nothing on paper, on the border or where nothing can be seen', () => {
    expect(genCenterTrace(picture(20, 20, () => false))).toBe('');
    expect(genCenterTrace(picture(20, 20, (_, y) => y === 0))).toBe('');
    const clear = picture(20, 20, () => true);
    // Black with alpha 0 would count as ink, because `binarise` doesn't look at alpha;
    // `fixTransparentPix` has to whiten it first.
    for (let i = 3; i < clear.data.length; i += 4) clear.data[i] = 0;
    expect(genCenterTrace(fixTransparentPix(clear))).toBe('');
  });

  it('comes to an end with a noisy photograph', () => {
    const random = new Random(1);
    expect(genCenterTrace(picture(700, 700, () => random.chance(0.3))).length).toBeGreaterThan(1e5);
  });
});

/** The rule as it is written down: every pixel is looked at in every step. */
function thinPlainly(grid: Uint8Array, width: number, height: number) {
  const ring = [-width, -width + 1, 1, width + 1, width, width - 1, -1, -width - 1];
  for (let isFirst = true; ; isFirst = !isFirst) {
    // All pixels are judged before one is cleared, so the order in which they're visited can't
    // change the result.
    const marked = [...grid.keys()].filter(p => {
      const x = p % width;
      if (!grid[p] || x === 0 || x === width - 1 || p < width || p >= width * (height - 1)) return false;
      const around = ring.map(offset => grid[p + offset]);
      const [n, , e, , s, , w] = around;
      const count = around.filter(Boolean).length;
      // Counts the steps from background to ink around the pixel. Exactly one means that its
      // neighbours form a single run, so removing it doesn't part them.
      const edges = around.filter((value, i) => !value && around[(i + 1) % 8]).length;
      const isFree = isFirst ? !(n && e && s) && !(e && s && w) : !(n && e && w) && !(n && s && w);
      return count >= 2 && count <= 6 && edges === 1 && isFree;
    });
    for (const p of marked) grid[p] = 0;
    // Only an empty second step ends it, even if the first step just before removed something.
    // `thinStrokes` stops by the same rule; if one of them changed, the grids could differ.
    if (!marked.length && !isFirst) return;
  }
}

it('thins as the plain rule does, though it looks at few pixels', async () => {
  const [width, height] = [60, 40];
  await inRandomRounds({ rounds: 8 }, random => {
    const grid = new Uint8Array(width * height).map(() => (random.chance(0.03) ? 1 : 0));
    // Blots have inner pixels with no background around them. `thinStrokes` doesn't watch these
    // until the edge arrives, which is where its shortcut could go wrong.
    for (let blot = 0; blot < 8; blot++) {
      const [cx, cy, radius] = [random.below(width), random.below(height), random.below(12)];
      for (const p of grid.keys()) if (Math.hypot((p % width) - cx, p / width - cy) < radius) grid[p] = 1;
    }
    // Both ways thin in place, so each needs its own grid.
    const expected = grid.slice();
    thinPlainly(expected, width, height);
    thinStrokes(grid, width, height);
    expect(grid).toEqual(expected);
  });
});
