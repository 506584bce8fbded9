/*
 * Runs `openNodes` three times on one very long path: given up through the `leave` callback,
 * dropped because the selection went away, and read to the end.
 */
import { expect, it } from 'vitest';
import { openNodes } from './open-nodes';
import { createTestCanvas } from './testing/test-canvas';

/**
 * Above the 200,000 commands from which progress is told at once, so the first report doesn't
 * depend on the machine's speed.
 */
const LONG = 210_000;

it('tells how far it has read a long path, and forgets it when the user leaves', async () => {
  const canvas = createTestCanvas();
  const told: number[] = [];
  let leaves = true;
  canvas.canvasOptions.vectorEditorConfig = {
    enable: true,
    onReading(percent, leave) {
      told.push(percent);
      if (leaves) leave?.();
    },
  };
  const dPath = `M0 0L${Array.from({ length: LONG }, (_, i) => `${i / 1000} ${i % 7}`).join('L')}`;
  const [{ id }] = canvas.importDisplayJSON([{ id: 'long', type: 'PATH', dPath, x: 0, y: 0, scale: { x: 1, y: 1 } }]);
  const select = () => {
    canvas.selectSpecDisplays([id!]);
    return canvas.selected[0];
  };

  expect(await openNodes(canvas, select())).toBe(false);
  // 0 comes before any contour is read, 100 from the `finally` block, which also runs when reading
  // is given up.
  expect([canvas.subEditMode, canvas.selected.length, told]).toEqual([undefined, 1, [0, 100]]);

  leaves = false;
  const opened = openNodes(canvas, select());
  // `openNodes` is waiting in its first pause here and finds the selection empty when it resumes.
  canvas.clearSelected();
  expect(await opened).toBe(false);

  expect(await openNodes(canvas, select())).toBe(true);
  expect(canvas.subEditMode).toBe('VECTOR_EDITOR');
});
