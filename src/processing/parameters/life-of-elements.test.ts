// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { omit, pick } from 'lodash-es';
import { expect, it } from 'vitest';
import { BATCH_CREATE_TYPE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { QCanvasManager } from '@/project/canvases/registry';
import { readContentRecord } from '@/project/clipboard/content-record';
import { generateKVXHtmlString } from '@/project/clipboard/q-clipboard';
import { renderClipboardText } from '@/project/clipboard/render-clipboard';
import { buildDocument, visibleCanvases } from '@/project/document/live-document';
import { useOperationStore } from '@/project/history/operation-store';
import type { EditorStore } from '@/project/stores/editor-store';
import { copyParameters } from '@/project/stores/editor/copied-parameters';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { inRandomRounds } from '../../../tests/helpers/random';
import { connectMachine } from '../testing/connect-machine';
import { DataSourceManage } from './data-source-manage';

const stops = [
  { color: 1, alpha: 1, offset: 0 },
  { color: 5, alpha: 0.5, offset: 1 },
];
const SHARED: ElementRecord = {
  id: 'a',
  name: 'Mine',
  layerTag: '#00befe',
  layerColor: '#00befe',
  x: 30,
  y: 40,
  isFill: true,
  customData: { leadLines: [{ id: 'line', ring: 0, at: 0.3, length: 2, isInside: false }] },
  originColor: '#123456',
  resourceOrigin: 'shop',
  fill: { paintType: 'gradient', visible: true, gradient: { type: 'linear', angle: 30, stops } },
  stroke: { visible: true, color: 77, width: 3, cap: 'round', join: 'bevel', alignment: 1 },
};
const style = { fontSize: 40, align: 'right', letterSpacing: 2, leading: 3 };
const picture = { type: 'BITMAP', base64: 'data:,', originWidth: 120, originHeight: 80, scale: { x: 0.5, y: 0.5 } };
const mask = {
  id: 'm',
  type: 'RECT',
  width: 60,
  height: 40,
  scale: { x: 1, y: 1 },
  offsetX: 10,
  offsetY: 10,
  name: 'M',
};
const corner = { x: 12, y: 14 };
const KINDS: ElementRecord[] = [
  { type: 'RECT', width: 30, height: 20, radius: 4, scale: { x: 1, y: 1 } },
  { type: 'CIRCLE', width: 20, height: 10, scale: { x: 0.01, y: 0.01 } },
  { type: 'LINE', endPoint: { x: 25, y: 12 } },
  { type: 'POLYGON', points: [0, 0, 10, 0, 10, 10], isClosePath: true },
  {
    type: 'PEN',
    isClosePath: true,
    points: [{ x: 0, y: 0 }, { x: 19, y: 0 }, corner],
    controlPoints: { 2: [corner, corner] },
  },
  { type: 'PATH', dPath: 'M0,0L30,0C40 5 30 20 12 12Z' },
  { type: 'PATH', dPath: 'M0,0L30,0L30,20L0,20ZM5,5L10,5L10,10L5,10Z', fillRule: 'evenodd' },
  { type: 'TEXT', text: 'HEL\nLO', style },
  { type: 'TEXT', text: 'hello', style: { ...style, align: 'center', curveX: 56, curveY: 30, isUppercase: true } },
  { ...picture, brightness: 20, filterList: ['sketch'], grayValue: [10, 200], colorInverted: true },
  { ...picture, mask },
];

/** What comes anew with each copy, and what is measured from the rest. */
const OWN = ['id', 'sourceId', 'groupTag', 'zOrder', 'fontData', 'charJSONs', 'localSkew'];
const toPlain = (value: unknown): ElementRecord =>
  JSON.parse(JSON.stringify(value, (_, one) => (typeof one === 'number' ? Math.round(one * 1e4) / 1e4 + 0 : one)));

let editor: EditorStore;
const parameters = () => DataSourceManage.dataSource!;

async function open(): Promise<void> {
  editor = await openEditor('life', false);
  Object.assign(TextGlyphs, { preloadFontAndGlyphs: async () => {}, measureText: () => BUILT_IN_GLYPHS });
  connectMachine();
  await editor.initEditor();
}

const copied = (canvas: QCanvas) => canvas.exportSelectedJSON({ texture: true })!;
const inArray = (canvas: QCanvas, type: string, settings: object) => {
  canvas.batchCreateOnTemp(type, settings);
  canvas.finishBatchCreate({ cancel: false });
};
const WAYS: Record<string, (canvas: QCanvas) => unknown> = {
  duplicate: canvas => canvas.importCopyPasteData(copied(canvas)),
  async 'to another canvas'(canvas) {
    const content = readContentRecord(JSON.stringify({ canvasId: 'x', data: copied(canvas) }))!;
    QCanvasManager.clipboardData = { canvasId: canvas.id, data: [] };
    await editor.editorAddCanvas();
    editor.canvas!.importCopyPasteData(content.data);
  },
  'through a file'(canvas) {
    const { device, ...document } = buildDocument(visibleCanvases());
    const canvases: typeof document.canvas = JSON.parse(JSON.stringify(document.canvas));
    const [{ id }] = canvas.selected;
    canvas.removeElements('all');
    parameters().data = {};
    canvas.importCanvasProjectJSON(canvases.find(record => record.id === canvas.id)!);
    canvas.updateInitLog();
    parameters().setProjectData(device.data as never, canvases as never);
    canvas.selectSpecDisplays([id]);
  },
  'in rows': canvas => inArray(canvas, BATCH_CREATE_TYPE.LINER, { colNum: 1, rowNum: 1, colSpace: 0, rowSpace: 0 }),
  'around a point': canvas =>
    inArray(canvas, BATCH_CREATE_TYPE.RADIAL, { copies: 1, start: 0, step: 0, rotateSelf: true, x: 5, y: 6 }),
  async 'deleted and back'(canvas) {
    canvas.removeSelected();
    await useOperationStore().undo();
  },
  async 'changed and back'(canvas) {
    canvas.updateSelectedAttributes({ x: 3, width: 77, angle: 12, name: 'Other', customData: { more: 1 } });
    await useOperationStore().undo();
  },
  'shown otherwise and back'(canvas) {
    const before = canvas.getMultiDisplayConfig();
    canvas.updateMultiDisplayConfig(before.map(({ id }) => ({ id, config: { lineColor: 9, fillColor: 9 } })));
    canvas.updateMultiDisplayConfig(before);
  },
  'mirrored twice'(canvas) {
    canvas.flipSelected({ flipX: true });
    canvas.flipSelected({ flipX: true });
  },
  'mask of a picture'(canvas) {
    const [element] = canvas.selected;
    if (element.type === 'BITMAP') return;
    const large = { ...picture, id: 'p', x: 0, y: 0, scale: { x: 3, y: 3 } };
    canvas.importDisplayJSON([large], { createNewID: false });
    canvas.buildMask(element, canvas.getElementById('p')!);
    canvas.selectSpecDisplays(['p']);
    WAYS['through a file'](canvas);
    canvas.selectedReleaseMaskAction();
    canvas.removeElements(['p']);
    canvas.selectSpecDisplays([element.id]);
  },
};

it('leaves each element as it was, and as it is processed, whichever ways it goes', () =>
  inRandomRounds({ rounds: 40 }, async random => {
    await open();
    const kind = random.pick(KINDS);
    editor.canvas!.importDisplayJSON([{ ...SHARED, ...kind }], { createNewID: false });
    if (random.chance()) editor.canvas!.flipSelected(random.pick([{ flipX: true }, { flipY: true }]));
    if (random.chance()) editor.canvas!.updateSelectedAttributes({ angle: random.below(360) });
    if (random.chance()) editor.canvas!.updateSelectedAttributes({ width: 10 + random.below(90) });
    const processing = () => {
      const { processingType, data } = parameters().data[editor.currentId].displays[editor.canvas!.selected[0].id];
      return { processingType, values: data[processingType].parameter.customize! };
    };
    parameters().canvasId = editor.currentId;
    parameters().setProcessParamValues('a', 'power', 77);
    const look = () => {
      const record = toPlain(copied(editor.canvas!)[0]);
      return { ...omit(record, OWN), mask: record.mask && omit(record.mask, OWN), ...processing() };
    };
    const before = structuredClone(look());
    const gone: string[] = [kind.type!];
    for (let step = 0; step < 4; step++) {
      const name = random.pick(Object.keys(WAYS));
      gone.push(name);
      await WAYS[name](editor.canvas!);
      expect(look(), gone.join(', ')).toEqual(before);
    }
    if (kind.type === 'BITMAP') return;
    editor.canvas!.toPath();
    expect(processing(), [...gone, 'to a path'].join(', ')).toEqual(pick(before, 'processingType', 'values'));
  }));

it('processes what another version of the project has copied as it was there', async () => {
  await open();
  const canvas = editor.canvas!;
  const powers = () =>
    canvas.getInteractiveElements().map(({ id }) => {
      const { processingType, data } = parameters().data[editor.currentId].displays[id];
      return data[processingType].parameter.customize!.power;
    });
  canvas.importDisplayJSON([{ ...SHARED, ...KINDS[0] }], { createNewID: false });
  canvas.selectSpecDisplays(['a']);
  parameters().canvasId = editor.currentId;
  parameters().elements = [{ id: 'a', type: 'RECT', isFill: true }];
  parameters().setProcessDataValues('power', 77);
  const content = { contentID: 'x', canvasId: canvas.id, data: copied(canvas), processing: copyParameters(['a']) };
  parameters().setProcessDataValues('power', 20);
  const paste = (more: object) =>
    renderClipboardText(generateKVXHtmlString(JSON.stringify({ ...content, ...more })), null, 'text/html');
  await paste({});
  expect(powers()).toEqual([20, 77]);
  canvas.removeElements('all', true);
  await paste({ clipType: 'cut', contentID: 'y' });
  expect(powers()).toEqual([77]);
  await useOperationStore().undo();
  await useOperationStore().undo();
  canvas.selectSpecDisplays(['a']);
  inArray(canvas, BATCH_CREATE_TYPE.LINER, { colNum: 2, rowNum: 1, colSpace: 0, rowSpace: 0 });
  expect(powers().sort()).toEqual([20, 20, 77]);
});

it('cuts what was the mask of a picture as before, once the picture’s copy on another canvas sets it free', async () => {
  await open();
  const canvas = editor.canvas!;
  canvas.importDisplayJSON([rectangle('m'), { ...picture, id: 'p' }], { createNewID: false });
  parameters().canvasId = editor.currentId;
  parameters().elements = [{ id: 'm', type: 'RECT' }];
  parameters().setProcessDataValues('processingType', PROCESSING_TYPE.VECTOR_CUTTING);
  parameters().setProcessDataValues('power', 77);
  canvas.buildMask(canvas.getElementById('m')!, canvas.getElementById('p')!);
  canvas.selectSpecDisplays(['p']);
  QCanvasManager.clipboardData = { canvasId: canvas.id, data: copied(canvas) };
  const { canvas: other } = (await editor.editorAddCanvas(), editor);
  other!.importCopyPasteData(QCanvasManager.clipboardData.data);
  QCanvasManager.clipboardData = { canvasId: '', data: [] };
  other!.selectedReleaseMaskAction();
  const { id } = other!.getInteractiveElements().find(({ type }) => type === 'RECT')!;
  const { processingType, data } = parameters().data[other!.id].displays[id];
  expect([processingType, data[processingType].parameter.customize!.power]).toEqual(['VECTOR_CUTTING', 77]);
});

/** As the tool does it, once the outline is known. */
const combine = (canvas: QCanvas, type: string) => {
  const { selectedIds, inheritAttr, isFill } = canvas.getBoolEleInfo(type);
  canvas.drawBoolResult(type, 'M5,5L25,5L25,25Z', { isFill, inheritAttr, selectedIDs: selectedIds });
};
const { VECTOR_CUTTING, VECTOR_ENGRAVING } = PROCESSING_TYPE;

it.each<[string, (canvas: QCanvas) => unknown, whenOthersAreEngraved: [way: string, power: number]]>([
  ['one compound path', canvas => canvas.makeCompoundPath(), [VECTOR_ENGRAVING, 60]],
  ['their union', canvas => combine(canvas, 'union'), [VECTOR_ENGRAVING, 60]],
  ['their difference', canvas => combine(canvas, 'difference'), [VECTOR_CUTTING, 77]],
])('cuts %s like the lowest of the elements that it is made of, if these were all cut', async (_, merge, otherwise) => {
  for (const [way, power, expected] of [
    [VECTOR_CUTTING, 77, [VECTOR_CUTTING, 77]],
    [VECTOR_CUTTING, 60, [VECTOR_CUTTING, 77]],
    [VECTOR_ENGRAVING, 60, otherwise],
  ] as const) {
    await open();
    const canvas = editor.canvas!;
    const process = (id: string, processingType: string, power: number) => {
      parameters().elements = [{ id, type: 'RECT' }];
      parameters().setProcessDataValues('processingType', processingType);
      parameters().setProcessDataValues('power', power);
    };
    canvas.importDisplayJSON([rectangle('low'), rectangle('high', { x: 20 })], { createNewID: false });
    parameters().canvasId = editor.currentId;
    process('low', VECTOR_CUTTING, 77);
    process('high', way, power);
    canvas.selectSpecDisplays(['high', 'low']);
    merge(canvas);
    const [{ id }] = canvas.getInteractiveElements();
    const { processingType, data } = parameters().getProcessingData()[id];
    expect([processingType, data[processingType].parameter.customize!.power]).toEqual(expected);
  }
});
