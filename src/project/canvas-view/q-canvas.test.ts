// @vitest-environment happy-dom
import '../testing/fake-host';
import EventEmitter from 'eventemitter3';
import { createPinia, setActivePinia } from 'pinia';
import { expect, it, vi } from 'vitest';
import { CANVAS_EVENT, MODE_EVENT } from '@/canvas/enums';
import { mount } from '@/ui/testing/mount';
import { QCanvasView, ZoomControl } from './';

/**
 * Gives a canvas with just the members that these tests touch. The spies for the plug-ins are
 * returned beside it, so a test can check what each was told.
 */
function createCanvas() {
  const plugins: Record<string, { updateConfig: ReturnType<typeof vi.fn> }> = {
    ruler: { updateConfig: vi.fn() },
    guideLine: { updateConfig: vi.fn() },
    grid: { updateConfig: vi.fn() },
  };
  // A real emitter, so that `emit` reaches the view's listeners and `eventNames` can show which
  // are left.
  const canvas = Object.assign(new EventEmitter(), {
    app: { view: document.createElement('div') },
    getPluginByName: (name: string) => plugins[name],
    updateKVXGlobalConf: vi.fn(),
    updateViewportConfig: vi.fn(),
    render: vi.fn(),
  });
  return { canvas, plugins };
}

it('shows a canvas, passes the unit to it and hands on what it reports', async () => {
  setActivePinia(createPinia());
  const { canvas, plugins } = createCanvas();
  const unitData = { unit: 'mm', pixelPerUnit: 1, fractionDigits: 2, enableSnapping: true };
  const told = { onChangeMode: vi.fn(), onNewDisplaysAdded: vi.fn(), onViewportResize: vi.fn(), onZoomed: vi.fn() };
  const { root, set, unmount } = await mount(QCanvasView, { id: 'a', canvas, unitData, ...told });
  expect(root.querySelector('.q-canvas-container')!.firstChild).toBe(canvas.app.view);

  // Only the unit changes here, yet the canvas and the grid each get their own selection of
  // fields: snapping is in neither, and the grid gets no fraction digits.
  await set({ unitData: { ...unitData, unit: 'inch', pixelPerUnit: 25.4 } });
  expect(canvas.updateKVXGlobalConf).toHaveBeenLastCalledWith('unit', {
    unit: 'inch',
    pixelPerUnit: 25.4,
    fractionDigits: 2,
  });
  expect(plugins.grid.updateConfig).toHaveBeenLastCalledWith({ unit: 'inch', pixelPerUnit: 25.4 });

  // The canvas leaves the last two values undefined, and the listener must receive them as `null`.
  canvas.emit(MODE_EVENT.CHANGE, 'SELECT', undefined, undefined);
  // The order turns round on the way: the canvas id comes second from the canvas but first to the
  // listener.
  canvas.emit(CANVAS_EVENT.NEW_DISPLAYS_ADDED, [{ id: 'x' }], { canvasId: 'a' });
  // Of the new size, only the id is handed on.
  canvas.emit(CANVAS_EVENT.VIEWPORT_RESIZE, { viewportWidth: 4, viewportHeight: 3, id: 'a' });
  canvas.emit(CANVAS_EVENT.ZOOMED, 0.5);
  expect(told.onChangeMode).toHaveBeenCalledWith('SELECT', null, null);
  expect(told.onNewDisplaysAdded).toHaveBeenCalledWith('a', [{ id: 'x' }]);
  expect(told.onViewportResize).toHaveBeenCalledWith('a');
  expect(told.onZoomed).toHaveBeenCalledWith(0.5);

  unmount();
  // The canvas can outlive its view, so a listener left behind would still be called after
  // unmounting.
  expect(canvas.eventNames()).toEqual([]);
});

// Without a `min`, 0.25 can't go down because a step of 0.25 would end at 0, while 0.26 still can.
// With a `min` of 0.05, 0.1 may go down although a full step would pass below zero. 0.1234 counts
// as having reached 0.12: both read 12%.
it.each([
  [{ scaled: 0.25, max: 100 }, [true, false]],
  [{ scaled: 0.26, max: 100 }, [false, false]],
  [{ scaled: 0.1, min: 0.05, max: 100 }, [false, false]],
  [{ scaled: 0.1234, min: 0.12, max: 100 }, [true, false]],
  [{ scaled: 100, max: 100 }, [false, true]],
])('offers only the zoom steps that are left at %o', async (props, disabled) => {
  const onScaled = vi.fn();
  const { root } = await mount(ZoomControl, { ...props, onScaled });
  const [out, value, into] = [...root.querySelectorAll('button')];
  expect([out.disabled, into.disabled]).toEqual(disabled);
  expect(value.textContent.trim()).toBe(`${Math.round(props.scaled * 100)}%`);
  value.click();
  expect(onScaled).toHaveBeenCalledWith('auto');
});
