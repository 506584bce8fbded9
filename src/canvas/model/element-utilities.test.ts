import { describe, expect, it } from 'vitest';
import { SceneNode } from '../scene';
import {
  collectLeaves,
  destroyAndPrune,
  fitScale,
  fitSize,
  getCornerForNewSize,
  getGroupBounds,
  getOffsetToPlaceGroup,
  getPathRecords,
  isImageDataURL,
  pickByThinDrag,
  splitContours,
} from './element-utilities';
import { createDisplayByType } from './factory';

const rect = (x: number, y: number, zOrder = 0) =>
  createDisplayByType('RECT', { width: 10, height: 20, radius: 0, x, y, zOrder })!;

it('measures, places and resizes elements as one group', () => {
  const viewport = new SceneNode();
  viewport.scale.set(2);
  const elements = [viewport.addChild(rect(5, 5)), viewport.addChild(rect(25, 5))];
  expect(getGroupBounds(elements, viewport)).toMatchObject({ x: 5, y: 5, width: 30, height: 20 });
  expect(getOffsetToPlaceGroup(viewport, elements, { x: 0 })).toEqual({ x: -10, y: 0 });
  expect(getCornerForNewSize(viewport, elements, undefined, 40, true)).toMatchObject({ x: 130, y: 90 });
  expect(getCornerForNewSize(viewport, elements)).toBeUndefined();
});

it('takes a thin drag for a click on the topmost element', () => {
  const hit = [rect(0, 0, 1), rect(0, 0, 3), rect(0, 0, 2)];
  expect(pickByThinDrag({ x: 0, y: 0 }, { x: 4, y: 100 }, hit)).toEqual([hit[1]]);
  expect(pickByThinDrag({ x: 0, y: 0 }, { x: 10, y: 10 }, hit)).toHaveLength(3);
});

describe('trees', () => {
  it('destroys the containers that held nothing else', () => {
    const root = new SceneNode();
    const [outer] = [root.addChild(new SceneNode()), root.addChild(new SceneNode())];
    const leaf = outer.addChild(new SceneNode()).addChild(new SceneNode());
    destroyAndPrune(leaf);
    expect([outer.destroyed, leaf.destroyed, root.destroyed, root.children.length]).toEqual([true, true, false, 1]);
  });

  it('takes a text as one leaf', () => {
    const root = new SceneNode();
    const text = root.addChild(new SceneNode());
    text.type = 'TEXT';
    text.addChild(new SceneNode());
    expect(collectLeaves(root)).toEqual([text]);
  });
});

it('fits sizes without enlarging them', () => {
  expect(fitSize(200, 100, 100, 100)).toEqual({ width: 100, height: 50 });
  expect(fitSize(50, 20, 100, 100)).toEqual({ width: 50, height: 20 });
  expect(fitScale({ srcWidth: 100, srcHeight: 50, scaleNum: 8, maxWidth: 400, maxHeight: 400 })).toBe(4);
});

it('knows addresses that hold an image', () => {
  expect([' data:image/png;base64,', 'DATA:IMAGE/png', 'data:text/html,'].map(isImageDataURL)).toEqual([
    true,
    false,
    false,
  ]);
});

it('splits a compound path into its contours', () => {
  const path = createDisplayByType('PATH', { dPath: 'M0 0L5 0L5 5Z M10 10L20 10L20 20Z' })!;
  expect(splitContours(getPathRecords(path)).map(({ data }) => data.toString())).toEqual([
    'M0,0L5,0L5,5Z',
    'M10,10L20,10L20,20Z',
  ]);
});
