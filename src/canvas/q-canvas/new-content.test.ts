// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { getMatrixWithin } from '../model/element-transform';
import { openCanvas } from '../tools/testing/open-canvas';
import { canvasWith, shapeRecord } from './testing/test-canvas';

vi.mock('../model/bitmap/image-loading', async importOriginal => ({
  ...(await importOriginal<object>()),
  loadPicture: async () => Object.assign(document.createElement('canvas'), { width: 40, height: 20 }),
}));

afterEach(() => document.body.replaceChildren());

const round = (value: number) => Math.round(value * 100) / 100;

it.each([0, 90])('puts a new text into the box of the old one, or lets it grow from its anchor (%i°)', async angle => {
  const { canvas } = openCanvas();
  const style = { fontSize: 72, align: 'left' };
  canvas.importDisplayJSON([{ id: 'name', type: 'TEXT', text: 'HH', x: 100, y: 100, angle, style }]);
  canvas.updateInitLog();
  const box = () => {
    const { left, top, right, bottom } = canvas.getDisplaysBounds(['name']);
    return [left, top, right, bottom].map(round);
  };
  const replace = (fitType: string) =>
    canvas.updateDynamicDisplay([{ id: 'name', type: 'TEXT', sourceData: { text: 'HHHH' }, attr: { fitType } }], {
      isNeedRecord: true,
    });
  const before = box();
  const [left, top, right, bottom] = before;

  expect(await replace('fill')).toEqual([{ name: ['name'] }]);
  expect(box()).toEqual(before);
  canvas.undo();
  await replace('autoWidth');
  const grown = box();
  if (angle) {
    expect(grown.slice(0, 3)).toEqual([left, top, right]);
    expect(grown[3] - top).toBeGreaterThan((bottom - top) * 1.8);
  } else {
    expect([grown[0], grown[1], grown[3]]).toEqual([left, top, bottom]);
    expect(grown[2] - left).toBeGreaterThan((right - left) * 1.8);
  }
});

it('answers a list that is none, and elements that are gone', async () => {
  const { canvas } = openCanvas();
  await expect(canvas.updateDynamicDisplay({} as never)).rejects.toThrow('dynamicDisplays is not array');
  expect(await canvas.updateDynamicDisplay([{ id: 'gone', type: 'TEXT', sourceData: {} }])).toEqual([{ gone: [] }]);
});

it('undoes a replaced drawing whole', async () => {
  const { canvas } = openCanvas();
  const shape = { type: 'RECT', width: 20, height: 10, scale: { x: 1, y: 1 } };
  canvas.importDisplayJSON([{ ...shape, id: 'old' }]);
  canvas.updateInitLog();
  const ids = () => canvas.getInteractiveElements().map(({ id }) => id);
  canvas.loadResToViewport = async (_loader, _source, { displayJSON, ...options } = {}) =>
    canvas.importDisplayJSON([{ ...shape, ...displayJSON, id: 'new' }], { ...options, createNewID: false });
  const sourceData = { svg: '<svg/>', imgSize: { width: 20, height: 10 } };
  await canvas.updateDynamicDisplay([{ id: 'old', type: 'VECTOR', sourceData, attr: {} }], { isNeedRecord: true });
  expect(ids()).toEqual(['new']);
  canvas.undo();
  expect(ids()).toEqual(['old']);
  canvas.redo();
  expect(ids()).toEqual(['new']);
});

it('gives each drawing the template’s lead lines, whichever was shown before it', async () => {
  const { canvas } = openCanvas();
  const frame = 'M0 0H60V60H0Z';
  const leadLines = [0, 1].map(ring => ({ id: `line ${ring}`, ring, at: 0.3, length: 2, isInside: !ring }));
  const record = { type: 'PATH', dPath: `${frame}M20 20H40V40H20Z`, x: 10, y: 10, customData: { leadLines } };
  canvas.importDisplayJSON([{ ...record, id: 'tag' }], { createNewID: false });
  const originAttr = canvas.getBatchDisplayAttr('tag')!;
  const show = async (dPath: string) => {
    canvas.loadResToViewport = async (_loader, _source, { displayJSON, ...options } = {}) =>
      canvas.importDisplayJSON([{ ...displayJSON, type: 'PATH', dPath }], { ...options, createNewID: false });
    const sourceData = { svg: '<svg/>', imgSize: { width: 60, height: 60 } };
    await canvas.updateDynamicDisplay([{ id: 'tag', type: 'VECTOR', originAttr, sourceData, attr: {} }]);
    return (canvas.getElementById('tag')!.customData!.leadLines as typeof leadLines).map(({ ring }) => ring);
  };
  expect(await show(frame)).toEqual([0]);
  expect(await show(`${frame}M22 22H42V42H22Z`)).toEqual([0, 1]);
});

const KINDS = [
  { type: 'BITMAP', isMasked: false },
  { type: 'BITMAP', isMasked: true },
  { type: 'VECTOR', isMasked: false },
];
it.each(KINDS)('lays another one as the one before lay, also mirrored: $type, masked: $isMasked', async kindOf => {
  const { type, isMasked } = kindOf;
  const { canvas } = openCanvas();
  const { viewport } = canvas;
  const kind = type === 'BITMAP' ? { type, base64: 'data:,', originWidth: 40, originHeight: 20 } : { type: 'RECT' };
  const record = { ...kind, id: 'a', width: 40, height: 20, scale: { x: 1, y: 1 } };
  canvas.loadResToViewport = async (_loader, _source, { displayJSON } = {}) =>
    canvas.importDisplayJSON([{ ...record, ...displayJSON }], { createNewID: false });
  const placeOf = () => {
    const { a, b, c, d, tx, ty } = getMatrixWithin(canvas.getElementById('a')!, viewport);
    return [a, b, c, d, tx, ty].map(value => round(value) + 0);
  };
  for (const angle of [0, 30])
    for (const flip of [{}, { flipX: true }, { flipY: true }, { flipX: true, flipY: true }]) {
      canvas.importDisplayJSON([{ ...record, x: 50, y: 60 }]);
      if (isMasked) {
        canvas.importDisplayJSON([{ id: 'mask', type: 'CIRCLE', x: 52, y: 61, width: 15, height: 15 }]);
        canvas.buildMask(canvas.getElementById('mask')!, canvas.getElementById('a')!);
      }
      canvas.selectSpecDisplays(['a']);
      canvas.updateSelectedAttributes({ angle });
      canvas.flipSelected(flip);
      const before = placeOf();
      const sourceData = { base64: 'data:,', svg: '<svg/>', imgSize: { width: 40, height: 20 } };
      await canvas.updateDynamicDisplay([{ id: 'a', type, sourceData, attr: {} }]);
      expect(placeOf(), JSON.stringify({ angle, flip })).toEqual(before);
      canvas.removeElements('all');
    }
});

it('gives what a turned and mirrored element shows as it was drawn', () => {
  const { canvas } = openCanvas();
  canvas.importDisplayJSON([{ id: 'a', type: 'PATH', dPath: 'M0 0H30V5H5V20H0Z', x: 50, y: 60 }]);
  const shown = () =>
    canvas
      .exportDisplayNonRotationData({ query: ['a'] })[0]
      .data.replaceAll(/-?\d+\.\d+(e-\d+)?/g, number => String(round(Number(number)) + 0));
  const before = shown();
  expect(before).toBeTruthy();
  canvas.flipSelected({ flipX: true });
  canvas.updateSelectedAttributes({ angle: 90 });
  expect(shown()).toBe(before);
});

it('fits new content into the box of the old', () => {
  const canvas = canvasWith(shapeRecord('a', { x: 10, y: 10, width: 200, height: 100 }));
  const size = { sourceSize: { width: 200, height: 100 }, targetSize: { width: 50, height: 50 } };
  canvas.adjustDisplay(canvas.selected, size);
  expect(canvas.getDisplaysBounds(['a'])).toMatchObject({ x: 10, y: 22.5, width: 50, height: 25 });
});
