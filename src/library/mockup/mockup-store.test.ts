// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { neighbours } from '@/project/neighbours';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useMockupStore } from './mockup-store';

it('comes up over no print that was begun while the design was prepared', async () => {
  const { canvas } = await openEditor();
  canvas!.importDisplayJSON([rectangle('a')]);
  const processing = { visible: false };
  neighbours.device = { ext: { reactiveData: { processing } } } as never;
  const picture = { canvas: document.createElement('canvas'), shotRes: { scaleNum: 1 } };
  const prepare = vi.spyOn(canvas!, 'exportPrintImg').mockImplementation(async () => {
    processing.visible = true;
    return picture as never;
  });
  await useMockupStore().startMockup();
  expect(prepare).toHaveBeenCalled();
  expect(useMockupStore().mockupModalVisible).toBe(false);
});
