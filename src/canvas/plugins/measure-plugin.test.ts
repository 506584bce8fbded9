// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { openCanvas } from '../tools/testing/open-canvas';
import { MeasurePlugin } from './measure-plugin';

it('measures between two clicks, drawn to outlines and to the axes through the first', () => {
  const { canvas, send, move } = openCanvas();
  canvas.viewport.setZoom(2);
  const shape = { type: 'RECT', x: 100, y: 100, width: 50, height: 40, scale: { x: 1, y: 1 }, isFill: true };
  canvas.importDisplayJSON([{ ...shape, id: 'a' }]);
  canvas.clearSelected();
  const pointerDown = vi.fn();
  const plugin = new MeasurePlugin({ pointerDown });
  canvas.registerPlugin(plugin);
  // Each click moves the pointer first, so the plugin sees a hover before every press.
  const click = (x: number, y: number, button = 0) => {
    move(x, y);
    send('pointerdown', x, y, { button });
    send('pointerup', x, y, { button });
  };
  // Rounding to six decimals removes the noise of the conversions; a missing point stays null.
  const rounded = () =>
    Object.values(plugin.getPointInfo()).map(point => point && [point.x, point.y].map(v => Math.round(v * 1e6) / 1e6));

  click(98, 120, 2);
  expect(rounded()).toEqual([null, null]);
  // Four pixels left of the edge.
  click(98, 120);
  // At zoom 2 the gap of 2 units is 4 pixels, within the click reach of 6.
  expect(rounded()).toEqual([[100, 120], null]);
  move(60, 200);
  // The end follows the pointer before any second click.
  expect(rounded()[1]).toEqual([60, 200]);
  click(60, 121);
  // One unit off the start's level is 2 pixels, under the axis reach of 2.5, so 121 becomes 120.
  expect(rounded()).toEqual([
    [100, 120],
    [60, 120],
  ]);
  // Three clicks so far, but the one with button 2 is not reported.
  expect(pointerDown).toHaveBeenCalledTimes(2);
  const [mark] = plugin.circleList;
  canvas.setZoom(4);
  expect(mark.getBounds().width).toBeCloseTo(10);
  click(20, 20);
  // A third click begins a new measurement and drops the old end.
  expect(rounded()).toEqual([[20, 20], null]);
  canvas.unRegisterPlugin(plugin);
  expect([plugin.active, mark.parent]).toEqual([false, null]);
});
