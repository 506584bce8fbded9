// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CANVAS_EVENT } from '../../../enums';
import type { TextElement } from '../../../model/text/text-element';
import { TextGlyphs } from '../../../model/text/text-glyphs';
import { openCanvas } from '../../testing/open-canvas';
import type { TextEditPlugin } from './text-edit-plugin';

/**
 * The original is kept by hand, because restoring mocks doesn't undo the plain assignments made
 * below and in single tests.
 */
const preload = TextGlyphs.preloadFontAndGlyphs;
beforeEach(() => {
  // Recording, focus and the restored caret all hang on timers, which the tests move forward
  // themselves.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Loads settle at once unless a test replaces this, so typed text appears as soon as pending
  // promises have run.
  TextGlyphs.preloadFontAndGlyphs = async () => {};
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  TextGlyphs.preloadFontAndGlyphs = preload;
  // Removes a text area left over from an open edit, which the next test's query would otherwise
  // find.
  document.body.replaceChildren();
});

/**
 * The helpers are functions, not values, because plugin, area and elements come and go with each
 * edit.
 */
function open() {
  const page = openCanvas();
  const { canvas } = page;
  const steps = () => canvas.operationStack.undoStack.map(({ cmd }) => cmd);
  const texts = () => canvas.viewport.getInteractiveElements() as unknown as TextElement[];
  const plugin = () => canvas.modeManager.curSubEditMode?.curPlugin as TextEditPlugin;
  const caret = () => [plugin().selectionStart, plugin().selectionEnd, plugin().selectionDirection];
  const area = () => document.querySelector<HTMLTextAreaElement>('textarea.text-edit')!;
  /** As a keyboard types: the selection gives way. */
  const type = async (text: string, wait = 0) => {
    const { value, selectionStart, selectionEnd } = area();
    area().value = value.slice(0, selectionStart) + text + value.slice(selectionEnd);
    area().setSelectionRange(selectionStart + text.length, selectionStart + text.length);
    area().dispatchEvent(new Event('input'));
    // Even a wait of 0 lets pending promises run, so the glyph load settles and the text reaches
    // the element.
    await vi.advanceTimersByTimeAsync(wait);
  };
  const create = async () => {
    canvas.updateEditMode('TEXT');
    // Press and release on the same point amount to a click. The 50 ms after it cover the second
    // request for the focus, one frame later.
    page.drag([100, 80], [100, 80]);
    await vi.advanceTimersByTimeAsync(50);
  };
  /** A place in a character of the text, in the viewport's units; 0 is its left edge. */
  const placeOf = (index: number, share: number): [number, number] => {
    // The share runs along the upper edge and the height is the middle, so 0.2 lies near the left
    // edge of a character and 0.8 near the right.
    const [topLeft, topRight, bottomRight] = plugin().getCharPoly(index)!;
    return [topLeft.x + (topRight.x - topLeft.x) * share, (topLeft.y + bottomRight.y) / 2];
  };
  return { ...page, steps, texts, plugin, caret, area, type, create, placeOf };
}

it('makes a text where the tool is released and lets the first letter replace its content', async () => {
  const { canvas, steps, texts, caret, type, create, area } = open();
  await create();
  const [text] = texts();
  expect(text.text).toBe('HELLO');
  const { minX, minY } = text.metrics!.bbox;
  const corner = text.localTransform.apply({ x: minX, y: minY });
  // Checks the drawn corner, not the origin: #createText moves the text until that corner lies on
  // the point.
  expect([corner.x, corner.y]).toEqual([expect.closeTo(100, 6), expect.closeTo(80, 6)]);
  expect(caret()).toEqual([0, 5, 'none']);
  expect([canvas.transformer.visible, document.activeElement === area()]).toEqual([false, true]);
  expect(canvas.operationStack.top!.data!.selection).toEqual([0, 5]);

  await type('x');
  expect([text.text, ...caret().slice(0, 2)]).toEqual(['x', 1, 1]);
  // The delay for typing hasn't passed yet, so only the start of the edit is on the stack.
  expect(steps()).toEqual(['StartTextEdit']);
});

it('makes one step of what is typed without a pause, and undoes it with the caret', async () => {
  const { canvas, steps, texts, caret, type, create } = open();
  await create();
  // The gaps of 200 ms are shorter than the recording delay, so the three letters share a step.
  // The pauses of 600 ms below are longer and close it.
  for (const letter of 'abc') await type(letter, 200);
  await type('', 600);
  await type('d', 600);
  expect(steps()).toEqual(['StartTextEdit', 'InputText', 'InputText']);
  canvas.undo();
  // The caret is restored in a timer after the undo, which needs this one tick.
  await vi.advanceTimersByTimeAsync(1);
  expect([texts()[0].text, ...caret().slice(0, 2)]).toEqual(['abc', 3, 3]);
  canvas.redo();
  await vi.advanceTimersByTimeAsync(1);
  expect([texts()[0].text, ...caret().slice(0, 2)]).toEqual(['abcd', 4, 4]);
});

it('goes on where the cursor is after what was typed has been stored', async () => {
  const { canvas, steps, texts, caret, type, create, area } = open();
  await create();
  await type('Sommmer');
  // Only the area knows of this move. The next letter has to go in at 4, giving 'Somm-mer' with
  // the caret at 5.
  area().setSelectionRange(4, 4);
  canvas.modeManager.curSubEditMode!.storeChanges!();
  expect(steps()).toEqual(['StartTextEdit', 'InputText']);
  expect([texts()[0].text, document.activeElement === area()]).toEqual(['Sommmer', true]);
  await type('-', 600);
  expect([texts()[0].text, ...caret().slice(0, 2)]).toEqual(['Somm-mer', 5, 5]);
});

it('keeps letters whose glyphs come after the edit has ended, in the order they were typed', async () => {
  const { canvas, texts, type, create, steps } = open();
  await create();
  const [text] = texts();
  const loads: (() => void)[] = [];
  // Collects the loads so that the test decides in which order they finish.
  TextGlyphs.preloadFontAndGlyphs = () => new Promise(resolve => loads.push(resolve));
  await type('a');
  await type('b');
  // The load for 'ab' finishes before the one for 'a'. The older one must not bring back the
  // shorter text.
  loads[1]();
  await vi.advanceTimersByTimeAsync(1);
  loads[0]();
  await vi.advanceTimersByTimeAsync(1);
  expect(text.text).toBe('ab');
  await type('c');
  // The load for 'abc' is still open here. Ending the edit applies the text without waiting and
  // puts all three letters into one step.
  canvas.updateSubEditMode(null, {});
  expect([text.text, text.isEditing]).toEqual(['abc', false]);
  expect(steps()).toEqual(['StartTextEdit', 'InputText', 'EndTextEdit']);
});

it('gives a text its frame when the font comes after the edit has ended', async () => {
  const { canvas, type, create } = open();
  await create();
  let load!: () => void;
  TextGlyphs.preloadFontAndGlyphs = () => new Promise(resolve => (load = resolve));
  const { measureText } = TextGlyphs;
  // Without glyph data the text has no extent, which gives the width of 0 expected below.
  vi.spyOn(TextGlyphs, 'measureText').mockImplementation(() => ({ ...measureText({} as never), glyphData: {} }));
  await type('H');
  canvas.updateSubEditMode(null, {});
  expect(canvas.transformer.groupJSON).toMatchObject({ width: 0 });

  // Real measures have to be back before the load settles, since the late drawing measures again.
  vi.mocked(TextGlyphs.measureText).mockImplementation(measureText);
  const changed = vi.fn();
  canvas.on(CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED, ({ getData }) => changed(getData()));
  load();
  await vi.advanceTimersByTimeAsync(1);
  expect(canvas.transformer.groupJSON.width).toBeGreaterThan(1);
  expect(changed).toHaveBeenLastCalledWith(expect.objectContaining({ selectedLength: 1 }));
});

it('undoes to where a text lies, also when its font came after the next step', async () => {
  const { canvas, texts, type, create } = open();
  await create();
  let load!: () => void;
  TextGlyphs.preloadFontAndGlyphs = () => new Promise(resolve => (load = resolve));
  const { measureText } = TextGlyphs;
  vi.spyOn(TextGlyphs, 'measureText').mockImplementation(() => ({ ...measureText({} as never), glyphData: {} }));
  await type('OOO');
  canvas.updateSubEditMode(null, {});
  // A second step is made while the text still has no size. The late drawing then moves the text,
  // and undo must take back only the 10 units, not that shift.
  canvas.translateSelected({ x: 10, y: 0 });
  vi.mocked(TextGlyphs.measureText).mockImplementation(measureText);
  load();
  await vi.advanceTimersByTimeAsync(1);
  const { x } = texts()[0];
  canvas.undo();
  expect(texts()[0].x).toBeCloseTo(x - 10, 6);
});

it('draws a letter anew when its font comes after the edit has ended', async () => {
  const { canvas, texts, type, create } = open();
  await create();
  const { measureText } = TextGlyphs;
  const glyphs = measureText({} as never);
  // The same character is drawn first with the shape of O and then with that of E. The smaller
  // width shows that the glyph was really made anew, though the text is the same.
  const as = (letter: string) => ({ ...glyphs, glyphData: { 花: glyphs.glyphData[letter] } });
  vi.spyOn(TextGlyphs, 'measureText').mockReturnValue(as('O'));
  let load!: () => void;
  TextGlyphs.preloadFontAndGlyphs = () => new Promise(resolve => (load = resolve));
  await type('花');
  canvas.updateSubEditMode(null, {});
  const [text] = texts();
  const width = () => text.glyphNodes[0].getLocalBounds().width;
  const before = width();
  vi.mocked(TextGlyphs.measureText).mockReturnValue(as('E'));
  load();
  await vi.advanceTimersByTimeAsync(1);
  expect(width()).toBeLessThan(before - 1);
});

it('lets a key move the caret right after a letter', async () => {
  const { type, create, area, caret } = open();
  await create();
  // Not awaited on purpose: the caret moves while the letters are still pending, and showing them
  // must not put it back behind them.
  const typed = type('LO');
  area().setSelectionRange(0, 0);
  await typed;
  await vi.advanceTimersByTimeAsync(50);
  expect([area().selectionStart, ...caret().slice(0, 2)]).toEqual([0, 0, 0]);
});

it('places the caret by pointer, with Shift and by dragging', async () => {
  const { drag, send, caret, create, placeOf, plugin } = open();
  await create();
  plugin().setSelection(1, 3);
  // 4 is three away from the start and one from the end, so the end moves and 1 to 4 is selected.
  send('pointerdown', ...placeOf(4, 0.2), { shiftKey: true });
  send('pointerup', ...placeOf(4, 0.2));
  expect(caret()).toEqual([1, 4, 'none']);
  plugin().setSelection(1, 3);
  // 2 is equally far from 1 and 3. A tie moves the start, which gives 2 to 3.
  send('pointerdown', ...placeOf(2, 0.2), { shiftKey: true });
  send('pointerup', ...placeOf(2, 0.2));
  expect(caret()).toEqual([2, 3, 'none']);
  // The press puts the caret at 4, the first move only fixes that as the anchor, and the second
  // selects back to 1.
  drag(placeOf(4, 0.2), placeOf(3, 0.5), placeOf(1, 0.2));
  expect(caret()).toEqual([1, 4, 'backward']);
  // At 0.8 the right edge is nearer, so the caret goes behind the character, to 5.
  send('pointerdown', ...placeOf(4, 0.8));
  send('pointerup', ...placeOf(4, 0.8));
  expect(caret().slice(0, 2)).toEqual([5, 5]);
});

it('places the caret among letters that are more in capitals than were typed', async () => {
  const { send, caret, create, texts, type, area, plugin } = open();
  const { measureText } = TextGlyphs;
  const glyphs = measureText({} as never);
  const glyphData = { ...glyphs.glyphData, S: glyphs.glyphData.O };
  vi.spyOn(TextGlyphs, 'measureText').mockReturnValue({ ...glyphs, glyphData });
  await create();
  const [text] = texts();
  text.parseJSON({ style: { isUppercase: true } });
  // In capitals ß becomes SS, so five typed letters are drawn as six. Positions must still count
  // the typed ones, which is why a press at the far end gives 5.
  await type('heißo', 1);
  const press = (share: number) => {
    const { x, y, width, height } = text.metrics!;
    const place = text.localTransform.apply({ x: x + share * width, y: y + height / 2 });
    send('pointerdown', place.x, place.y);
    send('pointerup', place.x, place.y);
    return caret().slice(0, 2);
  };
  expect([press(0.99), press(0.01)]).toEqual([
    [5, 5],
    [0, 0],
  ]);
  // The caret behind the last letter belongs at the full advance width of the drawn capitals.
  const right = text.localTransform.apply({ x: text.metrics!.advWidth, y: 0 }).x;
  expect(plugin().getCursorCharPoly(5)![0].x).toBeCloseTo(right, 3);
  expect(area().value).toBe('heißo');
});

it('is moved by its frame, which ends the edit', async () => {
  const { canvas, texts, plugin, create, drag } = open();
  await create();
  const [text] = texts();
  const { x, y } = text;
  const { minX, maxY } = text.metrics!.bbox;
  const corner = text.localTransform.apply({ x: minX, y: maxY });
  // On the corner, too, where the frame of a selection has a handle.
  drag([corner.x - 1, corner.y + 1], [corner.x + 29, corner.y + 11]);
  await vi.advanceTimersByTimeAsync(50);
  // The drag runs from -1 to 29 across and from 1 to 11 down, a move of 30 and 10.
  expect([text.x - x, text.y - y]).toEqual([expect.closeTo(30, 3), expect.closeTo(10, 3)]);
  expect([canvas.subEditMode, plugin(), text.text]).toEqual([undefined, undefined, 'HELLO']);
});

it('selects all with a double click', async () => {
  const { send, caret, create, placeOf } = open();
  await create();
  for (let i = 0; i < 2; i++) {
    // Time passes before each press, as the pointer ignores one that isn't later than the opening
    // of the edit.
    await vi.advanceTimersByTimeAsync(100);
    send('pointerdown', ...placeOf(2, 0.2));
    send('pointerup', ...placeOf(2, 0.2));
  }
  // The second press alone would put the caret at 2; it has to leave the selection of the gesture
  // alone.
  expect(caret()).toEqual([0, 5, 'none']);
});

// Positions out of range go to the outer end of their side, so a single 7 selects the whole text.
// Reversed positions are put in order and keep their direction.
it.each([
  [
    [-3, 99],
    [0, 5, 'none'],
  ],
  [[7], [0, 5, 'none']],
  [
    [4, 1, 'backward'],
    [1, 4, 'backward'],
  ],
])('selects %j as %j', async (given, expected) => {
  const { plugin, caret, create } = open();
  await create();
  plugin().setSelection(...(given as [number]));
  expect(caret()).toEqual(expected);
});

it('shows the caret also where keys stop between the parts of a sign', async () => {
  const { plugin, create, type } = open();
  await create();
  await type('Hශ්\u200dරී', 1);
  plugin().setSelection(4);
  // Position 4 lies inside the sign that begins at 1, so both have the same caret shape.
  expect(plugin().getCursorCharPoly(4)).toEqual(plugin().getCursorCharPoly(1));
  expect(plugin().display!.caret.visible).toBe(true);
});

it('cuts, pastes and deletes', async () => {
  const { canvas, texts, plugin, create, caret } = open();
  await create();
  const mode = canvas.modeManager.curSubEditMode!;
  plugin().setSelection(1, 3);
  // The second cut finds only a caret and gives undefined, not an empty string.
  expect([mode.onCopy(), mode.onCut(), mode.onCut()]).toEqual(['EL', 'EL', undefined]);
  mode.onPaste('a\r\nb');
  await vi.advanceTimersByTimeAsync(1);
  // The line break of two units is pasted as one, so three units go in at 1 and the caret stands
  // at 4.
  expect([texts()[0].text, ...caret().slice(0, 2)]).toEqual(['Ha\nbLO', 4, 4]);
  // Cells of a table, lines of a slide and of a page layout.
  plugin().setAllSelection();
  mode.onPaste('Ann\tMay\vBob\u2028Joe');
  await vi.advanceTimersByTimeAsync(1);
  expect(texts()[0].text).toBe('Ann May\nBob\nJoe');
  plugin().setAllSelection();
  mode.removeSelected();
  await vi.advanceTimersByTimeAsync(1);
  expect(texts()[0].text).toBe('');
});

it('removes a text that is left blank and brings it back with the edit', async () => {
  const { canvas, texts, type, create, steps, area } = open();
  await create();
  const { id } = texts()[0];
  // Typing nothing over the selected content empties the text, and the pause turns that into a
  // step.
  await type('', 600);
  // An Escape pressed while composing belongs to the composition, so its release must leave the
  // edit open.
  area().dispatchEvent(new KeyboardEvent('keydown', { code: 'Escape', isComposing: true }));
  area().dispatchEvent(new KeyboardEvent('keyup', { code: 'Escape' }));
  await vi.advanceTimersByTimeAsync(1);
  expect(canvas.subEditMode).toBe('TEXT_EDIT');
  area().dispatchEvent(new KeyboardEvent('keydown', { code: 'Escape' }));
  area().dispatchEvent(new KeyboardEvent('keyup', { code: 'Escape' }));
  await vi.advanceTimersByTimeAsync(1);
  expect([canvas.subEditMode, texts(), area()]).toEqual([undefined, [], null]);
  expect(steps()).toEqual(['StartTextEdit', 'InputText', 'EndTextEdit']);

  // Undoing the end of the edit has to make the removed text again, blank and under its old id,
  // for earlier steps to find it.
  canvas.undo();
  await vi.advanceTimersByTimeAsync(50);
  expect([canvas.subEditMode, texts()[0].id, texts()[0].text]).toEqual(['TEXT_EDIT', id, '']);
});

it('ends at the release of an Escape that was pressed outside the text area', async () => {
  const { canvas, create, plugin, area } = open();
  await create();
  // Stands in for a key press that the area never received; the release alone then ends the edit.
  plugin()._willEndByEscapeKey = true;
  area().dispatchEvent(new KeyboardEvent('keyup', { code: 'Escape' }));
  await vi.advanceTimersByTimeAsync(1);
  expect(canvas.subEditMode).toBeUndefined();
});

it('takes no key that follows an Escape or a press elsewhere, however quickly', async () => {
  const { canvas, create, send, area } = open();
  await create();
  for (const type of ['keydown', 'keyup'])
    area().dispatchEvent(new KeyboardEvent(type, { code: 'Escape', bubbles: true }));
  // No timer has run since the keys, so the edit must have ended within the events themselves. A
  // quick next key then finds no area to type into.
  expect([canvas.subEditMode, area()]).toEqual([undefined, null]);
  await vi.advanceTimersByTimeAsync(50);
  await create();
  send('pointerdown', 5, 5);
  expect([canvas.subEditMode, area()]).toEqual([undefined, null]);
});

it('ends at a press on the empty canvas and selects the text, or what lies under the press', async () => {
  const { canvas, texts, send, create } = open();
  await create();
  const [text] = texts();
  send('pointerdown', 5, 5);
  send('pointerup', 5, 5);
  await vi.advanceTimersByTimeAsync(1);
  // Nothing lies under the press, so the text that was just edited is selected, with its frame
  // showing again.
  expect([canvas.subEditMode, canvas.transformer.visible, canvas.selected]).toEqual([undefined, true, [text]]);
});

it('follows the undo of an edit into and out of the text', async () => {
  const { canvas, texts, type, create, caret } = open();
  await create();
  const made = [expect.closeTo(texts()[0].x, 6), expect.closeTo(texts()[0].y, 6)];
  await type('LO', 600);
  const { x, y } = texts()[0];
  canvas.updateSubEditMode(null, {});
  // The three undos go back into the edit, then to the text before the typing, then out of the
  // edit, which also removes the text it had created.
  canvas.undo();
  await vi.advanceTimersByTimeAsync(50);
  expect([canvas.subEditMode, ...caret().slice(0, 2), texts()[0].x, texts()[0].y]).toEqual(['TEXT_EDIT', 2, 2, x, y]);
  canvas.undo();
  await vi.advanceTimersByTimeAsync(1);
  expect(texts()[0].text).toBe('HELLO');
  canvas.undo();
  expect([canvas.subEditMode, texts()]).toEqual([undefined, []]);
  // After this the original screen point would lead to another place. The redo must use the local
  // place from the step, so the text returns to where it was made.
  canvas.viewport.updatePosition(-70, 30);
  canvas.redo();
  await vi.advanceTimersByTimeAsync(50);
  const [again] = texts();
  expect([canvas.subEditMode, again.text, again.x, again.y]).toEqual(['TEXT_EDIT', 'HELLO', ...made]);
});
