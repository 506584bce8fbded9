// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { delay } from '@/platform/async';
import { fontManager } from '@/project/fonts';
import type { EditorStore } from '@/project/stores/editor-store';
import { rectangle } from '@/project/testing/open-editor';
import { mount } from '@/ui/testing/mount';
import { BatchTemplateService } from './batch-template-service';
import type { BatchTemplateData } from './data/batch-template-data';
import { toContent } from './data/contents';
import { alignTable, createCell, createSeedRow } from './data/table';
import { collectRows } from './files/export-table';
import { readPastedCells } from './files/pasted-cells';
import { cellOf, listOf, openBatch, picture, tableOf, textsIn, variable } from './testing/open-batch';
import BatchTableView from './wizard/batch-table.vue';
import { useBatchTable } from './wizard/use-batch-table';

const name = variable('name');
const photo = variable('photo', 'BITMAP');
let editor: EditorStore;
let data: BatchTemplateData;

beforeEach(async () => {
  ({ editor, data } = await openBatch());
});

it('keeps the cells of a variable that was taken away, for when it comes back', () => {
  const job = variable('job');
  const table = tableOf({ r: [cellOf(name, 'Anna')] });
  const both = alignTable(table, createSeedRow([job, name]));
  expect(textsIn(both)).toEqual([['job', 'Anna']]);
  const without = alignTable(both, createSeedRow([job]));
  expect([...without.values()][0].data.map(({ isDeleted }) => Boolean(isDeleted))).toEqual([false, true]);
  expect(textsIn(alignTable(without, createSeedRow([name])))).toEqual([['Anna', 'job']]);
});

it('takes all changes back that were made since the wizard was opened', () => {
  data.addVar(name);
  BatchTemplateService.openExtraBatchPanel();
  expect(data.checkIsChange()).toBe(false);
  data.recordTable(tableOf({ r: [cellOf(name, 'x')] }));
  data.undoTable();
  expect(data.checkIsChange()).toBe(true);
  data.removeVars(['name']);
  data.abandonChangeData();
  expect([data.checkIsChange(), data.varList.length, data.currentTableData]).toEqual([false, 1, null]);
});

it('asks about a typo that was mended, also after a step was taken back while nobody saw the wizard', () => {
  const type = (value: string) => data.recordTable(tableOf({ r: [cellOf(name, value)] }));
  data.addVar(name);
  type('Ana');
  type('Anna');
  BatchTemplateService.openExtraBatchPanel();
  data.undoTable();
  type('Hannah');
  data.redoTable();
  expect(data.checkIsChange()).toBe(true);
});

it('names the rows that a series leaves out', () => {
  data.addVar(name);
  data.recordTable(listOf(['a', '', 'b', '', '', ''].map(guest => [cellOf(name, guest)])));
  expect(BatchTemplateService.getRowsLeftOut()).toBe('2, 4–6');
  expect(BatchTemplateService.getCompleteRows().map(({ order }) => order)).toEqual([0, 2]);
});

it('lets a variable and its table wait while its element is gone', () => {
  data.addVar(name);
  data.recordTable(tableOf({ r: [createCell(name)] }));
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
  const bitmap = rectangle('picture', { type: 'BITMAP', base64: 'data:,', originWidth: 50, originHeight: 50 });
  const logo = rectangle('logo', { type: 'PATH', dPath: 'M10 10H30V20H10ZM40 10H50V20Z' });
  canvas.importDisplayJSON([bitmap, logo], { createNewID: false });
  data.addVar(variable('logo'));
  data.recordTable(tableOf({ r: [cellOf(variable('logo'), 'Anna')] }));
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
  const motto = variable('photo');
  for (const column of [name, motto]) data.addVar(column);
  const table = tableOf({ r: [cellOf(name, 'Anna'), cellOf(motto, 'Anna')] });
  data.recordTable(alignTable(table, createSeedRow([motto])));
  const { r } = await BatchTemplateService.getTableData();
  expect(r.data.map(({ sourceData }) => sourceData?.text)).toEqual(['Anna', 'Anna']);
  expect((await BatchTemplateService.getSaveData()).importData!.r.data).toHaveLength(2);
});

it('makes no piece of which a part is missing, but one with what is being edited', async () => {
  const canvas = editor.canvas!;
  canvas.importDisplayJSON([rectangle('logo', { type: 'PATH', dPath: 'M10 10H30V20H10ZM40 10H50V20Z' })], {
    createNewID: false,
  });
  data.addVar(photo);
  const cell = createCell(photo);
  const typesOf = () =>
    BatchTemplateService.withRow('r', async (own, ids) => ids.map(id => own.getElementById(id)!.type).sort());
  const show = (known: object) => data.recordTable(tableOf({ r: [{ ...cell, ...known }] }));
  // Its file has gone with a full disk.
  show({ value: 'lost' });
  await expect(typesOf()).rejects.toThrow('can’t be shown');
  data.removeVars(['photo']);
  show({ value: '' });
  canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'logo' });
  data.addVar(name);
  expect(await typesOf()).toEqual(['PATH', 'RECT', 'RECT']);
  // What the edit has left to do would reach the canvases of the next editor.
  await delay(20);
});

it('makes no piece with letters of another font while the own one can’t be read', async () => {
  data.addVar(name);
  data.recordTable(tableOf({ r: [cellOf(name, 'Anna')] }));
  const textsStoodInFor: unknown[] = [];
  const look = vi.spyOn(fontManager(), 'hasStandIns').mockImplementation(({ text }) => !!textsStoodInFor.push(text));
  await expect(BatchTemplateService.withRow('r', async () => {})).rejects.toThrow('font');
  expect(textsStoodInFor).toEqual(['Anna']);
  look.mockRestore();
  await BatchTemplateService.withRow('r', async () => {});
});

it('counts what the wizard proposes as no change until the user does something with it', () => {
  BatchTemplateService.openExtraBatchPanel();
  data.proposeVar(photo);
  expect(data.checkIsChange()).toBe(false);
  data.updateVar('photo', { name: 'Portrait' });
  expect(data.checkIsChange()).toBe(true);
  data.abandonChangeData();
  expect(data.varList).toEqual([]);
});

it('exports files under names of their own', async () => {
  const variables = [variable('Logo', 'BITMAP'), variable('logo', 'BITMAP')];
  const cells = variables.map(own => cellOf(own, picture()));
  const { rows, files } = await collectRows(variables, tableOf({ r: cells }));
  expect(rows[1]).toEqual(['Logo_1_1', 'logo_1_1_']);
  expect([...files.values()].map(({ name }) => name)).toEqual(['Logo_1_1.png', 'logo_1_1_.png']);
});

it('takes no file for a picture whose type is a way to somewhere else', () => {
  const file = new File(['export class Ext {}'], 'a', { type: 'image/png/../../../exts/marlo/index.js' });
  expect(toContent(file)).toBeUndefined();
});

it('writes nothing over the last name when somebody types on after it', async () => {
  data.addVar(name);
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
  expect([textsIn(data.tableData.top), field()]).toEqual([[['Zoë']], null]);
  unmount();
});

it('fills cells from the chosen one on with those of another table, in one step', () => {
  for (const one of [name, photo, variable('motto')]) data.addVar(one);
  const table = useBatchTable(data);
  const picture = table.cells.value[1].value;
  const shown = () => textsIn(data.tableData.top).map(([name, photo, motto]) => [name, Boolean(photo), motto]);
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
