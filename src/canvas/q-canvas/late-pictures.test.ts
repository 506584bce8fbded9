// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import type { BitmapElement } from '../model/bitmap';
import { openCanvas } from '../tools/testing/open-canvas';

const arrivals: (() => void)[] = [];

/** Addresses end with a picture's size in pixels. */
vi.mock('../model/bitmap/image-loading', async importOriginal => ({
  ...(await importOriginal<object>()),
  async loadPicture(address: string) {
    await new Promise<void>(resolve => arrivals.push(resolve));
    const [width, height] = address.split(',')[1].split('x').map(Number);
    return Object.assign(document.createElement('canvas'), { width, height });
  },
}));

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

async function arrive(): Promise<void> {
  for (const end of arrivals.splice(0)) end();
  await new Promise(resolve => setTimeout(resolve));
}

async function openPicture() {
  const { canvas } = openCanvas();
  const size = { width: 50, height: 25, originWidth: 100, originHeight: 50, scale: { x: 0.5, y: 0.5 } };
  canvas.importDisplayJSON([{ id: 'photo', type: 'BITMAP', base64: 'data:,100x50', x: 10, y: 20, ...size }], {
    createNewID: false,
  });
  await arrive();
  canvas.updateInitLog();
  const box = () => {
    const { x, y, width, height } = canvas.getDisplaysBounds(['photo']);
    return [x, y, width, height].map(value => Math.round(value * 100) / 100);
  };
  canvas.updateDisplayObjectsAttributes({ base64: 'data:,200x100' }, { displayObjectsQuery: ['photo'] });
  return { canvas, box };
}

it('keeps a picture as large as it was while undo and redo bring one of other pixels', async () => {
  const { canvas, box } = await openPicture();
  await arrive();
  canvas.undo();
  expect(box()).toEqual([10, 20, 50, 25]);
  await arrive();
  canvas.redo();
  canvas.translateSelected({ x: 5, y: 0 });
  expect(box()).toEqual([15, 20, 50, 25]);
  await arrive();
  canvas.translateSelected({ x: 5, y: 0 });
  canvas.undo();
  expect(box()).toEqual([15, 20, 50, 25]);
});

it('leaves a picture in the size that it gets while a new one is on its way', async () => {
  const { canvas, box } = await openPicture();
  canvas.selectSpecDisplays(['photo']);
  canvas.updateSelectedAttributes({ width: 80, height: 40 });
  await arrive();
  expect(box()).toEqual([10, 20, 80, 40]);
});

it('shows a picture that was undone and made again before it had come', async () => {
  const { canvas } = await openPicture();
  await arrive();
  canvas.removeElements(['photo'], true, true);
  for (const step of ['undo', 'undo', 'redo'] as const) canvas[step]();
  await arrive();
  const photo = canvas.getElementById('photo') as unknown as BitmapElement;
  expect(photo.getTextureImageSource()?.width).toBe(200);
});

it('lets a picture be cut out as it is after an undo, also while that is on its way', async () => {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ drawImage: () => {} } as never);
  const { canvas } = await openPicture();
  await arrive();
  canvas.undo();
  const taking = canvas.takeLoadedPicture('photo');
  await arrive();
  await arrive();
  expect((await taking)!.surface.width).toBe(100);
});
