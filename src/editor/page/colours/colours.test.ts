/*
 * Runs the pure colour functions on small hand-made records, with no canvas and no store. The
 * helpers build paints and elements, and then read a colour list or a single pick back through
 * collectColours and listColours, so each test covers the indexing as well as the function it is
 * about.
 */
import { expect, it } from 'vitest';
import { GradientType, PaintType } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import {
  CollectorType,
  collectColours,
  KNOCKOUT_COLOR,
  followPick,
  idsOfPick,
  idsPaintedLike,
  listColours,
  type ColourKey,
} from './collect-colours';

const { Fill, Stroke, FillAndStroke } = CollectorType;
const [RED, GREEN, BLUE] = [0xff0000, 0x00ff00, 0x0000ff];
const paint = (color: number, visible = true) => ({ paintType: PaintType.COLOR, color, visible, alpha: 1 });
/**
 * Builds a new gradient at each call, so the expected one can match by content only, as it does in
 * the index, where the key is the gradient's JSON text.
 */
const blend = () => {
  const stops = [
    { color: RED, alpha: 1, offset: 0 },
    { color: BLUE, alpha: 1, offset: 1 },
  ];
  return { paintType: PaintType.GRADIENT, visible: true, gradient: { type: GradientType.LINEAR, stops } };
};
const element = (id: string, fill: ElementRecord['fill'], stroke?: ElementRecord['stroke'], zOrder = 0) => ({
  id,
  fill,
  zOrder,
  ...(stroke && { stroke }),
});
/**
 * The default [''] is filtered down to an empty list, which stands for no selection and so lists
 * the whole canvas.
 */
const shown = (records: ElementRecord[], type: typeof Fill | typeof Stroke | typeof FillAndStroke, selected = ['']) =>
  listColours(collectColours(records), type, selected.filter(Boolean)).colours.map(({ color }) => color);
/**
 * Takes the colour at a place in the sorted list; place 0 is the most important one.
 */
const pickOf = (records: ElementRecord[], place = 0): ColourKey =>
  listColours(collectColours(records), FillAndStroke, []).colours[place];

it('lists each colour once: gradients, then what is used most, then what lies in front', () => {
  const list = [
    element('a', paint(BLUE), undefined, 9),
    element('b', paint(RED)),
    element('c', paint(RED), paint(GREEN), 1),
    element('d', blend(), paint(RED), 2),
  ];
  // Red fills two elements and blue one, so red comes first although blue lies in front with order
  // 9.
  expect(shown(list, Fill)).toEqual([blend().gradient, RED, BLUE]);
  // Fills are listed before strokes, so green comes last. Red, a stroke of 'd' too, keeps its
  // earlier place among the fills.
  expect(shown(list, FillAndStroke)).toEqual([blend().gradient, RED, BLUE, GREEN]);
  expect(shown(list, Stroke, ['c'])).toEqual([GREEN]);
});

it('stands for fills and strokes alike, and for all paints that are switched off', () => {
  const list = [
    element('a', paint(RED)),
    element('b', paint(BLUE, false), paint(RED)),
    element('c', paint(RED, false)),
  ];
  const index = collectColours(list);
  // The pick is the visible red: it fills 'a' and strokes 'b'. The red of 'c' is switched off,
  // which makes it another key, so 'c' is in neither list.
  expect([idsOfPick(index, 'fill', pickOf(list)), idsOfPick(index, 'stroke', pickOf(list))]).toEqual([['a'], ['b']]);
  // Blue of 'b' and red of 'c' are two keys in the index, yet one pick gathers both, since only
  // visibility counts for it.
  expect(idsOfPick(index, 'fill', KNOCKOUT_COLOR)).toEqual(['b', 'c']);
  expect(listColours(index, Fill, []).hasKnockout).toBe(true);
  expect(listColours(index, Stroke, []).hasKnockout).toBe(false);
});

it('moves the pick along with the elements that get another colour', () => {
  const before = [element('a', paint(RED)), element('b', paint(RED)), element('c', paint(GREEN))];
  const after = [element('a', paint(GREEN)), element('b', paint(GREEN)), element('c', paint(GREEN))];
  const off = [element('a', paint(RED, false)), element('b', paint(RED, false)), element('c', paint(GREEN))];
  // The default pick is the first colour of the state before the change. The cast widens its type
  // so that the knockout value can be passed too.
  const follow = (from: ElementRecord[], to: ElementRecord[], pick = pickOf(from) as ColourKey | -1) =>
    followPick(pick, collectColours(from), collectColours(to));
  // Red is picked, having two uses against one of green. Element 'a' goes from red to green, so
  // the pick becomes green.
  expect(follow(before, after)).toMatchObject({ color: GREEN });
  expect(follow(before, off)).toBe(KNOCKOUT_COLOR);
  // The other way round: 'a' was switched off and is now visible, so the pick turns from the
  // knockout into its red.
  expect(follow(off, before, KNOCKOUT_COLOR)).toMatchObject({ color: RED });
  // No element's paint text differs, so the loop finds nothing and the old pick comes back.
  expect(follow(before, [...before])).toMatchObject({ color: RED });
});

it('finds what is painted like an element', () => {
  const list = [
    element('a', paint(RED), paint(BLUE)),
    element('b', paint(RED), paint(BLUE)),
    element('c', paint(RED), paint(GREEN)),
    element('d', paint(RED)),
  ];
  const index = collectColours(list);
  // All four have the red fill, but only 'a' and 'b' have the blue stroke; what is left is the
  // overlap.
  expect(idsPaintedLike(index, 'a', FillAndStroke)).toEqual(['a', 'b']);
  expect(idsPaintedLike(index, 'a', Fill)).toEqual(['a', 'b', 'c', 'd']);
  // Element 'd' has no stroke, so its fill alone decides, and elements with a stroke of their own
  // match as well.
  expect(idsPaintedLike(index, 'd', FillAndStroke)).toEqual(['a', 'b', 'c', 'd']);
  expect(idsPaintedLike(index, 'd', Stroke)).toEqual([]);
});
