// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { omit } from 'lodash-es';
import { expect, it, vi } from 'vitest';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import type { ElementRecord } from '@/canvas/model/record';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { fileHelper } from '@/platform/bridge';
import { addFeature } from '@/project/feature';
import { fontManager } from '@/project/fonts';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { FakeWorker } from '@/workers/fake-worker.test-helper';
import { inRandomRounds, limitOf, type Random } from '../../../tests/helpers/random';
import { BatchTemplateService, typeOfElement } from './batch-template-service';
import type { BatchTemplateData } from './data/batch-template-data';
import { exportExcel } from './files/export-table';
import { importLibFile } from './files/import-files';
import { readSheet } from './files/read-sheet';
import { openTemplate } from './wizard/open-template';
import { createRowPreview } from './wizard/row-preview';
import { useBatchTable } from './wizard/use-batch-table';

const ATTR = { fitType: 'fit', align: 'center' };
/** Of the letters that need no font. */
const NAMES = ['LEO', 'OLE', 'HELLO', 'LOLO'];
const TEMPLATE = [
  rectangle('tag', { width: 80, height: 50 }),
  rectangle('hole'),
  rectangle('logo', { type: 'PATH', dPath: 'M10 10H30V20H10ZM40 10H50V20Z' }),
  rectangle('name', { type: 'TEXT', text: 'HELLO', style: { fontSize: 12 } }),
];

/** As both canvases have it, but for what each copy has of its own. */
function plain(records: readonly ElementRecord[]) {
  const shown = records.map(record => omit(record, ['id', 'sourceId', 'zOrder', 'groupTag', 'refId', 'charJSONs']));
  const round = (_: string, value: unknown) => (typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value);
  return JSON.parse(JSON.stringify(shown, round)) as ElementRecord[];
}

/** As the wizard does it. */
function openTable(data: BatchTemplateData) {
  const { displays } = BatchTemplateService.readTemplate(data);
  for (const element of data.varList.length ? [] : displays.filter(({ id }) => id !== 'hole')) {
    const [id, type] = [element.id!, typeOfElement(element)];
    data.addVar({ id, type, name: id, attr: ATTR, sourceData: BatchTemplateService.getSourceData(id, type) });
  }
  return useBatchTable(data);
}

/** Where a table goes, and comes back from. */
function openFolder() {
  const disk = new Map<string, Blob>();
  const write = async (path: string, content: Uint8Array<ArrayBuffer>) =>
    void disk.set(`/${path}`, new Blob([content]));
  const none = async () => undefined;
  const out = {
    exactWriteFile: write,
    zipDir: none,
    saveLargeFile: none,
    removeFile: none,
    removeProjectDirSync: none,
  };
  const readDirectory = async () => [...disk.keys()].map(path => ({ path }));
  Object.assign(fileHelper, { ...out, readDirectory, openDialog: async () => '/' });
  const pathOf = (url: string) => decodeURIComponent(new URL(url).pathname.replace('/files', ''));
  vi.stubGlobal('fetch', async (url: string) => new Response(disk.get(pathOf(url))));
  vi.stubGlobal('Worker', FakeWorker.bind(null, { readSheet }));
  return disk;
}

/** What people do to a template between two series. */
function change(canvas: QCanvas, random: Random): void {
  const { id } = random.pick(TEMPLATE);
  const leadLines = [{ id: 'line', ring: 0, at: random.next(), length: 2, isInside: false }];
  canvas.selectSpecDisplays([id!]);
  random.pick([
    () => canvas.updateSelectedAttributes({ width: random.between(10, 90) }),
    () => canvas.updateSelectedAttributes({ angle: random.below(360) }),
    () => canvas.updateSelectedAttributes({ x: random.between(10, 90) }),
    () => Object.assign(canvas.getElementById(id!)!, { customData: { leadLines } }),
  ])();
  canvas.clearSelected();
}

type Table = ReturnType<typeof openTable>;

/** What people do to a list of names. Answers the names that it has then. */
function changeList(table: Table, names: readonly string[], random: Random): string[] {
  const changed = [...names];
  if (random.chance()) {
    table.add();
    changed.push(names[0]);
  }
  if (random.chance()) {
    const row = random.below(changed.length);
    changed[row] = random.pick(NAMES);
    const cell = table.rows.value[row].cells.find(({ varID }) => varID === 'name')!;
    if (cell.value !== changed[row]) table.setText(cell, row, changed[row]);
  }
  return changed;
}

/** The files of the template's own drawings are renewed each time. */
async function expectOwnDrawings({ cells }: Table, { varList }: BatchTemplateData): Promise<void> {
  for (const { varID, currentFile } of cells.value)
    if (currentFile) expect(await currentFile.text()).toBe(varList.find(({ id }) => id === varID)!.sourceData!.svg);
}

const isText = ({ type }: ElementRecord) => type === 'TEXT';

/** Each piece is like the template but for its name, and the wizard has shown it so. */
async function expectPieces(data: BatchTemplateData, canvas: QCanvas, names: readonly string[]): Promise<void> {
  const template = plain(canvas.exportCanvasJSON());
  const { rows } = openTable(data);
  const shown = await openTemplate(data);
  const preview = createRowPreview(data);
  for (const { templateId, order } of BatchTemplateService.getCompleteRows())
    await BatchTemplateService.withRow(templateId, async (own, ids) => {
      const piece = plain(own.exportCanvasJSON().filter(({ id }) => ids.includes(id!)));
      expect(piece.filter(record => !isText(record))).toEqual(template.filter(record => !isText(record)));
      expect(piece.find(isText)).toMatchObject({ text: names[order], angle: template.find(isText)!.angle });
      await preview.show(rows.value[order].cells);
      expect(plain(shown.exportCanvasJSON())).toEqual(piece);
    });
  BatchTemplateService.destroyToolCanvas();
}

it('makes each piece as the template is now, with the name of its row', { timeout: limitOf() }, async () => {
  vi.spyOn(fontManager(), 'preloadFontAndGlyphsForObjs').mockResolvedValue(undefined);
  Object.assign(TextGlyphs, { preloadFontAndGlyphs: async () => {}, measureText: () => BUILT_IN_GLYPHS });
  const canvas = (await openEditor()).canvas!;
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  const folder = openFolder();
  await inRandomRounds({ rounds: 30 }, async random => {
    canvas.removeElements('all');
    canvas.importDisplayJSON(TEMPLATE, { createNewID: false });
    const data = BatchTemplateService.batchTemplateData!;
    let names = ['HELLO'];
    let sent: string[] | undefined;
    for (let series = 0; series < 4; series++) {
      const table = openTable(data);
      await expectOwnDrawings(table, data);
      if (sent && random.chance()) {
        await table.replace((await importLibFile({ variables: data.varList, isDir: true }))!.table);
        names = sent;
      }
      names = changeList(table, names, random);
      data.saveLastTableData();
      if (random.chance(0.3)) {
        folder.clear();
        await exportExcel('', data.varList, data.tableData.top!);
        sent = names;
      }
      for (let count = random.below(4); count > 0; count--) change(canvas, random);
      await expectPieces(data, canvas, names);
    }
    BatchTemplateService.delBatchTemplateData();
  });
});
