// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { defineComponent, h, nextTick, ref } from 'vue';
import { enter } from '../testing/enter';
import { mount } from '../testing/mount';
import InputNumber from './input-number.vue';
// It leaves the field whenever somebody presses elsewhere.
import './pending-input';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Mounts the field with both of its listeners mocked. Nothing writes a reported value back into
 * the props, so `value` stays as given until a test sets it.
 */
async function open(props: Record<string, unknown>) {
  const changed = vi.fn();
  const updated = vi.fn();
  const view = await mount(InputNumber, { onFormChange: changed, 'onUpdate:value': updated, ...props });
  return { ...view, changed, updated, field: view.root.querySelector('input')! };
}

// 1.23 times the scale of 10 shows as 12.3. The limit counts in stored units: 99999 typed would be
// 9999.9 stored, and 100 comes back.
it('shows stored values in display units and hands them back clamped', async () => {
  const { field, changed } = await open({ value: 1.23, scale: 10, fractionDigits: 1, max: 100, id: 'width' });
  expect(field.value).toBe('12.3');
  await enter(field, '99999');
  expect(changed).toHaveBeenCalledTimes(1);
  expect(changed.mock.calls[0]).toEqual([100, expect.objectContaining({ id: 'width' })]);
});

// Focus and blur alone must not pull 0.6 up to the minimum of 1, or merely passing through a field
// would change the document. Only the typed 0.3 is clamped to 1.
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
  // The property is still 0.6, so one step up gives 1.6; a step from the clamped 1 would have
  // given 2.
  root.querySelectorAll<HTMLElement>('.n-button')[1].click();
  expect(updated.mock.calls).toEqual([[1.6]]);
});

// Lengths are converted into the field's own unit: 1.5 in × 25.4 is 38.1 mm, 2.54 cm is 1 in, and
// 4 in is 101.6 mm, which no decimals round to 102. A unit that cannot be converted, or any unit
// in a field without one, reports nothing, hence undefined.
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

// Somebody who types fast presses Enter while the 0 is still down, so the two keyups arrive after
// both keydowns. The whole 50 must be reported all the same.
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

// With two digits 2.001 and 2.002 both show as 2 and count as agreeing; 1 and 2 do not, and the
// field stays empty with a placeholder.
it('shows several values only when they agree', async () => {
  expect((await open({ value: [2.001, 2.002], fractionDigits: 2 })).field.value).toBe('2');
  const { field } = await open({ value: [1, 2] });
  expect([field.value, field.placeholder]).toEqual(['', 'common.input-multi-state']);
});

// An arrow key on the empty field could count from 0 and overwrite both values with one result.
// Neither listener may hear anything.
it('makes no zero of several values', async () => {
  const { field, changed, updated } = await open({ value: [1, 2] });
  field.focus();
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }));
  await nextTick();
  field.blur();
  await nextTick();
  expect([changed.mock.calls, updated.mock.calls]).toEqual([[], []]);
});

// At two digits 10.006 shows as 10.01, which lies above the limit. Storing the shown number would
// break the limit, so the exact one is reported.
it('stores no more than the limit whose shown value is rounded up', async () => {
  const { field, changed } = await open({ value: 1, max: 10.006, fractionDigits: 2 });
  await enter(field, '11');
  expect(changed.mock.calls[0][0]).toBe(10.006);
});

it('takes over what was typed before a press elsewhere is heard', async () => {
  const { field, changed } = await open({ value: 5 });
  const canvas = document.body.appendChild(document.createElement('canvas'));
  const heard: number[] = [];
  canvas.addEventListener('pointerdown', () => heard.push(changed.mock.calls.length));
  field.focus();
  field.value = '7';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  // A press inside the field itself leaves the typing open; only the one on the canvas ends it.
  field.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  expect(changed).not.toHaveBeenCalled();
  canvas.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  // `heard` holds the number of reports at the moment the canvas got the press: 1 means that the 7
  // was already stored when the canvas acted on it.
  expect([heard, changed.mock.calls[0][0]]).toEqual([[1], 7]);
  canvas.remove();
});

it('reports an empty field only where it may be empty', async () => {
  const open1 = await open({ value: 5, allowNull: true });
  await enter(open1.field, '');
  expect(open1.changed.mock.calls[0][0]).toBe(null);
  const open2 = await open({ value: 5 });
  await enter(open2.field, '');
  expect(open2.changed).not.toHaveBeenCalled();
  expect(open2.field.value).toBe('5');
});

// The field has focus but nothing was typed. Leaving it must not report the 39.11 it held on
// entry, which would undo the other field's 53.33.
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

// What was typed is compared with the value at the time of leaving, now 6. So 8 is reported, 5 too
// although it was the value on entry, and 6 is not.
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

// `allowSameValueCallHandler` opens only `onUpdate:value` to an unchanged value; `onFormChange`
// stays silent in both cases.
it('says nothing when it is left unchanged, unless asked to', async () => {
  const quiet = await open({ value: 5 });
  await enter(quiet.field, '5');
  expect([quiet.changed.mock.calls.length, quiet.updated.mock.calls.length]).toEqual([0, 0]);
  const chatty = await open({ value: 5, allowSameValueCallHandler: true });
  await enter(chatty.field, '5');
  expect([chatty.changed.mock.calls.length, chatty.updated.mock.calls[0][0]]).toEqual([0, 5]);
});
