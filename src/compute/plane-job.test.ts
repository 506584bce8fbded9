import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import type { JobElement } from '@/protocol/job-manifest';
import { generateFraming, generatePlaneJob } from './plane-job';
import { draw, folder, follow, picture, run, square, svg } from './testing/run-plane-job';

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

it('keeps to the layers, and within one cuts the outline last, whatever the settings', async () => {
  const squareAt = (place: number, size: number) => draw(square(place, place, size));
  writeFileSync(join(folder, 'a.svg'), squareAt(0, 100));
  writeFileSync(join(folder, 'b.svg'), squareAt(50, 10));
  writeFileSync(join(folder, 'c.svg'), squareAt(5, 1));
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

it('passes an open line to and fro', async () => {
  writeFileSync(join(folder, 'a.svg'), svg('<path d="M0 0L10 0L10 5"/>'));
  const moves = follow((await run([{ repeat: 3 }], { params: { offset: { x: 1, y: 2 } } })).lines);
  expect(moves.map(({ x, y }) => `${x},${y}`).join(' ')).toBe('1,2 11,2 11,7 11,2 1,2 11,2 11,7');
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
