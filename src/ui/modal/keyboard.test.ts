// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { h } from 'vue';
import { mount } from '../testing/mount';
import KvxModalNew from './kvx-modal.vue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.innerHTML = '';
});
const $ = (selector: string) => document.querySelector<HTMLElement>(selector);
const open = (content: () => unknown) => mount(KvxModalNew, { show: true, title: 'A' }, { default: content });

it('keeps the cursor when somebody presses beside it', async () => {
  await open(() => h('input'));
  const isKept = (selector: string) =>
    !$(selector)!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
  expect(['.n-modal-scroll-content', '.n-modal input'].map(isKept)).toEqual([true, false]);
});

it('takes the keyboard to the first place that can have it, and never to one that may throw something away', async () => {
  document.body.innerHTML = '<button id="below"></button>';
  $('#below')!.focus();
  const slots = {
    default: () => h('input', { type: 'file', disabled: true }),
    action: () => [h('button', { id: 'no' }), h('button', { id: 'yes', class: 'n-button--primary-type' })],
  };
  await mount(KvxModalNew, { preset: 'dialog', show: true }, slots);
  await vi.advanceTimersByTimeAsync(50);
  expect(document.activeElement!.id).toBe('yes');
});

it('leaves the keyboard with its button when somebody presses on its text', async () => {
  await open(() => [h('p', 'Text'), h('button', 'Next')]);
  const [own, text, button] = ['.n-modal', '.n-modal p', '.n-modal p + button'].map(selector => $(selector)!);
  button.focus();
  text.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  // As the browser does.
  own.focus();
  await vi.advanceTimersByTimeAsync(0);
  expect(document.activeElement).toBe(button);
});

it('goes from its beginning back to its end', async () => {
  document.body.innerHTML = '<div id="app"><button id="below"></button></div>';
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as never);
  await open(() => [h('input', { 'data-begins': '' }), h('button', { id: 'last' })]);
  await vi.advanceTimersByTimeAsync(50);
  const tab = (shiftKey: boolean) => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true }));
    // As the browser does, to which the page below lies beside the window.
    $('#below')!.focus();
  };
  tab(true);
  expect(document.activeElement!.id).toBe('last');
  await vi.advanceTimersByTimeAsync(0);
  tab(false);
  expect(document.activeElement!.matches('[data-begins]')).toBe(true);
});
