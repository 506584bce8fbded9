// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it } from 'vitest';
import { RulerPlugin } from '@/canvas/plugins/ruler-plugin';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useToolInfoStore } from './tool-info-store';
import { useMeasuring } from './use-measuring';

it('measures from one edge of a shape to the other, also on a guide', async () => {
  const { canvas } = await openEditor();
  canvas!.start();
  canvas!.importDisplayJSON([rectangle('a', { x: 50, y: 50, width: 100, height: 60 })]);
  const ruler = new RulerPlugin({ width: 800, height: 600 });
  canvas!.registerPlugin(ruler);
  // The guide lies at 50, on the left edge of the shape and half a unit from the first click. A
  // movable guide there could take the press for itself.
  ruler.importPluginData({ rulerGuide: [{ orientation: 'vertical', offset: 50 }] });
  useMeasuring().open();
  const click = (x: number, y: number) => {
    const point = canvas!.viewport.toGlobal({ x, y });
    const init = { clientX: point.x, clientY: point.y, pointerId: 1, pointerType: 'mouse', bubbles: true };
    for (const type of ['pointerdown', 'pointerup']) canvas!.view!.dispatchEvent(new PointerEvent(type, init));
  };
  // The clicks are 99 apart, at 50.5 and 149.5, but 100 is expected: both points have to snap to
  // the edges at 50 and 150.
  click(50.5, 80);
  click(149.5, 80);
  expect(useToolInfoStore().data[0].value).toBeCloseTo(100);
  expect(canvas!.selected).toEqual([]);
  // The measurement is state of the module, so it would outlast the test.
  useMeasuring().close();
});
