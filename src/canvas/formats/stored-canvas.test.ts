import { beforeEach, describe, expect, it, vi } from 'vitest';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord } from '../model/record';
import type { QCanvas } from '../q-canvas/q-canvas';
import { createTestCanvas, shapeRecord } from '../q-canvas/testing/test-canvas';
import { checkAndPreprocessDisplays, type TextLayoutReader } from './migrate-canvases';
import { IDS_RENEWED, RECORDS_UNREADABLE, type CanvasRecord } from './stored-canvas';
import { CanvasJsonConverter, joinFilterLists } from './filter-lists';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

function stored(displays: ElementRecord[], more: Partial<CanvasRecord> = {}): CanvasRecord {
  return { id: 'one', title: 'Front', layerData: {}, groupData: {}, displays, ...more };
}

describe('a stored canvas', () => {
  let canvas: QCanvas;
  beforeEach(() => {
    canvas = createTestCanvas();
  });

  it('comes back as it was written', () => {
    canvas.importDisplayJSON([
      shapeRecord('a', { angle: 30, x: 12 }),
      shapeRecord('b', { x: 50, layerTag: '#fe0002', layerColor: '#fe0002' }),
    ]);
    canvas.createGroup();
    canvas.editGroupById(canvas.selectedGroupTags[0], { groupName: 'Sign' });
    canvas.name = 'Back';
    const record = structuredClone(canvas.exportCanvasProjectJSON());
    expect(record.displays.map(({ id }) => id)).toEqual(['b', 'a']);

    const other = createTestCanvas();
    other.importCanvasProjectJSON(record);
    expect([other.id, other.name]).toEqual([canvas.id, 'Back']);
    const again = other.exportCanvasProjectJSON();
    expect(again.layerData).toEqual(record.layerData);
    expect(again.groupData).toEqual(record.groupData);
    again.displays.forEach((display, index) => {
      const { x, y, angle, ...rest } = display;
      const before = record.displays[index];
      expect([x, y, angle]).toEqual([before.x, before.y, before.angle].map(value => expect.closeTo(value!, 9)));
      expect(rest.id).toBe(before.id);
      expect(rest.groupTag).toBe(before.groupTag);
    });
    expect(other.canUndo).toBe(false);
  });

  it('keeps what this version can not show, and says so', () => {
    const heard = vi.fn();
    canvas.on(RECORDS_UNREADABLE, heard);
    const hologram = { id: 'h', type: 'HOLOGRAM', zOrder: 2, beams: [1, 2] };
    canvas.importCanvasProjectJSON(
      stored([shapeRecord('top', { zOrder: 3 }), hologram, shapeRecord('a', { zOrder: 1 })]),
    );
    expect(heard).toHaveBeenCalledWith([hologram]);
    expect(canvas.getInteractiveElements()).toHaveLength(2);
    const { displays } = canvas.exportCanvasProjectJSON();
    expect(displays.map(({ id }) => id)).toEqual(['top', 'h', 'a']);
    expect(displays[1]).toEqual(hologram);
  });

  it('keeps a picture as it came while it can not be fetched', () => {
    const photo = shapeRecord('p', { type: 'BITMAP', base64: 'https://storage.example/p', originWidth: 4000 });
    canvas.importCanvasProjectJSON(stored([shapeRecord('a'), photo]));
    expect(canvas.getInteractiveElements()).toHaveLength(1);
    expect(canvas.exportCanvasProjectJSON().displays.find(({ id }) => id === 'p')).toEqual(photo);
  });

  it('gives elements that share an id one each, and says which', () => {
    const renewed = vi.fn();
    canvas.on(IDS_RENEWED, renewed);
    canvas.importCanvasProjectJSON(stored([shapeRecord('a'), shapeRecord('a', { x: Number.NaN })]));
    const [first, second] = canvas.getInteractiveElements();
    expect(first.id).toBe('a');
    expect(renewed).toHaveBeenCalledWith([{ id: second.id, formerId: 'a' }]);
    expect(second.x).toBe(0);
  });
});

it('stores the later filters of bitmaps beside the others', () => {
  const bitmap = { type: DISPLAY_TYPE.BITMAP, filterList: ['halftone', 'a', 'colorSeparation', 'b'] };
  const [record] = CanvasJsonConverter.getInstance().convertCanvasJSON([bitmap]);
  expect(record).toMatchObject({ filterList: ['a', 'b'], filterList_V2: ['halftone', 'colorSeparation'] });
  expect(joinFilterLists(record).filterList).toEqual(['a', 'b', 'halftone', 'colorSeparation']);
  expect(bitmap.filterList).toHaveLength(4);
  expect(joinFilterLists({ ...bitmap, filterList_V2: ['halftone'] }).filterList).toEqual(bitmap.filterList);
});

describe('canvases of older versions', () => {
  const textLayout: TextLayoutReader = {
    isTextNeededAdapt: record => record.old,
    adaptQText: () => ({ old: false }),
    detectSupportTextToPath: () => true,
  };
  const fonts = { getFont: ({ fontFamily }: { fontFamily: string }) => fontFamily === 'Lato' };
  const migrate = (canvas: CanvasRecord, version: string) =>
    checkAndPreprocessDisplays([canvas], fonts, textLayout, DISPLAY_TYPE, version);

  it.each([
    ['1.9.9', '7', []],
    ['0.0.0.0', 'g-7', ['g-7']],
  ])('of version %s tag a lone element %s', (version, tag, groups) => {
    const canvas = stored([{ groupTag: 'g-7', enableTransform: false }], { groupData: {} });
    migrate(canvas, version);
    expect(canvas.displays[0]).toMatchObject({ groupTag: tag, lockState: true, layerTag: '#000000' });
    expect(Object.keys(canvas.groupData)).toEqual(groups);
  });

  it('scale the spacing of texts and name the fonts that are missing', () => {
    const text = {
      type: 'TEXT',
      scale: { x: 1, y: 1.5 },
      style: { fontFamily: ['Gone'], leading: 2, letterSpacing: 0 },
    };
    const canvas = stored([text, { type: 'TEXT', old: true, style: { fontFamily: 'Lato' } }]);
    const result = migrate(canvas, '1.2.9');
    expect(canvas.displays[0].style).toMatchObject({ leading: 3, letterSpacing: 0, fontSource: 'system' });
    expect([...result.lossFonts]).toEqual(['Gone']);
    expect(result.lossFontTextInfos).toMatchObject([{ canvasId: 'one', displayIndex: 0 }]);
    expect(result.hasBetaText).toBe(true);
  });

  it('are told from new ones of an application that began to count anew', () => {
    const text = { type: 'TEXT', groupTag: 'g-7', scale: { x: 0.5, y: 0.5 }, style: { leading: 2, letterSpacing: 10 } };
    const canvas = stored([text], { extendInfo: { version: '2.0.0' } });
    migrate(canvas, '1.0.0');
    expect(canvas.displays[0]).toMatchObject({ groupTag: 'g-7', style: { leading: 2, letterSpacing: 10 } });
  });

  it('move the grey layer to the black one', () => {
    const layer = { name: 'Old', order: 1, visible: true };
    const canvas = stored([{ layerTag: '#444444', layerColor: '#444444' }], { layerData: { '#444444': layer } });
    migrate(canvas, '2.1.0');
    expect(canvas.layerData).toEqual({ '#000000': layer });
    expect(canvas.displays[0].layerColor).toBe('#000000');
  });
});

it('remembers what elements without an id of their own are made from', () => {
  const canvas = createTestCanvas();
  const { id: _id, ...plate } = shapeRecord('plate', { sourceId: 'photo' });
  canvas.importDisplayJSON([plate, shapeRecord('shape', { sourceId: 'other' })], { createNewID: true });
  expect(canvas.getInteractiveElements().map(({ sourceId }) => sourceId)).toEqual(['photo', 'shape']);
});
