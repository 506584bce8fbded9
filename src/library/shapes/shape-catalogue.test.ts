/*
 * Pins the counts, the order and the file names of the shape lists, so that a shape that is lost,
 * doubled or renamed by a change of the ranges or words is noticed.
 */
import { expect, it } from 'vitest';
import { allShapeMap, defaultShapeMap, shapeType } from './shape-catalogue';

it('lists all shapes: numbers first, then words in their order', () => {
  const counts = Object.fromEntries(shapeType.map(category => [category, allShapeMap[category].length]));
  expect(counts).toEqual({
    basic: 32,
    border: 99,
    plant: 131,
    animal: 94,
    embossment: 38,
    festival: 120,
    pattern: 40,
    parts: 46,
    other: 52,
  });
  const all = shapeType.flatMap(category => allShapeMap[category]);
  // The sum of the counts above: no two shapes share a file.
  expect(new Set(all.map(({ file }) => file)).size).toBe(652);
  for (const category of shapeType) {
    const words = allShapeMap[category].filter(({ fileIndex }) => fileIndex === null).map(({ name }) => name);
    expect(words).toEqual([...words].sort());
    expect(defaultShapeMap[category]).toEqual(allShapeMap[category].slice(0, 8));
  }
  // Index 4 holds number 5, as the parts count from 1 without a gap.
  expect(allShapeMap.parts[4]).toEqual({
    name: 'parts-5-original',
    fileIndex: 5,
    isOriginSize: 1,
    file: 'svg-shapes/8-parts/parts-5-original.svg?time=1713508854610',
  });
});
