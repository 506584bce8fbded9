import { afterEach, expect, it, vi } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { Camera } from './camera';
import type { MachineConnection } from './connection';

afterEach(() => vi.unstubAllGlobals());

it('shows the bed on no canvas as it was before the last picture', async () => {
  vi.stubGlobal(
    'Image',
    class {
      async decode() {}
    },
  );
  const makeCanvas = () => {
    const viewport: { backgroundSprite: object | null } = { backgroundSprite: null };
    return { viewport, isVisible: true, backgroundVisible: () => canvases[appContext.canvasId]!.isVisible };
  };
  const canvases: Record<string, ReturnType<typeof makeCanvas>> = {};
  const appContext = {
    canvasId: 'first',
    editorStore: {
      get canvas() {
        return canvases[appContext.canvasId];
      },
    },
    updateBackImg({ img }: { img: object }, _: boolean, _instance: string, canvasId: string) {
      if (canvasId !== appContext.canvasId) return;
      canvases[canvasId]!.viewport.backgroundSprite = img;
      canvases[canvasId]!.isVisible = true;
    },
    updateBackVisible: (isVisible: boolean) => (canvases[appContext.canvasId]!.isVisible = isVisible),
  };
  for (const id of ['first', 'second', 'empty']) canvases[id] = makeCanvas();
  const fileHelper = { getCacheFiles: () => [], download: async () => {}, remove: async () => {} };
  const deviceContext = { appDataPath: '', fs: { ensureDir: async () => {} }, fileHelper, makeFilePath: String };
  const machine = { handle: { connectIdentity: '127.0.0.2' } } as MachineConnection;
  const camera = new Camera({ appContext, deviceContext } as unknown as Contexts, () => machine);
  const show = (id: string) => {
    appContext.canvasId = id;
    camera.bringUpToDate('one');
    return canvases[id]!.viewport.backgroundSprite;
  };

  await camera.refreshBackground('one');
  const before = show('first');
  canvases.first!.isVisible = false;
  show('second');
  await camera.refreshBackground('one');
  const latest = show('second');
  expect(latest).not.toBe(before);
  expect(show('first')).toBe(latest);
  expect(canvases.first!.isVisible).toBe(false);
  expect(show('empty')).toBeNull();
});
