// @vitest-environment happy-dom
import { beforeAll, describe, expect, it } from 'vitest';
import { CANVAS_TOOLS } from '.';
import '../model/factory';
import { QCanvas } from '../manager/q-canvas';
import { provideCanvasTools } from '../manager/tool-set';

beforeAll(() => provideCanvasTools(CANVAS_TOOLS));

/** A canvas in a page, and a mouse on it. Places are in viewport units. */
function openCanvas() {
  const canvas = new QCanvas({ viewportConfig: { worldWidth: 400, worldHeight: 300 }, textCurveConfig: {} });
  document.body.append(canvas.view!);
  canvas.updateEditMode();
  canvas.start();
  const send = (type: string, x: number, y: number) => {
    const point = canvas.viewport.toGlobal({ x, y });
    const init = { clientX: point.x, clientY: point.y, pointerId: 1, pointerType: 'mouse', bubbles: true };
    canvas.view!.dispatchEvent(new PointerEvent(type, { button: type === 'pointermove' ? -1 : 0, ...init }));
  };
  const drag = (from: [number, number], ...to: [number, number][]) => {
    send('pointermove', ...from);
    send('pointerdown', ...from);
    for (const point of to) send('pointermove', ...point);
    send('pointerup', ...to[to.length - 1]);
  };
  return { canvas, send, drag };
}

describe('a canvas with its tools', () => {
  it('draws a rectangle, moves it and takes both back', () => {
    const { canvas, drag } = openCanvas();
    canvas.updateEditMode('RECT');
    drag([50, 40], [90, 70], [150, 90]);
    const [rectangle] = canvas.viewport.getInteractiveElements();
    const place = () => {
      const { x, y, width, height } = rectangle.toJSON(canvas.viewport);
      return [x, y, width, height].map(value => Math.round(value * 1e6) / 1e6);
    };
    expect(rectangle.type).toBe('RECT');
    expect(place()).toEqual([50, 40, 100, 50]);

    canvas.updateEditMode('SELECT');
    drag([100, 60], [110, 65], [120, 80]);
    expect(canvas.selected).toEqual([rectangle]);
    expect(place()).toEqual([70, 60, 100, 50]);
    canvas.undo();
    expect(place()).toEqual([50, 40, 100, 50]);
    canvas.undo();
    expect(canvas.viewport.getInteractiveElements()).toEqual([]);
  });
});
