import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, describe, expect, it } from 'vitest';
import type { JobElement, JobManifest } from '@/protocol/job-manifest';
import { generatePlaneJob } from './plane-job';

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
  return lines
    .filter(line => /^G.*[XY]/.test(line))
    .map(line => {
      for (const [, letter, value] of line.matchAll(/([A-Z])(-?[\d.]+)/g)) {
        const key = letter!.toLowerCase() as keyof Move;
        if (key in state) state[key] = Number(value);
      }
      return { ...state };
    });
};

describe('outlines', () => {
  it('writes short lines with only what changes, and ends the job once', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M10 10H20V20.5Z"/>'));
    const { lines, result, outputFile } = await run([{}], { head: 'M3', tail: 'M5' });
    expect(result).toEqual({ code: 0, gcode: outputFile, msg: 'success' });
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
      '# blockConfig={"isVector":false}',
      'G0X5Y5.5S0',
      'G1X6F6000S500',
      '# blockConfig={"isVector":true,"color":"red"}',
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

  it('passes an open line to and fro', async () => {
    writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0L10 0L10 5"/>'));
    const moves = follow((await run([{ repeat: 3 }], { params: { offset: { x: 1, y: 2 } } })).lines);
    expect(moves.map(({ x, y }) => `${x},${y}`).join(' ')).toBe('1,2 11,2 11,7 11,2 1,2 11,2 11,7');
  });
});

/** How much of the job burns, in power times length. */
const burnt = (moves: Move[]) =>
  moves
    .slice(1)
    .reduce((sum, move, index) => sum + (move.g === 1 ? move.s * Math.abs(move.x - moves[index]!.x) : 0), 0);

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
      'G0X-1Y0.5S0',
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
