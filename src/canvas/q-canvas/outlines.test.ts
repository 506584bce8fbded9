/*
 * Checks outlines on a test canvas: the areas that offsets give, how a shown outline gets along
 * with undo and confirm, the search for a contour near a point, bounds as paths, and the placing
 * of traced text strokes.
 */
import { beforeAll, expect, it } from 'vitest';
import { PathData } from '@/geometry/path-data';
import { signedPolygonArea } from '@/geometry/points-and-rects';
import { loadPathKitForTests } from '../../../tests/helpers/load-path-kit';
import { canvasWith, idsOn, shapeRecord } from './testing/test-canvas';

beforeAll(loadPathKitForTests);

// The shape is a 40 square with a 20 square hole, and the offset is 2 on each side. Outwards the
// square grows to 44 and the hole shrinks to 16, which leaves 1680; inwards they become 36 and 24,
// which leaves 720.
it.each([
  ['external', 44 ** 2 - 16 ** 2],
  ['inner', 36 ** 2 - 24 ** 2],
] as const)('follows the holes of a compound path by an %s outline', async (direction, area) => {
  const canvas = canvasWith(
    shapeRecord('a', { width: 40, height: 40 }),
    shapeRecord('hole', { x: 10, y: 10, width: 20, height: 20 }),
  );
  canvas.makeCompoundPath();
  const { outlinePath } = await canvas.generateOutline({ offset: 2, join: 'miter', dir: [direction] });
  const contours = [...new PathData().addString(outlinePath[0]).iterateContoursAsPathData()];
  // The areas are signed, so a hole that winds against its outer contour is subtracted in the sum.
  // Contours that all wound the same way would give a larger total.
  expect(contours.reduce((sum, contour) => sum + signedPolygonArea(contour.getPoints()), 0)).toBeCloseTo(area, 2);
});

it('adds no outline that an undo has taken away', async () => {
  const canvas = canvasWith(shapeRecord('a'));
  canvas.updateInitLog();
  canvas.translateSelected({ x: 5, y: 0 });
  await canvas.generateOutline({ offset: 2 });
  canvas.undo();
  // The undo came between showing and confirming, so confirming must find nothing left to add.
  canvas.confirmOutline();
  expect(idsOn(canvas)).toEqual(['a']);
});

it('takes an outline back that was shown while something else was changed', async () => {
  const canvas = canvasWith(shapeRecord('a'));
  canvas.updateInitLog();
  await canvas.generateOutline({ offset: 2 });
  canvas.translateSelected({ x: 5, y: 0 });
  canvas.confirmOutline();
  // A single undo has to remove the outline, although the move was made after it was shown.
  canvas.undo();
  expect(idsOn(canvas)).toEqual(['a']);
});

it('finds the contour under the pointer', () => {
  const canvas = canvasWith(
    shapeRecord('path', { type: 'PATH', x: 10, y: 0, dPath: 'M0 0L10 0L10 10Z M40 0L50 0L50 10Z' }),
  );
  const [path] = canvas.getInteractiveElements();
  canvas.viewport.scale.set(2);
  // With the viewport at scale 2, a point 1.5 beside the edge at 60 still hits, while one 3 away
  // misses.
  expect(canvas.getSubPathIndexByPoint({ x: 61.5, y: 5 }, path)).toMatchObject({ index: 1, closestPoint: { x: 60 } });
  expect(canvas.getSubPathIndexByPoint({ x: 63, y: 5 }, path)).toBeUndefined();
});

it('answers one path for one element, and a list for a list', () => {
  const canvas = canvasWith(shapeRecord('a', { x: 5 }));
  expect(canvas.getDisplayBoundsPath('a')).toBe('M5,0L25,0L25,10L5,10Z');
  expect(canvas.getDisplayBoundsPath(['a'])).toHaveLength(1);
});

it('lays traced strokes over their text and groups them', () => {
  const canvas = canvasWith(shapeRecord('text', { type: 'TEXT', text: 'HE', x: 20, y: 30, width: undefined }));
  const [text] = canvas.getInteractiveElements();
  const { width } = text.getLocalBounds();
  // Padding and scale must cancel out: the first stroke runs from 10 to 10 + 4 × width, and taking
  // off 10 and dividing by 4 gives exactly the text's width.
  const traced = { id: 'text', scale: { x: 4, y: 4 }, padding: 10 };
  canvas.addSingleLineTextToVp([
    { ...traced, path: `M10 10L${10 + width * 4} 10` },
    { ...traced, path: 'M10 10L10 20' },
    { ...traced, path: ' ' },
  ]);
  // Three strokes went in, but the blank one makes no element.
  expect(canvas.selected).toHaveLength(2);
  expect(canvas.selectedGroupTags).toHaveLength(1);
  const line = canvas.getDisplaysBounds([canvas.selected[0]]);
  const box = canvas.getDisplaysBounds([text]);
  // Rounded to three decimals, since scaling there and back may leave tiny differences.
  expect([line.x, line.y, line.width].map(v => v.toFixed(3))).toEqual([box.x, box.y, box.width].map(v => v.toFixed(3)));
});
