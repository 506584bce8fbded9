// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest';
import { openCanvas } from '../tools/testing/open-canvas';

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
