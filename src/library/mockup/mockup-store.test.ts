// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { reactive } from 'vue';
import { delay } from '@/platform/async';
import { neighbours } from '@/project/neighbours';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useMockupStore } from './mockup-store';
import { MockupService } from './preview';

/**
 * As much of a shot as startMockup reads: a canvas and its scale.
 */
const picture = () => ({ canvas: document.createElement('canvas'), shotRes: { scaleNum: 1 } }) as never;

/**
 * Nothing is selected, so the rectangle is found as part of the whole design. The processing state
 * is reactive because the store has to notice when it changes.
 */
async function openDesign() {
  const { canvas } = await openEditor();
  canvas!.importDisplayJSON([rectangle('a')]);
  const processing = reactive({ visible: false });
  neighbours.device = { ext: { reactiveData: { processing } } } as never;
  return { processing, prepare: vi.spyOn(canvas!, 'exportPrintImg') };
}

it('comes up over no print that was begun while the design was prepared', async () => {
  const { processing, prepare } = await openDesign();
  // The print begins inside the export, after the store's first checks have passed, so the check
  // that follows the drawing must catch it.
  prepare.mockImplementation(async () => {
    processing.visible = true;
    return picture();
  });
  await useMockupStore().startMockup();
  expect(prepare).toHaveBeenCalled();
  expect(useMockupStore().mockupModalVisible).toBe(false);
});

it('asks about the size of the design once the screens of a print have gone', async () => {
  const { processing, prepare } = await openDesign();
  prepare.mockResolvedValue(picture());
  const store = useMockupStore();
  // Without a session endMockup would return before it offers any scaling.
  await store.startMockup();
  const scaleInfos = { diffScale: { x: 2, y: 2 } };
  vi.spyOn(MockupService.prototype, 'endMockup').mockReturnValue({ scaleInfos } as never);
  processing.visible = true;
  // Not awaited, as it can't finish while the print's screen is up.
  void store.endMockup();
  // Leaves time for a dialog that wrongly ignores the screen to appear.
  await delay(20);
  expect(store.mockupApplyScaleDialogOptions.visible).toBe(false);
  processing.visible = false;
  await vi.waitFor(() => expect(store.mockupApplyScaleDialogOptions.visible).toBe(true));
});
