// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { mount } from '../testing/mount';
import { useInputHandler } from './use-input-handler';
import WidgetCheckbox from './widget-checkbox.vue';
import WidgetInput from './widget-input.vue';
import WidgetRadioGroup from './widget-radio-group.vue';
import WidgetSelect from './widget-select.vue';
import WidgetSliderRange from './widget-slider-range.vue';
import WidgetSwitch from './widget-switch.vue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
/**
 * Long enough for short timers and pending promises, but well short of the 500 ms that the slow
 * handlers below take, so these are still running afterwards.
 */
const settle = () => vi.advanceTimersByTimeAsync(50);

describe('input handler', () => {
  it('calls after the debounce time or at once, and runs until the promise settles', async () => {
    // Replaced by the promise's own resolve function when the handler is called, so the test
    // decides when the handler is done.
    let finish = () => {};
    const handler = vi.fn(() => new Promise<void>(resolve => (finish = resolve)));
    // Used outside a component here, so no flush before unmounting is registered.
    const { valueRef, running, update, debouncedFn } = useInputHandler(1, handler, 100);
    valueRef.value = 2;
    debouncedFn();
    // Stops 10 ms short of the debounce time.
    await vi.advanceTimersByTimeAsync(90);
    expect(handler).not.toHaveBeenCalled();
    // Without an argument it keeps the local 2, cancels the waiting call and calls the handler
    // before it returns. That is why the next line can check both without waiting.
    void update();
    expect([handler.mock.calls, running.value]).toEqual([[[2]], true]);
    finish();
    // Goes past the 100 ms of the debounced call: if update hadn't cancelled it, the handler would
    // have been called twice.
    await vi.advanceTimersByTimeAsync(200);
    expect([handler.mock.calls.length, running.value]).toEqual([1, false]);
  });
});

describe('text field', () => {
  it('can be emptied for another text, and is never left empty', async () => {
    const handler = vi.fn();
    const { root } = await mount(WidgetInput, { value: 'Name', handler });
    const field = root.querySelector('input')!;
    const type = async (text: string) => {
      field.value = text;
      field.dispatchEvent(new Event('input'));
      await settle();
    };
    // Emptying the field is only a step on the way to another text: it stays empty while the user
    // is in it, and the handler hears nothing.
    await type('');
    expect(field.value).toBe('');
    await type('New');
    await type('');
    // Leaving the field empty brings back "New", the last text that was reported, not the "Name"
    // it began with. The handler isn't called again for it.
    field.dispatchEvent(new FocusEvent('blur'));
    await settle();
    expect([field.value, handler.mock.calls]).toEqual(['New', [['New']]]);
  });
});

describe('a handler that takes its time', () => {
  const switchOn = async (handler: (value: boolean) => unknown) => {
    const view = await mount(WidgetSwitch, { value: false, handler });
    // The value prop stays false throughout, so a switch that shows as on does so by its local
    // value alone.
    view.root.querySelector<HTMLElement>('.n-switch')!.click();
    await settle();
    return { ...view, isOn: () => view.root.querySelector('.n-switch--active') !== null };
  };

  it('leaves the widget at what holds when it fails', async () => {
    // The failure is intended, so its report is kept out of the test output.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { isOn } = await switchOn(() => new Promise((_, fail) => setTimeout(fail, 500)));
    // About 50 ms in, the promise is still pending and the switch shows the user's choice. After
    // the failure at 500 ms it returns to the prop's false.
    expect(isOn()).toBe(true);
    await vi.advanceTimersByTimeAsync(600);
    expect(isOn()).toBe(false);
  });

  it('lets the widget follow its value only once it is done', async () => {
    const handler = () => new Promise(done => setTimeout(done, 500));
    const { find, set } = await mount(WidgetSelect, { value: 1, handler });
    find('Select').props['onUpdate:value'](2);
    await settle();
    // Arrives while the handler for 2 is still running. The widget holds on to 2 until then and
    // takes up 3 afterwards, rather than losing the change.
    await set({ value: 3 });
    expect(find('Select').props.value).toBe(2);
    await vi.advanceTimersByTimeAsync(600);
    expect(find('Select').props.value).toBe(3);
  });
});

it.each([
  ['checkbox', WidgetCheckbox, '.n-checkbox--disabled'],
  ['switch', WidgetSwitch, '.n-switch--disabled'],
])('a %s is disabled while its handler runs', async (_name, component, disabled) => {
  const handler = () => new Promise(resolve => setTimeout(resolve, 500));
  const { root } = await mount(component, { value: false, handler });
  (root.querySelector('.n-checkbox, .n-switch') as HTMLElement).click();
  await settle();
  // Checked at about 50 ms and again at about 650 ms, on either side of the handler's 500 ms.
  expect(root.querySelector(disabled)).toBeTruthy();
  await vi.advanceTimersByTimeAsync(600);
  expect(root.querySelector(disabled)).toBeNull();
});

// Only the answer false is shown to hold the switch back; a check that returns nothing lets it
// change.
it.each([
  [false, false],
  [undefined, true],
])('a switch whose check answers %s changes: %s', async (answer, changes) => {
  const handler = vi.fn();
  const { root } = await mount(WidgetSwitch, { value: false, handler, beforeChange: async () => answer });
  root.querySelector<HTMLElement>('.n-switch')!.click();
  await settle();
  expect(root.querySelector('.n-switch--active') !== null).toBe(changes);
  expect(handler).toHaveBeenCalledTimes(changes ? 1 : 0);
});

it('keeps the start of a range that would pass its end', async () => {
  const handler = vi.fn();
  const { root } = await mount(WidgetSliderRange, { value: [20, 50], showNumber: true, handler });
  const start = root.querySelector('input')!;
  const enter = async (text: string) => {
    start.focus();
    start.value = text;
    start.dispatchEvent(new Event('input', { bubbles: true }));
    start.blur();
    await settle();
  };
  // 80 lies beyond the end at 50, so nothing is reported and the field returns to 20. Then 30 is
  // accepted and reported as the whole pair, in a single argument.
  await enter('80');
  expect([handler.mock.calls.length, start.value]).toEqual([0, '20']);
  await enter('30');
  expect(handler.mock.calls).toEqual([[[30, 50]]]);
});

// Three tabs are the most that fit into a row; the fourth makes it scroll and brings the arrow.
it.each([
  [3, 0],
  [4, 1],
])('a tab group of %i options has %i arrow', async (count, arrows) => {
  const options = Array.from({ length: count }, (_, value) => ({ value, label: `${value}` }));
  const { root } = await mount(WidgetRadioGroup, { options, value: 0, useButtonType: true, useTabStyle: true });
  expect(root.querySelectorAll('.widget-radio-group__arrow')).toHaveLength(arrows);
});

it('tells a form and a lone owner of a choice', async () => {
  const handler = vi.fn();
  const updated = vi.fn();
  const options = [{ value: 1, label: 'device.common.dpi' }];
  const { find, root } = await mount(WidgetSelect, {
    options,
    value: 1,
    ignoreTranslate: true,
    handler,
    'onUpdate:value': updated,
  });
  expect(root.textContent).toContain('device.common.dpi');
  // Picks the value that is already set: the handler and the update event each still hear of it
  // once.
  find('Select').props['onUpdate:value'](1);
  await settle();
  expect([handler.mock.calls, updated.mock.calls]).toEqual([[[1]], [[1]]]);
});
