// Draws the ready shapes that the catalogue in `src/library/shapes` names.
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { readSource } from './read-source.mjs';

const inThread = workerData =>
  new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./shapes/draw-category.mjs', import.meta.url), { workerData });
    worker.once('error', reject);
    worker.once('exit', resolve);
  });

export const buildShapes = async ({ root, dist }) => {
  const { allShapeMap } = await readSource(join(root, 'src/library/shapes/shape-catalogue.ts'));
  const { notice } = await import('./shapes/pictograms.mjs');
  const folder = join(dist, 'drawings');
  const target = join(folder, 'svg-shapes');
  rmSync(target, { recursive: true, force: true });
  const categories = Object.entries(allShapeMap).map(([category, list]) => ({
    category,
    folder,
    shapes: list.map(({ name, file, fileIndex, isOriginSize }) => ({
      file: file.replace(/\?.*/, ''),
      isOriginSize: Boolean(isOriginSize),
      word: fileIndex === null ? name.slice(category.length + 1) : undefined,
    })),
  }));
  for (const { shapes } of categories) mkdirSync(join(folder, dirname(shapes[0].file)), { recursive: true });
  writeFileSync(join(target, 'NOTICE.txt'), notice);
  await Promise.all(categories.map(inThread));
};
