// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { createApp } from 'vue';
import { openEditor } from '@/project/testing/open-editor';
import ScreenImageProcessing from './screen-image-processing.vue';

vi.mock('../show-loading', () => ({ showLoading: async () => {} }));

it('leaves no picture as it was tried when the panel goes without being closed, as after undo', async () => {
  const editor = await openEditor();
  const tryEffects = vi.fn();
  vi.spyOn(editor.canvas!, 'selected', 'get').mockReturnValue([{ id: 'picture', tryEffects }] as never);
  const app = createApp(ScreenImageProcessing);
  app.mount(document.createElement('div'));
  expect(tryEffects).toHaveBeenLastCalledWith(expect.objectContaining({ filterList: ['halftone'] }));
  app.unmount();
  expect(tryEffects).toHaveBeenLastCalledWith();
});
