/*
 * Generates jobs from files in a temporary folder and reads their G-code back. A test first puts
 * its drawings or pictures into `folder`, then `run` writes the manifest beside them and returns
 * the lines, which `follow` can turn into complete moves. `folder` is set anew before each test
 * and importers see the current value, so it must be read within a test, not while the test file
 * loads.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach } from 'vitest';
import type { JobElement, JobManifest } from '@/protocol/job-manifest';
import { generatePlaneJob } from '../plane-job';

// Jobs for flat workpieces, each in a folder of its own.

export let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-job-'));
});

export const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

/** A picture of grey pixels, as an element of a job. */
export const picture = async (
  pixels: Buffer,
  width: number,
  element: Partial<JobElement>,
): Promise<Partial<JobElement>> => {
  // One byte a pixel, so the length has to be a multiple of the width. The name is fixed: a second
  // picture in the same test replaces the first.
  await sharp(pixels, { raw: { width, height: pixels.length / width, channels: 1 } })
    .png()
    .toFile(join(folder, 'a.png'));
  return { type: 'Bitmap', filename: 'a.png', power: 100, ...element };
};

export const run = async (elements: Partial<JobElement>[], manifest: Partial<JobManifest> = {}) => {
  const outputFile = join(folder, 'gcode.txt');
  const defaults = { layer_id: 0, type: 'Vector', filename: 'a.svg', power: 50, speed: 6000 };
  // What an element says itself goes before the defaults.
  const job = { ...manifest, elements: elements.map(element => ({ ...defaults, ...element })) };
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(job));
  const result = await generatePlaneJob({ inputDir: folder, outputFile });
  // A job that fails gives no lines. Without trimming, a line break at the end would add an empty
  // one.
  return { result, outputFile, lines: result.code === 0 ? readFileSync(outputFile, 'utf8').trimEnd().split('\n') : [] };
};

export interface Move {
  g: number;
  x: number;
  y: number;
  s: number;
}

/** Every move with all its words, as a machine understands it. */
export const follow = (lines: string[]): Move[] => {
  // Words stay in force until they are given again. A place is NaN until a line names it, so a
  // relative step before that gives NaN as well.
  const state = { g: 0, x: NaN, y: NaN, s: 0 };
  let isRelative = false;
  return lines.flatMap(line => {
    if (/^G9[01]$/.test(line)) isRelative = line === 'G91';
    // Lines without X or Y make no move, and a power given on one isn't kept.
    if (!/^G.*[XY]/.test(line)) return [];
    for (const [, letter, value] of line.matchAll(/([A-Z])(-?[\d.]+)/g)) {
      const key = letter.toLowerCase() as keyof Move;
      if (!(key in state)) continue;
      // Only places are relative after G91, not powers: at x 3, X2.54 leads to 5.54.
      const isStep = isRelative && (key === 'x' || key === 'y');
      state[key] = Number(value) + (isStep ? state[key] : 0);
    }
    // A copy, as the state changes with the next line.
    return [{ ...state }];
  });
};

export const draw = (...paths: string[]) => svg(paths.map(path => `<path d="${path}"/>`).join(''));
export const square = (x: number, y: number, size: number) => `M${x} ${y}h${size}v${size}h-${size}z`;
/** The four sides of a square, each a line of its own, in no order. */
export const sides = (x: number, y: number, size: number, gap = 0) => [
  `M${x} ${y}h${size}`,
  `M${x + size} ${y + size}h-${size}`,
  `M${x} ${y + size}v${gap - size}`,
  `M${x + size} ${y}v${size}`,
];
