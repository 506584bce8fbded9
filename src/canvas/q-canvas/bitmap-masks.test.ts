// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { getMatrixWithin } from '../model/element-transform';
import { getMaskObject } from '../model/masks';
import type { SceneNode } from '../scene';
import { createTestCanvas, shapeRecord } from './testing/test-canvas';

const boxOf = (element: SceneNode) => {
  const { x, y, width, height } = element.getBounds();
  return [x, y, width, height];
};

it.each([
  ['RECT', { radius: 2 }],
  ['CIRCLE', {}],
  ['PATH', { dPath: 'M0 0H20L10 10Z' }],
])('stores a %s that is moved over its picture where both are', (type, more) => {
  const canvas = createTestCanvas();
  const size = { width: 80, height: 40, originWidth: 400, originHeight: 200, scale: { x: 0.2, y: 0.2 } };
  canvas.importDisplayJSON([
    shapeRecord('photo', { type: 'BITMAP', ...size }),
    shapeRecord('cut', { type, ...more, x: 30, y: 12, angle: 20 }),
  ]);
  canvas.selectAll();
  canvas.selectedBuildAndStartEditMaskAction();
  const { mask, bitmap } = canvas.bitmapMaskEditing!;
  mask.x += 5;
  bitmap.y -= 3;

  const other = createTestCanvas();
  other.importCanvasProjectJSON(structuredClone(canvas.exportCanvasProjectJSON()));
  const [again] = other.getInteractiveElements();
  expect(boxOf(getMaskObject(again)!)).toEqual(boxOf(mask).map(value => expect.closeTo(value, 6)));
  expect([again.x, again.y]).toEqual([bitmap.x, bitmap.y]);
});

it('lays paths of large pictures where they belong: colours that were traced, and a mask', () => {
  const canvas = createTestCanvas();
  const matrixByViewport = { a: 0.05, b: 0, c: 0, d: 0.05, tx: 10, ty: 20 };
  const colours = ['M0 0H6200V300H0Z', 'M6000 100H6200V300H6000Z'];
  const size = { width: 310, height: 15, originWidth: 6200, originHeight: 300, scale: { x: 0.05, y: 0.05 } };
  const mask = { type: 'PATH', dPath: 'M100 0H6200V300H100Z', offsetX: 0, offsetY: 0 };
  canvas.importDisplayJSON([
    ...colours.map((dPath, i) => shapeRecord(`colour${i}`, { type: 'PATH', dPath, matrixByViewport })),
    shapeRecord('photo', { type: 'BITMAP', ...size, x: 10, y: 20, mask }),
  ]);
  const [whole, part, photo] = ['colour0', 'colour1', 'photo'].map(id => canvas.getElementById(id)!);
  const close = (values: number[]) => values.map(value => expect.closeTo(value, 6));
  expect(boxOf(whole)).toEqual(close([10, 20, 310, 15]));
  expect(boxOf(part)).toEqual(close([310, 25, 10, 10]));
  expect(boxOf(getMaskObject(photo)!)).toEqual(close([15, 20, 305, 15]));
});

it('picks a picture by what its mask shows, not something larger below it', () => {
  const canvas = createTestCanvas();
  const size = { width: 80, height: 40, originWidth: 400, originHeight: 200, scale: { x: 0.2, y: 0.2 } };
  canvas.importDisplayJSON([
    shapeRecord('below', { width: 40, height: 30, isFill: true }),
    shapeRecord('photo', { type: 'BITMAP', ...size }),
    shapeRecord('cut', { width: 20, height: 20, x: 5, y: 5 }),
  ]);
  const [, photo, cut] = canvas.getInteractiveElements();
  const picked = () => canvas.getPenetrableElement({ point: { x: 15, y: 15 } })?.id;
  expect(picked()).toBe('cut');
  canvas.buildMask(cut, photo);
  expect(picked()).toBe('photo');
  canvas.viewport.scale.set(3);
  expect(picked()).toBe('photo');
});

/** By a rounded rectangle, and then made twice as large. */
function cutPhoto() {
  const canvas = createTestCanvas();
  const size = { width: 80, height: 40, originWidth: 400, originHeight: 200, scale: { x: 0.2, y: 0.2 } };
  canvas.importDisplayJSON([
    shapeRecord('photo', { type: 'BITMAP', ...size }),
    shapeRecord('cut', { radius: 2, x: 30, y: 12 }),
  ]);
  const [photo, cut] = canvas.getInteractiveElements();
  canvas.buildMask(cut, photo);
  photo.scale.set(0.4, 0.4);
  return { canvas, photo, cut };
}

it('leaves the corners of a released mask as they were seen when it is moved', () => {
  const { canvas, photo, cut } = cutPhoto();
  canvas.releaseMask(photo);
  const path = () => cut.toPathData().clone().transform(cut.localTransform, { fractionPrecision: 3 }).toString();
  const before = path();
  canvas.selectSpecDisplays(['cut']);
  canvas.translateSelected({ x: 5, y: 0 });
  canvas.translateSelected({ x: -5, y: 0 });
  expect(path()).toBe(before);
  expect((cut.toJSON(canvas.viewport) as { radius: number }).radius).toBeCloseTo(4);
});

it('leaves the corners of a mask as they were seen when it is moved in its picture, or isn’t after all', () => {
  const { canvas, photo, cut } = cutPhoto();
  const path = () => {
    const mask = getMaskObject(photo) ?? canvas.bitmapMaskEditing!.mask;
    const place = getMatrixWithin(mask, canvas.viewport);
    return mask.toPathData().clone().transform(place, { fractionPrecision: 3 }).toString();
  };
  const before = path();
  canvas.startMaskEditMode(photo, cut, 'update');
  expect(path()).toBe(before);
  canvas.translateSelected({ x: 5, y: 0 });
  canvas.translateSelected({ x: -5, y: 0 });
  expect(path()).toBe(before);
  canvas.translateSelected({ x: 3, y: 0 });
  canvas.cancelMaskEditing();
  expect(path()).toBe(before);
});

it('gives a picture whose ink came late that ink in every state', () => {
  const address = 'https://storage/ink';
  const picture = { ...shapeRecord('p'), type: 'BITMAP', base64: '', originWidth: 9, originHeight: 9 };
  const canvas = createTestCanvas();
  canvas.importDisplayJSON([{ ...picture, extraChannels: address }], { createNewID: false, needRecord: false });
  for (const x of [50, 70, 90]) canvas.updateSelectedAttributes({ x });
  canvas.undo();
  const extraChannels = { id: 'i', value: [] };
  canvas.completeElement('p', { extraChannels }, { extraChannels: address });
  for (const step of ['redo', 'undo', 'undo', 'undo'] as const) {
    canvas[step]();
    expect(canvas.exportCanvasJSON()).toMatchObject([{ extraChannels }]);
  }
});
