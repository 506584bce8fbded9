// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { createApp } from 'vue';
import { delay } from '@/platform/async';
import { BatchFill } from './batch-fill';

it('closes its own panel only, not what was opened after it was called off', async () => {
  let takePicture = () => {};
  const refreshBackground = () => new Promise<void>(resolve => (takePicture = resolve));
  const appContext = { t: String, message: {}, backGroundInfo: {}, shapeMatch: async () => [{}] };
  const ext = { contexts: { appContext, deviceContext: {} }, camera: { refreshBackground } };
  const batchFill = new BatchFill(ext as never);
  const close = vi.fn();
  const props = { ext: { ...ext, batchFill }, selected: { data: [{}] }, close };
  const page = document.createElement('div');
  createApp(batchFill.ui.BatchFillNet, props).mount(page);
  const fill = async (meanwhile = () => {}) => {
    page.querySelector('button')!.click();
    meanwhile();
    takePicture();
    await delay(0);
  };
  await fill(() => batchFill.cancel());
  expect(close).not.toHaveBeenCalled();
  await fill();
  expect(close).toHaveBeenCalledOnce();
});

it('copies nothing on a canvas that was opened while the camera took its picture', async () => {
  const appContext = { backGroundInfo: {}, canvasId: 'first', shapeMatch: vi.fn(async () => [{}]) };
  const camera = { refreshBackground: async () => void (appContext.canvasId = 'second') };
  const batchFill = new BatchFill({ contexts: { appContext, deviceContext: {} }, camera } as never);
  expect(await batchFill.fill()).toBe(false);
  expect(appContext.shapeMatch).not.toHaveBeenCalled();
  expect(await batchFill.fill()).toBeUndefined();
});
