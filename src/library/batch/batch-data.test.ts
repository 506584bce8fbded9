// @vitest-environment happy-dom
import { files, host } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { delay } from '@/platform/async';
import { addFeature } from '@/project/feature';
import { neighbours } from '@/project/neighbours';
import type { EditorStore } from '@/project/stores/editor-store';
import { projectRevision } from '@/project/project-status';
import { useProjectStore } from '@/project/stores/project-store';
import { changesEnd } from '@/project/stores/editor/pending-changes';
import { useOperationStore } from '@/project/history/operation-store';
import { isProjectChanged } from '@/project/document/live-document';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CloudFileParser } from '@/recovery/copy-records';
import { useProjectStorage } from '@/recovery/project-storage';
import { mount } from '@/ui/testing/mount';
import { ResultCanvases } from './arrange/result-canvases';
import { saveCanvasData } from './arrange/write-results';
import { BatchTemplateService } from './batch-template-service';
import type { BatchTemplateData } from './data/batch-template-data';
import { digestOf, toContent } from './data/contents';
import { readBatchData } from './data/stored-form';
import {
  alignTable,
  createCell,
  createSeedRow,
  findExchanged,
  withContent,
  type BatchTable,
  type BatchVariable,
} from './data/table';
import { collectRows } from './files/export-table';
import { readPastedCells } from './files/pasted-cells';
import { ECanvasType } from './names';
import BatchTableView from './wizard/batch-table.vue';
import { useBatchTable } from './wizard/use-batch-table';

const PIXEL = 'data:image/png;base64,iVBORw0KGgo=';
const variable = (id: string, type: BatchVariable['type'] = 'TEXT'): BatchVariable => {
  const sourceData = type === 'TEXT' ? { text: id } : { base64: PIXEL };
  return { id, type, name: `${id}_1`, attr: { fitType: 'fit', align: 'center' }, sourceData };
};
const texts = (table: BatchTable | null) =>
  [...(table?.values() ?? [])].map(({ data }) => data.map(cell => cell.value));

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

let editor: EditorStore;
let data: BatchTemplateData;

beforeEach(async () => {
  files.clear();
  editor = await openEditor();
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  editor.canvas!.importDisplayJSON([rectangle('name'), rectangle('photo')]);
  data = BatchTemplateService.batchTemplateData!;
});

it('keeps the cells of a variable that was taken away, for when it comes back', () => {
  const [name, job] = [variable('name'), variable('job')];
  const table: BatchTable = new Map([['r', { order: 0, data: [{ ...createCell(name), value: 'Anna' }] }]]);
  const both = alignTable(table, createSeedRow([job, name]));
  expect(texts(both)).toEqual([['job', 'Anna']]);
  const without = alignTable(both, createSeedRow([job]));
  expect([...without.values()][0].data.map(({ isDeleted }) => Boolean(isDeleted))).toEqual([false, true]);
  expect(texts(alignTable(without, createSeedRow([name])))).toEqual([['Anna', 'job']]);
});

it('writes each canvas’s table into the project and reads it back; without a table, the variables', async () => {
  const photo = variable('photo', 'BITMAP');
  data.addVar(variable('name'));
  data.addVar(photo);
  const row = (text: string) => [
    { ...createCell(variable('name')), value: text },
    withContent(createCell(photo), toContent(PIXEL)!, { width: 3, height: 4 }),
  ];
  data.recordTable(new Map(['Anna', 'Ümit'].map((text, order) => [text, { order, data: row(text) }])));
  BatchTemplateService.noteRowJob('Ümit', { id: 'job', isFinished: true });
  expect(isProjectChanged()).toBe(true);

  const other = await editor.editorAddCanvas({ isRecord: false });
  editor.canvas!.importDisplayJSON([rectangle('title')]);
  BatchTemplateService.batchTemplateData!.addVar(variable('title'));

  useProjectStore().updatePath('/docs/a.kvx');
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(isProjectChanged()).toBe(false);
  const [first, second] = JSON.parse(new TextDecoder().decode(files.get('/docs/a.kvx') as Uint8Array)).canvas;
  expect(first.batchData.importData['Ümit'].data[1].sourceData).toEqual({
    base64: PIXEL,
    imgSize: { width: 3, height: 4 },
  });
  expect(second.batchData).toEqual({ varList: [{ id: 'title', type: 'TEXT', name: 'title_1', attr: photo.attr }] });

  for (const id of [first.id, other.id]) BatchTemplateService.delBatchTemplateData(id);
  await BatchTemplateService.setImportBatchData([first, second]);
  const read = BatchTemplateService.getDataMap;
  expect(texts(read.get(first.id)!.currentTableData).map(([text]) => text)).toEqual(['Anna', 'Ümit']);
  expect(read.get(other.id)!.varList.map(({ name }) => name)).toEqual(['title_1']);
  expect(BatchTemplateService.getCompleteRows(first.id).map(({ job }) => job?.id)).toEqual([undefined, 'job']);
  // What has been taken over isn't kept twice.
  expect(first.batchData).toBeUndefined();
});

it('takes all changes back that were made since the wizard was opened', () => {
  data.addVar(variable('name'));
  BatchTemplateService.openExtraBatchPanel();
  expect(data.checkIsChange()).toBe(false);
  data.recordTable(new Map([['r', { order: 0, data: [{ ...createCell(variable('name')), value: 'x' }] }]]));
  data.undoTable();
  expect(data.checkIsChange()).toBe(true);
  data.removeVars(['name']);
  data.abandonChangeData();
  expect([data.checkIsChange(), data.varList.length, data.currentTableData]).toEqual([false, 1, null]);
});

it('asks about a typo that was mended, also after a step was taken back while nobody saw the wizard', () => {
  const type = (value: string) =>
    data.recordTable(new Map([['r', { order: 0, data: [{ ...createCell(variable('name')), value }] }]]));
  data.addVar(variable('name'));
  type('Ana');
  type('Anna');
  BatchTemplateService.openExtraBatchPanel();
  data.undoTable();
  type('Hannah');
  data.redoTable();
  expect(data.checkIsChange()).toBe(true);
});

it('names the rows that a series leaves out', () => {
  data.addVar(variable('name'));
  const row = (value: string, order: number) => {
    const cells = [{ ...createCell(variable('name')), value }];
    return [String(order), { order, data: cells }] as const;
  };
  data.recordTable(new Map(['a', '', 'b', '', '', ''].map(row)));
  expect(BatchTemplateService.getRowsLeftOut()).toBe('2, 4–6');
  expect(BatchTemplateService.getCompleteRows().map(({ order }) => order)).toEqual([0, 2]);
});

it('lets a variable and its table wait while its element is gone', () => {
  data.addVar(variable('name'));
  data.recordTable(new Map([['r', { order: 0, data: [createCell(variable('name'))] }]]));
  editor.canvas!.removeElements(['name'], true);
  data.syncVarListWithCanvas(true);
  expect(data.varList).toEqual([]);
  // Somebody looks into the wizard meanwhile.
  data.saveLastTableData();
  editor.canvas!.undo();
  data.syncVarListWithCanvas(true);
  expect(data.varList).toHaveLength(1);
  expect(data.tableData.top?.size).toBe(1);
});

it('keeps the table of an element that came back a moment before, is edited, masks a picture, or can’t be read', async () => {
  const canvas = editor.canvas!;
  const picture = rectangle('picture', { type: 'BITMAP', base64: 'data:,', originWidth: 50, originHeight: 50 });
  const logo = rectangle('logo', { type: 'PATH', dPath: 'M10 10H30V20H10ZM40 10H50V20Z' });
  canvas.importDisplayJSON([picture, logo], { createNewID: false });
  data.addVar(variable('logo'));
  data.recordTable(new Map([['r', { order: 0, data: [{ ...createCell(variable('logo')), value: 'Anna' }] }]]));
  const saved = async () => (await BatchTemplateService.getSaveData()).importData?.r.data[0].sourceData;
  canvas.removeElements(['logo'], true);
  data.syncVarListWithCanvas(true);
  expect(await saved()).toBeUndefined();
  canvas.undo();
  expect(await saved()).toEqual({ text: 'Anna' });
  canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'logo' });
  data.syncVarListWithCanvas(true);
  expect([data.varList.length, await saved()]).toEqual([1, { text: 'Anna' }]);
  canvas.finishCurMode();
  canvas.buildMask(canvas.getElementById('logo')!, canvas.getElementById('picture')!);
  data.syncVarListWithCanvas(true);
  expect([data.varList.length, await saved()]).toEqual([0, { text: 'Anna' }]);
  // Its picture lies in a cloud that is out of reach.
  canvas.removeElements(['picture']);
  expect(await saved()).toBeUndefined();
  canvas.keepUnreadable([{ id: 'logo' }]);
  expect(await saved()).toEqual({ text: 'Anna' });
});

it('fills rows with their own texts though the table was looked at while the element was gone', async () => {
  const [name, photo] = [variable('name'), variable('photo')];
  const cells = [name, photo].map(one => ({ ...createCell(one), value: 'Anna' }));
  data.addVar(name);
  data.addVar(photo);
  data.recordTable(alignTable(new Map([['r', { order: 0, data: cells }]]), createSeedRow([photo])));
  const { r } = await BatchTemplateService.getTableData();
  expect(r.data.map(({ sourceData }) => sourceData?.text)).toEqual(['Anna', 'Anna']);
  expect((await BatchTemplateService.getSaveData()).importData!.r.data).toHaveLength(2);
});

it('makes no piece of which a part is missing, but one with what is being edited', async () => {
  const canvas = editor.canvas!;
  canvas.importDisplayJSON([rectangle('logo', { type: 'PATH', dPath: 'M10 10H30V20H10ZM40 10H50V20Z' })], {
    createNewID: false,
  });
  const photo = variable('photo', 'BITMAP');
  data.addVar(photo);
  const cell = createCell(photo);
  const typesOf = () =>
    BatchTemplateService.withRow('r', async (own, ids) => ids.map(id => own.getElementById(id)!.type).sort());
  const show = (known: object) => data.recordTable(new Map([['r', { order: 0, data: [{ ...cell, ...known }] }]]));
  // Its file has gone with a full disk.
  show({ value: 'lost' });
  await expect(typesOf()).rejects.toThrow('can’t be shown');
  data.removeVars(['photo']);
  show({ value: '' });
  canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'logo' });
  data.addVar(variable('name'));
  expect(await typesOf()).toEqual(['PATH', 'RECT', 'RECT']);
  // What the edit has left to do would reach the canvases of the next editor.
  await delay(20);
});

it('counts what the wizard proposes as no change until the user does something with it', () => {
  BatchTemplateService.openExtraBatchPanel();
  data.proposeVar(variable('photo', 'BITMAP'));
  expect(data.checkIsChange()).toBe(false);
  data.updateVar('photo', { name: 'Portrait' });
  expect(data.checkIsChange()).toBe(true);
  data.abandonChangeData();
  expect(data.varList).toEqual([]);
});

it('gives the recovery copy the same record as long as nothing changes, and takes its photos back as files', async () => {
  const [name, photo] = [variable('name'), variable('photo', 'BITMAP')];
  data.addVar(name);
  data.addVar(photo);
  const cells = [{ ...createCell(name), value: 'Anna' }, withContent(createCell(photo), toContent(PIXEL)!)];
  data.recordTable(new Map([['r', { order: 0, data: cells }]]));
  const record = async () => {
    const batchData = await BatchTemplateService.getSaveData({ asFiles: true });
    const canvas = { ...editor.canvas!.exportCanvasProjectJSON(), batchData };
    return (await CloudFileParser.moveResources(canvas as never, 'project')).canvas;
  };
  const stored = await record();
  expect((await record()).extendInfo).toEqual(stored.extendInfo);

  vi.stubGlobal(
    'fetch',
    async (url: string) => new Response(files.get(url.replace('http://localhost/files', '')) as string),
  );
  const project = { id: 'project', canvasList: [{ id: stored.id, title: '' }] };
  const rows = { project, canvasList: [stored], processingParamsList: [], assetsList: [] };
  const { parseData } = await CloudFileParser.assemble(rows as never, { asFiles: true });
  const [text, picture] = parseData.canvas[0].batchData.importData.r.data;
  expect(text.sourceData.text).toBe('Anna');
  expect(picture.sourceData.base64).toBeInstanceOf(Blob);
  expect(picture.sourceData.base64.type).toBe('image/png');
});

it.each([
  ['on the disk', true],
  ['in the record when the disk doesn’t take them', false],
])('has the last edit in the recovery copy while photos are being written, and then these %s', async (_, isWritten) => {
  editor = await openEditor('badges', false);
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  await useProjectStorage().handleCreateProject({ id: 'badges', name: 'Badges' });
  await editor.initEditor();
  editor.canvas!.importDisplayJSON([rectangle('name'), rectangle('photo')]);
  data = BatchTemplateService.batchTemplateData!;
  const [name, photo] = [variable('name'), variable('photo', 'BITMAP')];
  data.addVar(name);
  data.addVar(photo);
  await useCloudStorageActionStore().flush();

  let goOn = () => {};
  const disk = new Promise<void>(resolve => (goOn = resolve));
  vi.spyOn(host, 'beforeWrite').mockImplementation(async path => {
    if (!path.endsWith('.akvx')) return;
    await disk;
    if (!isWritten) throw new Error('full');
  });
  const cells = [createCell(name), withContent(createCell(photo), toContent(PIXEL)!)];
  const type = (value: string) =>
    data.recordTable(new Map([['r', { order: 0, data: [{ ...cells[0], value }, cells[1]] }]]));
  const read = () => useProjectStorage().handleGetProjectAllData();
  const written = async () => {
    const records = await read();
    return records!.canvasList[0].extendInfo.batchData.importData?.r.data.map(
      ({ sourceData }: any) => sourceData.text ?? sourceData.base64,
    );
  };
  const file = `badges/${cells[1].resourceId}.akvx`;
  for (const text of ['Anna', 'Ümit']) {
    type(text);
    await vi.waitFor(async () => expect(await written()).toEqual([text, file]), 5000);
  }
  // After a crash at this moment the photo comes from the cache.
  vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }));
  const { parseData } = await CloudFileParser.assemble((await read())!, { asFiles: true });
  const { table } = await readBatchData(parseData.canvas[0].batchData);
  expect(table!.get('r')!.data[1]).toMatchObject({ value: cells[1].value, currentFile: { type: 'image/png' } });

  const isDone = useCloudStorageActionStore().flush();
  goOn();
  await isDone;
  expect(files.get(`/data/temp_project/${file}`)).toBe(isWritten ? JSON.stringify(PIXEL) : undefined);
  expect(await written()).toEqual(['Ümit', isWritten ? file : PIXEL]);
});

it('lets a variable that the table doesn’t know yet show the template’s own content, also once it’s read back', async () => {
  data.addVar(variable('name'));
  data.recordTable(new Map([['r', { order: 0, data: [{ ...createCell(variable('name')), value: 'Anna' }] }]]));
  data.addVar(variable('photo', 'BITMAP'));
  const rows = [{ templateId: 'r', order: 0 }];
  expect(BatchTemplateService.getCompleteRows()).toEqual(rows);
  const canvas = { ...editor.canvas!.exportCanvasProjectJSON(), batchData: await BatchTemplateService.getSaveData() };
  await BatchTemplateService.setImportBatchData([canvas as never]);
  expect(BatchTemplateService.batchTemplateData!.varList).toHaveLength(2);
  expect(BatchTemplateService.getCompleteRows()).toEqual(rows);
});

it('keeps what stands for a photo that My Space could not give just now', async () => {
  const photo = variable('photo', 'BITMAP');
  const stored = { base64: 'https://storage.example/photo.akvx', imgSize: { width: 3, height: 4 } };
  const cells = [{ varID: 'photo', id: 'c', resourceId: 'photo of Anna', sourceData: stored }];
  const batchData = { varList: [photo], importData: { r: { order: 0, data: cells } } };
  // Steps from before an update of the project.
  data.recordTable(new Map([['old', { order: 0, data: [createCell(photo)] }]]));
  await BatchTemplateService.setImportBatchData([{ id: data.canvasId, batchData } as never]);
  expect(BatchTemplateService.getRowsLeftOut()).toBe('1');
  const written = await BatchTemplateService.getSaveData();
  expect(written.importData!.r.data).toMatchObject([{ resourceId: 'photo of Anna', sourceData: stored }]);
});

it('leaves in its pieces what an earlier table says of the template’s own photo, also when that comes late', async () => {
  const photo = variable('photo', 'BITMAP');
  const [address, cell] = ['https://storage.example/photo.akvx', { varID: 'photo', id: 'c', resourceId: 'photo' }];
  const importData = { r: { order: 0, data: [{ ...cell, sourceData: { base64: address } }] } };
  await BatchTemplateService.setImportBatchData([
    { id: data.canvasId, batchData: { varList: [photo], importData } } as never,
  ]);
  await BatchTemplateService.fetchMissing(async tables => {
    const { importData } = tables as { importData: { unread: { data: { sourceData: object }[] } } };
    Object.assign(importData.unread.data[0].sourceData, { base64: toContent(PIXEL) });
  });
  const [{ data: cells }] = data.tableData.top!.values();
  expect(cells[0]).toMatchObject({ value: 'photo', isOwn: true });
  expect([...findExchanged(data.tableData.top!)]).toEqual([]);
});

it('leaves a photo that was put where the storage’s own one comes late', async () => {
  const photo = variable('photo', 'BITMAP');
  const sourceData = { base64: 'https://storage.example/late', imgSize: { width: 3, height: 4 } };
  const cell = { varID: 'photo', id: 'c', resourceId: 'late', sourceData };
  const batchData = { varList: [photo], importData: { r: { order: 0, data: [cell] } } };
  await BatchTemplateService.setImportBatchData([{ id: data.canvasId, batchData } as never]);
  data.resetBeginData();
  const content = new Blob(['put in by hand'], { type: 'image/png' });
  await BatchTemplateService.fetchMissing(async tables => {
    const table = useBatchTable(data);
    table.setFile(table.cells.value[0], 0, { content, size: { width: 3, height: 4 } });
    const { importData } = tables as { importData: { unread: { data: { sourceData: object }[] } } };
    Object.assign(importData.unread.data[0].sourceData, { base64: toContent(PIXEL) });
  });
  const shown = () => [...data.tableData.top!.values()][0].data[0].currentFile;
  expect(shown()).toBe(content);
  // Whoever leaves the wizard without that has the one that came meanwhile.
  data.abandonChangeData();
  expect(shown()?.type).toBe('image/png');
  expect(shown()).not.toBe(content);
});

it('keeps with the rows which jobs have made their pieces', async () => {
  data.addVar(variable('name'));
  const row = (value: string) => ({ order: 0, data: [{ ...createCell(variable('name')), value }] });
  data.recordTable(new Map(['a', 'b', 'c'].map(id => [id, row(id)])));
  BatchTemplateService.noteRowJob('a', { id: 'first', isFinished: false });
  BatchTemplateService.noteRowJob('b', { id: 'second', isFinished: false });
  data.noteSaving()();
  // The user may have gone to another canvas meanwhile.
  await editor.editorAddCanvas({ isRecord: false });
  BatchTemplateService.finishRowJob('first');
  expect(data.differsFromFile()).toBe(true);
  const { canvasId } = data;
  const stored = { id: canvasId, batchData: await BatchTemplateService.getSaveData({ canvasId }) };
  BatchTemplateService.delBatchTemplateData(canvasId);
  await BatchTemplateService.setImportBatchData([structuredClone(stored) as never]);
  expect(BatchTemplateService.getDataMap.get(canvasId)!.differsFromFile()).toBe(false);
  await editor.editorChangeCanvas(canvasId);
  const jobs = () => BatchTemplateService.getCompleteRows().map(({ job }) => job?.isFinished);
  expect(jobs()).toEqual([true, false, undefined]);
  const takeBack = BatchTemplateService.restartRows();
  expect(jobs()).toEqual([undefined, undefined, undefined]);
  // Passed over since, and that was taken back as well.
  BatchTemplateService.noteRowJob('a', { id: '', isFinished: false });
  takeBack();
  expect(jobs()).toEqual([true, false, undefined]);
});

it('keeps pieces that a newer version of the project lacked, also when that is followed by another one', () => {
  data.addVar(variable('name'));
  const cell = { ...createCell(variable('name')), value: 'Anna' };
  data.recordTable(new Map([['a', { order: 0, data: [cell] }]]));
  const { canvasId } = data;
  const made = { id: 'made before', isFinished: true, made: { name: 'Anna' } };
  const known = projectRevision();
  BatchTemplateService.addPieces({
    [canvasId]: { series: [{ list: [{ name: 'Anna' }], pieces: [made] }], meanings: {} },
  });
  expect(BatchTemplateService.getPiecesSince(known)[canvasId]?.series[0].pieces).toEqual([made]);
  // Another computer has noted something else before this one could tell.
  BatchTemplateService.mergePieces({ [canvasId]: { series: [], meanings: {} } }, known);
  expect(BatchTemplateService.getCompleteRows()[0].job).toEqual(made);
});

it('makes again what was mended, and nothing twice when the mended list is read again', async () => {
  data.addVar(variable('name'));
  const tableOf = (...names: string[]): BatchTable =>
    new Map(
      names.map((value, order) => [`${Math.random()}`, { order, data: [{ ...createCell(variable('name')), value }] }]),
    );
  const made = () =>
    BatchTemplateService.getCompleteRows()
      .filter(({ job }) => job?.isFinished)
      .map(({ order }) => order);
  const make = (order: number) => {
    const { templateId } = BatchTemplateService.getCompleteRows()[order];
    const job = { id: crypto.randomUUID(), isFinished: false, made: BatchTemplateService.readRow(templateId) };
    BatchTemplateService.noteRowJob(templateId, job);
    BatchTemplateService.finishRowJob(job.id);
  };
  await data.replaceTable(tableOf('Anna', 'Ana', 'Ben', 'Cleo'));
  for (const order of [0, 1, 2]) make(order);
  const [, [id, row]] = data.tableData.top!;
  data.recordTable(new Map(data.tableData.top).set(id, { ...row, data: [{ ...row.data[0], value: 'Ina' }] }));
  expect(made()).toEqual([0, 2]);
  await data.replaceTable(tableOf('Zoe', 'Ben', 'Ina', 'Anna', 'Anna', 'Cleo'));
  expect(made()).toEqual([1, 3]);
  await data.replaceTable(tableOf('Anna', 'Paul', 'Quentin', 'Rosa'));
  expect(made()).toEqual([]);

  // Another list was read by mistake, and the project was closed meanwhile. Phones write names in their own way.
  const stored = JSON.parse(JSON.stringify(await BatchTemplateService.getSaveData()));
  BatchTemplateService.delBatchTemplateData();
  await BatchTemplateService.setImportBatchData([{ id: data.canvasId, batchData: stored } as never]);
  data = BatchTemplateService.batchTemplateData!;
  await data.replaceTable(tableOf('Ben', 'Cleo', '\u2068Anna\u2069', 'Zoe'));
  expect(made()).toEqual([0, 2]);
  for (const order of [1, 3]) make(order);
  // Who comes to a complete series is all that is left to make; the same list again begins anew.
  await data.replaceTable(tableOf('Anna', 'Ben', 'Cleo', 'Emil', 'Zoe'));
  expect(made()).toEqual([0, 1, 2, 4]);
  make(3);
  await data.replaceTable(tableOf('Anna', 'Ben', 'Cleo', 'Emil', 'Zoe'));
  expect(made()).toEqual([]);
  // A piece to try the design is none of the series.
  make(0);
  await data.replaceTable(tableOf('Otto'));
  make(0);
  await data.replaceTable(tableOf('Otto', 'Paul', 'Quentin', 'Rosa'));
  expect(made()).toEqual([]);

  // From a spreadsheet, sorted anew.
  for (const order of [0, 2]) make(order);
  const table = useBatchTable(data);
  table.paste([['Quentin'], ['Quentin'], ['Paul'], ['Otto'], ['Rosa']]);
  expect(await changesEnd()).toBe(true);
  expect(made()).toEqual([0, 3]);
  await vi.waitFor(() => expect(made()).toEqual([0, 3]));
  data.undoTable();
  expect(made()).toEqual([0, 2]);

  // Only the last names were missing, or wrong.
  await data.replaceTable(tableOf('Uma', 'Vera', 'x', 'x', 'x'));
  for (const order of [0, 1]) make(order);
  const mendRest = async (...names: string[]) => {
    table.select(2);
    table.paste(names.map(name => [name]));
    await changesEnd();
  };
  await mendRest('Wim', 'Xaver', 'Yves');
  expect(made()).toEqual([0, 1]);
  for (const order of [2, 3, 4]) make(order);
  await mendRest('Willi', 'Xenia', 'Vera');
  expect(made()).toEqual([0, 1]);
  data.undoTable();
  expect(made()).toEqual([0, 1, 2, 3, 4]);
});

it('makes nothing again when a list is read again in which cells were empty before', async () => {
  const columns = [variable('name'), variable('firm')];
  for (const column of columns) data.addVar(column);
  const tableOf = (...rows: string[][]): BatchTable =>
    new Map(
      rows.map((row, order) => [
        crypto.randomUUID(),
        { order, data: columns.map((column, at) => ({ ...createCell(column), value: row[at] })) },
      ]),
    );
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => job?.isFinished ?? false);
  await data.replaceTable(tableOf(['Anna', 'Oak'], ['Ben', ''], ['Cleo', ''], ['', 'Elm']));
  const [{ templateId }] = BatchTemplateService.getCompleteRows();
  const contents = BatchTemplateService.readRow(templateId);
  BatchTemplateService.noteRowJob(templateId, { id: 'job', isFinished: true, made: contents });
  await data.replaceTable(tableOf(['Ben', 'Oak'], ['Cleo', 'Elm'], ['Anna', 'Oak'], ['Dora', 'Elm']));
  expect(made()).toEqual([false, false, true, false]);
  // Another order of the same firms.
  await data.replaceTable(tableOf(['Anna', 'Oak'], ['Emil', 'Oak'], ['Finn', 'Elm'], ['Gus', 'Elm']));
  expect(made()).toEqual([false, false, false, false]);
});

it('makes nothing again when a list that writes the same names in another way is taken back', async () => {
  data.addVar(variable('name'));
  const tableOf = (...names: string[]): BatchTable =>
    new Map(
      names.map((value, order) => [`${Math.random()}`, { order, data: [{ ...createCell(variable('name')), value }] }]),
    );
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => Boolean(job?.isFinished));
  await data.replaceTable(tableOf('Ann  Lee', 'Ben'));
  const [{ templateId }] = BatchTemplateService.getCompleteRows();
  const job = { id: 'job', isFinished: false, made: BatchTemplateService.readRow(templateId) };
  BatchTemplateService.noteRowJob(templateId, job);
  await data.replaceTable(tableOf('Ben', 'Ann Lee'));
  BatchTemplateService.finishRowJob('job');
  expect(made()).toEqual([false, true]);
  data.undoTable();
  expect(made()).toEqual([true, false]);
});

it('makes nothing again whose variable has got another name, or another element', async () => {
  const logo = variable('photo', 'BITMAP');
  const cell = withContent(createCell(logo), toContent(PIXEL)!);
  const tableOf = (own: BatchVariable, ...names: string[]): BatchTable =>
    new Map(
      names.map((value, order) => [`${value} ${own.id}`, { order, data: [{ ...createCell(own), value }, cell] }]),
    );
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => Boolean(job?.isFinished));
  for (const one of [variable('name'), logo]) data.addVar(one);
  await data.replaceTable(tableOf(variable('name'), 'Anna', 'Ben', 'Cleo'));
  BatchTemplateService.noteRowJob('Ben name', { id: 'job', isFinished: true });
  data.updateVar('name', { name: 'Guest' });
  await data.replaceTable(tableOf({ ...variable('name'), name: 'Guest' }, 'Cleo', 'Anna', 'Ben'));
  expect(made()).toEqual([false, false, true]);
  const anew = { ...variable('text'), name: 'Guest' };
  data.removeVars(['name']);
  data.addVar(anew);
  await data.replaceTable(tableOf(anew, 'Ben', 'Anna', 'Cleo'));
  expect(made()).toEqual([true, false, false]);
});

it('makes nothing again since the file of a photo has changed on the disk', async () => {
  const photo = variable('photo', 'BITMAP');
  data.addVar(variable('name'));
  data.addVar(photo);
  const logo = withContent(createCell(photo), toContent(PIXEL)!);
  const cells = (value: string) => [{ ...createCell(variable('name')), value }, logo];
  data.recordTable(new Map(['Anna', 'Ben', 'Cleo'].map((name, order) => [name, { order, data: cells(name) }])));
  BatchTemplateService.noteRowJob('Anna', { id: 'a', isFinished: true, made: BatchTemplateService.readRow('Anna') });
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValue(new DOMException('', 'NotReadableError'));
  useBatchTable(data).paste([['Ben'], ['Anna']]);
  await changesEnd();
  const made = BatchTemplateService.getCompleteRows().filter(({ job }) => job?.isFinished);
  expect(made.map(({ order }) => order)).toEqual([1]);
});

it('makes again whose drawing was mended, though that is as large as before', async () => {
  const photo = variable('photo', 'BITMAP');
  data.addVar(photo);
  const tableOf = (...letters: string[]): BatchTable =>
    new Map(
      letters.map((letter, order) => {
        const content = new Blob([letter], { type: 'image/bmp' });
        return [`${letter}${Math.random()}`, { order, data: [withContent(createCell(photo), content)] }];
      }),
    );
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => Boolean(job?.isFinished));
  await data.replaceTable(tableOf('a', 'b', 'c'));
  for (const { templateId } of BatchTemplateService.getCompleteRows().slice(0, 2))
    BatchTemplateService.noteRowJob(templateId, { id: templateId, isFinished: true });
  expect(made()).toEqual([true, true, false]);
  // Another list was read by mistake.
  await data.replaceTable(tableOf('p', 'q', 'r'));
  expect(made()).toEqual([false, false, false]);
  await data.replaceTable(tableOf('x', 'b', 'a', 'c'));
  expect(made()).toEqual([false, true, true, false]);
  const [, , [id, row]] = data.tableData.top!;
  const mended = { ...row, data: row.data.map(cell => withContent(cell, new Blob(['z']))) };
  data.recordTable(new Map(data.tableData.top).set(id, mended));
  expect(made()).toEqual([false, true, false, false]);
});

it('makes again whose photo was changed, also when names are pasted or the list is read again afterwards', async () => {
  const [name, photo] = [variable('name'), variable('photo', 'BITMAP')];
  for (const one of [name, photo]) data.addVar(one);
  const cells = (value: string, picture: string) => [
    { ...createCell(name), value },
    withContent(createCell(photo), new Blob([picture], { type: 'image/bmp' })),
  ];
  data.recordTable(new Map(['Anna', 'Ben'].map((value, order) => [value, { order, data: cells(value, value) }])));
  for (const id of ['Anna', 'Ben'])
    BatchTemplateService.noteRowJob(id, { id, isFinished: true, made: BatchTemplateService.readRow(id) });
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => Boolean(job?.isFinished));
  const table = useBatchTable(data);
  const content = new Blob(['better'], { type: 'image/bmp' });
  table.setFile(table.rows.value[0].cells[1], 0, { content, size: { width: 1, height: 1 } });
  expect(made()).toEqual([false, true]);
  table.paste([['Anna'], ['Ben']]);
  await changesEnd();
  expect(made()).toEqual([false, true]);
});

it('knows the pieces of a file from before, also of a list that another one had replaced', async () => {
  const [name, photo] = [variable('name'), variable('photo', 'BITMAP')];
  const cellOf = ({ id }: BatchVariable, sourceData: object) => ({
    varID: id,
    id,
    resourceId: `${id} file`,
    sourceData,
  });
  const rowOf = (text: string, order: number, job?: object) => {
    const data = [cellOf(name, { text }), cellOf(photo, { base64: PIXEL })];
    return { order, data, ...(job && { job }) };
  };
  const { size } = toContent(PIXEL)!;
  const importData = {
    // Two ways in which they were noted.
    a: rowOf('Anna', 0, { id: '1', isFinished: true, made: { name: 'Anna', photo: String(size) } }),
    b: rowOf('Ben', 1, { id: '2', isFinished: true, made: { name: 'Bob', photo: 'photo file' } }),
    c: rowOf('Cleo', 2),
  };
  const digest = await digestOf(toContent(PIXEL)!);
  const former = ['Paul', 'Quentin', 'Rosa'].map((text, order) => ({
    key: JSON.stringify([
      [name.name, text],
      [photo.name, digest],
    ]),
    ...(order && { job: { id: text, isFinished: true, made: { name: text, photo: 'file that is gone' } } }),
  }));
  const batchData = { varList: [name, photo], importData, formerLists: [former] };
  await BatchTemplateService.setImportBatchData([{ id: data.canvasId, batchData } as never]);
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => Boolean(job?.isFinished));
  expect(made()).toEqual([true, false, false]);
  // Without a size, the template has shown it itself.
  expect([...findExchanged(data.tableData.top!)]).toEqual(['name']);
  const row = (text: string) => [
    { ...createCell(name), value: text },
    withContent(createCell(photo), toContent(PIXEL)!),
  ];
  const names = ['Rosa', 'Paul', 'Quentin'];
  await data.replaceTable(new Map(names.map((text, order) => [text, { order, data: row(text) }])));
  expect(made()).toEqual([true, false, true]);
});

it('exports files under names of their own', async () => {
  const variables = [variable('Logo', 'BITMAP'), variable('logo', 'BITMAP')];
  const cells = variables.map(own => withContent(createCell(own), toContent(PIXEL)!));
  const { rows, files } = await collectRows(variables, new Map([['r', { order: 0, data: cells }]]));
  expect(rows[1]).toEqual(['Logo_1_1', 'logo_1_1_']);
  expect([...files.values()].map(({ name }) => name)).toEqual(['Logo_1_1.png', 'logo_1_1_.png']);
});

it('takes no file for a picture whose type is a way to somewhere else', () => {
  const file = new File(['export class Ext {}'], 'a', { type: 'image/png/../../../exts/marlo/index.js' });
  expect(toContent(file)).toBeUndefined();
});

it('puts the pieces beside the template in one step, and takes nothing for no piece', async () => {
  const canvas = editor.canvas!;
  const present = () => canvas.getInteractiveElements().map(({ id }) => id);
  const before = present();
  const records = [rectangle('copy of name'), rectangle('copy of photo')];
  await saveCanvasData(data, [{ records, groups: [records.map(({ id }) => id!)] }]);
  expect(present()).toHaveLength(before.length + 2);

  // The template goes, and comes back, with that step.
  const isTemplate = () => BatchTemplateService.getDataMap.get(data.canvasId) === data;
  BatchTemplateService.giveUpTemplate(data.canvasId);
  expect(isTemplate()).toBe(false);
  await useOperationStore().undo();
  expect([isTemplate(), present()]).toEqual([true, before]);
  await useOperationStore().redo();
  expect([isTemplate(), present().length]).toEqual([false, before.length + 2]);
  await useOperationStore().undo();
  expect(isTemplate()).toBe(true);
  await expect(saveCanvasData(data, [{ records: [], groups: [[]] }])).rejects.toThrow();
});

it('leaves hidden in its pieces what the template hides with a group', async () => {
  const canvas = editor.canvas!;
  canvas.importDisplayJSON([rectangle('tag'), rectangle('guide'), rectangle('other guide')], { createNewID: false });
  canvas.createGroup(['guide', 'other guide']);
  canvas.editGroupById(canvas.getElementById('guide')!.groupTag, { visible: false });
  const shown = () => canvas.getInteractiveElements({ excludeHidden: true }).length;
  const before = shown();
  data.addVar(variable('tag', 'VECTOR'));
  useBatchTable(data);
  const results = new ResultCanvases(data);
  await results.build();
  await saveCanvasData(data, results.readPieces()!);
  expect(shown()).toBe(2 * before);
  await results.dispose();
});

it('suggests a canvas of their own for pieces beside a series, once for each opening of the wizard', () => {
  const { target } = new ResultCanvases(data);
  expect(target.canvasType).toBe('currentCanvas');
  neighbours.device.dataSource = { data: { [data.canvasId]: { mode: 'BATCH_PROCESS_VARIABLES' } } } as never;
  expect(new ResultCanvases(data).target.canvasType).toBe('newCanvas');
  target.canvasType = ECanvasType.currentCanvas;
  expect(new ResultCanvases(data, { isFirst: false }).target.canvasType).toBe('currentCanvas');
  expect(new ResultCanvases(data).target.canvasType).toBe('newCanvas');
});

it('gives a new canvas the template’s layers in their order; if one can’t be filled, none comes', async () => {
  const canvas = editor.canvas!;
  canvas.importDisplayJSON([rectangle('cut', { layerTag: '#ff0000', layerColor: '#ff0000' })]);
  const layers = {
    '#ff0000': { name: 'Cut', order: 2, visible: true },
    '#00befe': { name: 'Mark', order: 1, visible: true },
  };
  canvas.updateDisplayConfig({ originLayerData: layers, updateCanvasDisplay: false });
  data.stepTreeData.canvasType = 'newCanvas';
  const records = canvas.exportCanvasJSON().reverse();
  const pieces = { records, groups: [records.map(({ id }) => id!)] };
  await expect(saveCanvasData(data, [pieces, null as never])).rejects.toThrow();
  expect(editor.canvasList.filter(({ hidden }) => !hidden)).toHaveLength(1);
  expect(editor.canvas).toBe(canvas);
  await saveCanvasData(data, [pieces]);
  expect(editor.canvas).not.toBe(canvas);
  expect(editor.canvas!.getLayerMapData()).toMatchObject(layers);
});

it('lets the mask of a picture on a new canvas be processed like the template’s', async () => {
  const setDisplays = vi.fn();
  const template = { mode: 'LASER_PLANE', data: {}, displays: {} };
  neighbours.device.dataSource = { data: { [data.canvasId]: template }, setDisplays, on() {}, off() {} } as never;
  const mask = rectangle('copy of mask', { sourceId: 'mask' });
  const picture = { ...rectangle('copy of photo', { sourceId: 'photo' }), type: 'BITMAP', base64: PIXEL, mask };
  data.stepTreeData.canvasType = 'newCanvas';
  await saveCanvasData(data, [{ records: [picture], groups: [['copy of photo']] }]);
  const [{ displayJSONs }] = setDisplays.mock.calls[0];
  expect(displayJSONs).toMatchObject([{ sourceId: 'photo' }, { id: 'copy of mask', sourceId: 'mask' }]);
});

it('writes nothing over the last name when somebody types on after it', async () => {
  data.addVar(variable('name'));
  const table = useBatchTable(data);
  const { root, unmount } = await mount(BatchTableView, { table });
  const press = async (key: string, at = root.querySelector('[role=grid]')!) => {
    at.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    await nextTick();
  };
  const field = () => root.querySelector('textarea');
  table.select(0, 0);
  await press('Z');
  field()!.value = 'Zoë';
  field()!.dispatchEvent(new Event('input'));
  await press('Enter', field()!);
  await press('A');
  expect([texts(data.tableData.top), field()]).toEqual([[['Zoë']], null]);
  unmount();
});

it('fills cells from the chosen one on with those of another table, in one step', () => {
  for (const one of [variable('name'), variable('photo', 'BITMAP'), variable('motto')]) data.addVar(one);
  const table = useBatchTable(data);
  const picture = table.cells.value[1].value;
  const shown = () => texts(data.tableData.top).map(([name, photo, motto]) => [name, Boolean(photo), motto]);
  table.select(0, 0);
  table.paste(readPastedCells('Anna\tx.png\t"to ""be""\nor not"\r\nBen\r\n"Li"\t\t5"\r\n'));
  expect(shown()).toEqual([
    ['Anna', true, 'to "be"\nor not'],
    ['Ben', true, ''],
    ['"Li"', true, '5"'],
  ]);
  expect(table.cells.value[1].value).toBe(picture);
  table.select(1, 2);
  expect(table.paste(Array(12).fill(['same', 'beyond']))).toBe(3);
  expect([shown().length, shown()[1]]).toEqual([10, ['Ben', true, 'same']]);
  data.undoTable();
  expect(shown().length).toBe(3);
  data.undoTable();
  expect(shown()).toEqual([['name', true, 'motto']]);
});
