// @vitest-environment happy-dom
import { NMessageProvider } from 'naive-ui';
import { expect, it, vi } from 'vitest';
import { h } from 'vue';
import { mount } from '@/ui/testing/mount';
import { useModalStore } from '../stores/modal-store';
import { processingTasks } from '../tasks/instance';
import { beginPage } from '../testing/begin-page';
import ClearCacheModal from './clear-cache-modal.vue';

/**
 * Vitest lifts vi.mock above the imports, so the spies its factory uses must be hoisted too, or
 * they would not exist yet.
 */
const host = vi.hoisted(() => ({ restartApp: vi.fn(), fileHelper: { emptyAppDirSync: vi.fn() } }));
// Spreads the real module first, so only the restart and the file helper are replaced.
vi.mock('@/platform/bridge', async original => ({ ...(await original<object>()), ...host }));

it('starts the application anew only when no machine works, also for a project that is closed', async () => {
  vi.useFakeTimers();
  beginPage();
  useModalStore().showClearExtCacheModal = true;
  await mount(NMessageProvider, {}, { default: () => h(ClearCacheModal) });
  // Advancing the fake clock by 500 ms after each click keeps the second press from being
  // swallowed as a quick repeat of the first.
  const press = async () => {
    document.querySelector<HTMLElement>('#clearAndRestart')!.click();
    // Quick clicks count as one.
    await vi.advanceTimersByTimeAsync(500);
  };
  // The counts add up over the whole test: [0, 0] after the refused press, [1, 1] after the
  // accepted one.
  const counts = () => [host.fileHelper.emptyAppDirSync, host.restartApp].map(({ mock }) => mock.calls.length);
  processingTasks.isAnyAtWork.value = true;
  await press();
  expect(counts()).toEqual([0, 0]);
  processingTasks.isAnyAtWork.value = false;
  await press();
  expect(counts()).toEqual([1, 1]);
});
