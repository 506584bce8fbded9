/*
 * Sets up the canvas that the interaction benchmarks share and hands out `frame`, which plays one
 * pointer event and gives its script time. The elements are imported as records, so PathKit is
 * loaded and the model's factory imported beforehand. `frame` takes world coordinates, turns them
 * into page coordinates and does the waiting work at once. A press has to be followed by a
 * release, as the button's state is kept between calls.
 */
import '@/canvas/model/factory';
import { GuideLinePlugin } from '@/canvas/plugins/guide-line-plugin';
import { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';

export const COUNT = 5000;

export const pause = () => new Promise(resolve => setTimeout(resolve));

/** A canvas of 5,000 elements with its real tools, and a mouse whose every step is drawn and timed. */
export async function openCrowdedCanvas() {
  await loadPathKitOnPage();
  const renderer = await CanvasRenderer.create({ width: 1200, height: 800 });
  // Only the script counts: where there is no graphics card, its work would take much longer.
  renderer.gl.enable(renderer.gl.RASTERIZER_DISCARD);
  // These stand in front of the context's own methods, so that uploads and indexed draws cost
  // nothing either.
  Object.assign(renderer.gl, { bufferData() {}, bufferSubData() {}, drawElements() {} });
  const place = document.body.appendChild(document.createElement('div'));
  Object.assign(place.style, { width: '1200px', height: '800px' });
  const canvas = new QCanvas({
    renderer,
    viewportConfig: { worldWidth: 1200, worldHeight: 800 },
    textCurveConfig: {},
  });
  place.append(canvas.view!);
  canvas.updateEditMode();
  canvas.start();
  canvas.registerPlugin(new GuideLinePlugin());
  canvas.viewport.setZoom(1);
  const kinds = [
    { type: 'RECT', radius: 2 },
    { type: 'PATH', dPath: 'M0 3C0 0 8 0 8 3C8 6 4 6 4 4C4 1 1 6 0 3Z' },
  ];
  const begin = performance.now();
  // 100 columns and 50 rows, with rectangles and paths in turn. `e2550` stands in column 50 of row
  // 25, at (565, 392.5). Every 50th is filled; as those numbers are even, they are all rectangles.
  canvas.importDisplayJSON(
    Array.from({ length: COUNT }, (_, i) => ({
      id: `e${i}`,
      x: (i % 100) * 11.3,
      y: Math.floor(i / 100) * 15.7,
      width: 8,
      height: 6,
      scale: { x: 1, y: 1 },
      layerTag: '#00befe',
      layerColor: '#00befe',
      isFill: i % 50 === 0,
      zOrder: i,
      ...kinds[i % 2],
    })),
  );
  canvas.clearSelected();
  renderer.renderNow();
  const opened = performance.now() - begin;

  // Moves leave this as it is, so those between press and release report the left button as held,
  // which makes them a drag.
  let buttons = 0;
  const send = (type: string, x: number, y: number) => {
    if (type !== 'pointermove') buttons = type === 'pointerdown' ? 1 : 0;
    const point = canvas.viewport.toGlobal({ x, y });
    const { left, top } = canvas.view!.getBoundingClientRect();
    const init = {
      clientX: point.x + left,
      clientY: point.y + top,
      pointerId: 1,
      pointerType: 'mouse',
      buttons,
      bubbles: true,
    };
    // -1 is what pointer events give when no button has changed, as in a move.
    canvas.view!.dispatchEvent(new PointerEvent(type, { button: type === 'pointermove' ? -1 : 0, ...init }));
  };
  const interaction = canvas.app.interaction as unknown as { flushMove(): void };
  /** Script time from the pointer's event to the drawn frame. */
  const frame = (type: string, x: number, y: number) => {
    const start = performance.now();
    send(type, x, y);
    // Handles a waiting move now; otherwise its work could fall outside the measured time.
    interaction.flushMove();
    renderer.renderNow();
    return performance.now() - start;
  };
  return { canvas, renderer, frame, opened };
}
