import { computed, ref, watch } from 'vue';
import type { BatchTemplateData } from '../data/batch-template-data';
import {
  alignTable,
  createSeedRow,
  hasFile,
  shownCells,
  withContent,
  type BatchCell,
  type BatchRow,
  type BatchTable,
} from '../data/table';
import { changeStates } from '../data/table-history';
import type { MeasuredContent } from '../files/read-content';
import { ETableRowOrigin, IEntryType } from '../names';

const MOST_ROWS = { [IEntryType.BATCH_PROCESSING]: 100, [IEntryType.BATCH_TEMPLATE]: 10 };

/** Gives the table a cell for each variable, in all states that the history knows. */
function prepareTable(data: BatchTemplateData): void {
  const seed = createSeedRow(data.varList);
  const { tableData } = data;
  if (!tableData.top?.size) {
    if (seed.length) data.setTableInitData(new Map([[crypto.randomUUID(), { order: 0, data: seed }]]));
    return;
  }
  tableData.states = changeStates(tableData.states, table => alignTable(table, seed));
}

/** Rows that haven't changed keep their cells, and with them what is shown of them. */
const cellsOf = new WeakMap<BatchRow, BatchCell[]>();
function knownCells(row: BatchRow): BatchCell[] {
  const cells = cellsOf.get(row) ?? shownCells(row);
  cellsOf.set(row, cells);
  return cells;
}

/** A cell of its own, whose file the cache knows too: after a crash the recovery copy may still lack it. */
function copyCell(cell: BatchCell): BatchCell {
  const { currentFile, orgWidth: width = 0, orgHeight: height = 0 } = cell;
  return currentFile && cell.value
    ? withContent({ ...cell, id: crypto.randomUUID() }, currentFile, { width, height })
    : { ...cell };
}

/** A new row with the pictures of another one. */
const copyForTexts = (source: BatchRow): BatchRow => ({
  ...source,
  data: source.data.map(cell => (hasFile(cell.type) ? copyCell(cell) : { ...cell, value: '', isOwn: false })),
  origin: ETableRowOrigin.add,
});

/** The row with these texts from a column on. Those that meet a picture are passed over. */
function fillTexts(row: BatchRow, column: number, texts: readonly string[]): BatchRow {
  const targets = shownCells(row).slice(column, column + texts.length);
  const byVariable = new Map(targets.map(({ varID }, index) => [varID, texts[index]]));
  const fill = (cell: BatchCell): BatchCell => {
    const value = hasFile(cell.type) ? undefined : byVariable.get(cell.varID);
    return value === undefined ? cell : { ...cell, value, isOwn: false };
  };
  return { ...row, data: row.data.map(fill) };
}

/** The table on the screen: where the user is in it, and what can be done to it. Each change is one step. */
export function useBatchTable(data: BatchTemplateData) {
  prepareTable(data);
  const maxRow = MOST_ROWS[data.entryType];
  const rows = computed(() => [...(data.tableData.top ?? [])].map(([id, row]) => ({ id, cells: knownCells(row) })));
  const selectedRow = ref(0);
  /** The place of the active cell in its row; -1 when the whole row is meant. */
  const activeColumn = ref(-1);

  watch(
    () => rows.value.length,
    count => (selectedRow.value = Math.max(0, Math.min(selectedRow.value, count - 1))),
  );
  const cells = computed(() => rows.value[selectedRow.value]?.cells ?? []);
  const activeCell = computed((): BatchCell | undefined => cells.value[activeColumn.value]);

  function select(row: number, column = -1): void {
    selectedRow.value = Math.max(0, Math.min(row, rows.value.length - 1));
    activeColumn.value = Math.max(-1, Math.min(column, data.varList.length - 1));
  }

  /** Rows are shared with the states before: whoever changes one puts another in its place. */
  function change(edit: (table: BatchTable) => void, isNewList = false): void {
    const table: BatchTable = new Map(data.tableData.top);
    edit(table);
    if (isNewList) void data.replaceTable(table);
    else data.recordTable(table);
  }

  function changeCell({ id, varID }: BatchCell, index: number, edit: (cell: BatchCell) => BatchCell): void {
    const rowId = rows.value[index]?.id;
    if (!rowId) return;
    change(table => {
      const row = table.get(rowId)!;
      const isMeant = (cell: BatchCell) => cell.id === id && cell.varID === varID;
      const cells = row.data.map(cell => (isMeant(cell) ? { ...edit(cell), isOwn: false } : cell));
      table.set(rowId, { ...row, data: cells });
    });
  }

  return {
    maxRow,
    rows,
    selectedRow,
    activeColumn,
    activeCell,
    cells,
    select,
    canAdd: computed(() => rows.value.length > 0 && rows.value.length < maxRow),
    canDelete: computed(() => rows.value.length > 1),

    setText: (cell: BatchCell, row: number, value: string) => changeCell(cell, row, known => ({ ...known, value })),
    setFile: (cell: BatchCell, row: number, { content, size }: MeasuredContent) =>
      // Rows may share a cell's id, and keep their own content.
      changeCell(cell, row, known => withContent({ ...known, id: crypto.randomUUID() }, content, size)),
    clear(): void {
      const cell = activeCell.value;
      if (!cell?.value) return;
      changeCell(cell, selectedRow.value, known => ({
        ...known,
        value: '',
        ...(hasFile(known.type) && { currentFile: undefined, unread: undefined }),
      }));
    },

    /** Texts fill the cells from the active one on, and new rows below. Answers how many rows the table couldn't take. */
    paste(texts: readonly (readonly string[])[]): number {
      const row = selectedRow.value;
      const column = Math.max(0, activeColumn.value);
      const taken = texts.slice(0, maxRow - row);
      const known = rows.value.map(({ id }) => id);
      const fillIn = (table: BatchTable) => {
        const source = table.get(known[row])!;
        for (const [index, line] of taken.entries()) {
          const id = known[row + index] ?? crypto.randomUUID();
          const filled = table.get(id) ?? { ...copyForTexts(source), order: table.size };
          table.set(id, fillTexts(filled, column, line));
        }
      };
      // Whoever pastes a mended list may have it in another order: what is made is in other rows then.
      change(fillIn, taken.length > 1 && data.isSeries);
      return texts.length - taken.length;
    },

    /** A copy of the selected row, at the end. */
    add(): void {
      const source = rows.value[selectedRow.value];
      if (!source || rows.value.length >= maxRow) return;
      change(table => {
        const row = table.get(source.id)!;
        const copy = { ...row, order: table.size, data: row.data.map(copyCell), origin: ETableRowOrigin.add };
        table.set(crypto.randomUUID(), copy);
      });
      select(rows.value.length - 1, activeColumn.value);
    },
    remove(): void {
      const { id } = rows.value[selectedRow.value] ?? {};
      if (id && rows.value.length > 1) change(table => table.delete(id));
    },
    /** What the template showed itself when the table went out may have changed since. */
    async replace(table: BatchTable): Promise<void> {
      await data.replaceTable(alignTable(table, createSeedRow(data.varList)));
      select(0);
    },
  };
}
export type BatchTableView = ReturnType<typeof useBatchTable>;
