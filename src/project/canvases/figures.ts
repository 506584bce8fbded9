/*
 * Counts the points and path commands of elements, and shows live figures in a box over the page.
 * The box asks `shown` for the canvases at each tick, so it follows a change of canvas.
 */
import type { ElementQuery } from '@/canvas/q-canvas/display-layer';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { getGraphicsCurveSetting } from '@/geometry/curve-settings';

/**
 * An element without `countGraphicsPoints` adds no points, but its commands still count: a path of
 * M, L, L, Z adds { M: 1, L: 2, Z: 1 }. Without a canvas the result is zero and an empty object.
 */
export function countPoints(canvas: QCanvas | undefined, query?: ElementQuery) {
  const commandInfo: Record<string, number> = {};
  let totalPoints = 0;
  for (const element of canvas?.getViewportDisplayObjects(query) ?? []) {
    totalPoints += (element as { countGraphicsPoints?(): number }).countGraphicsPoints?.() ?? 0;
    element.toPathData().forEachCommand(({ type }) => (commandInfo[type] = (commandInfo[type] ?? 0) + 1));
  }
  return { totalPoints, commandInfo };
}

let timer: ReturnType<typeof setInterval> | undefined;

/** Shows figures of the canvas over the page, for developers. */
export function showFigures(shown: () => { canvas?: QCanvas; toolCanvas?: QCanvas }): void {
  const id = 'debug_inspector';
  let box = document.getElementById(id);
  if (!box) {
    box = document.createElement('div');
    box.id = id;
    Object.assign(box.style, { position: 'absolute', bottom: '70px', left: '100px', zIndex: '2' });
    document.body.prepend(box);
  }
  const line = box.appendChild(document.createElement('div'));
  // Keeps the line break between the two rows of text set below.
  line.style.whiteSpace = 'pre';
  timer ??= setInterval(() => {
    const { canvas, toolCanvas } = shown();
    // Not every browser has `performance.memory`; without it the figure is 0. Otherwise bytes
    // become mebibytes: 52428800 gives 50.
    const { memory } = performance as Performance & { memory?: { usedJSHeapSize: number } };
    const figures = {
      points: countPoints(canvas, 'selected').totalPoints,
      shapes: canvas?.getInteractiveElements().length ?? 0,
      selected: canvas?.selected.length ?? 0,
      memory: memory ? Math.round(memory.usedJSHeapSize / 2 ** 20) : 0,
    };
    const settings = {
      curve: JSON.stringify(getGraphicsCurveSetting()),
      toolCanvas: !!toolCanvas?.started,
      reduceMemory: localStorage.getItem('ReduceGraphicsGeometryMemory'),
    };
    const first = Object.entries(figures).map(([name, value]) => `${name}: ${value}; `);
    const second = Object.entries(settings).map(([name, value]) => ` ${name}: ${value}`);
    line.textContent = `${first.join('')}\n${second.join('')}`;
  }, 500);
}
