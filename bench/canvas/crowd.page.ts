/*
 * Compares hovering, clicking and dragging on two canvases with equally many elements in the same
 * grid. `window.measure` runs our canvas first and then fabric's, or gives null for fabric when it
 * gets an argument. Both sides hand their steps to `repeat`, which takes the median of the times
 * they report. Ours is driven by real pointer events, while fabric's methods are called directly.
 */
import { ActiveSelection, Canvas as FabricCanvas, Path as FabricPath } from 'fabric';
import { COUNT, openCrowdedCanvas, pause } from './crowded-canvas';
import { median } from './median';

// 5,000 elements under the hand, here and in fabric: script time of a hover, of a click that selects one, and of a step
// while all of them are dragged.

const FRAMES = 20;

/**
 * `step` gives its own time, so the pause that lets the browser breathe between steps isn't
 * counted.
 */
async function repeat(frames: number, step: (i: number) => number): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < frames; i++) {
    times.push(step(i));
    await pause();
  }
  return median(times);
}

async function ours() {
  const { canvas, frame } = await openCrowdedCanvas();
  // Column 20 + i and row 10 + i of the grid, a little inside the element: `at(0)` is (230, 158),
  // over number 1020. Each further step lies on another element, 101 numbers on.
  const at = (i: number) => [(20 + i) * 11.3 + 4, (10 + i) * 15.7 + 1] as const;
  frame('pointermove', ...at(-1));
  const pointAt = (i: number) => frame('pointermove', ...at(i));
  const clickAt = (i: number) => {
    frame('pointermove', ...at(i));
    // The move to the element comes first and isn't counted; only press and release are.
    const time = frame('pointerdown', ...at(i)) + frame('pointerup', ...at(i));
    if (canvas.selected.length !== 1) throw new Error('The click selected nothing.');
    return time;
  };
  const hover = await repeat(FRAMES, pointAt);
  const click = await repeat(FRAMES, clickAt);
  canvas.selectAll();
  await pause();
  const [x, y] = at(0);
  const [first] = canvas.selected;
  // Kept to prove at the end that the drag has really moved something.
  const before = first!.x;
  frame('pointermove', x, y);
  frame('pointerdown', x, y);
  // The first 10 units start the drag, so that the timed steps measure only its course.
  frame('pointermove', x + 10, y);
  const dragTo = (i: number) => frame('pointermove', x + 10 + i, y + i);
  const drag = await repeat(FRAMES, dragTo);
  frame('pointerup', x + 30, y + 20);
  if (canvas.selected.length !== COUNT || first!.x === before) throw new Error('Nothing was dragged.');
  canvas.destroy();
  return { hover, click, drag };
}

async function fabric() {
  const canvas = new FabricCanvas(document.body.appendChild(document.createElement('canvas')), {
    width: 1200,
    height: 800,
    renderOnAddRemove: false,
  });
  const paths = Array.from(
    { length: COUNT },
    (_, i) =>
      new FabricPath('M0 3C0 0 8 0 8 3C8 6 4 6 4 4C4 1 1 6 0 3Z', {
        left: (i % 100) * 11.3,
        top: Math.floor(i / 100) * 15.7,
        fill: '',
        stroke: '#28be44',
        objectCaching: false,
      }),
  );
  canvas.add(...paths);
  canvas.renderAll();
  const timed = (step: () => void) => {
    const start = performance.now();
    step();
    return performance.now() - start;
  };
  const event = (i: number) =>
    new MouseEvent('mousemove', { clientX: (20 + i) * 11.3 + 4, clientY: (10 + i) * 15.7 + 3 });
  // Only the search for the element under the mouse is timed here; nothing is drawn.
  const hover = await repeat(4, i => timed(() => canvas.findTarget(event(i))));
  const click = await repeat(4, i =>
    timed(() => {
      canvas.findTarget(event(i));
      canvas.setActiveObject(paths[i]!);
      canvas.renderAll();
    }),
  );
  // One selection holds all the paths, so a step moves the selection and draws its contents again.
  const all = new ActiveSelection(paths);
  canvas.setActiveObject(all);
  const drag = await repeat(4, i =>
    timed(() => {
      all.set({ left: i });
      all.setCoords();
      canvas.renderAll();
    }),
  );
  await canvas.dispose();
  return { hover, click, drag };
}

Object.assign(window, {
  measure: async (only?: string) => ({ ours: await ours(), fabric: only ? null : await fabric() }),
});
