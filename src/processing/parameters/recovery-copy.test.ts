// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { delay } from '@/platform/async';
import { useOperationStore } from '@/project/history/operation-store';
import { announceChange } from '@/project/announce-change';
import { buildDocument, isProjectChanged, visibleCanvases } from '@/project/document/live-document';
import { noteUnchanged } from '@/project/document/opened-document';
import { flushProcessParameters } from '@/project/project-mirror';
import type { EditorStore } from '@/project/stores/editor-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CloudFileParser } from '@/recovery/copy-records';
import { useCloudStorageStore } from '@/recovery/copy-tables';
import { useProjectStorage } from '@/recovery/project-storage';
import { readCopyState } from '@/recovery/unsaved-mark';
import { inRandomRounds, limitOf, type Random } from '../../../tests/helpers/random';
import { connectMachine } from '../testing/connect-machine';
import type { ProcessingDataSource } from './processing-data-source';
import { useDataSource } from './use-data-source';

const PROJECT = 'kept';
const { LASER_PLANE, LASER_CYLINDER } = PROCESSING_MODE;
const TYPES = [PROCESSING_TYPE.VECTOR_CUTTING, PROCESSING_TYPE.VECTOR_ENGRAVING, PROCESSING_TYPE.FILL_VECTOR_ENGRAVING];
let editor: EditorStore;
let source: ProcessingDataSource;
let forms: ReturnType<typeof useDataSource>;

/** As the page does when the canvas or the selection changes. */
const select = (ids: string[]) => {
  forms.updateCanvasId(editor.currentId);
  editor.canvas!.selectSpecDisplays(ids);
  forms.updateSelectedElements(ids.map(id => ({ id, type: 'RECT', isFill: false })));
};

beforeEach(async () => {
  editor = await openEditor(PROJECT, false);
  ({ source } = connectMachine(parametersOf => announceChange({ parametersOf })));
  await useProjectStorage().handleCreateProject({ id: PROJECT, name: 'Kept' });
  await editor.initEditor();
  forms = useDataSource();
  source.setCanvas('new');
  editor.canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  select(['a']);
});

const toPlain = (value: unknown): any =>
  JSON.parse(JSON.stringify(value, (_, one) => (one instanceof Map ? { value: [...one] } : one)));

/** What both the live project and its copy say, in one form. */
const essenceOf = (document: unknown) => {
  const { canvas: canvases, device } = toPlain(document);
  const parameters = new Map<string, any>(device.data.value);
  return canvases.map(({ id, title, displays }: any) => {
    // A canvas without parameters begins with those of the machine.
    const { mode, data, displays: records } = parameters.get(id) ?? toPlain(source.deviceDataFormatter('new'));
    const places = displays.map((one: any) => [one.id, one.x]);
    return { id, title, places, mode, values: data[mode], records: Object.fromEntries(records.value) };
  });
};
const live = () => essenceOf(buildDocument(visibleCanvases()));

/** What a start after a crash would find. */
const copy = async () => {
  const rows = await useProjectStorage().handleGetProjectAllData();
  return essenceOf((await CloudFileParser.assemble(rows!)).parseData);
};

/** Canvases tell what has changed a moment later. */
const lateReports = () => delay(400);

it('has the mode and the values that were seen last, also after undo and redo', async () => {
  const { undo, redo } = useOperationStore();
  const inCopy = async () => {
    await flushProcessParameters();
    const [{ mode, records }] = await copy();
    return { mode, power: records.a.data[records.a.processingType].parameter.customize.power };
  };
  forms.elementDataHandler('power', 7);
  forms.deviceDataHandler('mode', { value: LASER_CYLINDER });
  expect(await inCopy()).toEqual({ mode: LASER_CYLINDER, power: 7 });
  await undo();
  expect(await inCopy()).toEqual({ mode: LASER_PLANE, power: 7 });
  await undo();
  expect(await inCopy()).toEqual({ mode: LASER_PLANE, power: 20 });
  await redo();
  await redo();
  expect(await inCopy()).toEqual({ mode: LASER_CYLINDER, power: 7 });
});

it('doesn’t pass for a project without parameters when they can’t be read', async () => {
  forms.elementDataHandler('power', 7);
  await flushProcessParameters();
  const { dbManager } = useCloudStorageStore();
  const getData = dbManager.getData.bind(dbManager);
  const disk = vi.spyOn(dbManager, 'getData').mockImplementation(async (table, keys) => {
    if (table === 'processParams') throw new Error('broken');
    return getData(table, keys);
  });
  await expect(copy()).rejects.toThrow('broken');
  disk.mockRestore();
  expect((await copy())[0].records).toHaveProperty('a');
});

it('has what was measured in a mode that was undone and made again', async () => {
  const { undo, redo } = useOperationStore();
  const curve = { heights: [1, 2] };
  forms.deviceDataHandler('mode', { value: LASER_CYLINDER });
  source.setDeviceFormValues('curve', curve);
  await undo();
  await flushProcessParameters();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5000 });
  await redo();
  vi.useRealTimers();
  await flushProcessParameters();
  expect((await copy())[0].values).toMatchObject({ curve });
});

it('has how a mask is processed, also while that is moved in its picture', async () => {
  const canvas = editor.canvas!;
  canvas.importDisplayJSON(
    [rectangle('photo', { type: 'BITMAP', base64: 'data:,', originWidth: 50, originHeight: 50 })],
    {
      createNewID: false,
    },
  );
  canvas.buildMask(canvas.getElementById('a')!, canvas.getElementById('photo')!);
  const idsInCopy = async () => {
    announceChange({ parametersOf: editor.currentId });
    await flushProcessParameters();
    return Object.keys((await copy())[0].records).sort();
  };
  expect(await idsInCopy()).toEqual(['a', 'photo']);
  canvas.selectSpecDisplays(['photo']);
  canvas.selectedStartEditMaskAction();
  expect(await idsInCopy()).toEqual(['a', 'photo']);
});

it('knows where the pictures of a canvas lie that came back before the disk had deleted it', async () => {
  const base64 = `data:image/png;base64,${'A'.repeat(3_000_000)}`;
  const photo = rectangle('photo', { type: 'BITMAP', base64, originWidth: 50, originHeight: 50 });
  editor.canvas!.importDisplayJSON([photo], { createNewID: false });
  await useCloudStorageActionStore().flush({ everything: true });
  const { handleCreateCanvas, handleDeleteCanvas } = useCanvasStorage();
  const deleted = handleDeleteCanvas(editor.currentId);
  await handleCreateCanvas({ id: editor.currentId });
  await deleted;
  const { assetsList } = (await useProjectStorage().handleGetProjectAllData())!;
  expect(assetsList).toMatchObject([{ displays: [{ id: 'photo' }] }]);
});

it('counts as unsaved work when something is undone or made again after saving', async () => {
  const { undo, redo } = useOperationStore();
  const { noteSaved } = useCloudStorageActionStore();
  forms.elementDataHandler('power', 7);
  for (const step of [undo, redo]) {
    await lateReports();
    await noteSaved();
    expect(await readCopyState(PROJECT)).toBe('saved');
    await step();
    await vi.waitFor(async () => expect(await readCopyState(PROJECT)).toBe('unsaved'));
  }
});

it('counts as unsaved when a value is changed while the copy is being marked as saved', async () => {
  const recorder = useCloudStorageActionStore();
  for (let pause = 0; pause < 12; pause++) {
    recorder.noteUnsaved();
    await recorder.flush();
    const saved = recorder.noteSaved();
    for (let turn = 0; turn < pause; turn++) await null;
    recorder.noteUnsaved();
    await saved;
    expect(await readCopyState(PROJECT), `after ${pause} turns`).toBe('unsaved');
  }
});

const noteSavedNow = async () => {
  noteUnchanged(buildDocument(visibleCanvases()));
  await useCloudStorageActionStore().noteSaved();
};

it('counts a value that was changed after saving as unsaved, so that nobody closes the tab without a question', async () => {
  forms.elementDataHandler('power', 7);
  await noteSavedNow();
  expect(isProjectChanged()).toBe(false);
  forms.elementDataHandler('power', 8);
  expect(isProjectChanged()).toBe(true);
});

/** Anything that a user or a panel does, each without a word to the copy. */
async function makeChange(random: Random, id: string): Promise<void> {
  const ids = editor.canvas!.getInteractiveElements().map(one => one.id);
  const some = ids.filter(() => random.chance());
  const steps: Record<string, () => unknown> = {
    draw: () => editor.canvas!.importDisplayJSON([rectangle(id)], { createNewID: false }),
    move: () => some.length && editor.canvas!.updateSelectedAttributes({ x: random.below(300) }, some),
    remove: () => some.length && editor.canvas!.removeElements(some),
    addCanvas: () => visibleCanvases().length < 4 && editor.editorAddCanvas(),
    removeCanvas: () =>
      visibleCanvases().length > 1 && editor.editorRemoveCanvas({ id: random.pick(visibleCanvases()).id }),
    showCanvas: () => editor.actionChangeCanvas(random.pick(visibleCanvases()).id),
    nameCanvas: () => editor.editorRenameCanvas({ id: editor.currentId, name: `C${random.below(99)}` }),
    sortCanvases: () => editor.sortCanvas({ curIndex: 0, updateIndex: random.below(editor.canvasList.length) }),
    setMode: () => forms.deviceDataHandler('mode', { value: random.pick([LASER_PLANE, LASER_CYLINDER]) }),
    setType: () => forms.elementDataHandler('processingType', random.pick(TYPES)),
    setSpeed: () => forms.elementDataHandler('speed', 1 + random.below(90)),
    ignore: () => forms.elementDataHandler('processIgnore', random.chance()),
    testArray: () => source.updateParamTest({ testDisplays: some.map(one => ({ id: one, value: { power: 33 } })) }),
    material: () => source.setDeviceFormValues('material', { id: random.below(9), processingData: {} }),
  };
  const { undo, redo } = useOperationStore();
  if (random.chance(0.3)) await (random.chance(0.6) ? undo() : redo());
  else await random.pick(Object.values(steps))();
  select(editor.canvas!.getInteractiveElements().flatMap(one => (random.chance() ? one.id : [])));
}

it(
  'follows whatever is done, and counts as unsaved from then on',
  async () => {
    await inRandomRounds({ seed: 5, rounds: 12 }, async (random, round) => {
      await lateReports();
      await noteSavedNow();
      const before = live();
      for (let step = 0; step < 3; step++) await makeChange(random, `r${round}-${step}`);
      await vi.waitFor(async () => expect(await copy()).toEqual(live()), { timeout: 5000, interval: 100 });
      if (JSON.stringify(before) === JSON.stringify(live())) return;
      expect(isProjectChanged()).toBe(true);
      await vi.waitFor(async () => expect(await readCopyState(PROJECT)).toBe('unsaved'));
    });
  },
  limitOf(240_000),
);
