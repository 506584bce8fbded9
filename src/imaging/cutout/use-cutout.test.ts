// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { effectScope, nextTick } from 'vue';
import { openEditor } from '@/project/testing/open-editor';
import { ImageTool, useBitmapStore } from '@/project/stores/bitmap-store';
import { useCutout } from './use-cutout';

// This promise never settles, so `open` stays at its wait for the storage and builds no canvas.
vi.mock('./session-record', () => ({ getCache: () => new Promise(() => {}) }));

it('can be cancelled while the storage is silent', async () => {
  await openEditor();
  const store = useBitmapStore();
  // Only `setTimeout` is faked, so promises and `nextTick` go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const scope = effectScope();
  const { state, handleCancel } = scope.run(() => useCutout({ warnOffline() {} }))!;
  store.picture = { id: 'photo' } as never;
  store.activeTool = ImageTool.Cutout;
  await nextTick();
  expect(state.isLate).toBe(false);
  // 2000 ms is past the 1000 of `LONGEST_WAIT`, so the waiting state must be in place by now.
  vi.advanceTimersByTime(2000);
  expect(state).toMatchObject({ isLate: true, loading: true });
  handleCancel();
  expect(store.activeTool).toBe(ImageTool.None);
  scope.stop();
  vi.useRealTimers();
});
