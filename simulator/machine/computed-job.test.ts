import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { generatePlaneJob } from '@/compute/plane-job';
import type { JobManifest } from '@/protocol/job-manifest';
import { MACHINE_LIMITS } from './commands';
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
