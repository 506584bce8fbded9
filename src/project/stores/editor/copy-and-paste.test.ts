// @vitest-environment happy-dom
import '../../testing/fake-host';
import '../../testing/database';
import { expect, it, vi } from 'vitest';
import { delay } from '@/platform/async';
import { QCanvasManager } from '../../canvases/registry';
import { QClipboard } from '../../clipboard/q-clipboard';
import { openEditor } from '../../testing/open-editor';

/**
 * One entry for each picture still loading; calling it lets that picture come in.
 */
const arrivals: (() => void)[] = [];

vi.mock('@/canvas/model/bitmap/image-loading', async importOriginal => ({
  ...(await importOriginal<object>()),
  async loadPicture(address: string) {
    await new Promise<void>(resolve => arrivals.push(resolve));
    // The address carries the size: 'data:,100x50' is split at the comma, then at the x, and gives
    // a canvas of 100 by 50.
    const [width, height] = address.split(',')[1].split('x').map(Number);
    return Object.assign(document.createElement('canvas'), { width, height });
  },
}));

async function arrive(): Promise<void> {
  // The list is emptied before the first call, so pictures requested as a result wait for the next
  // arrive().
  for (const end of arrivals.splice(0)) end();
  await delay(0);
}

it.each([false, true])(
  'copies a picture as it is after an undo, though it is still loading (deleted: %s)',
  async gone => {
    vi.spyOn(QClipboard, 'copyContent').mockResolvedValue(true as never);
    const editor = await openEditor();
    const canvas = QCanvasManager.canvas!;
    const size = { width: 100, height: 50, originWidth: 100, originHeight: 50, scale: { x: 1, y: 1 } };
    canvas.importDisplayJSON([{ id: 'photo', type: 'BITMAP', base64: 'data:,100x50', ...size }], {
      createNewID: false,
    });
    await arrive();
    canvas.updateInitLog();
    canvas.updateDisplayObjectsAttributes({ base64: 'data:,200x100' }, { displayObjectsQuery: ['photo'] });
    await arrive();
    canvas.selectSpecDisplays(['photo']);
    // Brings back the address with 100x50, whose picture is held in arrivals until the next
    // arrive(). The copy below therefore starts while the element is still waiting.
    canvas.undo();
    canvas.selectSpecDisplays(['photo']);
    const copying = editor.editorCopy();
    // Comes after the copy has begun, but before its picture is there.
    if (gone) canvas.removeElements(['photo'], true, true);
    await arrive();
    await copying;
    expect(QCanvasManager.clipboardData.data).toMatchObject([{ base64: 'data:,100x50', width: 100, height: 50 }]);
  },
);
