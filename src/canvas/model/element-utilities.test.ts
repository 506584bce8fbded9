/*
 * Small scene trees are enough to check pruning, leaf collection and the removal of empty
 * displays; only the last case needs real shapes, so it makes them through the factory.
 */
import { expect, it } from 'vitest';
import { SceneNode } from '../scene';
import { collectLeaves, destroyAndPrune, dropInvalid } from './element-utilities';
import { createDisplayByType } from './factory';

it('destroys the containers that held nothing else', () => {
  const root = new SceneNode();
  // The second child is the sibling that still fills the root once `outer` is gone, hence a length
  // of 1.
  const [outer] = [root.addChild(new SceneNode()), root.addChild(new SceneNode())];
  const leaf = outer.addChild(new SceneNode()).addChild(new SceneNode());
  destroyAndPrune(leaf);
  expect([outer.destroyed, leaf.destroyed, root.destroyed, root.children.length]).toEqual([true, true, false, 1]);
});

it('takes a text as one leaf', () => {
  const root = new SceneNode();
  const text = root.addChild(new SceneNode());
  // The type alone makes it a leaf: the child added next must not be reported.
  text.type = 'TEXT';
  text.addChild(new SceneNode());
  expect(collectLeaves(root)).toEqual([text]);
});

it('drops what has no size', () => {
  const [square, nothing] = [10, 0].map(size =>
    createDisplayByType('RECT', { width: size, height: size, scale: { x: 1, y: 1 }, radius: 0 })!,
  );
  const { validDisplays, invalidData } = dropInvalid([square, nothing]);
  expect([validDisplays, invalidData, nothing.destroyed]).toEqual([[square], [{ id: nothing.id }], true]);
});
