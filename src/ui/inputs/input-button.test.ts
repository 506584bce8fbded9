// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mount } from '../testing/mount';
import InputButton from './input-button.vue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('takes quick clicks as one and shows loading only for what takes longer', async () => {
  const changed = vi.fn();
  let wait = 100;
  // Each run ends in a rejection, so the test also shows that loading stops after a failure.
  // `wait` is read at the time of the call, which lets the second half use a slower run.
  const onClick = vi.fn(() => new Promise((_, fail) => setTimeout(() => fail(new Error('no')), wait)));
  const { root } = await mount(InputButton, { id: 'go', label: 'Go', onClick, onFormChange: changed });
  const button = root.querySelector('button')!;
  const isLoading = () => button.className.includes('loading');
  vi.spyOn(console, 'error').mockImplementation(() => {});

  for (let i = 0; i < 3; i++) button.click();
  await vi.advanceTimersByTimeAsync(250);
  expect(changed.mock.calls).toEqual([['go', expect.objectContaining({ id: 'go' })]]);
  await vi.advanceTimersByTimeAsync(300);
  expect(isLoading()).toBe(false);

  // The second click comes 250 ms later, while this run of 1000 ms is still under way, and is
  // dropped: `onClick` ends at two calls, one for the three quick clicks and one for this round.
  wait = 1000;
  button.click();
  await vi.advanceTimersByTimeAsync(250);
  button.click();
  await vi.advanceTimersByTimeAsync(200);
  expect(isLoading()).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect([isLoading(), onClick.mock.calls.length]).toEqual([false, 2]);
});
