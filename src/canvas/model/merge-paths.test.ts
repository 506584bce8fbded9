/*
 * Checks that merging rewrites outlines in the coordinates of a chosen frame without moving them
 * on screen, and that a combined path draws its record from the first and last element.
 */
import { describe, expect, it } from 'vitest';
import { Matrix } from '@/geometry/matrix';
import { SceneNode } from '../scene';
import { registerElementKind } from './kinds';
import { combineDisplaysToPath, mergeDisplaysToPath } from './merge-paths';
import { PathElement } from './path-element';

// Merging makes its result through the kind registry, so PATH must be registered before a test
// runs.
registerElementKind('PATH', record => new PathElement(null, record));
const path = (dPath: string, record = {}) => new PathElement(null, { dPath, ...record });

describe('merging', () => {
  it('writes the outlines in the frame, rounded', () => {
    const parent = new SceneNode();
    parent.position.set(100, 0);
    parent.rotation = 1;
    const displays = [path('M0 0L3 0', { x: 1 / 3 }), path('M0 0L1 1', { y: 2 })].map(p => parent.addChild(p));
    const merged = mergeDisplaysToPath(displays, parent.worldTransform, {})!;
    // The parent's shift and turn cancel out and the children's own offsets remain: 3 + 1/3 is
    // written as 3.333333.
    expect(merged.dPath).toBe('M0.333333,0L3.333333,0M0,2L1,3');
    expect(mergeDisplaysToPath([], new Matrix(), {})).toBeUndefined();
  });

  it('stays in place whatever the extra matrix', () => {
    const extra = new Matrix(2, 0, 0, 3, 4, 5);
    const frame = new Matrix(1, 0, 0, 1, -7, 0);
    // The coordinates undo both matrices and the element's transform puts the extra one back: x =
    // 6 is stored as (6 + 7 - 4) / 2 = 4.5.
    const merged = mergeDisplaysToPath([path('M0 0L6 6')], frame, {}, extra)!;
    const parent = new SceneNode();
    parent.setFromMatrix(frame);
    parent.addChild(merged);
    expect(merged.getBounds().x).toBeCloseTo(0, 5);
    expect(merged.getBounds().width).toBeCloseTo(6, 5);
  });

  it('takes after its elements', () => {
    const filled = path('M0 0L1 1', { isFill: true, layerTag: 'a', zOrder: 1 });
    const open = path('M0 0L1 1', { layerTag: 'b', zOrder: 5 });
    // One filled element is enough to fill the result, even if the last one is open.
    expect(combineDisplaysToPath([filled, open], new Matrix())).toMatchObject({
      isFill: true,
      layerTag: 'a',
      zOrder: 5,
      groupTag: open.groupTag,
    });
    expect(combineDisplaysToPath([open], new Matrix())).toMatchObject({ isFill: false, sourceId: open.id });
  });
});
