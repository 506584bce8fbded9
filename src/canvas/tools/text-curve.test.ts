// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { TextElement } from '../model/text/text-element';
import { openCanvas } from './testing/open-canvas';
import { createTextCurveHandle } from './view/handle-buttons';
import type { TextCurveHandle } from './text-curve';

function openWithText(textCurveConfig = {}) {
  // Null switches off the check against the visible area. Unless a test sets it otherwise, only
  // the largest offset of 200 can pull the handle back.
  const opened = openCanvas({ textCurveConfig: { autoAdjustViewPadding: null, ...textCurveConfig } });
  const { canvas, drag, move, send } = opened;
  // Two screen pixels for each unit: distances on the screen are halved in the text.
  canvas.viewport.setZoom(2);
  canvas.importDisplayJSON([{ type: 'TEXT', id: 't', text: 'H', x: 150, y: 150, scale: { x: 1, y: 1 } }]);
  const [text] = canvas.viewport.getInteractiveElements() as unknown as TextElement[];
  canvas.selected = [text as never];
  const curve = canvas.textCurve as TextCurveHandle;
  const place = () => {
    const { tx, ty } = curve.handle.worldTransform;
    return canvas.viewport.toLocal({ x: tx, y: ty });
  };
  /** By a distance on the screen. */
  const dragBy = (dx: number, dy: number) => {
    // Half of the way first, with a detour of 3 units, so that even the smallest drag clearly
    // moves; only the last point decides the result. At zoom 2 the full way is half the screen
    // distance, the halfway point a quarter.
    const { x, y } = place();
    drag([x, y], [x + dx / 4, y + dy / 4 + 3], [x + dx / 2, y + dy / 2]);
  };
  const bend = () => [text.style.curveX, text.style.curveY].map(value => Math.round(value * 1e6) / 1e6);
  return { ...opened, move, send, text, curve, place, dragBy, bend };
}

describe('the handle that bends a text', () => {
  beforeEach(() => {
    // Only these clocks stand still; Vitest runs the returned function after each test.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame'] });
    return () => void vi.useRealTimers();
  });

  // The handle of a straight text is at 56, 0. A drag of 1.5 pixels ends 0.75 units off the line,
  // below the threshold of 2 pixels or 1 unit, and snaps to 0. Thirty pixels make 15 units.
  it.each([
    [
      [0, 1.5],
      [56, 0],
    ],
    [
      [0, 30],
      [56, 15],
    ],
    [
      [10, -30],
      [61, -15],
    ],
  ])('dragged by %j pixels, leaves the text at %j, in one step', ([dx, dy], expected) => {
    const { canvas, dragBy, bend, curve } = openWithText();
    const steps = canvas.operationStack.undoStack.length;
    dragBy(dx, dy);
    expect(bend()).toEqual(expected);
    expect(canvas.operationStack.undoStack.length - steps).toBe(1);
    expect(canvas.transformer.visible).toBe(true);
    expect(curve.handle.visible).toBe(true);
  });

  it('keeps as a step what was bent until something else is selected', () => {
    const { canvas, place, send, move, bend } = openWithText();
    // The given id is kept so that the text can be found by it, and the first text stays selected,
    // ready for the drag.
    canvas.importDisplayJSON([{ type: 'TEXT', id: 'other', text: 'H', x: 20, y: 20, scale: { x: 1, y: 1 } }], {
      createNewID: false,
      autoSelected: false,
    });
    // Counted after the import, which is a step of its own.
    const steps = canvas.operationStack.undoStack.length;
    const { x, y } = place();
    send('pointerdown', x, y);
    move(x, y + 10);
    move(x, y + 15);
    // Takes the selection away in the middle of the drag, at 15 units. The move to 30 that follows
    // must change neither text.
    canvas.selectSpecDisplays(['other']);
    move(x, y + 30);
    send('pointerup', x, y + 30);
    vi.advanceTimersByTime(20);
    expect(bend()).toEqual([56, 15]);
    const other = canvas.getElementById('other') as unknown as TextElement;
    expect(other.style.curveY).toBe(0);
    expect(canvas.operationStack.undoStack.length - steps).toBe(1);
  });

  it('makes no step of a press that moves nothing, and straightens by a double click', () => {
    const { canvas, dragBy, bend, curve, place, send } = openWithText({
      styleOpts: { shape: 'component', shapeAttrs: createTextCurveHandle() },
    });
    // Bent first, because a double click on a straight text changes nothing and makes no step.
    dragBy(0, 60);
    const steps = canvas.operationStack.undoStack.length;
    const { x, y } = place();
    send('pointerdown', x, y);
    expect(canvas.transformer.visible).toBe(false);
    send('pointerup', x, y);
    expect(canvas.transformer.visible).toBe(true);
    expect(canvas.operationStack.undoStack).toHaveLength(steps);
    // The click reaches the component inside the handle, which has to pass it on.
    curve.handle.children[0].emit('DOUBLE_CLICK');
    // Longer than the 16 milliseconds that a double click waits.
    vi.advanceTimersByTime(20);
    expect(bend()).toEqual([56, 0]);
    canvas.undo();
    // Asks the canvas for the text again, so the check also holds if undo puts a new element in
    // its place.
    expect((canvas.viewport.getInteractiveElements()[0] as unknown as TextElement).style.curveY).toBeCloseTo(30);
  });

  it('comes back within reach on the same arc', () => {
    const { dragBy, text, bend } = openWithText();
    // Ends 250 units from the line, beyond the limit of 200; the drag itself is not held back, the
    // return comes a frame later.
    dragBy(0, 500);
    expect(bend()).toEqual([56, 250]);
    const radius = text.curveInfo!.curveRadius;
    vi.advanceTimersByTime(20);
    expect(bend()[0]).toBe(56);
    expect(text.style.curveY).toBeLessThan(50);
    expect(text.curveInfo!.curveRadius).toBeCloseTo(radius!, 6);
  });

  it('slides into reach when its text is selected, and leaves the text as it is', () => {
    const { canvas, text, curve, place } = openWithText();
    // An offset of 300 is out of reach. The text is then selected anew, as the handle looks for
    // its text on a selection.
    text.parseJSON({ style: { curveX: 300, curveY: 100 } });
    const before = JSON.stringify(text.toJSON());
    canvas.clearSelected();
    canvas.selected = [text as never];
    const anchor = text.toGlobal(text.curveInfo!.curveAnchor!);
    const { x } = canvas.viewport.toLocal(anchor);
    // The handle stands at the offset of a straight text, although the text still says 300.
    expect(place().x - x).toBeCloseTo(56);
    expect(curve.handle.visible).toBe(true);
    expect(JSON.stringify(text.toJSON())).toBe(before);
  });

  it('serves one text that can be changed, and nothing else', () => {
    const { canvas, text, curve } = openWithText();
    expect(curve.handle.visible).toBe(true);
    canvas.clearSelected();
    expect(curve.handle.visible).toBe(false);
    text.enableTransform = false;
    canvas.selected = [text as never];
    expect(curve.handle.visible).toBe(false);
  });
});
