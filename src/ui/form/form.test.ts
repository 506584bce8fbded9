// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { h, nextTick } from 'vue';
import { mount } from '../testing/mount';
import KvxForm from './kvx-form.vue';
import type { FormItemRecord, FormRules } from './types';
import XForm from './x-form.vue';

// Errors last 5000 ms and change reports may wait on a timer, so every test moves the clock by
// hand. `void` drops what the call returns, leaving the hook nothing to hand to the test runner.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Reads the page in document order, so an item that isn't drawn is simply missing from the list.
 */
const names = (root: Element) => [...root.querySelectorAll('.x-form-item')].map(item => item.getAttribute('data-name'));
/**
 * `more` is spread last and can replace any default, as `widget: 'foreign'` does further down.
 */
const item = (name: string, more: FormItemRecord = {}): FormItemRecord => ({
  name,
  label: name,
  widget: 'input',
  ...more,
});

describe('form items', () => {
  it('shows what the values let it', async () => {
    const items = [
      item('a'),
      item('b', { visible: false }),
      item('c', { visible: values => values.a === 2 }),
      item('d', { visible: values => values.a === 1, disabled: values => values.a === 1 }),
      item('e', { hide: true }),
    ];
    // With `a` at 1, the predicate of `c` (a === 2) fails and that of `d` (a === 1) holds. `b` and
    // `e` are ruled out without looking at the values, which leaves `a` and `d`.
    const { root } = await mount(XForm, { items, values: { a: 1 } });
    expect(names(root)).toEqual(['a', 'd']);
    // The same predicate that shows `d` also disables it, hence one free input and one disabled.
    expect([...root.querySelectorAll('input')].map(input => input.disabled)).toEqual([false, true]);
  });

  it('is folded until its owner opens it', async () => {
    const onCollapseStateChange = vi.fn();
    // No collapse state is given here, neither a default nor a current one, and the item is
    // expected to start folded.
    const folding = item('a', { collapsable: true, desc: 'About it', onCollapseStateChange });
    const { root, set } = await mount(XForm, { items: [folding], values: {} });
    // Folded means that the widget and the description are absent from the page, not just hidden:
    // only the label's text is left.
    expect([root.querySelector('input'), root.textContent]).toEqual([null, 'a']);
    root.querySelector<HTMLElement>('.x-form-item__label')!.click();
    // The argument is the state asked for, so `false` means unfolded.
    expect(onCollapseStateChange).toHaveBeenCalledWith(false);
    // The click alone only reports. The item opens once its owner hands the new state back through
    // `currentCollapseState`.
    await set({ items: [{ ...folding, currentCollapseState: false }] });
    expect([Boolean(root.querySelector('input')), root.textContent]).toEqual([true, 'aAbout it']);
  });

  it('reports each change once, also from a foreign widget and from within children', async () => {
    const handler = vi.fn();
    // Emits two values at once, to show that the handler gets all of them after the item's name
    // and not just the first.
    const Foreign = {
      emits: ['update:value'],
      setup:
        (_: unknown, { emit }: any) =>
        () =>
          h('b', { onClick: () => emit('update:value', 1, 2) }),
    };
    // `b` sits inside `a`, yet its change must reach the form's handler under its own name.
    const items = [item('a', { childs: [item('b', { widget: 'foreign' })] })];
    const { root } = await mount(XForm, { items, values: {}, handler, componentsMap: { foreign: Foreign } });
    root.querySelector('b')!.click();
    // The foreign widget draws a `b` element, so the only input on the page is that of `a`.
    const input = root.querySelector('input')!;
    input.value = 'text';
    input.dispatchEvent(new Event('input'));
    // Lets pending timers run before the calls are counted. The whole list is compared, so a
    // change reported twice would fail the test.
    await vi.advanceTimersByTimeAsync(10);
    expect(handler.mock.calls).toEqual([
      ['b', 1, 2],
      ['a', 'text'],
    ]);
  });
});

describe('rules', () => {
  // The rule of `mode` has `field: 'speed'`, so it holds the speed against 5 and ignores the value
  // of `mode`. The two rules also cover both kinds of message, a text and a function.
  const rules: FormRules = {
    speed: [{ type: 'number', max: 10, message: 'Too fast' }],
    mode: [{ type: 'number', max: 5, field: 'speed', message: () => 'Not in this mode' }],
  };
  async function open(values: Record<string, unknown>) {
    // Each failed check is logged with `console.error`; the mock keeps these expected failures out
    // of the test output.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const handler = vi.fn();
    // The form's methods are reached through the ref of the mounted component, which is set while
    // `mount` runs and so before `open` returns.
    let form: any;
    const Owner = {
      render: () =>
        h(XForm, { ref: (it: any) => (form = it), rules, values, handler, items: [item('speed'), item('mode')] }),
    };
    const view = await mount(Owner);
    // A function rather than a list, since the marks change during a test and have to be read from
    // the page each time.
    const failed = () => [...view.root.querySelectorAll('.has-error')].map(it => it.getAttribute('data-name'));
    return { ...view, form, failed };
  }

  it('names the first failure, or marks them all', async () => {
    const { form, failed } = await open({ speed: 12 });
    // 12 is over both limits, 10 for `speed` and 5 for `mode`, but `validate` stops at the first
    // failing name, so `mode` stays unmarked.
    const { warnings } = await form.validate();
    // The marks are reactive state, and Vue updates the page only on its next tick.
    await nextTick();
    expect([warnings[0].length, failed()]).toEqual([1, ['speed']]);
    // `validateAll` resolves to an empty object even when checks fail; its outcome shows only in
    // the marked items.
    expect(await form.validateAll()).toEqual({});
    await nextTick();
    expect(failed()).toEqual(['speed', 'mode']);
  });

  it('checks the value of the field that a rule names', async () => {
    // 7 passes the limit of 10 and breaks that of 5. The value 1 of `mode` would pass, so the
    // warning proves that the speed was checked.
    const { form } = await open({ speed: 7, mode: 1 });
    expect(await form.validateField('speed')).toEqual({});
    expect((await form.validateField('mode')).warnings).toHaveLength(1);
    // A name without rules counts as valid.
    expect(await form.validateField('other')).toEqual({});
  });

  it('forgets an error after five seconds, or as soon as the field is used', async () => {
    const { form, failed, root } = await open({ speed: 12 });
    await form.validateField('speed');
    // 4900 ms is just short of the 5000 for which an error shows; the 200 added below make 5100,
    // just past it. The mark goes when fading starts, so the 500 ms of the fade needn't pass.
    await vi.advanceTimersByTimeAsync(4900);
    expect(failed()).toEqual(['speed']);
    await vi.advanceTimersByTimeAsync(200);
    expect(failed()).toEqual([]);
    // At 5100 ms the first error is still fading, so this also shows an error again in the middle
    // of its fade.
    await form.validateField('speed');
    await nextTick();
    // No time is advanced from here on, so only the focus can have removed the mark.
    root.querySelector('input')!.dispatchEvent(new FocusEvent('focus'));
    await nextTick();
    expect(failed()).toEqual([]);
  });
});

it('draws the controls of a settings form and reports their changes', async () => {
  const changed = vi.fn();
  // Covers a type that the form doesn't know, which still gets an input, a hidden entry, which
  // gets none, and a control nested in a group.
  const formData = [
    { id: 'name', type: 'unheard-of', value: 'Lamp' },
    { id: 'gone', hidden: true },
    { type: 'group', label: 'Size', children: [{ id: 'w', type: 'number' }] },
    { id: 'go', type: 'button', label: 'Go' },
  ];
  // `w` has no value of its own and takes 12 from `formValues`, while `name` brings its value
  // along in its entry.
  const { root } = await mount(KvxForm, { formData, formValues: { w: 12 }, onFormChange: changed });
  const fields = [...root.querySelectorAll('input')];
  expect(fields.map(field => field.value)).toEqual(['Lamp', '12']);
  fields[0].value = 'Lamp 2';
  fields[0].dispatchEvent(new Event('input'));
  root.querySelector<HTMLElement>('#go')!.click();
  // Leaves time for reports that a timer holds back; without it the list of calls could be read
  // too early.
  await vi.advanceTimersByTimeAsync(250);
  // The button has no value: it reports `go`, which is its id and not its label `Go`.
  expect(changed.mock.calls.map(([value, props]) => [value, props.id])).toEqual([
    ['Lamp 2', 'name'],
    ['go', 'go'],
  ]);
});

it('lets nobody use a control of a disabled settings form', async () => {
  const pressed = vi.fn();
  // Each option carries its own click handler, so that an option which still answers a click is
  // noticed even if the form reports no change.
  const options = ['A', 'B'].map(value => ({ value, label: value, id: value, attrs: { onClick: pressed } }));
  // One set of attributes serves all the types below, so it holds the options of the choices as
  // well as the range of the numeric ones.
  const attrs = { options, min: 0, max: 9, materialId: 1, supportOfficial: true };
  const types = [
    'number',
    'checkbox',
    'button',
    'radioGroup',
    'switch',
    'checkboxGroup',
    'buttonGroup',
    'tabs',
    'qarroSelect',
    'sliderGroup',
  ];
  const formData = types.map(type => ({ id: type, type, label: type, attrs }));
  const changed = vi.fn();
  const { root } = await mount(KvxForm, { formData, disabled: true, onFormChange: changed });
  // Not only native controls: a disabled button ignores `click()` by itself, but list items and
  // the elements behind these classes would still get the event.
  const controls = 'button, li, .n-checkbox, .n-switch, .n-tabs-tab, input[type=radio]';
  for (const control of root.querySelectorAll<HTMLElement>(controls)) control.click();
  // Waits before checking that nothing happened, since a delayed report would otherwise come after
  // the check and go unseen.
  await vi.advanceTimersByTimeAsync(500);
  expect([changed.mock.calls, pressed.mock.calls]).toEqual([[], []]);
  // The filter keeps the inputs that can still be used, so a failure shows which ones they are.
  expect([...root.querySelectorAll('input')].filter(input => !input.disabled)).toEqual([]);
});
