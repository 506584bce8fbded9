/*
 * Checks that trying on attributes changes only the picture of a text, while its record and the
 * undo stack stay as they were. Each test starts with one selected, centred text on a new canvas.
 * The first compares looks and records before, during and after a trial; the others check what
 * ends one.
 */
import { beforeEach, expect, it } from 'vitest';
import type { QCanvas } from './q-canvas';
import { createTestCanvas } from './testing/test-canvas';

let canvas: QCanvas;
beforeEach(() => {
  canvas = createTestCanvas();
  canvas.importDisplayJSON([{ id: 'a', type: 'TEXT', text: 'HELLO', x: 40, y: 50, style: { align: 'center' } }]);
  canvas.updateInitLog();
  canvas.updateSelectedByIds(['a']);
});

const text = () => canvas.getElementById('a')!;
const records = () => JSON.stringify(canvas.recordsOf(canvas.getInteractiveElements()));
const look = () => {
  const { x, y, width, height } = text().getBounds();
  // Six decimals are kept, so that rounding noise from scaling and putting back does not fail the
  // exact comparisons.
  return [x, y, width, height].map(value => Math.round(value * 1e6) / 1e6);
};

it('shows texts as they would be, while their records stay', () => {
  const [before, seen, steps] = [records(), look(), canvas.operationStack.undoStack.length];
  canvas.tryOn({ style: { fontSize: 144 } }, ['a']);
  const large = look();
  // The size goes from 72 to 144, so the width should about double; 1.9 leaves some slack.
  expect(large[2]).toBeGreaterThan(seen[2] * 1.9);
  // It grows from its centre, also at the second try.
  expect(large[0] + large[2] / 2).toBeCloseTo(seen[0] + seen[2] / 2, -1);
  // Each try starts from the kept look. The letter spacing must therefore be gone when the size is
  // tried again.
  canvas.tryOn({ style: { letterSpacing: 50 } }, ['a']);
  canvas.tryOn({ style: { fontSize: 144 } }, ['a']);
  expect(look()).toEqual(large);
  expect(records()).toBe(before);
  expect(canvas.operationStack.undoStack).toHaveLength(steps);
  canvas.endTryingOn();
  expect(look()).toEqual(seen);
  expect(records()).toBe(before);
});

it.each<[string, () => void]>([
  ['a true change', () => canvas.updateSelectedAttributes({ style: { leading: 5 } })],
  ['another selection', () => canvas.clearSelected()],
  ['saving, which ends all editing', () => canvas.finishCurMode()],
])('ends with %s', (_what, act) => {
  canvas.tryOn({ style: { fontSize: 144 } }, ['a']);
  act();
  expect((text() as unknown as { style: { fontSize: number } }).style.fontSize).toBe(72);
});
