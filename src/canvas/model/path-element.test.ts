/*
 * Covers path elements from their text to what is drawn: classification of outlines, points,
 * bounds, hit tests, records and redrawing. It also covers the arcs and line styles of the SVG
 * node underneath, and how finely enlarged curves are flattened.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { loadPathKitForTests } from '../../../tests/helpers/load-path-kit';
import { SceneNode } from '../scene';
import { createDisplayByType } from './factory';
import { CustomCurvePathElement, PathElement } from './path-element';
import { SVGGraphicsNode } from './svg-node';

const path = (dPath: string, record = {}) => new PathElement(null, { dPath, ...record });

// Runs before the tests of this file, as loading is asynchronous and the tests themselves aren't.
beforeAll(loadPathKitForTests);

describe('PathElement', () => {
  // The edge cases: a line there and back is closed but has no area, a lone move makes no second
  // contour, and an end 0.04 away from the start still counts as closed.
  it.each([
    ['M0 0 L10 0 L10 10 Z', { isClosePath: true, isCompoundPath: false, isNoArea: false }],
    ['M0 0 L10 0', { isClosePath: false, isCompoundPath: false }],
    ['M0 0 L10 0 M20 0 L30 0', { isClosePath: false, isCompoundPath: true }],
    ['M0 0 L10 0 L0 0', { isClosePath: true, isNoArea: true }],
    ['M0 0 C0 10 10 10 0 0', { isClosePath: true, isNoArea: false }],
    ['M5 5 M0 0 L10 0 L10 0.04 L0 0.04', { isClosePath: true, isCompoundPath: false }],
  ])('tells what kind of outline %s is', (d, expected) => {
    expect(path(d)).toMatchObject(expected);
  });

  it('gives the points of each contour once', () => {
    const triangle = [
      { x: 0, y: 0 },
      { x: 10, y: 0 },
      { x: 10, y: 10 },
      { x: 0, y: 0 },
    ];
    expect(path('M0 0 L10 0 L10 10 Z').graphicsPoints).toEqual([triangle]);
    // This path returns to its start before the Z, which must not add that point a second time.
    expect(path('M0 0 L10 0 L10 10 L0 0 Z').graphicsPoints).toEqual([triangle]);
  });

  it('leaves lone moves out of its bounds and never has a line without height', () => {
    // The flat line gets a height of 0.001, and the move to (99, 99) doesn't stretch the box.
    expect(path('M99 99 M0 0 L10 0').getLocalBounds()).toMatchObject({ x: 0, y: 0, width: 10, height: 0.001 });
  });

  it('fills by its rule', () => {
    // Both squares run the same way round, so the centre has winding number 2: filled under
    // 'nonzero', the default here, but a hole under 'evenodd'.
    const frame = 'M0 0H30V30H0Z M10 10H20V20H10Z';
    const center = { x: 15, y: 15 };
    expect(path(frame, { fillRule: 'evenodd', isFill: true }).containsPoint(center)).toBe(false);
    const full = path(frame, { isFill: true });
    expect(full.containsPoint(center)).toBe(true);
    // Only the rule changes and the path text doesn't, yet the hit test must follow.
    full.parseJSON({ fillRule: 'evenodd' });
    expect(full.containsPoint(center)).toBe(false);
  });

  it('bounds its coordinates and shows the same', () => {
    const large = path('M0 0L1000 0L1000 500Z', { maxSize: 100 });
    // The longer side of 1000 is brought down to 100, so coordinates shrink by 10 and the
    // element's transform has to make up for it, as the bounds show.
    expect(large.dPath).toBe('M0,0L100,0L100,50Z');
    expect(large.getBounds().width).toBeCloseTo(1000, 9);
    expect(large.getBounds().height).toBeCloseTo(500, 9);
    // Unless somebody asks for it, a path is as its record says.
    expect(path('M0 0L900000 9').dPath).toBe('M0 0L900000 9');
  });

  it('survives writing and reading below a turned parent', () => {
    const parent = new SceneNode();
    parent.rotation = 0.4;
    const first = parent.addChild(path('M1 1L10 0L10 10Z', { x: 5, y: 6, angle: 30, scale: { x: 2, y: 3 } }));
    // Written relative to the parent, so that reading it under the same parent gives the same
    // local transform and the parent's turn isn't applied twice.
    const record = first.toJSON(parent);
    expect(record).toMatchObject({ type: 'PATH', dPath: 'M1 1L10 0L10 10Z', fillRule: 'nonzero' });
    expect(record).not.toHaveProperty('points');
    const second = parent.addChild(new PathElement(null, record));
    expect(second.localTransform.a).toBeCloseTo(first.localTransform.a, 9);
    expect(second.localTransform.d).toBeCloseTo(first.localTransform.d, 9);
  });

  it('draws again only when the path changes', () => {
    const element = path('M0 0L10 0');
    const [data] = element.graphicsData;
    element.parseJSON({ dPath: 'M0 0L10 0', x: 3 });
    // Compared by identity: a record with the same path text must keep the drawn data, even though
    // the position changes.
    expect(element.graphicsData[0]).toBe(data);
    element.parseJSON({ dPath: 'M0 0L20 0' });
    expect(element.getLocalBounds().width).toBe(20);
  });

  it('reports text that is no path and draws nothing', () => {
    // Silences the expected message and records it; restored below so that later tests log as
    // usual.
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(path('nonsense').graphicsData).toHaveLength(0);
    expect(log).toHaveBeenCalledWith('Error parsing path data:', 'nonsense');
    log.mockRestore();
    // Moves alone are valid text but leave nothing to draw.
    expect(path('M0 0M5 5').graphicsData).toHaveLength(0);
  });
});

it('flattens with its own curve setting from the first drawing on', () => {
  const curveSetting = { adaptive: false, defaultSegments: 8 };
  const element = new CustomCurvePathElement(null, { curveSetting, dataJSON: { dPath: 'M0 0Q5 5 10 0T20 0' } });
  // One starting point and 8 for each of the two curves make 17 points, stored as 34 numbers.
  expect(element.getOriginalPoints()).toHaveLength((1 + 8 + 8) * 2);
});

describe('SVGGraphicsNode', () => {
  it('draws arcs the way it is told', () => {
    const node = new SVGGraphicsNode().lineTextureStyle({ width: 1 });
    // Half a circle from (10, 0) to (-10, 0), where the current point must end up.
    node.ellipticArc(0, 0, 10, 10, 0, Math.PI, 0, true);
    const bounds = node.graphicsData[0].shape.flat(0.001)[0];
    expect(bounds[0]).toBeCloseTo(10, 9);
    expect(Math.min(...bounds)).toBeCloseTo(-10, 2);
    expect(node.lastPoint!.x).toBeCloseTo(-10, 9);
  });

  it('enlarges radii that are too small, and draws a line without them', () => {
    const node = new SVGGraphicsNode().lineTextureStyle({ width: 1 });
    node.moveTo(0, 0);
    node.ellipticArcTo(10, 0, 1, 1);
    // The ends lie 10 apart, so the radius grows from 1 to 5; a half circle 5 high plus half the
    // line width on both sides gives 6.
    expect(node.getLocalBounds().height).toBeCloseTo(6, 1);
    node.ellipticArcTo(20, 0, 0, 1);
    expect(node.lastPoint).toEqual({ x: 20, y: 0 });
  });

  it('forgets its dashes with its width', () => {
    const node = new SVGGraphicsNode().lineTextureStyle({ width: 1, dashArray: [2, 1] });
    expect(node.currentLine.dashArray).toEqual([2, 1]);
    // A line of no width must also drop the dashes set before, or they would reappear with the
    // next line.
    node.lineTextureStyle({ width: 0 });
    expect(node.currentLine).toMatchObject({ visible: false });
    expect(node.currentLine.dashArray).toBeUndefined();
  });
});

// Both shapes are circles of radius 5 around (5, 5); enlarged 20 times they have radius 100 around
// (100, 100).
it.each([
  ['PATH', { dPath: 'M0,5A5,5 0 1 1 10,5A5,5 0 1 1 0,5Z' }, 20],
  ['CIRCLE', { width: 10, height: 10, scale: { x: 1, y: 1 } }, 20],
])('gives points on the outline of a %s, however much it was enlarged', (type, record, factor) => {
  const canvas = new SceneNode();
  const element = canvas.addChild(createDisplayByType<PathElement>(type, record)!);
  element.setFromMatrix(element.localTransform.clone().scale(factor, factor));
  const [points] = element.getRealPoints(canvas);
  // The middle of a chord is where a flattened circle strays furthest from the true one; staying
  // beyond 99.99 allows an error of 0.01 after enlargement, so flattening must take the scale into
  // account.
  const middle = points.map(({ x, y }, i) => {
    const next = points[(i + 1) % points.length];
    return Math.hypot((x + next.x) / 2 - 100, (y + next.y) / 2 - 100);
  });
  expect(Math.min(...middle)).toBeGreaterThan(99.99);
  expect(element.getRealBounds().maxX).toBeCloseTo(200, 6);
});
