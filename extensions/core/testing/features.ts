import { BATCH_CREATE_TYPE } from '@/canvas/enums';
import type { VectorPlugin } from '@/canvas/tools/vector/vector-plugin';
import { handleUpdateStyle } from '@/editor/commands/change-texts';
import { moveToLayer } from '@/editor/page/layers/layer-actions';
import { BatchTemplateService, typeOfElement } from '@/library/batch/batch-template-service';
import { ResultCanvases } from '@/library/batch/arrange/result-canvases';
import { saveCanvasData } from '@/library/batch/arrange/write-results';
import { IEntryType } from '@/library/batch/names';
import { openTemplate } from '@/library/batch/wizard/open-template';
import { useBatchTable } from '@/library/batch/wizard/use-batch-table';
import { useTangentLineStore } from '@/library/tools/lead-lines/tangent-line-store';
import { useSmartComposingStore } from '@/library/tools/nesting/smart-composing-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { useOperationStore } from '@/project/history/operation-store';
import { useEditorState } from '@/project/stores/editor-state';
import { neighbours } from '@/project/neighbours';
import { useBatchCreateStore } from '@/project/stores/batch-create-store';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { TangentLineType } from '@/protocol/lead-lines';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { gridOver } from '../surface/area';
import { noteMeasured } from '../surface/measured-here';
import { MACHINES } from './project-with-machines';
import { NotOffered, type SomeoneAtWork } from './someone-at-work';

type Press = (someone: SomeoneAtWork) => Promise<unknown>;

/** Something that the page offers, and what has to be true of it whatever was done before. */
export interface Feature {
  press: Press;
  /** What is made stays as it was, is only moved or turned, or is made so many times. */
  makes?: 'the same' | 'moved' | number;
  /** Changes how elements are processed. All others leave that alone. */
  isChoice?: boolean;
  isOtherMachine?: true;
  /** Steps go with the machine that they were made for, and with the page. */
  hasHistory?: false;
}

const all =
  (id: Parameters<SomeoneAtWork['press']>[0], kind?: Parameters<SomeoneAtWork['choose']>[0], least = 1): Press =>
  async someone => {
    await someone.choose(kind, { least });
    await someone.press(id);
  };
const field =
  (change: Record<string, unknown>, ...chosen: Parameters<SomeoneAtWork['choose']>): Press =>
  async someone => {
    await someone.choose(...chosen);
    if (!someone.editor.isSelectionFree()) throw new NotOffered('locked');
    await someone.editor.updateDisplayAttr(change);
  };
/** Of what is cut; where nothing is, there are no such fields. */
const ofCuts =
  (change: (someone: SomeoneAtWork) => void): Press =>
  async someone => {
    const known = someone.project.source.getProcessingData();
    const ids = someone.elements.map(({ id }) => id);
    const cuts = ids.filter(id => known[id]?.processingType === PROCESSING_TYPE.VECTOR_CUTTING);
    if (!cuts.length) throw new NotOffered('nothing is cut');
    someone.canvas.selectSpecDisplays(cuts);
    await someone.rest();
    change(someone);
  };

/** Where nothing would be left, the page says so, and waits until somebody has read it. */
const combine =
  (id: 'unite' | 'subtract'): Press =>
  async someone => {
    await someone.choose('vector', { least: 2 });
    const done = someone.press(id);
    const isEmpty = new Promise<never>((_, refuse) => {
      const timer = setInterval(() => {
        const { visible, promiseHandler } = useEditorState().boolOpTipsModalOptions;
        if (!visible) return;
        clearInterval(timer);
        useEditorState().boolOpTipsModalOptions = { visible: false, promiseHandler: null };
        promiseHandler?.resolve(undefined);
        refuse(new NotOffered('nothing would be left'));
      }, 5);
      done.finally(() => clearInterval(timer)).catch(() => {});
    });
    isEmpty.catch(() => {});
    await Promise.race([done, isEmpty]);
  };

const paste: Press = async someone => {
  await someone.press('copy');
  await someone.press('paste');
};

async function repeat(someone: SomeoneAtWork, type: BATCH_CREATE_TYPE): Promise<void> {
  await someone.choose();
  const store = useBatchCreateStore();
  store.resetBatchCreateLinerAttrs();
  store.resetBatchCreateRadialAttrs();
  const params = type === BATCH_CREATE_TYPE.LINER ? store.liner : store.radial;
  someone.canvas.batchCreateOnTemp(type, { ...params });
  await someone.rest();
  someone.editor.batchCreateFinish(false);
}

/** Another way of working, with what it has to know. */
const inMode =
  (mode: string, values: Record<string, unknown> = {}): Press =>
  async someone => {
    const { forms, connector } = someone.project;
    if (!connector.ext!.processingModes.some(({ value }) => value === mode)) throw new NotOffered(mode);
    forms.deviceDataHandler('mode', { value: mode });
    await someone.rest();
    for (const [name, value] of Object.entries(values)) forms.deviceDataHandler(name, value);
  };

/** A hill on the bed, as the machine finds it. */
async function measureSurface(someone: SomeoneAtWork): Promise<void> {
  const { worldWidth: width, worldHeight: height } = someone.canvas.viewport;
  const area = { x: 0, y: 0, width, height };
  const heightAt = (x: number, y: number) => 10 * Math.sin((x / width) * Math.PI) * Math.sin((y / height) * Math.PI);
  const curve = { area, points: gridOver(area, 20).map(([x, y]) => ({ x, y, z: heightAt(x, y) })) };
  await inMode(PROCESSING_MODE.CURVE_PROCESS)(someone);
  await noteMeasured(curve, neighbours.device.ext!.deviceInfo.snCode, '');
  someone.project.forms.deviceDataHandler('curve', curve);
}

/** The wizard, with what it proposes or one that is exchanged. */
async function openWizard(someone: SomeoneAtWork, kind?: 'TEXT') {
  const data = BatchTemplateService.batchTemplateData!;
  someone.editor.exitCanvasAllEditing();
  data.syncVarListWithCanvas(true);
  BatchTemplateService.openExtraBatchPanel();
  BatchTemplateService.readTemplate(data);
  await openTemplate(data);
  const displays = data.canvasData?.displays ?? [];
  const largest = displays.find(({ id }) => id === BatchTemplateService.findMaxAreaDisplay());
  if (!largest) throw new NotOffered('empty');
  const variable = displays.find(({ type }) => type === kind) ?? largest;
  if (!data.varList.length) {
    const [id, type] = [variable.id!, typeOfElement(variable)];
    data.proposeVar({
      ...{ id, type, name: 'first', attr: { fitType: 'fit', align: 'center' } },
      sourceData: BatchTemplateService.getSourceData(id, type),
      originAttr: BatchTemplateService.getBatchDisplayAttr(id),
    });
  }
  const table = useBatchTable(data);
  if (table.rows.value.length < 2) table.add();
  await someone.rest();
  return { data, table };
}

/** All pieces at once. */
async function batchDesign(someone: SomeoneAtWork): Promise<void> {
  const { data } = await openWizard(someone);
  BatchTemplateService.destroyToolCanvas();
  const results = new ResultCanvases(data);
  await results.build();
  const pieces = results.readPieces()!;
  await saveCanvasData(data, pieces);
  data.saveLastTableData();
  if (someone.editor.currentId === data.canvasId) BatchTemplateService.giveUpTemplate(data.canvasId);
  await results.dispose();
}

/** One piece after another. The first guest has got hers when the list is read anew, and the second one's is as drawn. */
async function series(someone: SomeoneAtWork): Promise<void> {
  await inMode(PROCESSING_MODE.BATCH_PROCESS_VARIABLES)(someone);
  BatchTemplateService.setEntryType(IEntryType.BATCH_PROCESSING);
  const { data, table } = await openWizard(someone, 'TEXT');
  const [cell] = table.rows.value[0].cells;
  if (cell.type === 'TEXT') table.setText(cell, 0, 'Bo');
  BatchTemplateService.destroyToolCanvas();
  data.saveLastTableData();
  BatchTemplateService.noteRowJob(table.rows.value[0].id, { id: 'first', isFinished: true });
  const rows = [...data.tableData.top!.values()];
  await table.replace(new Map(rows.map(row => [crypto.randomUUID(), { ...row, list: undefined }])));
}

async function nest(someone: SomeoneAtWork): Promise<void> {
  const ids = await someone.choose();
  const store = useSmartComposingStore();
  const { worldWidth, worldHeight } = someone.canvas.viewport;
  store.followReach({ width: worldWidth, height: worldHeight });
  await store.startSmartComposing(ids, { ...store.config, regionsFile: '' });
}

async function maskPhoto(someone: SomeoneAtWork): Promise<void> {
  const [[photo], [shape]] = [await someone.choose('photo', { most: 1 }), await someone.choose('shape', { most: 1 })];
  someone.canvas.selectSpecDisplays([photo, shape]);
  if (!someone.canvas.canBuildBitmapMask()) throw new NotOffered('mask');
  someone.canvas.selectedBuildAndStartEditMaskAction();
  await someone.rest();
  someone.editor.endEditMask();
}

const leadLines =
  (tangentLineType: TangentLineType): Press =>
  async someone => {
    if (!neighbours.device.ext?.tangentLine) throw new NotOffered('no lead lines');
    const ids = await someone.choose('shape');
    await useTangentLineStore().generateAuto(ids, { tangentLineType, length: 1 }, { needRecord: true });
  };

const plain = (press: Press): Feature => ({ press });
const same = (press: Press): Feature => ({ press, makes: 'the same' });
const moved = (press: Press): Feature => ({ press, makes: 'moved' });
const times = (makes: number, press: Press): Feature => ({ press, makes });
const choice = (press: Press): Feature => ({ press, isChoice: true });

/** The one that is chosen, and another one. */
const machinesOf = ({ project }: SomeoneAtWork) => {
  const [laser, , cutter] = MACHINES;
  const own = MACHINES.find(({ extId }) => extId === project.connector.ext?.id)!;
  return [own, own === laser ? cutter : laser];
};

/** What a press does, with what its panel proposes. */
export const FEATURES: Record<string, Feature> = {
  move: moved(field({ x: 70 })),
  turn: moved(field({ angle: 90 })),
  'turn a little': plain(field({ angle: 20 })),
  mirror: moved(all('horizontallyFlip')),
  scale: plain(field({ width: 75 })),
  'turn the photo': plain(field({ angle: 90 }, 'photo')),
  'mirror the photo': moved(all('horizontallyFlip', 'photo')),
  'mirror the shapes': moved(all('verticallyFlip', 'shape')),
  'widen the largest': plain(field({ width: 72 }, 'shape', { most: 1 })),
  'align left': plain(all('leftAlign', undefined, 2)),
  'align centres': plain(all('alignCenter', undefined, 2)),
  group: same(all('group', undefined, 2)),
  ungroup: same(all('ungroup')),
  duplicate: plain(async someone => {
    await someone.choose();
    await paste(someone);
  }),
  'cut and paste': same(async someone => {
    await someone.choose();
    await someone.press('cut');
    await someone.press('paste');
  }),
  'paste from another project': plain(async someone => {
    await someone.choose();
    await someone.press('copy');
    await someone.rest();
    QCanvasManager.clipboardData = { canvasId: '', data: [] };
    await someone.press('paste');
  }),
  'paste on another canvas': plain(async someone => {
    await someone.choose();
    await someone.press('copy');
    await someone.editor.editorAddCanvas();
    await someone.rest();
    await someone.press('paste');
  }),
  'repeat in rows': times(4, someone => repeat(someone, BATCH_CREATE_TYPE.LINER)),
  'repeat around a point': plain(someone => repeat(someone, BATCH_CREATE_TYPE.RADIAL)),
  outline: plain(async someone => {
    await someone.choose('vector');
    const keepInner = { offset: 2, keepInner: true, joinType: 'round', outlineGenerateType: ['external' as const] };
    await someone.editor.extractContours(keepInner);
    if (!someone.canvas.tempOutline?.length) throw new NotOffered('no outline');
    someone.canvas.confirmOutline();
  }),
  unite: plain(combine('unite')),
  subtract: plain(combine('subtract')),
  'make a compound path': plain(all('makeCompoundPath', 'shape', 2)),
  // Holes become areas of their own.
  'release a compound path': plain(all('releaseCompoundPath', 'shape')),
  'move a node': plain(async someone => {
    const [id] = await someone.choose('shape', { most: 1 });
    if (!someone.editor.isWholeSelectionFree()) throw new NotOffered('locked');
    someone.canvas.updateSubEditMode('VECTOR_EDITOR', { display: id });
    const plugin = someone.canvas.modeManager.curSubEditMode!.curPlugin as VectorPlugin;
    plugin.vectorOperator.select([[...plugin.path.nodes()][0].value.id]);
    plugin.translateSelected({ x: -2, y: -2 });
    someone.editor.exitCanvasAllEditing();
  }),
  'text to path': same(all('textToPath', 'text')),
  'split text': same(all('splitText', 'text')),
  'weld text': plain(all('weldText', 'text')),
  'write another text': plain(async someone => {
    await someone.choose('text', { most: 1 });
    await handleUpdateStyle('text', 'Bo');
  }),
  'letters apart': plain(async someone => {
    await someone.choose('text');
    await handleUpdateStyle('letterSpacing', 2);
  }),
  'bend text': plain(field({ style: { curveX: 56, curveY: 12 } }, 'text', { most: 1 })),
  'mask the photo': plain(maskPhoto),
  'mask and release': same(async someone => {
    await maskPhoto(someone);
    await someone.choose('photo', { most: 1 });
    someone.canvas.selectedReleaseMaskAction();
  }),
  'crop the photo': plain(async someone => {
    await someone.choose('photo', { most: 1 });
    const store = useBitmapStore();
    await store.handleCropperEdit();
    const { id, surface, place } = store.picture!;
    const half = Object.assign(document.createElement('canvas'), { width: surface.width, height: surface.height / 2 });
    half.getContext('2d')!.drawImage(surface, 0, 0);
    await store.saveImageProcess({ id, surface: half, place: { ...place, height: place.height / 2 } });
  }),
  'invert the photo': plain(field({ colorInverted: true }, 'photo')),
  'trace the photo': plain(async someone => {
    await someone.choose('photo', { most: 1 });
    const store = useBitmapStore();
    await store.handleNewBitmapTrace();
    const params = { aberrationThreshold: 100, turdsize: 0, alphamax: 0.8, layeredByColor: true };
    await store.generatorImageTracing({ params, type: 'imageTracing' });
    if (!store.tracedPaths.length) throw new NotOffered('no lines');
    await store.saveImageTracing();
  }),
  'bring to front': same(async someone => {
    await someone.choose('shape', { most: 1 });
    await someone.press('frontLayer');
  }),
  lock: same(all('lock')),
  hide: plain(async someone => {
    await someone.choose('shape', { most: 1 });
    await someone.press('toggleVisible');
  }),
  delete: plain(async someone => {
    await someone.choose('vector', { most: 1 });
    await someone.press('delete');
  }),
  'other layer': same(async someone => {
    await someone.choose('shape', { most: 1 });
    moveToLayer({ layerTag: '#ff0000', layerColor: '#ff0000' }, 'Bottom_bar');
  }),
  'other canvas and back': same(async someone => {
    const { currentId } = someone.editor;
    await someone.editor.editorAddCanvas();
    await someone.rest();
    someone.editor.actionChangeCanvas(currentId);
  }),
  material: plain(async ({ project: { materials } }) => {
    const other = materials.materialList[3];
    if (!other) throw new NotOffered('no materials');
    materials.updateMaterial(other.id);
  }),
  'other machine and back': {
    async press(someone) {
      const [own, other] = machinesOf(someone);
      await someone.project.changeMachine(other);
      await someone.rest();
      await someone.project.changeMachine(own);
    },
    makes: 'the same',
    hasHistory: false,
  },
  'other machine': {
    press: someone => someone.project.changeMachine(machinesOf(someone)[1]),
    isOtherMachine: true,
    hasHistory: false,
  },
  'save and open': { press: someone => someone.reopen('local'), makes: 'the same', hasHistory: false },
  'come back after a crash': { press: someone => someone.reopen('cache'), makes: 'the same', hasHistory: false },
  'other mode and back': same(async someone => {
    const { forms, connector } = someone.project;
    const [first, other] = connector.ext!.processingModes;
    if (!other) throw new NotOffered('one mode');
    forms.deviceDataHandler('mode', { value: other.value });
    await someone.rest();
    forms.deviceDataHandler('mode', { value: first.value });
  }),
  conveyor: same(inMode(PROCESSING_MODE.LASER_CONVEYOR_FEEDER)),
  'round workpiece': choice(inMode(PROCESSING_MODE.LASER_CYLINDER, { diameter: 80 })),
  'curved surface': choice(measureSurface),
  relief: choice(inMode(PROCESSING_MODE.RELIEF_PROCESS)),
  'cut the shapes': choice(async someone => {
    await someone.choose('shape');
    someone.set('processingType', PROCESSING_TYPE.VECTOR_CUTTING);
  }),
  'engrave the shapes': choice(async someone => {
    await someone.choose('shape');
    someone.set('processingType', PROCESSING_TYPE.VECTOR_ENGRAVING);
  }),
  'more power': choice(async someone => {
    await someone.choose('vector');
    someone.set('power', 77);
  }),
  'holding points': choice(ofCuts(someone => someone.set('enableBreakPoint', true))),
  'common edges': choice(ofCuts(someone => someone.set('common_edge', true))),
  'width of the cut': choice(ofCuts(someone => someone.set('enableKerf', true))),
  dots: choice(async someone => {
    await someone.choose('photo');
    someone.set('bitmapMode', 'Jarvis');
  }),
  ignore: choice(async someone => {
    await someone.choose('shape', { most: 1 });
    someone.set('processIgnore', true);
  }),
  'lead lines': plain(leadLines(TangentLineType.INSIDE)),
  'lead lines outside': plain(leadLines(TangentLineType.OUTSIDE)),
  nesting: plain(nest),
  'batch design': times(3, batchDesign),
  'a second list': same(series),
  'undo and redo': same(async someone => {
    const { operationStack, stackPointer } = useOperationStore();
    if (!operationStack.length || !stackPointer) throw new NotOffered('no step');
    await someone.press('undo');
    await someone.rest();
    await someone.press('redo');
  }),
  'undo all and redo all': same(async someone => {
    const history = useOperationStore();
    if (!history.stackPointer) throw new NotOffered('no step');
    const count = history.stackPointer;
    while (history.stackPointer) await history.undo();
    await someone.rest();
    while (history.stackPointer < count) await history.redo();
  }),
};
