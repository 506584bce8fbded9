// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import type { QCanvas } from '../q-canvas/q-canvas';
import { openCanvas } from './testing/open-canvas';

const RECTANGLE = { type: 'RECT', x: 50, y: 40, width: 100, height: 50, scale: { x: 1, y: 1 } };
/**
 * Four nodes, 100 by 50, so at (50, 40) it covers the same place as RECTANGLE.
 */
const SQUARE = 'M0 0L100 0L100 50L0 50Z';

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
    // The press at (100, 60) lies inside the rectangle and so selects it as well; from there to
    // (120, 80) the shift is (20, 20).
    drag([100, 60], [110, 65], [120, 80]);
    expect(canvas.selected).toEqual([rectangle]);
    expect(place()).toEqual([70, 60, 100, 50]);
    // The first undo takes back the move and the second one the drawing, so neither was merged
    // with the other.
    canvas.undo();
    expect(place()).toEqual([50, 40, 100, 50]);
    canvas.undo();
    expect(canvas.viewport.getInteractiveElements()).toEqual([]);
  });

  // The numbers are the steps expected afterwards: the ended drag makes one, and deleting adds its
  // own.
  it.each<[string, (canvas: QCanvas) => void, number]>([
    ['Escape', canvas => canvas.onEsc(), 1],
    ['another tool', canvas => canvas.updateEditMode('RECT'), 1],
    ['selecting all', canvas => canvas.selectAll(), 1],
    ['deleting', canvas => canvas.removeSelected(), 2],
  ])('ends a drag at %s, as a step of its own', (_name, interrupt, steps) => {
    const { canvas, send, move } = openCanvas();
    // Loading isn't recorded, so the undo stack holds just what the drag and the interruption add.
    canvas.importDisplayJSON(
      [
        { ...RECTANGLE, id: 'a' },
        { ...RECTANGLE, id: 'b', x: 200 },
      ],
      { needRecord: false, autoSelected: false },
    );
    canvas.updateInitLog();
    const places = () => canvas.getMultiDisplayJSON(['a', 'b']).map(({ x }) => Math.round(x!));
    move(60, 60);
    send('pointerdown', 60, 60);
    move(70, 60);
    move(80, 60);
    interrupt(canvas);
    // This move and the release follow the interruption and must not count: the shift stays at 80
    // - 60 = 20.
    move(120, 60);
    send('pointerup', 120, 60);
    expect(canvas.operationStack.undoStack).toHaveLength(steps);
    // Undoing everything and redoing once singles out the first step, which must be the drag by
    // itself, even when a removal followed it.
    while (canvas.canUndo) canvas.undo();
    expect(places()).toEqual([50, 200]);
    canvas.redo();
    expect(places()).toEqual([70, 200]);
  });

  // The points are the inside of the rectangle, its lower right corner, where it is scaled, and
  // empty ground, where a new one is drawn.
  it.each([
    ['moved', [100, 60], 'SELECT'],
    ['scaled', [150, 90], 'SELECT'],
    ['drawn', [200, 150], 'RECT'],
  ] as const)('gives up what is being %s at the key Escape, without a step', (_what, [x, y], tool) => {
    const { canvas, send, move } = openCanvas();
    canvas.importDisplayJSON([{ ...RECTANGLE, id: 'a', radius: 5 }]);
    canvas.updateInitLog();
    const steps = canvas.operationStack.undoStack.length;
    canvas.updateEditMode(tool);
    const state = () => canvas.getMultiDisplayJSON('all');
    const before = state();
    const selected = canvas.selected.length;
    move(x, y);
    send('pointerdown', x, y);
    move(x + 20, y + 10);
    move(x + 30, y + 35);
    // The key at the window gives the drag up, unlike the call of onEsc in the test above, which
    // keeps the movement as a step.
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    move(x + 50, y + 50);
    send('pointerup', x + 50, y + 50);
    // Comparing the state of all elements also catches a rectangle left half drawn or a radius
    // altered by scaling.
    expect(state()).toEqual(before);
    expect([canvas.operationStack.undoStack.length, canvas.selected.length]).toEqual([steps, selected]);
  });

  it('keeps what is dragged under the pointer when the canvas gets another place on the page', () => {
    const { canvas, send, move } = openCanvas();
    const [rectangle] = canvas.addDisplayToContainerByJSON([RECTANGLE]);
    const { x, y } = rectangle;
    send('pointerdown', 100, 60);
    // A panel for the new selection opens above the canvas; the drawing stays where it is on the page.
    const top = 80;
    vi.spyOn(canvas.view!, 'getBoundingClientRect').mockReturnValue({ left: 0, top } as DOMRect);
    // The view moves up by as much as the canvas went down, which is what keeps the drawing in
    // place on the page.
    canvas.viewport.y -= top;
    // Page pixels become units of the drawing, in which the moves below are given.
    const lower = top / canvas.viewport.scaled;
    move(130, 60 + lower);
    send('pointerup', 130, 60 + lower);
    // Rounding can leave -0, which toEqual tells apart from 0; adding 0 removes the sign.
    expect([rectangle.x - x, rectangle.y - y].map(way => Math.round(way) + 0)).toEqual([30, 0]);
  });

  it.each(['pointercancel', 'keydown'])('ends a drag at a %s, as a step that undo takes back alone', ending => {
    const { canvas, send, move } = openCanvas();
    const [rectangle] = canvas.addDisplayToContainerByJSON([RECTANGLE]);
    canvas.updateInitLog();
    const { x, y } = rectangle;
    const touch = { pointerType: 'touch' };
    send('pointerdown', 100, 60, touch);
    for (const way of [10, 30]) {
      send('pointermove', 100 + way, 60, touch);
      move(100 + way, 60);
    }
    if (ending === 'keydown') {
      // Shift by itself doesn't end the drag, so there is no step yet; the letter after it does.
      window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift' }));
      expect(canvas.operationStack.undoStack).toHaveLength(0);
      window.dispatchEvent(new KeyboardEvent('keydown', { key: 'z' }));
    } else send(ending, 130, 60, touch);
    expect([rectangle.x - x, canvas.operationStack.undoStack.length]).toEqual([30, 1]);
    // The drag is over by now, so a release 100 to the right of the press must leave no mark.
    send('pointerup', 200, 60, touch);
    canvas.undo();
    expect([rectangle.x, rectangle.y]).toEqual([x, y].map(value => expect.closeTo(value, 6)));
    expect(canvas.operationStack.undoStack).toHaveLength(0);
  });

  it('lets go where the mouse was last held when its release was lost', () => {
    const { canvas, send, move } = openCanvas();
    const [rectangle] = canvas.addDisplayToContainerByJSON([RECTANGLE]);
    const { x } = rectangle;
    send('pointerdown', 100, 60);
    move(120, 60);
    move(130, 60);
    // No button is held in this event, so the release went unseen. The rectangle stays at 130 -
    // 100 = 30 and doesn't jump to the 150 of this point.
    send('pointermove', 250, 60, { buttons: 0 });
    move(260, 60);
    expect(rectangle.x - x).toBeCloseTo(30, 6);
    expect(canvas.operationStack.undoStack).toHaveLength(1);
  });

  it('keeps a line straight that was drawn with Shift, also when its release was lost', () => {
    const { canvas, send } = openCanvas();
    canvas.updateEditMode('LINE');
    const shift = { shiftKey: true };
    send('pointerdown', 100, 60, shift);
    send('pointermove', 150, 65, { ...shift, buttons: 1 });
    // This event has neither button nor Shift. The line keeps the last held point, 150 - 100 = 50
    // wide, and stays level although that point lay 5 lower.
    send('pointermove', 250, 90, { buttons: 0 });
    const [line] = canvas.getInteractiveElements();
    expect([line.type, line.width, line.getBounds().height < 1]).toEqual(['LINE', 50, true]);
  });

  it('begins no text when a key ends a press of the middle mouse button', () => {
    const { canvas, send } = openCanvas();
    canvas.updateEditMode('TEXT');
    // Button 1 is the middle one, and 4 is its bit in the set of held buttons.
    send('pointerdown', 100, 60, { button: 1, buttons: 4 });
    send('pointermove', 120, 60, { buttons: 4 });
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'z' }));
    expect([canvas.editMode, canvas.subEditMode]).toEqual(['TEXT', undefined]);
  });

  it('makes no step of a drag or a nudge that locked elements don’t follow', () => {
    const { canvas, drag } = openCanvas();
    const elements = canvas.addDisplayToContainerByJSON([{ ...RECTANGLE, enableTransform: false }]);
    canvas.selected = elements;
    drag([100, 60], [120, 70], [130, 80]);
    canvas.translateSelected({ x: 1, y: 0 });
    expect(canvas.selected).toEqual(elements);
    // A step here would be one whose undo changes nothing.
    expect(canvas.operationStack.undoStack).toHaveLength(0);
  });

  it.each<[string, [number, number], string?]>([
    ['the middle of an edge', [100, 40]],
    ['a corner', [50, 40]],
    ['the inside', [80, 60]],
    ['a line, whose frame has no inside,', [100, 40], 'M0 0L100 0'],
  ])('opens a path with a double click on %s, which adds no node', (_where, [x, y], dPath = SQUARE) => {
    const { canvas, send } = openCanvas({ vectorEditorConfig: { enable: true } });
    const record = { id: 'a', type: 'PATH', dPath, x: 50, y: 40, isFill: true };
    canvas.importDisplayJSON([record]);
    canvas.updateSelectedByIds(['a']);
    // The fake clock sets the clicks 100 ms apart, however slow the machine is. The real one
    // returns before the checks, so a failing check doesn't leave a fake clock to later tests.
    vi.useFakeTimers();
    for (let i = 0; i < 2; i++) {
      vi.advanceTimersByTime(100);
      send('pointerdown', x, y);
      send('pointerup', x, y);
    }
    vi.useRealTimers();
    expect(canvas.subEditMode).toBe('VECTOR_EDITOR');
    // The same number of nodes as in the source path shows that the clicks which opened the editor
    // weren't also taken as clicks that add a node.
    expect(canvas.modeManager.curSubEditMode!.curPlugin.path.nodeCount).toBe(dPath === SQUARE ? 4 : 2);
  });

  it('centres the labels of a test grid on its columns, whatever their letters', () => {
    const { canvas } = openCanvas();
    canvas.selected = canvas.addDisplayToContainerByJSON([{ type: 'RECT', x: 100, y: 100, width: 30, height: 30 }]);
    const label = { fontSizeScale: 0.2, subTitleScale: 0.2, coordinateSpace: 2, coordinateLabelSpace: 2 };
    // Both labels have four letters but very different widths, so centring by the number of
    // letters would miss.
    const axis = { direction: 0, title: 'Speed', label: ['iiii', 'WWWW'] };
    canvas.batchCreateOnTemp('createLinerArrays', {
      colNum: 2,
      colSpace: 10,
      rowNum: 2,
      rowSpace: 10,
      title: 'Test',
      xCoordinate: axis,
      yCoordinate: axis,
      label: { ...label, minFontSize: 4, minSubTitleSize: 4 },
    });
    // The first four are the cells of the 2 by 2 grid, the next two the labels of its columns. The
    // columns start at 100 and 100 + 30 + 10 = 140, so their middles are 115 and 155.
    const middles = canvas.batchCreate.temp.slice(4, 6).map(text => {
      const { x, width } = canvas.viewport.getGroupBounds([text], true);
      return x + width / 2;
    });
    expect(middles).toEqual([115, 155].map(value => expect.closeTo(value, 1)));
  });

  it('shows the cursor of a tool that a key has chosen before the mouse moves', () => {
    const { canvas, move } = openCanvas();
    move(200, 100);
    canvas.updateEditMode('RECT');
    // After the change of tool this is the sole event, so the cursor has to be renewed without a
    // mouse move.
    window.dispatchEvent(new KeyboardEvent('keyup', { key: 'r' }));
    expect(canvas.view!.style.cursor).toBe('crosshair');
  });

  it.each(['SELECT', 'RECT', 'TEXT', 'PEN'])('only moves the view when two fingers pinch with the tool %s', tool => {
    const { canvas, send } = openCanvas();
    const [rectangle] = canvas.addDisplayToContainerByJSON([RECTANGLE]);
    const { x, y } = rectangle;
    canvas.updateEditMode(tool);
    const steps = canvas.operationStack.undoStack.length;
    const zoom = canvas.viewport.scaled;
    const [one, two] = [1, 2].map(pointerId => ({ pointerId, pointerType: 'touch' }));
    // The first finger lands on the rectangle, where one pointer alone could begin a drag or a
    // drawing; nothing of that may remain once the second finger arrives.
    send('pointerdown', 80, 60, one);
    send('pointerdown', 120, 60, two);
    // The fingers go from 40 to 80 apart, which should about double the zoom; the check for 1.5
    // leaves some room.
    send('pointermove', 160, 60, two);
    send('pointerup', 160, 60, two);
    send('pointerup', 80, 60, one);
    expect(canvas.viewport.scaled).toBeGreaterThan(zoom * 1.5);
    expect([rectangle.x, rectangle.y]).toEqual([x, y]);
    expect([canvas.viewport.getInteractiveElements().length, canvas.editMode]).toEqual([1, tool]);
    expect(canvas.operationStack.undoStack).toHaveLength(steps);
    if (tool === 'PEN') expect(canvas.modeManager.curSubEditMode!.curPlugin.path.isEmpty).toBe(true);
  });
});
