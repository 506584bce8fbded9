import { describe, expect, it } from 'vitest';
import { GraphicsNode, SceneNode } from '../scene';
import { drawPathDataToContext } from './path-drawing';
import { fitRectMatrix, reparentKeepingTransform } from './placement';

describe('reparentKeepingTransform', () => {
  it('keeps the place on the screen, stays near, and clears what it emptied', () => {
    const target = new SceneNode();
    target.scale.set(2);
    const group = target.addChild(new SceneNode());
    const last = target.addChild(new SceneNode());
    const inner = group.addChild(new SceneNode());
    inner.rotation = 1;
    const element = inner.addChild(new GraphicsNode().drawRect(0, 0, 10, 10));
    const before = element.getBounds();
    reparentKeepingTransform(element, target);
    expect(target.children).toEqual([element, last]);
    expect([group.destroyed, inner.destroyed]).toEqual([true, true]);
    const after = element.getBounds();
    for (const side of ['x', 'y', 'width', 'height'] as const) expect(after[side]).toBeCloseTo(before[side], 9);
  });

  it('leaves an emptied layer beside the target alone', () => {
    const root = new SceneNode();
    const [layer, other] = [root.addChild(new SceneNode()), root.addChild(new SceneNode())];
    const element = layer.addChild(new SceneNode());
    reparentKeepingTransform(element, other);
    expect([layer.destroyed, element.parent]).toEqual([false, other]);
  });
});

it('replays a path with its smooth curves', () => {
  const calls: unknown[][] = [];
  const context = new Proxy({} as CanvasRenderingContext2D, {
    get:
      (_target, name) =>
      (...values: unknown[]) =>
        void calls.push([name, ...values]),
  });
  drawPathDataToContext(context, ' m0 0 q10 10 20 0 t20 0 a5 5 0 0 1 10 0 z ');
  expect(calls.slice(0, 3)).toEqual([
    ['moveTo', 0, 0],
    ['quadraticCurveTo', 10, 10, 20, 0],
    ['quadraticCurveTo', 30, -10, 40, 0],
  ]);
  expect(calls[3].slice(0, 5)).toEqual(['ellipse', 45, 0, 5, 5]);
  expect(calls[4]).toEqual(['closePath']);
});

it.each([
  ['both', 0.1, [0, 2.5]],
  ['grow', 1, [-45, -20]],
  ['shrink', 0.1, [0, 2.5]],
])('fits a rectangle with mode %s', (mode, scale, [tx, ty]) => {
  const matrix = fitRectMatrix({ x: 0, y: 0, width: 100, height: 50 }, [0, 0, 10, 10], mode);
  expect(matrix).toMatchObject({ a: scale, d: scale, tx, ty });
});
