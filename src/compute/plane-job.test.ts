import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, describe, expect, it } from 'vitest';
import type { JobElement, JobManifest } from '@/protocol/job-manifest';
import { inRandomRounds } from '../../tests/helpers/random';
import { generateFraming, generatePlaneJob } from './plane-job';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-job-'));
});

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

/** A picture of grey pixels, as an element of a job. */
const picture = async (pixels: Buffer, width: number, element: Partial<JobElement>): Promise<Partial<JobElement>> => {
  await sharp(pixels, { raw: { width, height: pixels.length / width, channels: 1 } })
    .png()
    .toFile(join(folder, 'a.png'));
  return { type: 'Bitmap', filename: 'a.png', power: 100, ...element };
};

const run = async (elements: Partial<JobElement>[], manifest: Partial<JobManifest> = {}) => {
  const outputFile = join(folder, 'gcode.txt');
  const defaults = { layer_id: 0, type: 'Vector', filename: 'a.svg', power: 50, speed: 6000 };
  const job = { ...manifest, elements: elements.map(element => ({ ...defaults, ...element })) };
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(job));
  const result = await generatePlaneJob({ inputDir: folder, outputFile });
  return { result, outputFile, lines: result.code === 0 ? readFileSync(outputFile, 'utf8').trimEnd().split('\n') : [] };
};

interface Move {
  g: number;
  x: number;
  y: number;
  s: number;
}

/** Every move with all its words, as a machine understands it. */
const follow = (lines: string[]): Move[] => {
  const state = { g: 0, x: NaN, y: NaN, s: 0 };
  let isRelative = false;
  return lines.flatMap(line => {
    if (/^G9[01]$/.test(line)) isRelative = line === 'G91';
    if (!/^G.*[XY]/.test(line)) return [];
    for (const [, letter, value] of line.matchAll(/([A-Z])(-?[\d.]+)/g)) {
      const key = letter.toLowerCase() as keyof Move;
      if (!(key in state)) continue;
      const isStep = isRelative && (key === 'x' || key === 'y');
      state[key] = Number(value) + (isStep ? state[key] : 0);
    }
    return [{ ...state }];
  });
};

describe('outlines', () => {
  it('writes short lines with only what changes, and ends the job once', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M10 10H20V20.5Z"/>'));
    const { lines, result, outputFile } = await run([{}], { head: 'M3', tail: 'M5' });
    expect(result).toMatchObject({ code: 0, gcode: outputFile, msg: 'success' });
    expect(lines).toEqual([
      '# gc={"id":-1,"rm":1,"size":{"w":400,"h":300},"keys":["x","y"]}',
      'M3',
      '# blockConfig={"isVector":true}',
      'G90',
      'G0X10Y10S0',
      'G1X20F6000S500',
      'G1Y20.5',
      'G1X10Y10',
      'G0S0',
      'M5',
      '# END',
    ]);
  });

  it('cuts what lies inside first, also across elements, and goes short ways', async () => {
    writeFileSync(
      join(folder, 'a.svg'),
      svg('<rect x="0" y="0" width="100" height="100"/><circle cx="90" cy="90" r="5"/>'),
    );
    writeFileSync(join(folder, 'b.svg'), svg('<path d="M10 10h5v5h-5z"/><path d="M200 0h1v1h-1z"/>'));
    const { lines } = await run([{}, { filename: 'b.svg' }]);
    const starts = follow(lines).filter(move => move.g === 0);
    expect(starts.map(({ x, y }) => [Math.round(x), Math.round(y)])).toEqual([
      [10, 10],
      [86, 87],
      [100, 100],
      [200, 1],
    ]);
  });

  it('keeps to the layers, and within one cuts the outline last, whatever the settings', async () => {
    const square = (x: number, size: number) => svg(`<path d="M${x} ${x}h${size}v${size}h-${size}z"/>`);
    writeFileSync(join(folder, 'a.svg'), square(0, 100));
    writeFileSync(join(folder, 'b.svg'), square(50, 10));
    writeFileSync(join(folder, 'c.svg'), square(5, 1));
    const { lines } = await run([
      { layer_id: 2, filename: 'c.svg' },
      { layer_id: 1, power: 90, speed: 300, blockConfig: { color: 'red' } },
      { layer_id: 1, power: 20, filename: 'b.svg', blockConfig: { color: 'red' } },
      { layer_id: 1, type: 'Fill', filename: 'c.svg', dpi: [25.4] },
    ]);
    const moves = lines.filter(line => /^(#|G0X|G1.*[FS])/.test(line)).slice(1);
    expect(moves).toEqual([
      '# blockConfig={"isVector":false,"scanPitch":1}',
      'G0X5Y5.5S0',
      'G1X6F6000S500',
      '# blockConfig={"isVector":true,"color":"red","scanPitch":null}',
      'G0X50Y50S0',
      'G1X60S200',
      'G0X0Y0S0',
      'G1X100F300S900',
      '# blockConfig={"isVector":true,"color":null}',
      'G0X5Y5S0',
      'G1X6F6000S500',
      '# END',
    ]);
  });

  it.each([
    ['speed', { speed: undefined }],
    ['power', { power: undefined }],
    ["can't be read", { filename: 'broken.svg' }],
    ['cut off', { filename: 'half.svg' }],
  ])('refuses a job whose %s is missing or unclear', async (message, element) => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0L10 0"/>'));
    writeFileSync(join(folder, 'broken.svg'), svg('<path d="M0 0L10 0L5 x"/>'));
    writeFileSync(join(folder, 'half.svg'), svg('<path d="M0 0L10 0"/><path d="M0').slice(0, -6));
    expect((await run([element])).result).toMatchObject({ code: -1, msg: expect.stringContaining(message) });
  });

  it('keeps curves within a hundredth of a millimetre', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<g transform="translate(150 150) scale(1 -1)"><circle r="140"/></g>'));
    const moves = follow((await run([{}])).lines);
    moves.forEach((move, index) => {
      expect(Math.abs(Math.hypot(move.x - 150, move.y - 150) - 140)).toBeLessThan(0.011);
      const next = moves[index + 1];
      if (next) expect(140 - Math.hypot((move.x + next.x) / 2 - 150, (move.y + next.y) / 2 - 150)).toBeLessThan(0.011);
    });
    expect(moves.length).toBeLessThan(400);
  });

  const draw = (...paths: string[]) => svg(paths.map(path => `<path d="${path}"/>`).join(''));
  const square = (x: number, y: number, size: number) => `M${x} ${y}h${size}v${size}h-${size}z`;
  /** The four sides of a square, each a line of its own, in no order. */
  const sides = (x: number, y: number, size: number, gap = 0) => [
    `M${x} ${y}h${size}`,
    `M${x + size} ${y + size}h-${size}`,
    `M${x} ${y + size}v${gap - size}`,
    `M${x + size} ${y}v${size}`,
  ];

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
    const depths = places.map(({ x, y }) => [6, 11, 100].findIndex(half => isAround(x, y, half)));
    expect(new Set(depths).size).toBe(3);
    expect(depths).toEqual([...depths].sort());
  });

  it('gives a part that is drawn line by line its size, and holds it, like one that is drawn as a whole', async () => {
    const cut = { kerf: 0.2, enableBreakPoint: true, breakPointCount: 4, breakPointSize: 1, breakPointPower: 0 };
    const elements = sides(10, 10, 50, 0.08).map((side, index) => {
      writeFileSync(join(folder, `${index}.svg`), draw(side));
      return { ...cut, filename: `${index}.svg`, blockConfig: { displayId: `side ${index}` } };
    });
    const moves = follow((await run(elements)).lines);
    const [across, down] = [moves.map(({ x }) => x), moves.map(({ y }) => y)];
    const bounds = [Math.min(...across), Math.min(...down), Math.max(...across), Math.max(...down)];
    for (const [at, side] of [9.9, 9.9, 60.1, 60.1].entries()) expect(bounds[at]).toBeCloseTo(side, 1);
    expect(moves.filter(({ g, s }) => g === 1 && s === 0)).toHaveLength(4);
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
    expect(lines.join().match(/S[1-9]\d+/g)).toEqual(['S200', 'S1000', 'S1000']);
  });

  it('keeps to the order of the drawing when told, but for what lies inside', async () => {
    const places = [90, 10, 50].map(x => square(x, 0, 5));
    writeFileSync(join(folder, 'a.svg'), draw(...places, square(8, 0, 9), square(12, 2, 1)));
    const starts = async (greedyTsp?: boolean) => {
      const moves = follow((await run([{}], { params: { greedyTsp } })).lines);
      return moves.filter(({ g }) => g === 0).map(({ x }) => Math.floor(x / 10) * 10);
    };
    expect(await starts(false)).toEqual([90, 10, 10, 50, 10]);
    expect(await starts()).toEqual([10, 10, 0, 50, 90]);
  });

  it('cuts a common edge once, whoever it belongs to', async () => {
    writeFileSync(join(folder, 'a.svg'), draw(square(0, 0, 10), square(10, 2, 10)));
    const length = (moves: Move[]) =>
      moves.slice(1).reduce((sum, { g, x, y }, at) => sum + (g ? Math.hypot(x - moves[at].x, y - moves[at].y) : 0), 0);
    const cut = async (common_edge: boolean) => length(follow((await run([{ common_edge }])).lines));
    expect(await cut(false)).toBeCloseTo(80);
    expect(await cut(true)).toBeCloseTo(72);
  });

  it('cuts a common edge through, also where a neighbour was only scored', async () => {
    const files = { 'a.svg': square(0, 0, 10), 'b.svg': square(10, 0, 10) };
    for (const [file, path] of Object.entries(files)) writeFileSync(join(folder, file), draw(path));
    const cut = { common_edge: true, power: 90, repeat: 2 };
    for (const scored of [{ power: 20 }, { repeat: 1 }])
      for (const elements of [
        [{ ...cut, ...scored }, cut],
        [cut, { ...cut, ...scored }],
      ]) {
        const { lines } = await run(elements.map((element, at) => ({ ...element, filename: Object.keys(files)[at] })));
        const moves = follow(lines);
        const isThrough = ({ g, x, y, s }: Move, at: number) =>
          g === 1 && s === 900 && x === 10 && moves[at - 1].x === 10 && Math.abs(y - moves[at - 1].y) === 10;
        expect(moves.filter(isThrough).length, JSON.stringify(elements)).toBeGreaterThanOrEqual(2);
      }
  });

  it.each<[string, Partial<JobElement>, Partial<JobElement>]>([
    ['with more power', { common_edge: true }, { power: 90 }],
    ['along the same edge again', {}, {}],
    ['in another layer', { common_edge: true, kerf: 0 }, { layer_id: 1 }],
  ])('leaves a part held where a neighbour is cut %s', async (_, both, neighbour) => {
    writeFileSync(join(folder, 'a.svg'), draw(square(0, 0, 10)));
    writeFileSync(join(folder, 'b.svg'), draw(square(10, 0, 20)));
    const held = { ...both, enableBreakPoint: true, breakPointCount: 4, breakPointSize: 1, power: 80 };
    const { lines } = await run([held, { ...held, filename: 'b.svg', ...neighbour }]);
    const moves = follow(lines);
    const isAcross = ({ s, x, y }: Move, at: number) =>
      s > 0 && x === 10 && moves[at - 1].x === 10 && (y - 5) * (moves[at - 1].y - 5) < 0;
    expect(moves.filter(isAcross)).toEqual([]);
  });

  it.each([
    [{ breakPointMode: 'count', breakPointCount: 4 }, 4],
    [{ breakPointMode: 'distance', breakPointDistance: 10 }, 8],
  ] as const)('holds a part in its sheet: %o', async (settings, count) => {
    writeFileSync(join(folder, 'a.svg'), draw(square(0, 0, 20), 'M30 0V50'));
    const holding = { enableBreakPoint: true, breakPointSize: 1, breakPointPower: 10, ...settings };
    const { lines } = await run([{ ...holding, repeat: 2 }]);
    const moves = follow(lines);
    const held = moves.reduce(
      (sum, { s, x, y }, at) => sum + (s === 100 ? Math.hypot(x - moves[at - 1].x, y - moves[at - 1].y) : 0),
      0,
    );
    expect(held).toBeCloseTo(2 * count);
    expect(lines.filter(line => line === '# breakPoint Start')).toHaveLength(2 * count);
    // Viewers take the power for 0 until they are told another.
    lines.forEach((line, at) => line === '# breakPoint End' && expect(lines[at + 1]).toMatch(/S\d+$|^#/));
  });

  it('passes an open line to and fro', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0L10 0L10 5"/>'));
    const moves = follow((await run([{ repeat: 3 }], { params: { offset: { x: 1, y: 2 } } })).lines);
    expect(moves.map(({ x, y }) => `${x},${y}`).join(' ')).toBe('1,2 11,2 11,7 11,2 1,2 11,2 11,7');
  });
});

/** How much of the job burns, in power times length. */
const burnt = (moves: Move[]) =>
  moves.slice(1).reduce((sum, move, index) => sum + (move.g === 1 ? move.s * Math.abs(move.x - moves[index].x) : 0), 0);

describe('scan lines', () => {
  it('burns each pixel where it lies, to and fro, with run-ups', async () => {
    const pixels = Buffer.from([0, 0, 255, 127, 255, 255, 255, 255, 255, 0, 0, 0]);
    const place = { x: 10, y: 20, cWidth: 4, cHeight: 3 };
    const { lines } = await run([await picture(pixels, 4, { ...place, dpi: [25.4], overDist: 2 })]);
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

  it.each([50, 75, 200, 400])(
    'leaves no traces around what a picture of another size shows (%i pixels)',
    async width => {
      const pixels = Buffer.alloc(width * width, 255);
      for (let at = 0; at < pixels.length; at++) {
        const [column, row] = [at % width, Math.floor(at / width)];
        if (Math.min(column, row) >= width * 0.2 && Math.max(column, row) < width * 0.8) pixels[at] = 0;
      }
      const place = { x: 0, y: 0, cWidth: 10, cHeight: 10 };
      const moves = follow((await run([await picture(pixels, width, { ...place, dpi: [254] })])).lines);
      expect(burnt(moves) / 1000 / 10).toBeCloseTo(36, 0);
      const xs = moves.map(move => move.x);
      expect(Math.min(...xs)).toBeGreaterThan(1.89);
      expect(Math.max(...xs)).toBeLessThan(8.11);
    },
  );

  it('fills areas with their holes, and overlaps once', async () => {
    const ring = '<path fill-rule="evenodd" d="M0 0H10V10H0ZM3 3H7V7H3Z"/>';
    writeFileSync(join(folder, 'a.svg'), svg(`${ring}<rect x="5" y="5" width="10" height="5"/>`));
    const moves = follow((await run([{ type: 'Fill', dpi: [254], power: 100 }])).lines);
    const area = 100 - 16 + 50 - 25 + 4;
    expect(burnt(moves) / 1000 / 10).toBeCloseTo(area, 6);
  });

  it('crosses long gaps at travelling speed', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0H1V1H0ZM99 0H100V1H99Z"/>'));
    const { lines } = await run([{ type: 'Fill', dpi: [25.4], overDist: 1 }]);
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

  it('begins below and burns one way when told', async () => {
    writeFileSync(join(folder, 'a.svg'), svg(two));
    const image = await picture(Buffer.from([0, 255, 0, 0]), 2, { x: 0, y: 0, cWidth: 2, cHeight: 2, dpi: [25.4] });
    const params = { scanDirection: 'bottomToTop', bitmapScanMode: 'oneWay' } as const;
    for (const element of [{ type: 'Fill', dpi: [25.4] }, image]) {
      const moves = follow((await run([element], { params })).lines);
      expect(ys(moves)).toEqual([...ys(moves)].sort().reverse());
      moves.forEach(({ s, x }, at) => s > 0 && expect(x).toBeGreaterThan(moves[at - 1].x));
    }
  });

  it('spreads greys over the range of powers, and leaves white alone', async () => {
    const place = { x: 0, y: 0, cWidth: 4, cHeight: 1, dpi: [25.4] };
    const image = await picture(Buffer.from([0, 128, 250, 255]), 4, { ...place, powerMinMaxRange: [20, 60] });
    const powers = follow((await run([image])).lines).map(({ s }) => s);
    expect(powers).toEqual([0, 600, 399, 208]);
  });

  it('joins greys that nobody can tell apart, and writes long lines in short steps that add up', async () => {
    const width = 1000;
    const pixels = Buffer.from(Array.from({ length: width }, (_, at) => (at % 100 < 50 ? 100 : 200) + (at % 5)));
    const place = { x: 3, y: 0, cWidth: 50.8, cHeight: 0.0508, dpi: [500] };
    const { lines } = await run([await picture(pixels, width, place)]);
    const moves = follow(lines);
    expect(moves).toHaveLength(21);
    expect(lines).toContain('G91');
    expect(moves.at(-1)!.x).toBeCloseTo(53.8, 2);
    expect(moves.slice(1, 3).map(({ s }) => s)).toEqual([600, 208]);
  });
});

describe('the work area', () => {
  const area = { x: 0, y: 0, width: 100, height: 50 };
  const params = { area, acceleration: 1000, travelSpeed: 12000 };

  it('refuses what is far too large before it has filled the disk', async () => {
    const pixels = Buffer.from(Array.from({ length: 4000 }, (_, at) => (at * 71) % 200));
    const place = { x: 0, y: 0, cWidth: 20_000, cHeight: 900_000, dpi: [254] };
    const { result } = await run([await picture(pixels, 4000, place)], { params });
    expect(result.reason).toBe('outsideArea');
  });

  it('gives scan lines the run-up that their speed needs, as far as there is room', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M2 0H60V1H2Z"/>'));
    const ends = async (element: Partial<JobElement>) => {
      const xs = follow((await run([{ type: 'Fill', dpi: [25.4], ...element }], { params })).lines).map(({ x }) => x);
      return [Math.min(...xs), Math.max(...xs)];
    };
    expect(await ends({ speed: 6000 })).toEqual([0, 65]);
    expect(await ends({ speed: 6000, overDist: 1 })).toEqual([1, 61]);
    expect(await ends({ speed: 60000 })).toEqual([0, 100]);
  });

  it.each([
    ['outsideArea', 'M90 10H101', 50],
    ['nothingBurns', 'M90 10H95', 0],
    ['nothingBurns', '', 50],
  ])('refuses a job: %s', async (reason, d, power) => {
    writeFileSync(join(folder, 'a.svg'), svg(`<path d="${d}"/>`));
    const { result, outputFile } = await run([{ power }], { params });
    expect(result).toMatchObject({ code: -1, gcode: '', reason });
    expect(existsSync(outputFile)).toBe(false);
  });

  it('tells where a job burns, how long it takes, and leads the head around it', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M10 10H60"/><path d="M60 10L35 40"/>'));
    const framing = { mode: 'OUTLINE', power: 1, speed: 3000, filename: 'frame.txt' } as const;
    const { result } = await run([{}], { params: { ...params, offset: { x: 1, y: 2 }, framing } });
    expect(result.bounds).toEqual({ x: 11, y: 12, width: 50, height: 30 });
    const way = [
      [11, 12],
      [61, 12],
      [36, 42],
    ];
    expect(result.framing).toEqual(way);
    // Standing at both ends of the travel and of the cut, and nearly so at the corner.
    const [travel, cut] = [Math.hypot(11, 12) / 200, (50 + Math.hypot(25, 30)) / 100];
    expect(result.duration).toBeGreaterThan(travel + cut + 0.2);
    expect(result.duration).toBeLessThan(travel + cut + 0.45);
    const frame = readFileSync(join(folder, 'frame.txt'), 'utf8').split('\n');
    expect(follow(frame).map(({ x, y }) => [x, y])).toEqual([...way, way[0]]);
    expect(follow(frame).map(({ s }) => s)).toEqual([0, 10, 10, 10]);

    const outputFile = join(folder, 'alone.txt');
    expect(await generateFraming({ inputDir: folder, outputFile })).toMatchObject({ code: 0, framing: way });
    expect(readFileSync(outputFile, 'utf8').split('\n')).toEqual(frame);
  });
});

it('leaves no half job behind', async () => {
  writeFileSync(join(folder, 'gcode.txt'), 'old');
  writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0L10 0"/>'));
  const { result, outputFile } = await run([
    {},
    { layer_id: 1, type: 'Bitmap', filename: 'missing.png', cWidth: 1, cHeight: 1 },
  ]);
  expect(result).toMatchObject({ code: -1, gcode: '' });
  expect(() => readFileSync(outputFile)).toThrow('ENOENT');
});

it('draws every pass once in the preview', async () => {
  writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0L10 0"/>'));
  const { outputFile } = await run([{ repeat: 3 }]);
  await generatePlaneJob({ inputDir: folder, outputFile, preview_path: 'preview.txt' });
  const count = (file: string) => readFileSync(file, 'utf8').match(/^G1/gm)!.length;
  expect([count(outputFile), count(join(folder, 'preview.txt'))]).toEqual([3, 1]);
});
