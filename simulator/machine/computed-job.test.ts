import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import * as kvq from '@/compute';
import { generatePlaneJob } from '@/compute/plane-job';
import { createMethods } from '@/compute/worker-methods';
import type { JobManifest } from '@/protocol/job-manifest';
import { MACHINE_LIMITS } from '@/protocol/machine-commands';
import { GcodePlanner, type PlannedMove } from './gcode-planner';

it('tells the time that the machine will take, and where it will burn', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-estimate-'));
  const { area, acceleration, travelSpeed } = MACHINE_LIMITS.Marlo;
  const flower = Array.from(
    { length: 12 },
    (_, at) => `<ellipse cy="-30" rx="6" ry="14" transform="rotate(${at * 30})"/>`,
  );
  writeFileSync(join(folder, 'a.svg'), `<svg><g transform="translate(100 80)">${flower.join('')}</g></svg>`);
  const element = { filename: 'a.svg', power: 50, dpi: [127] };
  const manifest: JobManifest = {
    params: { area: { x: 0, y: 0, ...area }, acceleration, travelSpeed: travelSpeed * 60 },
    elements: [
      { ...element, layer_id: 0, type: 'Fill', speed: 12000 },
      { ...element, layer_id: 1, type: 'Vector', speed: 6000, repeat: 2 },
    ],
  };
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest));
  const outputFile = join(folder, 'gcode.txt');
  const { bounds, duration } = await generatePlaneJob({ inputDir: folder, outputFile });

  const planner = new GcodePlanner(MACHINE_LIMITS.Marlo);
  const moves: PlannedMove[] = [];
  for (const line of readFileSync(outputFile, 'utf8').split('\n')) moves.push(...planner.read(line));
  moves.push(...planner.flush());
  const seconds = moves.reduce((sum, move) => sum + move.seconds, 0);
  expect(duration! / seconds).toBeGreaterThan(0.95);
  expect(duration! / seconds).toBeLessThan(1.05);
  const ends = moves.filter(({ power }) => power > 0).map(({ x }) => x);
  expect(Math.max(...ends)).toBeCloseTo(bounds!.x + bounds!.width, 2);
});

/** Where the beam burns how strongly, in the order in which it happens; turned back from around a body. */
const burnsOf = (file: string, turn = 1) => {
  const planner = new GcodePlanner(MACHINE_LIMITS.Marlo);
  const moves = readFileSync(file, 'utf8')
    .split('\n')
    .flatMap(line => planner.read(line));
  let from = 0;
  return [...moves, ...planner.flush()].flatMap(({ x, y, power }) => {
    const burn = [from, x, y * turn].map(place => Math.round(place * 100) / 100);
    from = x;
    return power ? [[...burn, power].join(' ')] : [];
  });
};

it.each([
  { bitmapMode: 'Jarvis' },
  { powerMinMaxRange: [40, 50] },
  { bitmapMode: 'Bayer', scanDirection: 'bottomToTop' },
])('burns a photo on a round or curved workpiece as on a flat one: %o', async settings => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-photo-'));
  const greys = Buffer.from(Array.from({ length: 24 * 16 }, (_, at) => (at * 37) % 256));
  await sharp(greys, { raw: { width: 24, height: 16, channels: 1 } })
    .png()
    .toFile(join(folder, 'a.png'));
  const place = { x: 10, y: 10, cWidth: 12, cHeight: 8, dpi: [50.8] };
  const elements = [{ ...place, layer_id: 0, type: 'Bitmap', filename: 'a.png', power: 80, speed: 6000, ...settings }];
  const burn = async (workpiece: object, funcName?: string) => {
    const params = { area: { x: 0, y: 0, width: 100, height: 100 }, bitmapScanMode: 'oneWay', ...workpiece };
    writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ params, elements }));
    const outputFile = join(folder, 'gcode.txt');
    expect(await createMethods({ ...kvq }).genGCode({ inputDir: folder, outputFile, funcName })).toMatchObject({
      code: 0,
    });
    return burnsOf(outputFile, funcName?.includes('Cyl') ? Math.PI / 6 : 1);
  };
  const flat = await burn({});
  expect(flat.length).toBeGreaterThan(50);
  writeFileSync(join(folder, 'cylinder.json'), '{"diameter":60}');
  writeFileSync(join(folder, 'surface.json'), '[{"x":0,"y":0,"z":7}]');
  expect(await burn({ cylJsonPath: 'cylinder.json' }, 'genCylCurveGcodeSync')).toEqual(flat);
  expect(await burn({ surfacePath: 'surface.json' }, 'genCurveGcodeSync')).toEqual(flat);
});
