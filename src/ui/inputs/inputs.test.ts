// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { defineComponent, h, nextTick, ref } from 'vue';
import { enter } from '../testing/enter';
import { mount } from '../testing/mount';
import InputButton from './input-button.vue';
import InputNumber from './input-number.vue';
import InputSelect from './input-select.vue';
import Slider from './slider.vue';
import { readNumber, readWholeNumber, roundTo } from './units';
import { useKeypress } from './use-keypress';
import { useThresholds } from './use-thresholds';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('number field', () => {
  // Both listeners are mocks that store nothing, so the field keeps the `value` it was mounted
  // with however often it reports. `props` comes last and may replace either listener.
  async function open(props: Record<string, unknown>) {
    const changed = vi.fn();
    const updated = vi.fn();
    const view = await mount(InputNumber, { onFormChange: changed, 'onUpdate:value': updated, ...props });
    return { ...view, changed, updated, field: view.root.querySelector('input')! };
  }

  // The scale applies to the display alone: 1.23 is shown as 12.3, while `max` limits the stored
  // number, so the oversized entry comes back as 100 and not as 10.
  it('shows stored values in display units and hands them back clamped', async () => {
    const { field, changed } = await open({ value: 1.23, scale: 10, fractionDigits: 1, max: 100, id: 'width' });
    expect(field.value).toBe('12.3');
    await enter(field, '99999');
    expect(changed).toHaveBeenCalledTimes(1);
    expect(changed.mock.calls[0]).toEqual([100, expect.objectContaining({ id: 'width' })]);
  });

  // A stored value outside the limits survives a visit to the field. Clamping starts with an
  // entry: 0.3 becomes the minimum, 1.
  it('leaves a value beyond its limits alone until another one is entered', async () => {
    const { root, field, changed, updated } = await open({ value: 0.6, min: 1, max: 100, showButton: true });
    field.focus();
    await nextTick();
    field.blur();
    await nextTick();
    expect([field.value, changed.mock.calls, updated.mock.calls]).toEqual(['0.6', [], []]);
    vi.advanceTimersByTime(10);
    await enter(field, '0.3');
    expect(changed.mock.calls.at(-1)![0]).toBe(1);
    updated.mockClear();
    vi.advanceTimersByTime(10);
    root.querySelectorAll<HTMLElement>('.n-button')[1].click();
    // Counted from the unchanged 0.6, not from the 1 just reported, and itself within 1 to 100.
    expect(updated.mock.calls).toEqual([[1.6]]);
  });

  // A typed unit is matched without regard to case, and `"` stands for inches. `mm/s` is no
  // length, so inches cannot be turned into it, and the field without a unit refuses even
  // millimetres. In the refused rows there is no call at all, which `?.` turns into undefined.
  it.each([
    [{ suffix: 'mm' }, '33 mm', 33],
    [{ suffix: 'mm' }, '1,5 IN', 38.1],
    [{ unit: 'in' }, '2.54 cm', 1],
    [{ unit: 'mm', fractionDigits: 0 }, '4"', 102],
    [{ suffix: 'pt' }, '12pt', 12],
    [{ suffix: 'mm' }, '4 kg', undefined],
    [{ suffix: 'mm/s' }, '4 in', undefined],
    [{}, '4 mm', undefined],
  ])('of %o takes "%s" as %s', async (props, typed, value) => {
    const { field, changed } = await open({ value: 5, ...props });
    await enter(field, typed);
    expect(changed.mock.calls.at(-1)?.[0]).toBe(value);
  });

  // The keys overlap: Enter goes down before the 0 comes up. A field that waited for the last
  // digit's keyup could miss the Enter or report too little.
  it('is left with Enter, also when that is pressed before the last digit is released', async () => {
    const { field, changed } = await open({ value: 5 });
    field.focus();
    field.value = '50';
    field.dispatchEvent(new Event('input', { bubbles: true }));
    // Vue leaves out events of the moment in which it began to listen.
    vi.advanceTimersByTime(1);
    for (const [type, key] of [
      ['keydown', '0'],
      ['keydown', 'Enter'],
      ['keyup', '0'],
      ['keyup', 'Enter'],
    ]) {
      field.dispatchEvent(new KeyboardEvent(type, { key, bubbles: true }));
      await nextTick();
    }
    expect(changed.mock.calls.at(-1)?.[0]).toBe(50);
  });

  // Agreement is judged at the shown precision, so a difference in the third decimal does not
  // matter with two digits.
  it('shows several values only when they agree', async () => {
    expect((await open({ value: [2.001, 2.002], fractionDigits: 2 })).field.value).toBe('2');
    const { field } = await open({ value: [1, 2] });
    expect([field.value, field.placeholder]).toEqual(['', 'common.input-multi-state']);
  });

  // The field is empty because its values differ, not because it holds nothing, so a step has no
  // number to start from and must leave both values alone.
  it('makes no zero of several values', async () => {
    const { field, changed, updated } = await open({ value: [1, 2] });
    field.focus();
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }));
    await nextTick();
    field.blur();
    await nextTick();
    expect([changed.mock.calls, updated.mock.calls]).toEqual([[], []]);
  });

  // The limit needs three decimals and the field shows two. Rounding after clamping would turn
  // 10.006 into 10.01 and exceed `max`.
  it('stores no more than the limit whose shown value is rounded up', async () => {
    const { field, changed } = await open({ value: 1, max: 10.006, fractionDigits: 2 });
    await enter(field, '11');
    expect(changed.mock.calls[0][0]).toBe(10.006);
  });

  // What is pressed next may work with the stored values, so the report has to come before that
  // element's own `pointerdown` listener, not with a later blur. The listener notes how many
  // reports there were by then.
  it('takes over what was typed before a press elsewhere is heard', async () => {
    const { field, changed } = await open({ value: 5 });
    const canvas = document.body.appendChild(document.createElement('canvas'));
    const heard: number[] = [];
    canvas.addEventListener('pointerdown', () => heard.push(changed.mock.calls.length));
    field.focus();
    field.value = '7';
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new Event('pointerdown', { bubbles: true }));
    expect(changed).not.toHaveBeenCalled();
    canvas.dispatchEvent(new Event('pointerdown', { bubbles: true }));
    expect([heard, changed.mock.calls[0][0]]).toEqual([[1], 7]);
    canvas.remove();
  });

  // With `allowNull` an emptied field reports null. Without it nothing is reported, and the field
  // goes back to 5.
  it('reports an empty field only where it may be empty', async () => {
    const open1 = await open({ value: 5, allowNull: true });
    await enter(open1.field, '');
    expect(open1.changed.mock.calls[0][0]).toBe(null);
    const open2 = await open({ value: 5 });
    await enter(open2.field, '');
    expect(open2.changed).not.toHaveBeenCalled();
    expect(open2.field.value).toBe('5');
  });

  // The new value arrives while the field has focus. Since nothing was typed, the field follows to
  // 53.33 and leaves silently.
  it('says nothing when another field has changed its value since it was entered', async () => {
    const changed = vi.fn();
    const value = ref(39.11);
    const Width = defineComponent(() => () => h(InputNumber, { value: value.value, onFormChange: changed }));
    const field = (await mount(Width, {})).root.querySelector('input')!;
    field.focus();
    value.value = 53.33;
    await nextTick();
    field.blur();
    await nextTick();
    expect([field.value, changed.mock.calls]).toEqual(['53.33', []]);
  });

  // Typed text wins over a value that arrives meanwhile, even a typed 5 that equals the old value.
  // Only 6 reports nothing, as it matches the value held on leaving.
  it.each(['8', '5', '6'])('keeps "%s" that is being typed when its value follows from another field', async typed => {
    const { field, changed, set } = await open({ value: 5 });
    vi.advanceTimersByTime(10);
    field.focus();
    field.value = typed;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    await set({ value: 6 });
    await nextTick();
    expect(field.value).toBe(typed);
    field.blur();
    await nextTick();
    expect(changed.mock.calls.map(([value]) => value)).toEqual(typed === '6' ? [] : [Number(typed)]);
  });

  // A repeated value is no change, so `onFormChange` is silent even with the option; only
  // `onUpdate:value` is called, with 5.
  it('says nothing when it is left unchanged, unless asked to', async () => {
    const quiet = await open({ value: 5 });
    await enter(quiet.field, '5');
    expect([quiet.changed.mock.calls.length, quiet.updated.mock.calls.length]).toEqual([0, 0]);
    const chatty = await open({ value: 5, allowSameValueCallHandler: true });
    await enter(chatty.field, '5');
    expect([chatty.changed.mock.calls.length, chatty.updated.mock.calls[0][0]]).toEqual([0, 5]);
  });
});

describe('button', () => {
  it('takes quick clicks as one and shows loading only for what takes longer', async () => {
    const changed = vi.fn();
    let wait = 100;
    // The promise is rejected after `wait` milliseconds, so loading has to end on failure as well;
    // `console.error` is muted for that reason.
    const onClick = vi.fn(() => new Promise((_, fail) => setTimeout(() => fail(new Error('no')), wait)));
    const { root } = await mount(InputButton, { id: 'go', label: 'Go', onClick, onFormChange: changed });
    const button = root.querySelector('button')!;
    const isLoading = () => button.className.includes('loading');
    vi.spyOn(console, 'error').mockImplementation(() => {});

    // Three clicks in the same instant lead to one report. The run of 100 ms is over before the
    // check that finds no loading.
    for (let i = 0; i < 3; i++) button.click();
    await vi.advanceTimersByTimeAsync(250);
    expect(changed.mock.calls).toEqual([['go', expect.objectContaining({ id: 'go' })]]);
    await vi.advanceTimersByTimeAsync(300);
    expect(isLoading()).toBe(false);

    wait = 1000;
    button.click();
    await vi.advanceTimersByTimeAsync(250);
    // This click falls into the slow run and starts nothing, which is why `onClick` has two calls
    // at the end instead of three.
    button.click();
    await vi.advanceTimersByTimeAsync(200);
    expect(isLoading()).toBe(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect([isLoading(), onClick.mock.calls.length]).toEqual([false, 2]);
  });
});

describe('select', () => {
  it('never reports that nothing is chosen', async () => {
    const changed = vi.fn();
    const { find } = await mount(InputSelect, { options: [{ value: 1, label: 'One' }], onFormChange: changed });
    // Calling the library's handler directly allows a null that the menu with its single option
    // would not offer.
    const choose = find('Select').props['onUpdate:value'] as (value: unknown) => void;
    choose(null);
    choose(1);
    expect(changed.mock.calls.map(call => call[0])).toEqual([1]);
  });
});

describe('slider', () => {
  // Both rows expect no report during the drag and one after it; they differ in what holds the
  // report back, a timer or the end of the drag.
  it.each([
    ['300 ms after its last move', {}, [0, 1]],
    ['only when the drag ends', { changeOnDragEnd: true }, [0, 1]],
  ])('reports once, %s', async (_when, props, [during, after]) => {
    const changed = vi.fn();
    const { find } = await mount(Slider, { value: 10, onFormChange: changed, ...props });
    const slider = find('Slider', 1).props as Record<string, (value?: number) => void>;
    slider.onDragstart();
    for (const value of [20, 30, 40]) {
      slider['onUpdate:value'](value);
      await vi.advanceTimersByTimeAsync(100);
    }
    // The last move was only 100 ms ago. Each move has to restart the wait of 300 ms, otherwise
    // the 20 would be reported by now.
    expect(changed).toHaveBeenCalledTimes(during);
    slider.onDragend();
    await vi.advanceTimersByTimeAsync(400);
    // Only the final 40 is reported; 20 and 30 were passed on the way and are dropped.
    expect(changed.mock.calls.map(call => call[0])).toEqual(Array(after).fill(40));
  });

  it('fills a range of warning only above its lower end', () => {
    let value = 40;
    const config = {
      enableThresholdRange: true,
      thresholdConfig: [{ range: [50, 80] as [number, number], color: 'red' }],
    };
    // `value` is a plain variable that Vue does not track, so `useThresholds` is called anew for
    // each reading instead of relying on a computed value to refresh.
    const read = () => {
      const { bars, color } = useThresholds({ min: 0, max: 200, ...config }, () => value);
      return [bars.value[0].width, color.value];
    };
    // The width is a percentage of the whole scale of 200. At 40 the range is not reached; at 60
    // it is filled by (60 − 50) / 200 = 5 %; at 160 it is full with (80 − 50) / 200 = 15 %, but
    // the colour is gone, because the value lies beyond the range.
    expect(read()).toEqual([0, undefined]);
    value = 60;
    expect(read()).toEqual([5, 'red']);
    value = 160;
    expect(read()).toEqual([15, undefined]);
  });
});

// Refused are a third decimal where two are allowed, a point where none are, and a second point.
// Enter is no character and has to pass, or the field could not be left with it.
it.each([
  ['1.25', '3', 2, true],
  ['1.2', '3', 2, false],
  ['12', '.', 0, true],
  ['1.2', '.', 2, true],
  ['12', 'Enter', 0, false],
])('key filter: "%s" then "%s" with %i digits refused: %s', (value, key, digits, refused) => {
  const preventDefault = vi.fn();
  // Start and end of the selection are equal and at the end of the text, so the key would be
  // appended and replace nothing.
  const target = { value, selectionStart: value.length, selectionEnd: value.length };
  useKeypress({ key, target, preventDefault } as unknown as KeyboardEvent, 'number', digits);
  expect(preventDefault).toHaveBeenCalledTimes(refused ? 1 : 0);
});

// Without this, typing 33.77 into a field for whole numbers would drop the point alone and leave
// 3377. The filter remembers the refused point from one press to the next, and forgets it once the
// text has changed.
it('lets a refused point take its decimals with it', () => {
  const target = { value: '33', selectionStart: 2, selectionEnd: 2 };
  const press = (key: string) => {
    const preventDefault = vi.fn();
    useKeypress({ key, target, preventDefault } as unknown as KeyboardEvent, 'number', 0);
    return preventDefault.mock.calls.length === 1;
  };
  expect(['.', '7', '7'].map(press)).toEqual([true, true, true]);
  Object.assign(target, { value: '3', selectionStart: 1, selectionEnd: 1 });
  expect(press('7')).toBe(false);
});

it('puts thousands back that came behind a refused point', () => {
  const target = document.createElement('input');
  target.value = '4';
  const press = (key: string) =>
    useKeypress({ key, target, preventDefault: () => {} } as unknown as KeyboardEvent, 'number', 0);
  // No real typing takes place here, so the text can only come from the filter: it refuses the
  // point and the first zeros, and the third zero shows that the point separated thousands.
  [...'.000'].forEach(press);
  expect(target.value).toBe('4.000');
});

// The limit helps to tell thousands from decimals. 4.000 fits as 4000, but 33.333 as thousands
// would exceed 5000 and as a decimal is doubtful, so it gives NaN. Four digits after the point
// cannot be a group, so 33.3333 is a decimal.
it.each([
  ['4.000', 4000],
  ['4,000', 4000],
  ['4\u00a0000', 4000],
  ['1.234,5', NaN],
  ['33.333', NaN],
  ['33.3333', 33.3333],
  ['12,5', 12.5],
])('reads "%s" as %d in a field for whole numbers up to 5000', (typed, number) =>
  expect(readWholeNumber(typed, 5000)).toBe(number),
);

// German and Russian write decimals with a comma; in English and Japanese it groups thousands, and
// there 3,175 is refused rather than read as 3175. The language stays at `ja` afterwards, and the
// table below is read with it.
it('reads a comma as the language of the page has it', () => {
  const read = (language: string) => {
    document.documentElement.lang = language;
    return readNumber('3,175');
  };
  expect(['de', 'ru', 'en-US', 'ja'].map(read)).toEqual([3.175, 3.175, NaN, NaN]);
});

// A single comma counts as decimal where it cannot group: 12,5 has too few digits behind it, and
// 0,125 starts with a zero. Full-width digits are read as usual ones. `Number` would make Infinity
// of 1e999 and 16 of 0x10; both are NaN here. Blank text gives null, which keeps empty apart from
// unreadable.
it.each([
  ['12,5', 12.5],
  ['0,125', 0.125],
  ['1,234', NaN],
  ['1.234,5', NaN],
  ['\uff13\uff10', 30],
  ['1e999', NaN],
  ['0x10', NaN],
  ['12 mm', NaN],
  ['  ', null],
])('reads "%s" as %d', (typed, number) => expect(readNumber(typed)).toBe(number));

// 1.005 × 100 is slightly below 100.5 in binary, so plain `Math.round` would give 1. It would also
// turn −2.5 into −2, while halves go away from zero here. `toBe` tells −0 from 0, so the last row
// also demands a zero without a sign.
it.each([
  [1.005, 2, 1.01],
  [-2.5, 0, -3],
  [0.1 + 0.2, undefined, 0.3],
  [-0.001, 2, 0],
])('rounds %f to %s digits: %f', (value, digits, expected) => expect(roundTo(value, digits)).toBe(expected));
