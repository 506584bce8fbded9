// @vitest-environment happy-dom
import { files, host } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { addFeature } from '@/project/feature';
import type { EditorStore } from '@/project/stores/editor-store';
import { useProjectStore } from '@/project/stores/project-store';
import { isProjectChanged } from '@/project/document/live-document';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CloudFileParser } from '@/recovery/copy-records';
import { useProjectStorage } from '@/recovery/project-storage';
import { BatchTemplateService } from '../batch-template-service';
import { cellOf, openBatch, picture, PIXEL, tableOf, textsIn, variable } from '../testing/open-batch';
import { useBatchTable } from '../wizard/use-batch-table';
import type { BatchTemplateData } from './batch-template-data';
import { readBatchData } from './stored-form';
import { createCell, findExchanged } from './table';

const name = variable('name');
const photo = variable('photo', 'BITMAP');
let editor: EditorStore;
let data: BatchTemplateData;

beforeEach(async () => {
  ({ editor, data } = await openBatch());
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('writes each canvas’s table into the project and reads it back; without a table, the variables', async () => {
  data.addVar(name);
  data.addVar(photo);
  const row = (text: string) => [cellOf(name, text), cellOf(photo, picture(), { width: 3, height: 4 })];
  data.recordTable(tableOf({ Anna: row('Anna'), Ümit: row('Ümit') }));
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
  expect(textsIn(read.get(first.id)!.currentTableData).map(([text]) => text)).toEqual(['Anna', 'Ümit']);
  expect(read.get(other.id)!.varList.map(({ name }) => name)).toEqual(['title_1']);
  expect(BatchTemplateService.getCompleteRows(first.id).map(({ job }) => job?.id)).toEqual([undefined, 'job']);
  // What has been taken over isn't kept twice.
  expect(first.batchData).toBeUndefined();
});

it('gives the recovery copy the same record as long as nothing changes, and takes its photos back as files', async () => {
  data.addVar(name);
  data.addVar(photo);
  data.recordTable(tableOf({ r: [cellOf(name, 'Anna'), cellOf(photo, picture())] }));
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
  const [guest, portrait] = parseData.canvas[0].batchData.importData.r.data;
  expect(guest.sourceData.text).toBe('Anna');
  expect(portrait.sourceData.base64).toBeInstanceOf(Blob);
  expect(portrait.sourceData.base64.type).toBe('image/png');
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
  const cells = [createCell(name), cellOf(photo, picture())];
  const type = (value: string) => data.recordTable(tableOf({ r: [{ ...cells[0], value }, cells[1]] }));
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
  data.addVar(name);
  data.recordTable(tableOf({ r: [cellOf(name, 'Anna')] }));
  data.addVar(photo);
  const rows = [{ templateId: 'r', order: 0 }];
  expect(BatchTemplateService.getCompleteRows()).toEqual(rows);
  const canvas = { ...editor.canvas!.exportCanvasProjectJSON(), batchData: await BatchTemplateService.getSaveData() };
  await BatchTemplateService.setImportBatchData([canvas as never]);
  expect(BatchTemplateService.batchTemplateData!.varList).toHaveLength(2);
  expect(BatchTemplateService.getCompleteRows()).toEqual(rows);
});

it('keeps what stands for a photo that My Space could not give just now', async () => {
  const stored = { base64: 'https://storage.example/photo.akvx', imgSize: { width: 3, height: 4 } };
  const cells = [{ varID: 'photo', id: 'c', resourceId: 'photo of Anna', sourceData: stored }];
  const batchData = { varList: [photo], importData: { r: { order: 0, data: cells } } };
  // Steps from before an update of the project.
  data.recordTable(tableOf({ old: [createCell(photo)] }));
  await BatchTemplateService.setImportBatchData([{ id: data.canvasId, batchData } as never]);
  expect(BatchTemplateService.getRowsLeftOut()).toBe('1');
  const written = await BatchTemplateService.getSaveData();
  expect(written.importData!.r.data).toMatchObject([{ resourceId: 'photo of Anna', sourceData: stored }]);
});

it('leaves in its pieces what an earlier table says of the template’s own photo, also when that comes late', async () => {
  const [address, cell] = ['https://storage.example/photo.akvx', { varID: 'photo', id: 'c', resourceId: 'photo' }];
  const importData = { r: { order: 0, data: [{ ...cell, sourceData: { base64: address } }] } };
  await BatchTemplateService.setImportBatchData([
    { id: data.canvasId, batchData: { varList: [photo], importData } } as never,
  ]);
  await BatchTemplateService.fetchMissing(async tables => {
    const { importData } = tables as { importData: { unread: { data: { sourceData: object }[] } } };
    Object.assign(importData.unread.data[0].sourceData, { base64: picture() });
  });
  const [{ data: cells }] = data.tableData.top!.values();
  expect(cells[0]).toMatchObject({ value: 'photo', isOwn: true });
  expect([...findExchanged(data.tableData.top!)]).toEqual([]);
});

it('leaves a photo that was put where the storage’s own one comes late', async () => {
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
    Object.assign(importData.unread.data[0].sourceData, { base64: picture() });
  });
  const shown = () => [...data.tableData.top!.values()][0].data[0].currentFile;
  expect(shown()).toBe(content);
  // Whoever leaves the wizard without that has the one that came meanwhile.
  data.abandonChangeData();
  expect(shown()?.type).toBe('image/png');
  expect(shown()).not.toBe(content);
});
