import '@/canvas/model/factory';
import { loadPathKitOnPage } from '../../src/geometry/load-path-kit';
import { GuideLinePlugin } from '../../src/canvas/plugins/guide-line-plugin';
import { QCanvas } from '../../src/canvas/q-canvas/q-canvas';
import { provideCanvasTools } from '../../src/canvas/tool-set';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { CANVAS_TOOLS } from '@/canvas/tools';

// One of 5,000 elements dragged with smart guides on: script time from the pointer's event to the drawn frame.

const COUNT = 5000;
const FRAMES = 40;

const pause = () => new Promise(resolve => setTimeout(resolve));

Object.assign(window, {
  measure: async () => {
    await loadPathKitOnPage();
    provideCanvasTools(CANVAS_TOOLS);
    const renderer = await CanvasRenderer.create({ width: 1200, height: 800 });
    // Pixels would take longer than the script where there is no graphics card.
    renderer.gl.enable(renderer.gl.RASTERIZER_DISCARD);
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
    canvas.importDisplayJSON(
      Array.from({ length: COUNT }, (_, i) => ({
        ...{ id: `e${i}`, x: (i % 100) * 11.3, y: Math.floor(i / 100) * 15.7, width: 8, height: 6 },
        ...{ scale: { x: 1, y: 1 }, layerTag: '#00befe', layerColor: '#00befe', isFill: i % 50 === 0, zOrder: i },
        ...kinds[i % 2],
      })),
    );
    canvas.clearSelected();
    renderer.renderNow();
    const opened = performance.now() - begin;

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
      canvas.view!.dispatchEvent(new PointerEvent(type, { button: type === 'pointermove' ? -1 : 0, ...init }));
    };
    const interaction = canvas.app.interaction as unknown as { flushMove(): void };
    const frame = (type: string, x: number, y: number) => {
      const start = performance.now();
      send(type, x, y);
      interaction.flushMove();
      renderer.renderNow();
      return performance.now() - start;
    };

    const element = canvas.viewport.getInteractiveElements({ ids: ['e2550'] })[0];
    const [x, y] = [element.x + 4, element.y + 3];
    frame('pointermove', x, y);
    await pause();
    const down = frame('pointerdown', x, y);
    await pause();
    const times: number[] = [];
    for (let i = 0; i < FRAMES; i++) {
      times.push(frame('pointermove', x + i * 2.3, y + i * 1.1));
      await pause();
    }
    const moved = element.x;
    const up = frame('pointerup', x + 90, y + 40);
    const [first, ...rest] = times;
    rest.sort((one, other) => one - other);
    if (canvas.selected.length !== 1 || Math.abs(moved - x) < 50) throw new Error('Nothing was dragged.');
    return { opened, down, first, median: rest[rest.length >> 1], most: rest[rest.length - 1], up };
  },
});
