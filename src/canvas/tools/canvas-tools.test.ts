// @vitest-environment happy-dom
import { describe, expect, it } from 'vitest';
import { openCanvas } from './testing/open-canvas';

describe('a canvas with its tools', () => {
  it('draws a rectangle, moves it and takes both back', () => {
    const { canvas, drag } = openCanvas();
    canvas.updateEditMode('RECT');
    drag([50, 40], [90, 70], [150, 90]);
    const [rectangle] = canvas.viewport.getInteractiveElements();
    const place = () => {
      const { x, y, width, height } = rectangle.toJSON(canvas.viewport);
      return [x, y, width, height].map(value => Math.round(value! * 1e6) / 1e6);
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
