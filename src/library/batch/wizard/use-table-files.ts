import { ref } from 'vue';
import { gmtBatchTemplateUpload } from '@/platform/analytics/editor-events';
import { logger } from '@/platform/logger';
import { t } from '@/texts';
import type { BatchTemplateData } from '../data/batch-template-data';
import type { BatchCell } from '../data/table';
import { exportExcel } from '../files/export-table';
import { chooseFile, importLibFile } from '../files/import-files';
import { HOLDS_PICTURE } from '../files/read-content';
import { MisnamedColumn } from '../files/read-sheet';
import { IEntryType, varSourceType } from '../names';
import { tell, tellWithHelp } from './messages';
import type { BatchTableView } from './use-batch-table';

/** The library rejects with an error, the host with a word. */
const isCancel = (error: unknown) => /cancel/i.test(error instanceof Error ? error.message : String(error));

/** Brings files into the table, and the table into files. What goes wrong is told. */
export function useTableFiles(data: BatchTemplateData, table: BatchTableView) {
  /** What one has to wait for. */
  const busy = ref<'' | 'v2_1.uploading' | 'v2_1.importing'>('');

  async function pick(cell: BatchCell, row: number): Promise<void> {
    try {
      const chosen = await chooseFile(cell.type === varSourceType.BITMAP, () => (busy.value = 'v2_1.uploading'));
      if (chosen) table.setFile(cell, row, chosen);
    } catch (error) {
      if (isCancel(error)) return;
      logger.error('=> batch design: file', error);
      if ((error as Error).message === HOLDS_PICTURE) tell('error', 'v2_3.contains_bitmap_objects');
      else tellWithHelp('v2_1.data_reading_data');
    } finally {
      busy.value = '';
    }
  }

  async function importTable(isDir: boolean): Promise<void> {
    const { varList: variables } = data;
    try {
      const loadingCb = () => (busy.value = 'v2_1.importing');
      const imported = await importLibFile({ variables, maxRow: table.maxRow, isDir, loadingCb });
      if (!imported?.table.size) return;
      await table.replace(imported.table);
      gmtBatchTemplateUpload({ result: 'success' });
      const { omitted, missing } = imported;
      if (omitted) tell('warning', 'batch.rows_left_out', { count: String(omitted), most: String(table.maxRow) });
      if (missing) tell('warning', 'batch.files_missing', { count: String(missing) });
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      gmtBatchTemplateUpload({ result: 'fail', fail_reason: message });
      if (isCancel(error)) return;
      logger.error('=> batch design: import', error);
      if (error instanceof MisnamedColumn)
        tell('error', 'batch.column_misnamed', { column: String(error.column), name: error.needed });
      else if (message.includes('xlsx')) tell('error', 'v2_1.please_check_file');
      else tellWithHelp(message.includes('content error') ? 'v2_1.occurred_parsing_excel' : 'v2_1.data_reading_data');
    } finally {
      busy.value = '';
    }
  }

  async function exportTable(): Promise<void> {
    const { varList, entryType, tableData } = data;
    const instructions = t(entryType === IEntryType.BATCH_PROCESSING ? 'v2_2.2_please_not' : 'v2_1.2_please_not');
    try {
      await exportExcel(instructions, varList, tableData.top ?? new Map());
      tell('success', 'device.setting.export_success');
    } catch (error) {
      if (isCancel(error)) return;
      logger.error('=> batch design: export', error);
      tell('error', 'editor.project.save_failed');
    }
  }

  return { busy, pick, importTable, exportTable };
}
