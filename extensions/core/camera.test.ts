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
  class Canvas {
    readonly viewport = { backgroundSprite: null as object | null };
    isVisible = true;
    backgroundVisible = () => this.isVisible;
  }
  const canvases = { first: new Canvas(), second: new Canvas(), empty: new Canvas() };
  let canvasId: keyof typeof canvases = 'first';
  const appContext = {
    get canvasId(): string {
      return canvasId;
    },
    editorStore: {
      get canvas(): Canvas {
        return canvases[canvasId];
      },
    },
    get backGroundInfo(): object {
      return { hasBackground: Boolean(canvases[canvasId].viewport.backgroundSprite) };
    },
    updateBackImg({ img }: { img: object }, _isForced: boolean, _instanceId: string, id: string): void {
      if (id !== canvasId) return;
      canvases[id].viewport.backgroundSprite = img;
      canvases[id].isVisible = true;
    },
    updateBackVisible: (isVisible: boolean) => void (canvases[canvasId].isVisible = isVisible),
  };
  const download = vi.fn(async () => {});
  const fileHelper = { getCacheFiles: () => [], download, remove: async () => {} };
  const fs = { ensureDir: async () => {} };
  const kvq = { kvqHandle: async () => ({ code: 0 }) };
  const deviceContext = { appDataPath: '', fs, fileHelper, kvq, makeFilePath: String };
  const machine = { handle: { connectIdentity: '127.0.0.2' } } as MachineConnection;
  const camera = new Camera({ appContext, deviceContext } as unknown as Contexts, () => machine);
  const show = (id: keyof typeof canvases) => {
    canvasId = id;
    camera.bringUpToDate('one');
    return canvases[id].viewport.backgroundSprite;
  };

  await camera.refreshBackground('one');
  const before = show('first');
  canvases.first.isVisible = false;
  show('second');
  await camera.refreshBackground('one');
  const latest = show('second');
  expect(latest).not.toBe(before);
  expect(show('first')).toBe(latest);
  expect(canvases.first.isVisible).toBe(false);
  expect(show('empty')).toBeNull();

  // Parts are laid on what is seen of the sheet.
  for (let time = 0; time < 2; time++) await camera.findFreeRegions('one', false, { width: 400, height: 300 });
  expect(download).toHaveBeenCalledTimes(3);
});
