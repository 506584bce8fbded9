// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, it } from 'vitest';
import { useObjectStyleStore } from '@/project/stores/object-style-store';
import { summarizePaint, updateSelectedStyle } from './selected-style';

/**
 * Without a stroke of its own an element gets a visible one of width 1, so strokes differ only
 * where a test asks for it.
 */
const element = (fill: object, stroke: object = { visible: true, color: 0, width: 1 }, zOrder = 0) => ({
  fill,
  stroke,
  zOrder,
});
/**
 * The stop at offset 1 is listed first, so taking the colours in list order would give them the
 * wrong way round.
 */
const gradient = (first: number, last: number) => ({
  visible: true,
  paintType: 'gradient',
  gradient: {
    stops: [
      { color: last, alpha: 1, offset: 1 },
      { color: first, alpha: 0.5, offset: 0 },
    ],
  },
});

// A new store for each test, since the selected style is shared state.
beforeEach(() => setActivePinia(createPinia()));

it('tells what the selected elements have in common', () => {
  const red = { visible: true, color: 0xff0000, alpha: 1 };
  updateSelectedStyle([element(red), element({ ...red, alpha: 0.5 })]);
  const { selectedStyle } = useObjectStyleStore();
  // Only the opacity differs, yet the colour counts as mixed: its value is empty and the opacity
  // falls back to 1.
  expect(selectedStyle.fillColor).toMatchObject({ value: '', multiple: true, alpha: 1 });
  expect(selectedStyle.fillVisible).toMatchObject({ value: true, multiple: false });
  updateSelectedStyle([element(red), element({ ...red, visible: false }, { visible: true, width: 0 })]);
  // The reference taken before the second update still shows the new values, as the record is
  // changed in place.
  expect(selectedStyle.fillColor).toMatchObject({ value: '#ff0000', multiple: false });
  expect(selectedStyle.fillVisible).toMatchObject({ value: false, multiple: true });
  // Visible with width 0 counts as not visible, so it differs from the first.
  expect(selectedStyle.strokeVisible).toMatchObject({ value: false, multiple: true });
});

it('sums up the paints from the topmost to the bottommost', () => {
  const one = element(gradient(0x0000ff, 0x00ff00), undefined, 2);
  expect(summarizePaint([one], 'fill')).toEqual({ colors: ['#0000ff80', '#00ff00FF'], isGradient: true });
  const below = element({ visible: true, color: 0xffffff, alpha: 1 }, { visible: true, width: 0 }, 1);
  // The list starts with the lower element; `zOrder` puts the gradient first.
  expect(summarizePaint([below, one], 'fill')).toEqual({ colors: ['#0000ff80', '#ffffffFF'], isGradient: false });
  expect(summarizePaint([below], 'stroke').colors).toEqual([]);
});
