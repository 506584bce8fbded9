/*
 * Drags one element of the crowded canvas and reports press, first move, later moves and release
 * separately. `frame` must see them in this order, since it remembers the held button.
 */
import { openCrowdedCanvas, pause } from './crowded-canvas';
import { median } from './median';

// One of 5,000 elements dragged with smart guides on: script time from the pointer's event to the drawn frame.

const FRAMES = 40;

Object.assign(window, {
  measure: async () => {
    const { canvas, frame, opened } = await openCrowdedCanvas();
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
    // `x` lies 4 right of the element's start, so a drag of about 90 passes the limit of 50
    // easily, even if a guide pulls at it.
    if (canvas.selected.length !== 1 || Math.abs(moved - x) < 50) throw new Error('Nothing was dragged.');
    return { opened, down, first, median: median(rest), most: Math.max(...rest), up };
  },
});
