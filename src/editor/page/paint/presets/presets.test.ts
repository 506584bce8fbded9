/*
 * Checks the reading of CSS gradients with single texts, the visibility of paints with rows made
 * here, and then the real style rows as a whole.
 */
import { expect, it } from 'vitest';
import { getStyleGroups, parseGradientFromCssText, parseGradients } from './parse-presets';

// The cases cover the turned angle (90deg becomes 0, 0deg becomes 270), a radius for each axis,
// one value standing for both centre coordinates, and a text without a gradient.
it.each([
  [
    'linear-gradient(90deg, #ff0000 0%, #0000ff 100%)',
    {
      type: 'linear',
      angle: 0,
      stops: [
        { color: 0xff0000, alpha: 1, offset: 0 },
        { color: 0x0000ff, alpha: 1, offset: 1 },
      ],
    },
  ],
  [
    'linear-gradient(0deg, #ff0000 0%)',
    { type: 'linear', angle: 270, stops: [{ color: 0xff0000, alpha: 1, offset: 0 }] },
  ],
  ['radial-gradient(50% 40% at 50% 50%)', { type: 'radial', r: 0.5, ry: 0.4, cx: 0.5, cy: 0.5, stops: [] }],
  ['radial-gradient(50% at 30%)', { type: 'radial', r: 0.5, cx: 0.3, cy: 0.3, stops: [] }],
  ['#ff0000', undefined],
])('reads “%s”', (text, gradient) => expect(parseGradientFromCssText(text)).toEqual(gradient));

it('hides a paint that has neither colour nor gradient, and a stroke without width', () => {
  // The first row has a stroke colour but no width, the second a width but no fill.
  const [thin, hollow] = parseGradients([
    { name: 'a', fill: '#ffffff', stroke: '#000000' },
    { name: 'b', stroke: '#000000', width: 2 },
  ]);
  expect([thin.data.fill!.visible, thin.data.stroke!.visible]).toEqual([true, false]);
  expect([hollow.data.fill!.visible, hollow.data.stroke!.visible]).toEqual([false, true]);
});

it('has about forty sound styles, and its favourites among them', () => {
  const [tops, ...others] = getStyleGroups();
  const all = others.flatMap(({ items }) => items);
  // A name used twice in one list would make two equal ids.
  expect(new Set(all.map(({ id }) => id)).size).toBe(all.length);
  expect(all.length).toBeGreaterThanOrEqual(40);
  // `includes` compares by identity, so the favourites must be the very objects of the other
  // groups.
  expect(tops.items.every(item => all.includes(item))).toBe(true);
  const paints = all.flatMap(({ data: { fill, stroke } }) => [fill!, stroke!]);
  const colours = paints.flatMap(({ color, gradient }) => [
    color ?? 0,
    ...(gradient?.stops ?? []).map(stop => stop.color),
  ]);
  // A malformed colour is read as NaN and would show up here.
  expect(colours.every(Number.isFinite)).toBe(true);
});
