// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, expect, it, vi } from 'vitest';
import { useDeviceErrorStore } from '@/project/stores/device-error-store';
import { mount } from '@/ui/testing/mount';
import ErrorModal from './error-modal.vue';

// Runs after a failed test too, so that the fake clock doesn't leak into another one.
afterEach(() => vi.useRealTimers());

it('shows each error of the machine once, whenever it arrives, and takes no press that was meant for another', async () => {
  vi.useFakeTimers();
  setActivePinia(createPinia());
  const errors = useDeviceErrorStore();
  await mount(ErrorModal);
  const seen: string[] = [];
  // Gives undefined when no dialog stands on the page or its text names no error.
  const shown = () => /Error \w/.exec(document.querySelector('.kvx-modal__content, .n-modal')?.textContent ?? '')?.[0];
  const confirm = async () => {
    document.querySelector<HTMLElement>('#confirm')?.click();
    await vi.advanceTimersByTimeAsync(20);
  };
  const push = async (code: string) => {
    errors.pushDeviceError({ code, title: code, contentList: [`Error ${code}`], confirmBtnId: 'confirm' });
    await vi.advanceTimersByTimeAsync(20);
  };

  await push('A');
  // 600 ms is more than the 500 ms for which an error ignores presses, so A could be confirmed by
  // now. B then starts that time afresh, and the press 20 ms later must not count.
  await vi.advanceTimersByTimeAsync(600);
  await push('B');
  // Meant for A, which stood there a moment ago.
  await confirm();
  expect(shown()).toBe('Error B');
  // The limit of six turns ends the loop even if an error never leaves the list; three turns are
  // expected.
  for (let turn = 0; turn < 6 && errors.errorModalList.length; turn++) {
    await vi.advanceTimersByTimeAsync(600);
    seen.push(shown()!);
    await confirm();
    // While the dialog closes, or changes to the next one.
    if (turn === 0) await push('C');
  }
  // The newest comes first: C arrives just after B is confirmed and so goes before A, which has
  // waited since the start.
  expect(seen).toEqual(['Error B', 'Error C', 'Error A']);
  expect(errors.visible).toBe(false);
  // The same code may tell something else the next time.
  errors.pushDeviceError({ code: 'A', title: 'A', contentList: ['Error Z'] });
  await vi.advanceTimersByTimeAsync(20);
  expect(shown()).toBe('Error Z');
});
