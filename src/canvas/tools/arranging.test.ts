/*
 * Checks alignment and arrays on numbers small enough to follow by hand. For alignment, a helper
 * puts boxes into a scaled and shifted scene node that serves as the viewport, and returns a
 * function that aligns them and reports their local places. The array tests need no canvas, since
 * they work on plain records.
 */
import { describe, expect, it } from 'vitest';
import type { ElementRecord, SceneElement } from '../contracts';
import { GraphicsNode, SceneNode } from '../scene';
import { AlignController } from './align';
import { ArrayCreator } from './arrays';
import { calculateGroupOrientedBounds } from './transformer';
import type { CanvasViewport } from './view/canvas-viewport';

function boxes(...places: [x: number, y: number, width: number, height: number][]) {
  const viewport = Object.assign(new SceneNode(), { worldWidth: 400, worldHeight: 300 }) as never as CanvasViewport;
  // Scale and offset make screen and local numbers differ, so mixing them up would show: local x
  // 50 is 10 + 2 * 50 = 110 on the screen.
  viewport.scale.set(2);
  viewport.position.set(10, 20);
  const group = places.map(([x, y, width, height], i) => {
    const node = viewport.addChild(new GraphicsNode().beginFill(0).drawRect(0, 0, width, height));
    node.position.set(x, y);
    node.zOrder = i;
    return node as never as SceneElement;
  });
  const align = (type: string, options = {}) => {
    const groupBounds = calculateGroupOrientedBounds(group).innerBounds;
    const moved = new AlignController().execute({ type, group, groupBounds, viewport, ...options });
    return { moved, places: group.map(({ x, y }) => [Math.round(x * 1e6) / 1e6, Math.round(y * 1e6) / 1e6]) };
  };
  return align;
}

describe('AlignController', () => {
  it('aligns one element with the work area and several with their common box', () => {
    expect(boxes([50, 60, 10, 10])('alignToLeft')).toEqual({ moved: true, places: [[0, 60]] });
    // The work area ends at 20 + 300 * 2 = 620 on the screen. The box is 20 high there, so its top
    // goes to 600, which is (600 - 20) / 2 = 290 locally.
    expect(boxes([50, 60, 10, 10])('alignToBottom').places).toEqual([[50, 290]]);
    expect(boxes([50, 60, 10, 10], [80, 0, 20, 20])('alignToRight').places).toEqual([
      [90, 60],
      [80, 0],
    ]);
  });

  it('spreads three or more evenly, whatever their order, and leaves two alone', () => {
    const align = boxes([0, 0, 10, 5], [90, 0, 10, 5], [15, 0, 20, 5]);
    // Widths of 10, 20 and 10 within 100 leave two gaps of 30, so the middle box starts at 10 + 30
    // = 40. The results keep the order of creation.
    expect(align('horizontalDistribute').places.map(([x]) => x)).toEqual([0, 90, 40]);
    expect(boxes([0, 0, 10, 5], [50, 0, 10, 5])('horizontalDistribute').moved).toBe(false);
  });

  it('centres on the lowest element, or on the last one picked with Shift', () => {
    const places: [number, number, number, number][] = [
      [0, 0, 20, 20],
      [100, 100, 10, 10],
    ];
    // The first box has the lowest z-order and its centre at (10, 10), so the small one starts at
    // 10 - 5 = 5. With Shift the centre is (105, 105), and the large one starts at 95.
    expect(boxes(...places)('alignCenter').places[1]).toEqual([5, 5]);
    expect(boxes(...places)('alignCenter', { withShiftKey: true }).places[0]).toEqual([95, 95]);
  });
});

describe('ArrayCreator', () => {
  const record = { id: 'a', x: 10, y: 20, width: 10, height: 10, angle: 0 } as unknown as ElementRecord;
  const bounds = { x: 10, y: 20, width: 10, height: 10 };

  it('fills rows and columns, the first copy in place', () => {
    const creator = new ArrayCreator();
    const cells = creator.createLinerArrays([record], bounds, { colNum: 3, colSpace: 5, rowNum: 2, rowSpace: 1 });
    expect(cells.map(([{ x, y }]) => [x, y])).toEqual([20, 31].flatMap(y => [10, 25, 40].map(x => [x, y])));
    expect(creator.matrixResult).toEqual([cells.slice(0, 3), cells.slice(3)].map(row => row.map(([{ id }]) => id)));
    // Six copies and the source make seven different ids, so no copy keeps the id of its source.
    expect(new Set([...creator.matrixResult.flat(), 'a']).size).toBe(7);
  });

  it.each([
    [false, [20, 20], 0],
    [true, [30, 20], 90],
  ])('turns copies about a point; each about itself: %s', (rotateSelf, [x, y], angle) => {
    const options = { x: 20, y: 30, copies: 2, start: 0, step: 90, rotateSelf };
    // The middle (15, 25) turns by 90 degrees about (20, 30) to (25, 25), a shift of (10, 0),
    // hence (20, 20). With rotateSelf the corner (10, 20) itself turns, to (30, 20).
    const [[first], [second]] = new ArrayCreator().createRadialArrays([record], bounds, options);
    expect(first).toMatchObject({ x: 10, y: 20, sourceId: 'a' });
    expect([second.x, second.y, second.angle].map(value => Math.round(value!))).toEqual([x, y, angle]);
  });
});
