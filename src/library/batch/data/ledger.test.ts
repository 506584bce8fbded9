// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { projectRevision } from '@/project/project-status';
import type { EditorStore } from '@/project/stores/editor-store';
import { changesEnd } from '@/project/stores/editor/pending-changes';
import { BatchTemplateService } from '../batch-template-service';
import {
  cellOf,
  listOf,
  madeRows,
  makePiece,
  openBatch,
  picture,
  PIXEL,
  tableOf,
  variable,
} from '../testing/open-batch';
import { useBatchTable } from '../wizard/use-batch-table';
import type { BatchTemplateData } from './batch-template-data';
import { digestOf } from './contents';
import { findExchanged, withContent, type BatchVariable } from './table';

const name = variable('name');
const photo = variable('photo', 'BITMAP');
let editor: EditorStore;
let data: BatchTemplateData;

beforeEach(async () => {
  ({ editor, data } = await openBatch());
});
afterEach(() => vi.restoreAllMocks());

const guests = (...names: string[]) => listOf(names.map(guest => [cellOf(name, guest)]));
/** Who has got a piece. */
function made(): string[] {
  const rows = [...data.tableData.top!.values()];
  return madeRows().flatMap((isMade, order) => (isMade ? rows[order].data[0].value : []));
}
/** What the project's file has of the table takes its place. */
async function closeAndOpen(): Promise<void> {
  const { canvasId } = data;
  const batchData = JSON.parse(JSON.stringify(await BatchTemplateService.getSaveData({ canvasId })));
  BatchTemplateService.delBatchTemplateData(canvasId);
  await BatchTemplateService.setImportBatchData([{ id: canvasId, batchData } as never]);
  data = BatchTemplateService.getDataMap.get(canvasId)!;
}

it('keeps with the rows which jobs have made their pieces', async () => {
  data.addVar(name);
  data.recordTable(tableOf({ a: [cellOf(name, 'a')], b: [cellOf(name, 'b')], c: [cellOf(name, 'c')] }));
  BatchTemplateService.noteRowJob('a', { id: 'first', isFinished: false });
  BatchTemplateService.noteRowJob('b', { id: 'second', isFinished: false });
  data.noteSaving()();
  // The user may have gone to another canvas meanwhile.
  await editor.editorAddCanvas({ isRecord: false });
  BatchTemplateService.finishRowJob('first');
  expect(data.differsFromFile()).toBe(true);
  await closeAndOpen();
  expect(data.differsFromFile()).toBe(false);
  await editor.editorChangeCanvas(data.canvasId);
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
  data.addVar(name);
  const cell = cellOf(name, 'Anna');
  data.recordTable(tableOf({ a: [cell] }));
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
  data.addVar(name);
  await data.replaceTable(guests('Anna', 'Ana', 'Ben', 'Cleo'));
  for (const order of [0, 1, 2]) makePiece(order);
  const [, [id, row]] = data.tableData.top!;
  data.recordTable(new Map(data.tableData.top).set(id, { ...row, data: [{ ...row.data[0], value: 'Ina' }] }));
  expect(made()).toEqual(['Anna', 'Ben']);
  // Two guests of one name are two pieces.
  await data.replaceTable(guests('Zoe', 'Ben', 'Ina', 'Anna', 'Anna', 'Cleo'));
  expect(madeRows()).toEqual([false, true, false, true, false, false]);
});

it('knows a list again that was replaced by mistake, also once the project was closed meanwhile', async () => {
  data.addVar(name);
  await data.replaceTable(guests('Anna', 'Ben', 'Cleo'));
  for (const order of [0, 1]) makePiece(order);
  await data.replaceTable(guests('Anna', 'Paul', 'Quentin', 'Rosa'));
  expect(made()).toEqual([]);
  await closeAndOpen();
  // Phones write names in their own way.
  const anna = '\u2068Anna\u2069';
  await data.replaceTable(guests('Ben', 'Cleo', anna, 'Zoe'));
  expect(made()).toEqual(['Ben', anna]);
});

it('makes who comes to a complete series, and begins anew when its list is read once more', async () => {
  data.addVar(name);
  await data.replaceTable(guests('Anna', 'Ben'));
  for (const order of [0, 1]) makePiece(order);
  await data.replaceTable(guests('Anna', 'Emil', 'Ben'));
  expect(made()).toEqual(['Anna', 'Ben']);
  makePiece(1);
  await data.replaceTable(guests('Anna', 'Emil', 'Ben'));
  expect(made()).toEqual([]);
});

it('takes a piece that has tried the design for none of the series', async () => {
  data.addVar(name);
  await data.replaceTable(guests('Otto'));
  makePiece(0);
  await data.replaceTable(guests('Otto', 'Paul', 'Quentin', 'Rosa'));
  expect(made()).toEqual([]);
});

it('finds pieces again in a list that was sorted in a spreadsheet and pasted', async () => {
  data.addVar(name);
  await data.replaceTable(guests('Otto', 'Paul', 'Quentin', 'Rosa'));
  for (const order of [0, 2]) makePiece(order);
  useBatchTable(data).paste([['Quentin'], ['Quentin'], ['Paul'], ['Otto'], ['Rosa']]);
  expect(await changesEnd()).toBe(true);
  expect(madeRows()).toEqual([true, false, false, true, false]);
  data.undoTable();
  expect(made()).toEqual(['Otto', 'Quentin']);
});

it('makes the last names of a list again when these are pasted anew', async () => {
  data.addVar(name);
  await data.replaceTable(guests('Uma', 'Vera', 'x', 'x', 'x'));
  for (const order of [0, 1]) makePiece(order);
  const table = useBatchTable(data);
  const mendRest = async (...names: string[]) => {
    table.select(2);
    table.paste(names.map(guest => [guest]));
    await changesEnd();
  };
  await mendRest('Wim', 'Xaver', 'Yves');
  expect(made()).toEqual(['Uma', 'Vera']);
  for (const order of [2, 3, 4]) makePiece(order);
  await mendRest('Willi', 'Xenia', 'Vera');
  expect(madeRows()).toEqual([true, true, false, false, false]);
  data.undoTable();
  expect(made()).toEqual(['Uma', 'Vera', 'Wim', 'Xaver', 'Yves']);
});

it('makes nothing again when a list is read again in which cells were empty before', async () => {
  const firm = variable('firm');
  for (const column of [name, firm]) data.addVar(column);
  const members = (...rows: [guest: string, firm: string][]) =>
    listOf(rows.map(([guest, employer]) => [cellOf(name, guest), cellOf(firm, employer)]));
  await data.replaceTable(members(['Anna', 'Oak'], ['Ben', ''], ['Cleo', ''], ['', 'Elm']));
  makePiece(0);
  await data.replaceTable(members(['Ben', 'Oak'], ['Cleo', 'Elm'], ['Anna', 'Oak'], ['Dora', 'Elm']));
  expect(made()).toEqual(['Anna']);
  // Another order of the same firms.
  await data.replaceTable(members(['Anna', 'Oak'], ['Emil', 'Oak'], ['Finn', 'Elm'], ['Gus', 'Elm']));
  expect(made()).toEqual([]);
});

it('makes nothing again when a list that writes the same names in another way is taken back', async () => {
  data.addVar(name);
  await data.replaceTable(guests('Ann  Lee', 'Ben'));
  const [{ templateId }] = BatchTemplateService.getCompleteRows();
  BatchTemplateService.noteRowJob(templateId, { id: 'job', isFinished: false });
  await data.replaceTable(guests('Ben', 'Ann Lee'));
  BatchTemplateService.finishRowJob('job');
  expect(made()).toEqual(['Ann Lee']);
  data.undoTable();
  expect(made()).toEqual(['Ann  Lee']);
});

it('makes nothing again whose variable has got another name, or another element', async () => {
  const logo = cellOf(photo, picture());
  const guestsIn = (column: BatchVariable, ...names: string[]) =>
    listOf(names.map(guest => [cellOf(column, guest), logo]));
  for (const column of [name, photo]) data.addVar(column);
  await data.replaceTable(guestsIn(name, 'Anna', 'Ben', 'Cleo'));
  makePiece(1);
  data.updateVar('name', { name: 'Guest' });
  await data.replaceTable(guestsIn({ ...name, name: 'Guest' }, 'Cleo', 'Anna', 'Ben'));
  expect(made()).toEqual(['Ben']);
  const anew = { ...variable('text'), name: 'Guest' };
  data.removeVars(['name']);
  data.addVar(anew);
  await data.replaceTable(guestsIn(anew, 'Ben', 'Anna', 'Cleo'));
  expect(made()).toEqual(['Ben']);
});

it('makes nothing again since the file of a photo has changed on the disk', async () => {
  for (const column of [name, photo]) data.addVar(column);
  const logo = cellOf(photo, picture());
  data.recordTable(listOf(['Anna', 'Ben', 'Cleo'].map(guest => [cellOf(name, guest), logo])));
  makePiece(0);
  vi.spyOn(Blob.prototype, 'arrayBuffer').mockRejectedValue(new DOMException('', 'NotReadableError'));
  useBatchTable(data).paste([['Ben'], ['Anna']]);
  await changesEnd();
  expect(made()).toEqual(['Anna']);
});

it('makes again whose drawing was mended, though that is as large as before', async () => {
  data.addVar(photo);
  const drawings = (...letters: string[]) =>
    listOf(letters.map(letter => [cellOf(photo, new Blob([letter], { type: 'image/bmp' }))]));
  await data.replaceTable(drawings('a', 'b', 'c'));
  for (const order of [0, 1]) makePiece(order);
  expect(madeRows()).toEqual([true, true, false]);
  // Another list was read by mistake.
  await data.replaceTable(drawings('p', 'q', 'r'));
  expect(madeRows()).toEqual([false, false, false]);
  await data.replaceTable(drawings('x', 'b', 'a', 'c'));
  expect(madeRows()).toEqual([false, true, true, false]);
  const [, , [id, row]] = data.tableData.top!;
  const mended = { ...row, data: row.data.map(cell => withContent(cell, new Blob(['z']))) };
  data.recordTable(new Map(data.tableData.top).set(id, mended));
  expect(madeRows()).toEqual([false, true, false, false]);
});

it('makes again whose photo was changed, also when names are pasted or the list is read again afterwards', async () => {
  for (const column of [name, photo]) data.addVar(column);
  const portrait = (text: string) => new Blob([text], { type: 'image/bmp' });
  data.recordTable(listOf(['Anna', 'Ben'].map(guest => [cellOf(name, guest), cellOf(photo, portrait(guest))])));
  for (const order of [0, 1]) makePiece(order);
  const table = useBatchTable(data);
  table.setFile(table.rows.value[0].cells[1], 0, { content: portrait('better'), size: { width: 1, height: 1 } });
  expect(made()).toEqual(['Ben']);
  table.paste([['Anna'], ['Ben']]);
  await changesEnd();
  expect(made()).toEqual(['Ben']);
});

/** How earlier versions kept them. */
it('knows the pieces of a file from before, also of a list that another one had replaced', async () => {
  const cellsOf = (guest: string) =>
    Object.entries({ name: { text: guest }, photo: { base64: PIXEL } }).map(([id, sourceData]) => {
      return { varID: id, id, resourceId: `${id} file`, sourceData };
    });
  const { size } = picture();
  const importData = {
    // Two ways in which they were noted.
    a: {
      order: 0,
      data: cellsOf('Anna'),
      job: { id: '1', isFinished: true, made: { name: 'Anna', photo: `${size}` } },
    },
    b: {
      order: 1,
      data: cellsOf('Ben'),
      job: { id: '2', isFinished: true, made: { name: 'Bob', photo: 'photo file' } },
    },
    c: { order: 2, data: cellsOf('Cleo') },
  };
  const digest = await digestOf(picture());
  const formerRow = (guest: string, isMade: boolean) => {
    const shown = [
      [name.name, guest],
      [photo.name, digest],
    ];
    const job = { id: guest, isFinished: true, made: { name: guest, photo: 'file that is gone' } };
    return { key: JSON.stringify(shown), ...(isMade && { job }) };
  };
  const former = [formerRow('Paul', false), formerRow('Quentin', true), formerRow('Rosa', true)];
  const batchData = { varList: [name, photo], importData, formerLists: [former] };
  await BatchTemplateService.setImportBatchData([{ id: data.canvasId, batchData } as never]);
  expect(made()).toEqual(['Anna']);
  // Without a size, the template has shown it itself.
  expect([...findExchanged(data.tableData.top!)]).toEqual(['name']);
  const again = ['Rosa', 'Paul', 'Quentin'].map(guest => [cellOf(name, guest), cellOf(photo, picture())]);
  await data.replaceTable(listOf(again));
  expect(made()).toEqual(['Rosa', 'Quentin']);
});
