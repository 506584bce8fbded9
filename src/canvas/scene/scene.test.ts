import { describe, expect, it } from 'vitest';
import { Matrix } from '@/geometry/matrix';
import { GraphicsNode, SceneInteraction, SceneNode, type SourcePointerEvent } from '.';

const pointer = (type: string): SourcePointerEvent => ({
  type,
  pointerId: 1,
  pointerType: 'mouse',
  button: 0,
  buttons: 1,
  shiftKey: false,
  ctrlKey: false,
  altKey: false,
  metaKey: false,
  clientX: 0,
  clientY: 0,
  timeStamp: 0,
});

describe('SceneNode', () => {
  it('keeps world transforms fresh when any ancestor changes', () => {
    const root = new SceneNode();
    const middle = root.addChild(new SceneNode());
    const leaf = middle.addChild(new SceneNode());
    leaf.position.set(1, 2);
    expect(leaf.toGlobal({ x: 0, y: 0 })).toMatchObject({ x: 1, y: 2 });
    root.scale.set(2);
    middle.position.set(10, 0);
    expect(leaf.toGlobal({ x: 0, y: 0 })).toMatchObject({ x: 22, y: 4 });
    expect(leaf.toLocal({ x: 22, y: 4 })).toMatchObject({ x: 0, y: 0 });
  });

  it('carries an overlay that follows it but is none of its children', () => {
    const node = new SceneNode();
    node.position.set(5, 0);
    const overlay = new GraphicsNode().beginFill(0).drawRect(0, 0, 10, 10);
    node.overlay = overlay;
    expect(overlay.getBounds()).toMatchObject({ x: 5, width: 10 });
    expect([node.children.length, node.getBounds().width]).toEqual([0, 0]);
    overlay.destroy();
    expect(node.overlay).toBeNull();
  });

  it('takes over any matrix, mirrors included', () => {
    const parent = new SceneNode();
    parent.rotation = 0.3;
    parent.scale.set(2, 3);
    const node = parent.addChild(new SceneNode());
    node.pivot.set(4, 5);
    for (const matrix of [
      new Matrix(-1, 0, 0, 1, 5, 6),
      new Matrix(0.5, 2, -1, 0.25, 3, 4),
      new Matrix(1, 0, 1, -1, 0, 0),
    ]) {
      node.setFromMatrix(parent.worldTransform.clone().invert().append(matrix));
      expect(node.worldTransform.equals(matrix, 1e-12)).toBe(true);
    }
  });

  it('measures turned curves exactly and skips hidden children', () => {
    const circle = new GraphicsNode().beginFill(0).drawCircle(0, 0, 10);
    circle.rotation = Math.PI / 4;
    const root = new SceneNode();
    root.addChild(circle, new GraphicsNode().beginFill(0).drawRect(100, 100, 5, 5)).visible = true;
    root.children[1].visible = false;
    const bounds = root.getBounds();
    expect(bounds.x).toBeCloseTo(-10, 2);
    expect(bounds.width).toBeCloseTo(20, 2);
  });
});

describe('SceneInteraction', () => {
  it('hits by zIndex, rises to the root, and follows a drag that leaves the node', () => {
    const root = new SceneNode();
    root.sortableChildren = true;
    const low = root.addChild(new GraphicsNode().beginFill(0).drawRect(0, 0, 10, 10));
    const high = root.addChildAt(new GraphicsNode().beginFill(0).drawRect(0, 0, 10, 10), 0);
    low.interactive = high.interactive = true;
    high.zIndex = 1;
    const heard: string[] = [];
    for (const [name, node] of Object.entries({ root, low, high }))
      for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointerupoutside', 'pointertap'])
        node.on(type, () => heard.push(`${name} ${type}`));
    const interaction = new SceneInteraction();
    interaction.root = root;
    interaction.pointerDown(pointer('pointerdown'), { x: 5, y: 5 });
    interaction.pointerMove(pointer('pointermove'), { x: 50, y: 5 });
    interaction.pointerUp(pointer('pointerup'), { x: 50, y: 5 });
    expect(heard).toEqual([
      'high pointerdown',
      'root pointerdown',
      'high pointermove',
      'root pointermove',
      'root pointerup',
      'high pointerupoutside',
      'root pointertap',
    ]);
  });
});
