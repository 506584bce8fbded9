// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { mount } from '../testing/mount';
import ActionItem from './action-item.vue';
import ActionView from './action-view.vue';
import Button from './button.vue';
import DropdownTooltip from './dropdown-tooltip.vue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // Takes away tips that a test left in the document, which shownTips would otherwise count in the
  // next one.
  document.body.innerHTML = '';
});

/**
 * The members in `more` replace whole members: whoever passes `data` has to repeat the id in it,
 * as entry "d" does below.
 */
const action = (id: string, more = {}) => ({ type: 'button', title: `Title of ${id}`, data: { id }, ...more });
/**
 * Looks through the whole document, not just a mounted root, and also finds tips that are still
 * fading out.
 */
const shownTips = () => [...document.querySelectorAll('.n-tooltip')].map(tip => tip.textContent?.trim());

it('names a button natively only where its text stands beside the icon', async () => {
  const beside = await mount(Button, { title: 'Align', icon: 'editor-sort-left' });
  const above = await mount(Button, { title: 'Align', text: 'Align', iconPosition: 'top' });
  expect(beside.root.querySelector('button')!.title).toBe('Align');
  expect(above.root.querySelector('button')!.title).toBe('');
});

describe('action bar', () => {
  it('draws what is shown, marks what is selected and reports a press with the data', async () => {
    const selected = vi.fn();
    const { root } = await mount(ActionView, {
      actions: [
        action('a'),
        action('b', { show: false }),
        action('c'),
        action('d', { data: { id: 'd', active: false } }),
      ],
      selectKeys: ['c', 'd'],
      onSelected: selected,
    });
    const buttons = [...root.querySelectorAll('button')];
    expect(buttons.map(button => button.id)).toEqual(['a', 'c', 'd']);
    // Both "c" and "d" are in selectKeys, but the `active: false` in the data of "d" wins over
    // that.
    expect(buttons.map(button => button.classList.contains('is-active'))).toEqual([false, true, false]);
    buttons[0].click();
    // Comparing the whole list of calls also proves that one press reports once, with the id first
    // and the data second.
    expect(selected.mock.calls).toEqual([['a', expect.objectContaining({ id: 'a' })]]);
  });

  it('delays the first tooltip only', async () => {
    const { root } = await mount(ActionView, { actions: [action('a'), action('b')] });
    const [first, second] = root.querySelectorAll('button');
    const hover = (element: Element) => element.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));

    hover(first);
    // Together with the next wait this brackets the delay: nothing after 900 ms, the tip after
    // 1100 ms.
    await vi.advanceTimersByTimeAsync(900);
    expect(shownTips()).toEqual([]);
    await vi.advanceTimersByTimeAsync(200);
    expect(shownTips()).toEqual(['Title of a']);
    hover(second);
    // Far less than the first delay, so the tip can only be there if the second button skips it.
    // The first tip may still be leaving, hence toContain and not an exact list.
    await vi.advanceTimersByTimeAsync(20);
    expect(shownTips()).toContain('Title of b');
  });
});

it('leaves the title of a drop-down button to its menu', async () => {
  const { find } = await mount(ActionItem, { trigger: action('a', { type: 'dropdown-button' }) });
  expect(find('dropdown-tooltip')).toBeTruthy();
  // Wrapped in a function so that expect makes the call itself and can catch the error.
  expect(() => find('Tooltip', 1)).toThrow();
});

describe('drop-down with a tooltip', () => {
  const trigger = { 'dropdown-trigger': () => 'Shapes' };
  const enter = async (root: Element) => {
    // A mouseenter doesn't bubble, so it has to go to the trigger itself and not to something
    // inside it.
    root.querySelector('.kvx-dropdown-trigger')!.dispatchEvent(new MouseEvent('mouseenter'));
    // Longer than the second that the tooltip waits, so a tip that is due has come by the time
    // this returns.
    await vi.advanceTimersByTimeAsync(1100);
  };

  it('shows the tooltip after a second, but not over its open menu', async () => {
    const { root } = await mount(
      DropdownTooltip,
      { dropdownAttrs: { trigger: 'click' } },
      { ...trigger, tooltip: () => 'Tip' },
    );
    await enter(root);
    expect(shownTips()).toEqual(['Tip']);
    root.querySelector<HTMLElement>('.kvx-dropdown-trigger')!.click();
    // Lets Vue render the opened menu before the pointer enters again.
    await nextTick();
    await enter(root);
    expect(document.querySelector('.n-dropdown-menu, .n-dropdown')).toBeTruthy();
    // The tip from the first entry may still be in the document during its leave transition, so
    // tips with that class don't count.
    expect(root.ownerDocument.querySelectorAll('.n-tooltip:not(.popover-transition-leave-active)').length).toBe(0);
  });

  it('has none without the slot', async () => {
    const { root } = await mount(DropdownTooltip, {}, trigger);
    // The same wait brings up the tip in the test above, so an empty list here isn't just a matter
    // of looking too early.
    await enter(root);
    expect(shownTips()).toEqual([]);
  });
});
