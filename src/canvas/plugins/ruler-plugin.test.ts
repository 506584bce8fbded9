// @vitest-environment happy-dom
import { describe, expect, it } from 'vitest';
import type { SceneNode } from '../scene';
import { openCanvas } from '../tools/testing/open-canvas';
import { RulerCanvas } from '../tools/view/ruler-canvas';
import { GuideLinePlugin } from './guide-line-plugin';
import { guidesDiffer } from './ruler-guide-manager';
import { RulerPlugin } from './ruler-plugin';

/**
 * At zoom 1 with the viewport at 100, 100, a world point lies 100 further right and down on the
 * screen. `drag` gets the press, a move and the release in world coordinates. `guides` shortens a
 * guide to its first letter and its offset, such as ['v', 51].
 */
function openWithRulers() {
  const opened = openCanvas({ viewportConfig: { worldWidth: 400, worldHeight: 300, offsetX: 20, offsetY: 20 } });
  const { canvas } = opened;
  const ruler = new RulerPlugin({ width: 800, height: 600 }, { positions: ['TOP', 'LEFT'] });
  const heard: string[] = [];
  ruler.on('RECORD_GUIDE_RULER', ({ type }) => heard.push(type));
  canvas.registerPlugin(ruler);
  canvas.registerPlugin(new GuideLinePlugin());
  const { viewport } = canvas;
  viewport.setZoom(1);
  viewport.updatePosition(100, 100);
  const guides = () => ruler.exportPluginData().rulerGuide.map(({ orientation, offset }) => [orientation[0], offset]);
  return { ...opened, ruler, heard, guides };
}

describe('ruler guides', () => {
  it('are pulled out, moved, dropped back and brought back', () => {
    const { canvas, drag, guides, heard } = openWithRulers();
    // The left ruler covers x from -100 to -80.
    drag([-90, 150], [-50, 150], [51, 150]);
    expect(guides()).toEqual([['v', 51]]);
    drag([51, 20], [63, 30], [77, 10]);
    expect(guides()).toEqual([['v', 77]]);
    // x = -95 is 5 on the screen, within the 20 of the ruler, so the guide is removed. Undo then
    // brings back 77, where this drag began, and not a place on the way.
    drag([77, 20], [10, 30], [-95, 10]);
    expect(guides()).toEqual([]);
    expect(heard).toEqual(['ADD_GUIDE', 'UPDATE_GUIDE', 'REMOVE_GUIDE']);
    canvas.undo();
    expect(guides()).toEqual([['v', 77]]);
    canvas.undo();
    expect(guides()).toEqual([['v', 51]]);
    canvas.undo();
    expect(guides()).toEqual([]);
    canvas.redo();
    expect(guides()).toEqual([['v', 51]]);
  });

  it('leave no trace when they never get away from the ruler', () => {
    const { canvas, drag, guides, heard } = openWithRulers();
    // Released at y = -85, which is 15 on the screen and within the ruler. Being new, the guide
    // goes without a record, so there is nothing to undo.
    drag([150, -90], [150, 40], [150, -85]);
    expect([guides(), heard, canvas.canUndo]).toEqual([[], [], false]);
  });

  it('snap to elements, and elements to them', () => {
    const { canvas, drag, guides, ruler } = openWithRulers();
    const record = { type: 'RECT', x: 200, y: 100, width: 20, height: 10, scale: { x: 1, y: 1 }, isFill: true };
    canvas.importDisplayJSON([{ ...record, id: 'a' }]);
    const [element] = canvas.viewport.getInteractiveElements();
    canvas.clearSelected();
    // 222 is pulled to the right edge of the element, 200 + 20 = 220.
    drag([-90, 150], [100, 150], [222, 150]);
    expect(guides()).toEqual([['v', 220]]);
    ruler.importPluginData({ rulerGuide: [{ orientation: 'horizontal', offset: 203 }] });
    // The drag is 95 down, which would put the lower edge at 100 + 10 + 95 = 205. The guide at 203
    // pulls it up by 2, so the top ends at 193.
    drag([210, 105], [230, 150], [260, 200]);
    expect(element.toJSON(canvas.viewport).y).toBeCloseTo(193, 6);
  });

  it('leave a press to tools that draw or edit, and to the handles of what was aligned with them', () => {
    const { canvas, drag, guides, ruler } = openWithRulers();
    ruler.importPluginData({ rulerGuide: [{ orientation: 'vertical', offset: 50 }] });
    canvas.updateEditMode('RECT');
    // The rectangle begins exactly on the guide: drawn from 50 to 90 it is 40 wide, and the guide
    // stays at 50.
    drag([50, 40], [70, 60], [90, 80]);
    canvas.updateEditMode('SELECT');
    const [element] = canvas.viewport.getInteractiveElements();
    expect([guides(), element?.x, element?.width]).toEqual([[['v', 50]], 50, 40]);
    canvas.selected = [element];
    // The same point is now a corner of the selected element. Its handle takes the press, and the
    // left side moves from 50 to 30, which makes the width 90 - 30 = 60.
    drag([50, 40], [40, 35], [30, 30]);
    expect(guides()).toEqual([['v', 50]]);
    expect(element.width).toBeCloseTo(60);
    canvas.clearSelected();
    // With the selection gone no handle lies there, so the same press takes the guide.
    drag([50, 40], [60, 50], [70, 50]);
    expect(guides()).toEqual([['v', 70]]);
    canvas.updateSubEditMode('TEXT_EDIT', { globalPoint: { x: 170, y: 140 }, type: 'create' });
    drag([70, 40], [80, 50], [90, 50]);
    expect(guides()).toEqual([['v', 70]]);
  });

  it('are moved by the arrows across them, and removed together in one step', () => {
    const { canvas, drag, guides, ruler } = openWithRulers();
    drag([-90, 150], [40, 150], [50, 150]);
    // Up does not fit a vertical guide and changes nothing; left takes it from 50 to 49.
    ruler.moveGuideByKeyboard('up', -1);
    ruler.moveGuideByKeyboard('left', -1);
    drag([150, -90], [150, 40], [150, 61]);
    expect(guides()).toEqual([
      ['v', 49],
      ['h', 61],
    ]);
    ruler.removeRulerGuide('all');
    expect(guides()).toEqual([]);
    // One undo is enough for both guides, because removing all of them is recorded once.
    canvas.undo();
    expect(guides()).toHaveLength(2);
  });

  // The limit is 0.0001: a difference of 0.00005 is none, 0.001 is one. A missing list differs
  // even from an empty one.
  it.each([
    [[{ offset: 1 }], [{ offset: 1.00005 }], false],
    [[{ offset: 1 }], [{ offset: 1.001 }], true],
    [[{ offset: 1 }], [], true],
    [null, [], true],
  ])('tells %j and %j apart: %s', (a, b, expected) => {
    expect(guidesDiffer<object>(a, b, ['offset'])).toBe(expected);
  });
});

// Zoom, shift and the labels to expect on 400 pixels. At zoom 10 and shift -1205 the ruler shows
// 120.5 to 160.5, so 130 comes first, at 130 * 10 - 1205 = 95.
it.each([
  [1, 37, ['0', '100', '200', '300']],
  [10, -1205, ['130', '140', '150', '160']],
  [100, -50, ['1', '2', '3', '4']],
])('numbers a ruler at zoom %d', (scale, x, expected) => {
  const ruler = new RulerCanvas({ width: 400, height: 100 }, { positions: ['TOP'] });
  ruler.zoom(scale, x, 0);
  const { sprite } = ruler.scalesList[0];
  const labels = [...sprite.children].sort((a, b) => a.x - b.x) as (SceneNode & { text: string })[];
  expect(labels.map(({ text }) => text)).toEqual(expected);
  // A label stands 4.5 to the right of the place it names.
  expect(labels[0].x - 4.5).toBeCloseTo(Number(expected[0]) * scale + x, 6);
});
