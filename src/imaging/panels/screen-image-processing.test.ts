// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { createApp } from 'vue';
import { openEditor } from '@/project/testing/open-editor';
import ScreenImageProcessing from './screen-image-processing.vue';

/** Ends the making of the inks. */
let bringInks = (_pictures: string[]) => {};
// Resolves at once, so that neither the notice nor its wait for the pictures plays a part here.
vi.mock('../show-loading', () => ({ showLoading: async () => {} }));
vi.mock('@/canvas/model/bitmap/picture-tasks', async importOriginal => ({
  ...(await importOriginal<object>()),
  // The rest of the module stays real. This promise is pending until the test calls `bringInks`,
  // which has become its `resolve`.
  separateInks: () => new Promise(resolve => (bringInks = resolve)),
}));

it('leaves no picture as it was tried when the panel goes without being closed, as after undo', async () => {
  const editor = await openEditor();
  const tryEffects = vi.fn();
  vi.spyOn(editor.canvas!, 'selected', 'get').mockReturnValue([{ id: 'picture', tryEffects }] as never);
  const app = createApp(ScreenImageProcessing);
  app.mount(document.createElement('div'));
  expect(tryEffects).toHaveBeenLastCalledWith(expect.objectContaining({ filterList: ['halftone'] }));
  app.unmount();
  // A call without arguments takes the trial back.
  expect(tryEffects).toHaveBeenLastCalledWith();
});

it('leaves the picture whole when the panel is closed while its inks are being made', async () => {
  const editor = await openEditor();
  const canvas = editor.canvas!;
  const size = { width: 20, height: 10, originWidth: 20, originHeight: 10 };
  // The id is kept, so that the picture can be selected and found again as 'picture'.
  canvas.importDisplayJSON([{ id: 'picture', type: 'BITMAP', base64: 'data:,', x: 0, y: 0, ...size }], {
    createNewID: false,
  });
  canvas.selectSpecDisplays(['picture']);
  const page = document.createElement('div');
  const app = createApp(ScreenImageProcessing);
  const panel = app.mount(page) as unknown as { cancel(): void };
  page.querySelector<HTMLElement>('#cmykSplit')!.click();
  // The order is the point: the panel is cancelled while the inks are pending, and they arrive
  // afterwards.
  panel.cancel();
  bringInks(['data:,c', 'data:,m', 'data:,y', 'data:,k']);
  // A timer fires after the promise callbacks already waiting, so the late inks have had their
  // effect before the check.
  await new Promise(done => setTimeout(done));
  expect(canvas.getInteractiveElements().map(({ id }) => id)).toEqual(['picture']);
  app.unmount();
});
