/*
 * Checks bounds, group rectangles, scaling, mirroring and anchors on small paths whose results can
 * be worked out by hand. A viewport node is added where the frame of reference matters.
 */
import { describe, expect, it } from 'vitest';
import { SceneNode } from '../scene';
import { getAlignOffset, parseAnchor } from './anchors';
import { calcObjsBounds, getDisplayGroupRects } from './element-set';
import { PathElement } from './path-element';
import { flipDisplays, scaleDisplays } from './scale-displays';

const at = (x: number, y: number) => ({ x, y });
const path = (dPath: string, record = {}) => new PathElement(null, { dPath, ...record });

describe('sets of elements', () => {
  it('measures them in any frame and skips what has no extent', () => {
    const viewport = new SceneNode();
    // The square is 10 wide in the viewport's coordinates and, at this scale, 30 in the world's.
    viewport.scale.set(3);
    const square = viewport.addChild(path('M0 0H10V10H0Z'));
    const empty = viewport.addChild(path(''));
    expect(calcObjsBounds([square, empty], { relativeObj: viewport })).toMatchObject({ minX: 0, maxX: 10 });
    expect(calcObjsBounds([square])).toMatchObject({ maxX: 30 });
    expect(calcObjsBounds([empty]).isEmpty()).toBe(true);
  });

  it('gives each group one rectangle of a least height', () => {
    const viewport = new SceneNode();
    const displays = [
      path('M0 5H10V6H0Z', { groupTag: 'g-a' }),
      path('M20 0H30V30H20Z'),
      path('M50 5H60', { groupTag: 'g-a' }),
    ].map(display => viewport.addChild(display));
    const canvas = { viewport, getViewportDisplayObjects: () => displays };
    // The two "g-a" paths span x 0 to 60 and y 5 to 6. Their height of 1 grows to 2 about its
    // middle, which moves y to 4.5.
    expect(getDisplayGroupRects(canvas)).toMatchObject([
      { x: 0, y: 4.5, width: 60, height: 2 },
      { x: 20, y: 0, width: 10, height: 30 },
    ]);
    expect(getDisplayGroupRects(canvas, { useGroupBounds: false })).toHaveLength(3);
  });

  it('scales and mirrors about an anchor', () => {
    const displays = [path('M0 0H10V10H0Z'), path('M20 0H30V10H20Z')];
    // The corner (30, 0) stays in place, so x = 0 goes to 30 - 2 · 30 = -30.
    scaleDisplays(displays, { scale: at(2, 1), anchor: 'right-top' });
    expect(calcObjsBounds(displays)).toMatchObject({ minX: -30, maxX: 30, maxY: 10 });
    // The set now spans -30 to 30 and is mirrored about 0: the first path goes from -30..-10 to
    // 10..30, the second the other way.
    flipDisplays(displays, { flipX: true });
    expect(displays[0].getBounds().x).toBeCloseTo(10, 9);
    expect(displays[1].getBounds().x).toBeCloseTo(-30, 9);
  });

  it('reads anchors', () => {
    expect(parseAnchor('center-bottom')).toEqual(at(0.5, 1));
    // As the horizontal part, "middle" gives 0, not 0.5 as "center" does.
    expect(parseAnchor('middle-top')).toEqual(at(0, 0));
    const rect = { x: 0, y: 0, width: 10, height: 10 };
    const targetRect = { x: 100, y: 100, width: 50, height: 20 };
    const alignment = { rect, targetRect, anchor: 'right-bottom' };
    // The corner (10, 10) has to reach (150, 120), hence 140 and 110; limited to one direction,
    // the other offset is 0.
    expect(getAlignOffset(alignment)).toEqual(at(140, 110));
    expect(getAlignOffset({ ...alignment, alignDirection: 'x' })).toEqual(at(140, 0));
  });
});
