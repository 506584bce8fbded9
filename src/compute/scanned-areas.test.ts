/*
 * Runs jobs that scan pictures and filled areas, and checks the G-code either line by line or as
 * the moves that `follow` makes of it. Each test puts its files in the folder first, then calls
 * `run`, where an element that names no file reads a.svg. Coarse resolutions keep the numbers
 * simple: 25.4 dpi gives rows 1 mm apart, whose middles lie at 0.5 and 1.5, and 254 dpi gives ten
 * rows a millimetre. Full power is S1000.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { folder, follow, picture, run, svg, type Move } from './testing/run-plane-job';

/** How much of the job burns, in power times length. */
const burnt = (moves: Move[]) =>
  moves.slice(1).reduce((sum, move, index) => sum + (move.g === 1 ? move.s * Math.abs(move.x - moves[index].x) : 0), 0);

describe('scan lines', () => {
  it('burns each pixel where it lies, to and fro, with run-ups', async () => {
    // Three rows of four. The second is all white and isn't scanned, so Y goes from 20.5 to 22.5
    // at once; the third is burned backwards, from 14 to 11. Grey 127 gets 128 / 255 of full
    // power, which is S502.
    const pixels = Buffer.from([0, 0, 255, 127, 255, 255, 255, 255, 255, 0, 0, 0]);
    const place = { x: 10, y: 20, cWidth: 4, cHeight: 3 };
    const { lines } = await run([await picture(pixels, 4, { ...place, dpi: [25.4], overDist: 2 })]);
    // What comes before the first move is left out. With an `overDist` of 2 the first row begins
    // at 8 for a picture that begins at 10, and ends at 16 rather than 14.
    expect(lines.slice(3)).toEqual([
      'G0X8Y20.5S0',
      'G1X10F6000',
      'G1X12S1000',
      'G1X13S0',
      'G1X14S502',
      'G1X16S0',
      'G0Y22.5',
      'G1X14',
      'G1X11S1000',
      'G1X9S0',
      '# END',
    ]);
  });

  // 10 mm at 254 dpi are 100 pixels, so the first two pictures are enlarged and the others
  // reduced. Greys that resizing puts beside the black would burn as traces.
  it.each([50, 75, 200, 400])(
    'leaves no traces around what a picture of another size shows (%i pixels)',
    async width => {
      const pixels = Buffer.alloc(width * width, 255);
      for (let at = 0; at < pixels.length; at++) {
        const [column, row] = [at % width, Math.floor(at / width)];
        // A black square from 20 to 80 percent both ways, which is 2 to 8 mm.
        if (Math.min(column, row) >= width * 0.2 && Math.max(column, row) < width * 0.8) pixels[at] = 0;
      }
      const place = { x: 0, y: 0, cWidth: 10, cHeight: 10 };
      const moves = follow((await run([await picture(pixels, width, { ...place, dpi: [254] })])).lines);
      // Divided by full power and by ten rows a millimetre, the sum is an area: 6 by 6 is 36, give
      // or take a half.
      expect(burnt(moves) / 1000 / 10).toBeCloseTo(36, 0);
      const xs = moves.map(move => move.x);
      // Moves that don't burn count too: none may go much further than one pixel of 0.1 mm beyond
      // the square.
      expect(Math.min(...xs)).toBeGreaterThan(1.89);
      expect(Math.max(...xs)).toBeLessThan(8.11);
    },
  );

  it('fills areas with their holes, and overlaps once', async () => {
    const ring = '<path fill-rule="evenodd" d="M0 0H10V10H0ZM3 3H7V7H3Z"/>';
    writeFileSync(join(folder, 'a.svg'), svg(`${ring}<rect x="5" y="5" width="10" height="5"/>`));
    const moves = follow((await run([{ type: 'Fill', dpi: [254], power: 100 }])).lines);
    // The square less its hole, and the rectangle, less the 25 they share; but 4 of those lie in
    // the hole, where only the rectangle fills. That makes 113, and an overlap burned twice would
    // give more.
    const area = 100 - 16 + 50 - 25 + 4;
    expect(burnt(moves) / 1000 / 10).toBeCloseTo(area, 6);
  });

  it('crosses long gaps at travelling speed', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0H1V1H0ZM99 0H100V1H99Z"/>'));
    const { lines } = await run([{ type: 'Fill', dpi: [25.4], overDist: 1 }]);
    // One row through both squares. The first run-out ends at 2 and the next run-up begins at 98,
    // so what lies between is crossed with G0.
    expect(lines.slice(3, -1)).toEqual([
      'G0X-1Y.5S0',
      'G1X0F6000',
      'G1X1S500',
      'G1X2S0',
      'G0X98',
      'G1X99',
      'G1X100S500',
      'G1X101S0',
    ]);
  });
});

describe('how areas and pictures are scanned', () => {
  // Two areas side by side, each two rows high. Scanned together they give each row twice in turn;
  // one after the other, they give both rows of the first and then both of the second.
  const two = '<path d="M0 0H10V2H0ZM30 0H40V2H30Z"/>';
  const ys = (moves: Move[]) => moves.filter(({ s }) => s > 0).map(({ y }) => y);

  it.each([
    ['default', [0.5, 0.5, 1.5, 1.5]],
    ['group', [0.5, 0.5, 1.5, 1.5]],
    ['separate', [0.5, 1.5, 0.5, 1.5]],
    ['smart', [0.5, 1.5, 0.5, 1.5]],
  ] as const)('joins areas: %s', async (fillPlanning, expected) => {
    writeFileSync(join(folder, 'a.svg'), svg(two));
    expect(ys(follow((await run([{ type: 'Fill', dpi: [25.4], fillPlanning }])).lines))).toEqual(expected);
  });

  // Here the setting is the job's, not the element's. By default elements stay apart, although the
  // areas within one element are joined by default.
  it.each([
    ['default', [0.5, 1.5, 0.5, 1.5]],
    ['group', [0.5, 0.5, 1.5, 1.5]],
  ] as const)('joins the areas of several elements as the job says: %s', async (fillPlanning, expected) => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0H10V2H0Z"/>'));
    writeFileSync(join(folder, 'b.svg'), svg('<path d="M30 0H40V2H30Z"/>'));
    const elements = ['a', 'b'].map(name => ({
      type: 'Fill',
      dpi: [25.4],
      filename: `${name}.svg`,
      blockConfig: { displayId: name },
    }));
    expect(ys(follow((await run(elements, { params: { fillPlanning } })).lines))).toEqual(expected);
  });

  it.each(['default', 'group'] as const)('passes over an element without any area: %s', async fillPlanning => {
    writeFileSync(join(folder, 'a.svg'), svg(two));
    writeFileSync(join(folder, 'b.svg'), svg('<path d=""/>'));
    const fill = { type: 'Fill', dpi: [25.4], fillPlanning };
    // The empty element comes first. The bounds are then those of the other alone, from 0 to 40.
    const { result } = await run([{ ...fill, filename: 'b.svg', power: 20 }, fill]);
    expect(result).toMatchObject({ code: 0, bounds: { x: 0, width: 40 } });
  });

  it('begins below and burns one way when told', async () => {
    writeFileSync(join(folder, 'a.svg'), svg(two));
    const image = await picture(Buffer.from([0, 255, 0, 0]), 2, { x: 0, y: 0, cWidth: 2, cHeight: 2, dpi: [25.4] });
    const params = { scanDirection: 'bottomToTop', bitmapScanMode: 'oneWay' } as const;
    for (const element of [{ type: 'Fill', dpi: [25.4] }, image]) {
      const moves = follow((await run([element], { params })).lines);
      // Y grows downwards, so beginning below means the greatest first. The default sorting
      // compares text, which does for numbers with one digit before the point.
      expect(ys(moves)).toEqual([...ys(moves)].sort().reverse());
      // Burning one way means that each burning move ends to the right of where it began. The
      // first move doesn't burn, so there is always one before.
      moves.forEach(({ s, x }, at) => s > 0 && expect(x).toBeGreaterThan(moves[at - 1].x));
    }
  });

  it('spreads greys over the range of powers, and leaves white alone', async () => {
    const place = { x: 0, y: 0, cWidth: 4, cHeight: 1, dpi: [25.4] };
    const image = await picture(Buffer.from([0, 128, 250, 255]), 4, { ...place, powerMinMaxRange: [20, 60] });
    const powers = follow((await run([image])).lines).map(({ s }) => s);
    // Powers go from 200 for almost white to 600 for black: 128 gives 200 + 400 * 127 / 255 = 399,
    // and 250 gives 208. The leading 0 is the move to the start, and the white pixel gets no move
    // at all.
    expect(powers).toEqual([0, 600, 399, 208]);
  });

  it('joins greys that nobody can tell apart, and writes long lines in short steps that add up', async () => {
    const width = 1000;
    // Blocks of 50 pixels, whose greys differ by up to 4 within a block and by about 100 between
    // blocks.
    const pixels = Buffer.from(Array.from({ length: width }, (_, at) => (at % 100 < 50 ? 100 : 200) + (at % 5)));
    const place = { x: 3, y: 0, cWidth: 50.8, cHeight: 0.0508, dpi: [500] };
    const { lines } = await run([await picture(pixels, width, place)]);
    const moves = follow(lines);
    // The move to the start and one for each of the 20 blocks.
    expect(moves).toHaveLength(21);
    expect(lines).toContain('G91');
    // Steps are relative here, so rounding each by itself could add up over the line; it has to
    // end at 3 + 50.8.
    expect(moves.at(-1)!.x).toBeCloseTo(53.8, 2);
    // The powers fit the middle greys of the blocks: 102 gives 153 / 255, or 600, and 202 gives
    // 208.
    expect(moves.slice(1, 3).map(({ s }) => s)).toEqual([600, 208]);
  });
});
