import { files } from '@/project/testing/fake-host';
import { addFeature } from '@/project/feature';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { BatchTemplateService } from '../batch-template-service';
import { toContent, type Content, type Size } from '../data/contents';
import { createCell, withContent, type BatchCell, type BatchTable, type BatchVariable } from '../data/table';

export const PIXEL = 'data:image/png;base64,iVBORw0KGgo=';
/** The same as cells hold it, each time another file. */
export const picture = (): Content => toContent(PIXEL)!;

/** An editor with a template of two elements, "name" and "photo". */
export async function openBatch() {
  files.clear();
  const editor = await openEditor();
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  editor.canvas!.importDisplayJSON([rectangle('name'), rectangle('photo')]);
  return { editor, data: BatchTemplateService.batchTemplateData! };
}

export const variable = (id: string, type: BatchVariable['type'] = 'TEXT'): BatchVariable => {
  const sourceData = type === 'TEXT' ? { text: id } : { base64: PIXEL };
  return { id, type, name: `${id}_1`, attr: { fitType: 'fit', align: 'center' }, sourceData };
};

/** A cell with a text, or with a picture or drawing. */
export const cellOf = (column: BatchVariable, content: string | Content, size?: Size): BatchCell =>
  typeof content === 'string'
    ? { ...createCell(column), value: content }
    : withContent(createCell(column), content, size);

/** By the rows' ids. */
export const tableOf = (rows: Record<string, BatchCell[]>): BatchTable =>
  new Map(Object.entries(rows).map(([id, data], order) => [id, { order, data }]));

/** As it comes from a file: its rows have new ids each time. */
export const listOf = (rows: readonly BatchCell[][]): BatchTable =>
  new Map(rows.map((data, order) => [crypto.randomUUID(), { order, data }]));

/** What stands in the cells of each row. */
export const textsIn = (table: BatchTable | null): string[][] =>
  [...(table?.values() ?? [])].map(({ data }) => data.map(({ value }) => value));

/** A job makes the piece of a row. */
export function makePiece(order: number): void {
  const { templateId } = BatchTemplateService.getCompleteRows()[order];
  const id = crypto.randomUUID();
  BatchTemplateService.noteRowJob(templateId, { id, isFinished: false });
  BatchTemplateService.finishRowJob(id);
}

/** Whether each row has its piece. */
export const madeRows = (): boolean[] =>
  BatchTemplateService.getCompleteRows().map(({ job }) => job?.isFinished ?? false);
