/*
 * Checks that path text survives the trip into editable nodes and back, by exact text where the
 * written form matters and by sampled points where only the shape must hold.
 */
import { expect, it } from 'vitest';
import { PathData } from './path-data';
import { getControlPointType, PathEditData } from './path-edit-data';

const edit = (d: string) => new PathData().addString(d).toPathEditData();

// A lone move gives one node and is dropped, while equal end positions are written with a Z. The
// loop is split at its middle, (3·40 + 3·40) / 8 = 30 across.
it.each([
  ['M0,0L10,0L10,10Z', 'M0,0L10,0L10,10L0,0Z'],
  ['M0,0C0,10 10,10 10,0Z', 'M0,0C0,10 10,10 10,0L0,0Z'],
  ['M0,0Q5,10 10,0', 'M0,0Q5,10 10,0'],
  ['M0,0Q5,10 10,0Q15,-10 20,0', 'M0,0Q5,10 10,0Q15,-10 20,0'],
  ['M0,0L5,0C5,5 10,5 10,0L20,0Q25,5 30,0L40,0', 'M0,0L5,0C5,5 10,5 10,0L20,0Q25,5 30,0L40,0'],
  ['M5,5L5,5', 'M5,5L5,5Z'],
  ['M0,0C40,-40 40,40 0,0Z', 'M0,0C20,-20 30,-10 30,0C30,10 20,20 0,0Z'],
  ['M5,5', ''],
  ['M0,0L5,0L5,5ZL-5,0', 'M0,0L5,0L5,5L0,0ZM0,0L-5,0'],
])('reads %s into nodes and writes it back', (d, expected) => {
  expect(edit(d).toString()).toBe(expected);
});

// Quadratics that find no free handle are reread as cubics, so the text may change. In the last
// path the control at 20 overshoots the end at 10, so it must not flatten to a line.
it.each([
  'M0,0C5,5 10,5 15,0Q20,-10 30,0',
  'M0,0Q5,10 10,0C15,-5 20,-5 25,0Q30,8 40,0L0,0Z',
  'M0,0Q5,10 10,0Q20,5 10,20Q-20,10 0,0Z',
  'M0,0Q20,0 10,0L10,5',
])('keeps the shape of %s, whatever curves meet in a node', d => {
  // Adding 0 turns -0 into 0, which toEqual tells apart.
  const sample = (path: PathData) =>
    path.getPoints({ adaptive: false }).map(value => Math.round(value * 1e6) / 1e6 + 0);
  expect(sample(PathData.fromCommands(edit(d).generateCommands()))).toEqual(sample(new PathData().addString(d)));
});

it('keeps handles on the nodes and joins a closed contour', () => {
  // The curve ends away from the start, so Z adds a third node.
  const [[first, second, last]] = edit('M0,0 C0,10 10,10 10,0 Z').contours;
  expect(first.controlPoints).toEqual([
    { x: 0, y: 0 },
    { x: 0, y: 10 },
  ]);
  expect(second.controlPoints).toEqual([
    { x: 10, y: 10 },
    { x: 10, y: 0 },
  ]);
  expect(last).toEqual(first);
  expect(last).not.toBe(first);
});

// Opposite handles differ by π, which leaves remainder 0; lengths 1 and 2 then rule out full
// mirroring.
it.each([
  [-1, 0, 2, 0, 'MIRROR_ANGLE'],
  [-1, 0, 1, 0, 'MIRROR_ANGLE_AND_LENGTH'],
  [0, 1, 1, 0, 'NO_MIRRORING'],
])('names handles at %d,%d and %d,%d', (x1, y1, x2, y2, type) => {
  const controlPoints: [{ x: number; y: number }, { x: number; y: number }] = [
    { x: x1, y: y1 },
    { x: x2, y: y2 },
  ];
  expect(getControlPointType({ position: { x: 0, y: 0 }, controlPoints })).toBe(type);
});

it('appends to what it holds', () => {
  const data = new PathEditData().fromPathData(new PathData().addString('M0,0L1,1'));
  expect(data.fromPathData(new PathData().addString('M0,0L1,1')).contours).toHaveLength(2);
});
