// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mount } from '../testing/mount';
import Slider from './slider.vue';
import { useThresholds, type Threshold } from './use-thresholds';

const RED_RANGE: Threshold = { range: [50, 80], color: 'red' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['300 ms after its last move', {}],
  ['only when the drag ends', { changeOnDragEnd: true }],
])('reports once, %s', async (_when, props) => {
  const changed = vi.fn();
  const { find } = await mount(Slider, { value: 10, onFormChange: changed, ...props });
  const slider = find('Slider', 1).props as Record<string, (value?: number) => void>;
  slider.onDragstart();
  for (const value of [20, 30, 40]) {
    slider['onUpdate:value'](value);
    await vi.advanceTimersByTimeAsync(100);
  }
  // 300 ms have passed since the first move but only 100 since the last: a delay that the moves
  // didn't restart would have reported by now.
  expect(changed).not.toHaveBeenCalled();
  slider.onDragend();
  // The last move came at 200 ms, so its delay ends at 500, within this step to 700.
  await vi.advanceTimersByTimeAsync(400);
  expect(changed.mock.calls.map(([value]) => value)).toEqual([40]);
});

// Widths are percentages of the scale from 0 to 200: at 60 the range is filled from 50 on, 10 /
// 200 = 5%; at 160 it is full, 30 / 200 = 15%.
it.each([
  ['below', 40, 0, undefined],
  ['in', 60, 5, 'red'],
  ['above', 160, 15, undefined],
])('fills a range of warning up to a value %s it', (_, value, width, warning) => {
  const props = { min: 0, max: 200, enableThresholdRange: true, thresholdConfig: [RED_RANGE] };
  const { bars, color } = useThresholds(
    () => props,
    () => value,
  );
  expect([bars.value[0].width, color.value]).toEqual([width, warning]);
});
