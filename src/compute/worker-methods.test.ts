/*
 * Calls the worker's methods on real files, in a folder made for each test: widening SVG parts for
 * the kerf, slicing a picture into layers, and passing on actions by name. Failures come back in
 * two ways, as a code from `kerf` and as a rejection from `kvqHandle`.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, expect, it } from 'vitest';
import * as kvq from '.';
import { createMethods } from './worker-methods';

let folder: string;
const methods = createMethods({ ...kvq });
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-computations-'));
});

it('makes parts larger and their holes smaller on all sides', async () => {
  const hole = '<g transform="scale(2)"><path id="h" d="M10 10h10v10h-10z" stroke="red"/></g>';
  const file = join(folder, 'x.svg');
  writeFileSync(file, `<svg><path d="M0 0H100V100H0Z"/>${hole}<path d="M0 0L5 5"/></svg>`);
  expect(await methods.kerf({ data: [{ id: 'x', kerfDistance: 0.5 }], dstDir: folder })).toEqual({ code: 0 });
  // The space before the d keeps the id attribute from matching.
  const paths = [...readFileSync(file, 'utf8').matchAll(/ d="([^"]*)"/g)].map(([, d]) => d);
  // Takes x and y together, which does for shapes that span the same range both ways.
  const range = (path: string) => {
    const values = path.match(/-?\d*\.?\d+/g)!.map(Number);
    return [Math.min(...values), Math.max(...values)];
  };
  expect(range(paths[0])).toEqual([-0.5, 100.5]);
  // The group doubles its content, so 0.5 in the drawing is 0.25 in the path's own numbers, and a
  // hole shrinks: 10 to 20 becomes 10.25 to 19.75.
  expect(range(paths[1])).toEqual([10.25, 19.75]);
  // An open line encloses nothing and stays as it was.
  expect(paths[2]).toBe('M0 0L5 5');
});

it('tells when a file is missing, and does the others', async () => {
  writeFileSync(join(folder, 'y.svg'), '<svg><rect width="4" height="4"/></svg>');
  const data = ['missing', 'y'].map(id => ({ id, kerfDistance: 1 }));
  // The code tells of the missing file, yet the one after it is still done.
  expect(await methods.kerf({ data, dstDir: `${folder}/` })).toEqual({ code: -1 });
  expect(readFileSync(join(folder, 'y.svg'), 'utf8')).toMatch(
    /^<svg><path d="M[^"]*z" width="4" height="4"\/><\/svg>$/i,
  );
});

it('slices a picture into layers', async () => {
  // Red holds the greys to slice; green, blue and alpha are the same in all five pixels.
  const pixels = Buffer.from([255, 200, 128, 127, 0].flatMap(grey => [grey, 9, 9, 77]));
  await sharp(pixels, { raw: { width: 5, height: 1, channels: 4 } })
    .png()
    .toFile(join(folder, 'a.png'));
  const request = {
    sliceNumber: 2,
    inputPath: join(folder, 'a.png'),
    outputPath: join(folder, 'out'),
    _filename: 's',
  };
  await methods.sliceImage(request);
  const layer = async (number: number) => {
    const data = await sharp(join(folder, `out/s-${number}.png`))
      .raw()
      .toBuffer();
    // Every fourth byte is the red of the next pixel, and 255 becomes 1.
    return { white: [0, 4, 8, 12, 16].map(at => data[at] / 255), alpha: data[3] };
  };
  // 255 is white in both layers, 200 only in the second, and 128 or less in neither.
  expect(await layer(1)).toEqual({ white: [1, 0, 0, 0, 0], alpha: 77 });
  expect(await layer(2)).toEqual({ white: [1, 1, 0, 0, 0], alpha: 77 });
});

it('refuses what it does not have', async () => {
  await expect(methods.kvqHandle({ action: 'MissingSync', payload: {} })).rejects.toThrow(
    "'MissingSync' is not in kvq.",
  );
  // The spread copy is a plain object and inherits `toString`, so a mere look-up by name would
  // find a function.
  await expect(methods.kvqHandle({ action: 'toString', payload: {} })).rejects.toThrow('not in kvq');
});
