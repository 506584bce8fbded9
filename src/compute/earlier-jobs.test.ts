/*
 * Runs a few fixed jobs through the whole plane generator and compares the G-code, framing file
 * included, with stored snapshots. A difference in even one character fails, so a change to the
 * generator that should leave existing jobs alone shows here. Drawings, settings and photo are
 * constant, since the snapshots hold only for exactly this input.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import type { JobElement, JobParams } from '@/protocol/job-manifest';
import { generatePlaneJob } from './plane-job';

const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;
/**
 * Moved by its transform, the neighbour spans x 40 to 52 and so shares the plate's right edge at x
 * = 40, which common_edge needs. The same star comes once with the default fill rule and once with
 * evenodd, where its middle stays empty.
 */
const FILES = {
  'plate.svg': svg(
    '<path fill-rule="evenodd" d="M10 10H40V30H10ZM20 20a4 4 0 1 0 8 0a4 4 0 1 0-8 0Z"/><path d="M5 5L8 9"/>',
  ),
  'neighbour.svg': svg('<g transform="translate(40 10)"><rect width="12" height="20"/></g>'),
  'star.svg': svg('<path d="M25 2L31 20L15 9H35L19 20Z"/><path fill-rule="evenodd" d="M45 2L51 20L35 9H55L39 20Z"/>'),
};
const params: JobParams = {
  area: { x: 0, y: 0, width: 80, height: 50 },
  offset: { x: 1, y: 2 },
  acceleration: 3000,
  travelSpeed: 18000,
  framing: { power: 2, filename: 'framing.gc' },
};
const cut = { layer_id: 1, type: 'Vector', power: 90, speed: 480 };
const area = { layer_id: 0, type: 'Fill', filename: 'star.svg', power: 40, speed: 9000, dpi: [12.7, 12.7] };
/**
 * 25.4 dpi is one dot a millimetre, the 12.7 above one every two.
 */
const photo = { layer_id: 0, type: 'Bitmap', power: 60, speed: 9000, x: 5, y: 5, cWidth: 12, cHeight: 4, dpi: [25.4] };

/** What packages of machines write that know nothing of later settings. */
const JOBS: Record<string, { elements: Partial<JobElement>[]; params?: JobParams }> = {
  outlines: {
    elements: [
      { ...cut, filename: 'plate.svg', leadIns: [[20, 5, 22, 10]], common_edge: true, repeat: 2 },
      { ...cut, filename: 'neighbour.svg', common_edge: true, enableBreakPoint: true, breakPointCount: 2 },
    ],
  },
  areas: { elements: [area, { ...area, layer_id: 2, scanDirection: 'bottomToTop', fillPlanning: 'separate' }] },
  photos: {
    elements: [
      { ...photo, filename: 'photo.png', powerMinMaxRange: [10, 50] },
      { ...photo, filename: 'photo.png', y: 20, cWidth: 24, cHeight: 8, bitmapScanMode: 'oneWay', repeat: 2 },
    ],
  },
};

it.each(Object.keys(JOBS))('gives an earlier job the G-code that it always had: %s', async name => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-earlier-'));
  for (const [file, content] of Object.entries(FILES)) writeFileSync(join(folder, file), content);
  // Greys that vary from pixel to pixel yet are the same in each run: 0, 37, 74 and so on, with
  // 259 wrapping to 3.
  const greys = Buffer.from(Array.from({ length: 48 }, (_, at) => (at * 37) % 256));
  await sharp(greys, { raw: { width: 12, height: 4, channels: 1 } })
    .png()
    .toFile(join(folder, 'photo.png'));
  const { elements } = JOBS[name];
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ params, elements }));
  const outputFile = join(folder, 'job.gc');
  expect(await generatePlaneJob({ inputDir: folder, outputFile })).toMatchObject({ code: 0 });
  const written = readFileSync(outputFile, 'utf8') + readFileSync(join(folder, 'framing.gc'), 'utf8');
  await expect(written).toMatchFileSnapshot(`earlier-jobs/${name}.gc`);
});
