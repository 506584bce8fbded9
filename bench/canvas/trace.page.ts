import { Path as FabricPath } from 'fabric';
import '@/canvas/model/factory';
import { createDisplayByType } from '@/canvas/model/kinds';
import type { QGraphic } from '@/canvas/model/graphic';
import { GraphicsNode, SceneNode } from '@/canvas/scene';
import { CanvasRenderer } from '@/canvas/scene/pixi';

// A traced picture as one path of 300,000 points: how long the page is held by reading, filling, panning and dragging it.

/** Wobbly blobs with a hole each, as traces have them; `count` points in all, most of them on lines, some on curves. */
function tracedPath(count: number): string {
  const steps = 100;
  const contours = count / steps;
  let d = '';
  for (let k = 0; k < contours; k++) {
    const isHole = k % 2;
    const blob = k >> 1;
    const [cx, cy] = [(blob % 50) * 22 + 11, Math.floor(blob / 50) * 22 + 11];
    const point = (i: number) => {
      const angle = ((isHole ? -i : i) / steps) * Math.PI * 2;
      const radius = (isHole ? 4 : 9) + Math.sin(angle * 9 + k) + Math.sin(i * 7.3 + k) * 0.2;
      return `${(cx + Math.cos(angle) * radius).toFixed(3)} ${(cy + Math.sin(angle) * radius).toFixed(3)}`;
    };
    d += `M${point(0)}`;
    for (let i = 1; i < steps; i += 4) d += `L${point(i)}C${point(i + 1)} ${point(i + 2)} ${point(i + 3)}`;
    d += 'Z';
  }
  return d;
}

let answers = 0;
window.Worker = class extends Worker {
  constructor(...args: ConstructorParameters<typeof Worker>) {
    super(...args);
    this.addEventListener('message', () => answers++);
  }
};

const pause = () => new Promise(resolve => setTimeout(resolve));

Object.assign(window, {
  measure: async () => {
    const dPath = tracedPath(300_000);
    const record = {
      id: 'trace',
      type: 'PATH',
      x: 0,
      y: 0,
      scale: { x: 1, y: 1 },
      dPath,
      fillRule: 'evenodd',
      isFill: true,
      layerTag: '#00befe',
      layerColor: '#00befe',
    };
    const renderer = await CanvasRenderer.create({ width: 1200, height: 800 });
    renderer.gl.enable(renderer.gl.RASTERIZER_DISCARD);
    const stage = new SceneNode();
    const viewport = stage.addChild(new SceneNode());
    viewport.movesAsWhole = true;
    renderer.show(stage);
    renderer.renderNow();

    /** The longest stretch of script in some frames. */
    const longest = async (frames: number, change: (step: number) => void) => {
      let most = 0;
      for (let i = 0; i < frames; i++) {
        const begin = performance.now();
        change(i);
        renderer.renderNow();
        most = Math.max(most, performance.now() - begin);
        await pause();
      }
      return most;
    };

    // The first use of the graphics library takes its time, whatever is drawn.
    const first = viewport.addChild(createDisplayByType<QGraphic>('PATH', { ...record, dPath: tracedPath(3000) })!);
    await longest(2, () => {});
    first.destroy();
    await longest(2, () => {});
    answers = 0;

    /** The longest hold from now until a worker has answered, and what it has sent is taken over. */
    const longestUntilAnswer = async () => {
      let most = 0;
      for (const end = performance.now() + 30_000; !answers && performance.now() < end;)
        most = Math.max(most, await longest(1, () => {}));
      return Math.max(most, await longest(3, () => {}));
    };

    const begin = performance.now();
    const element = viewport.addChild(createDisplayByType<QGraphic>('PATH', record)!);
    const read = performance.now() - begin;
    const outline = await longest(1, () => {});
    const filled = await longestUntilAnswer();
    const pan = await longest(15, step => (viewport.x = step));
    const drag = await longest(15, step => (element.x = step));
    const recolour = await longest(3, step => element.parseJSON({ layerColor: `#0000${step}0` }));
    const wide = new GraphicsNode().lineStyle(0.3, 0x224466).drawShape(element.graphicsData[0].shape);
    answers = 0;
    viewport.addChild(wide);
    const stroked = await longestUntilAnswer();

    const peerBegin = performance.now();
    const peer = new FabricPath(dPath);
    const fabric = performance.now() - peerBegin;
    if (!peer.width) throw new Error('fabric has read nothing.');
    return { fabric, read, outline, filled, pan, drag, recolour, stroked };
  },
});
