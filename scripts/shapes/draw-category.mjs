// Draws the files of one category, in a thread of its own.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { workerData } from 'node:worker_threads';

/**
 * Each shape's place in this list picks its drawing, so the list must keep the order in which the
 * drawings come out.
 */
const { category, folder, shapes } = workerData;

/** Each category's drawings, in the order of the catalogue. */
const drawings = {
  // Importing inside the function loads only the module that this thread's category needs.
  basic: async () => (await import('./basic.mjs')).basic(),
  border: async () => {
    const { cornered, round } = await import('./borders.mjs');
    return [...cornered(), ...round()];
  },
  plant: async () => (await import('./plants.mjs')).plants(),
  animal: async () => {
    const { ANIMALS, pictogram } = await import('./pictograms.mjs');
    return ANIMALS.map(pictogram);
  },
  embossment: async () => (await import('./reliefs.mjs')).reliefs(),
  festival: async () => (await import('./festival.mjs')).festival(),
  pattern: async () => (await import('./patterns.mjs')).patterns(),
  parts: async () => (await import('./parts.mjs')).parts(),
  other: async () => [],
};

const WIDTH = 40;
/**
 * Moving the box's corner to the origin lets the viewBox start at 0 0, and one unit is one
 * millimetre.
 */
const toSvg = region => {
  const { x, y, width, height } = region.box;
  const [w, h] = [width, height].map(value => Number(value.toFixed(3)));
  const text = region.move(-x, -y).toPathText();
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${w}mm" height="${h}mm" viewBox="0 0 ${w} ${h}"><path fill-rule="evenodd" d="${text}"/></svg>\n`;
};

const drawn = await drawings[category]();
/**
 * Entries with a word are drawn after the category's own, so they must stand last in the list.
 */
const words = shapes.filter(({ word }) => word);
if (words.length) {
  const { pictogram } = await import('./pictograms.mjs');
  drawn.push(...words.map(({ word }) => pictogram(word)));
}
// Comes before the first write, so a wrong count writes nothing; it can't notice two entries that
// changed places.
if (drawn.length !== shapes.length)
  throw new Error(
    `The catalogue names ${shapes.length} shapes of the kind "${category}", but ${drawn.length} are drawn.`,
  );
shapes.forEach(({ file, isOriginSize }, index) => {
  const shape = drawn[index];
  // What is shown 40 mm wide must be fit to cut at that size.
  const content = Buffer.isBuffer(shape)
    ? shape
    : toSvg(isOriginSize ? shape.simple(0.002) : shape.fit(WIDTH).cuttable());
  writeFileSync(join(folder, file), content);
});
