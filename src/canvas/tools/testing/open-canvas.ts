import '../../model/factory';
import type { CanvasOptions } from '../../q-canvas/options';
import { QCanvas } from '../../q-canvas/q-canvas';

type Place = [x: number, y: number];

/** A canvas with its real tools in a page, and a mouse on it. Places are in the viewport's units. */
export function openCanvas(options: Partial<CanvasOptions> = {}) {
  const canvas = new QCanvas({
    viewportConfig: { worldWidth: 400, worldHeight: 300 },
    textCurveConfig: {},
    ...options,
  });
  document.body.append(canvas.view!);
  canvas.updateEditMode();
  canvas.start();
  let buttons = 0;
  const send = (type: string, x: number, y: number, more: PointerEventInit = {}) => {
    const point = canvas.viewport.toGlobal({ x, y });
    if (type !== 'pointermove') buttons = Number(type === 'pointerdown');
    const mouse = { pointerId: 1, pointerType: 'mouse', buttons };
    const init = { clientX: point.x, clientY: point.y, bubbles: true, ...mouse, ...more };
    canvas.view!.dispatchEvent(new PointerEvent(type, { button: type === 'pointermove' ? -1 : 0, ...init }));
  };
  /** Moves reach the scene once a frame. */
  const move = (x: number, y: number) => {
    send('pointermove', x, y);
    canvas.app.interaction.flushMove();
  };
  const drag = (from: Place, ...to: Place[]) => {
    move(...from);
    send('pointerdown', ...from);
    for (const place of to) move(...place);
    send('pointerup', ...to[to.length - 1]);
  };
  return { canvas, send, move, drag };
}
