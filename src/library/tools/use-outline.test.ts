// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { createApp, type App } from 'vue';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useOutline } from './use-outline';

/**
 * Mounts a component that renders nothing, because the composable needs one for its mount and
 * unmount hooks. Mounting schedules the first outline.
 */
function openPanel(): { app: App; outline: ReturnType<typeof useOutline> } {
  let outline!: ReturnType<typeof useOutline>;
  const settings = { offset: 2, direction: ['external'], cornerStyle: 'round', outerShapesOnly: false };
  const app = createApp({ setup: () => ((outline = useOutline(settings)), () => null) });
  app.mount(document.createElement('div'));
  return { app, outline };
}

it('leaves the outline of a panel alone that was opened while an earlier one was still drawing', async () => {
  const { canvas } = await openEditor();
  canvas!.importDisplayJSON([rectangle('a')]);
  canvas!.selectSpecDisplays(['a']);
  let finishFirst!: () => void;
  const first = new Promise<void>(resolve => (finishFirst = resolve));
  const getPath = vi.spyOn(canvas!, 'getOutlinePath').mockResolvedValue({ outlinePath: ['M0 0H9V9Z'] });
  // Holds for the first call only, which stays open until finishFirst is called. Later calls get
  // the 9 by 9 path at once.
  getPath.mockImplementationOnce(() => first.then(() => ({ outlinePath: ['M0 0H5V5Z'] })));

  const before = openPanel();
  // Drawing starts after a pause of 500 ms, so the panel must not be closed before the call is
  // seen.
  await vi.waitFor(() => expect(getPath).toHaveBeenCalledTimes(1), 3000);
  before.app.unmount();
  const now = openPanel();
  await vi.waitFor(() => expect(canvas!.tempOutline).toHaveLength(1), 3000);
  finishFirst();
  await vi.waitFor(() => expect(before.outline.isBusy.value).toBe(false));
  // The first panel decides about clearing right after it stops being busy, so pending work gets
  // one more turn before the count.
  await new Promise(resolve => setTimeout(resolve));
  expect(canvas!.tempOutline).toHaveLength(1);
  now.app.unmount();
});
