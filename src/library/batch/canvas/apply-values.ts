import type { ElementRecord } from '@/canvas/model/record';
import type { DynamicEntry } from '@/canvas/q-canvas/new-content';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { preloadTextGlyphsForCanvas } from '@/fonts';
import { logger } from '@/platform/logger';
import { fontManager } from '@/project/fonts';
import { varSourceType } from '../names';
import type { ResolvedCell, ResolvedTable } from '../data/resolve-table';

/** What stands for an element now, by the id that it had. */
export type Replacements = Record<string, string[]>;

/** Fonts come first: a text that is measured without its own would get another size. Answers the texts. */
async function loadFonts(entries: readonly ResolvedCell[], canvas: QCanvas): Promise<ElementRecord[]> {
  const displays = entries.flatMap(({ id, type, sourceData }): ElementRecord[] => {
    const element = type === varSourceType.TEXT ? canvas.getBatchDisplayAttr(id) : null;
    return element ? [{ ...element, text: sourceData?.text ?? '' }] : [];
  });
  if (displays.length) await preloadTextGlyphsForCanvas([{ displays }] as never, fontManager());
  return displays;
}

/** Puts contents into the places of elements; those without content stay as they are, as do those that can't be shown. */
export async function updateVarDisplay(
  entries: readonly ResolvedCell[],
  canvas: QCanvas,
  options?: { isNeedRefreshZOrder?: boolean; onFailure?(id: string): void },
): Promise<Replacements[]> {
  const filled = entries.filter(({ sourceData }) => sourceData);
  await loadFonts(filled, canvas);
  const answers: Replacements[] = [];
  for (const entry of filled)
    try {
      const dynamic = { ...entry, originAttr: entry.originAttr ?? undefined } as DynamicEntry;
      answers.push(...(await canvas.updateDynamicDisplay([dynamic], { isNeedRefreshZOrder: false })));
    } catch (error) {
      logger.error('=> batch design: value', entry.name, error);
      options?.onFailure?.(entry.id);
    }
  if (options?.isNeedRefreshZOrder !== false) canvas.refreshDisplayListZOrder();
  return answers;
}

/** What a row leaves empty isn't there: the template's own content belongs to another row. */
async function applyRow(cells: readonly ResolvedCell[], canvas: QCanvas): Promise<Replacements> {
  const empty = cells.filter(({ sourceData }) => !sourceData).map(({ id }) => id);
  const answers = await updateVarDisplay(cells, canvas, { onFailure: id => empty.push(id) });
  if (empty.length) canvas.removeElements(empty);
  return Object.assign({}, ...answers, Object.fromEntries(empty.map(id => [id, []]))) as Replacements;
}

export interface RowOfCells {
  order?: number;
  data: ResolvedCell[];
  [key: string]: unknown;
}
type Rows = Record<string, RowOfCells>;

/** What the row exchanges, pointed at the elements of a copy of the template. */
function pointAtCopy({ data, ...row }: RowOfCells, copies: readonly ElementRecord[]): RowOfCells {
  const bySource = new Map(copies.map(copy => [copy.sourceId as string, copy.id!]));
  const cells = data.flatMap(cell => {
    const found = bySource.get(cell.varID) ?? (cell.sourceId && bySource.get(cell.sourceId));
    return found && cell.isReplace !== false ? { ...cell, sourceId: cell.varID, id: found, originAttr: undefined } : [];
  });
  return { ...row, data: cells };
}

const addCopy = (canvas: QCanvas, displays: readonly ElementRecord[]): ElementRecord[] =>
  canvas.importDisplayJSON(displays, {
    createNewID: true,
    createNewGroupTag: true,
    needRecord: false,
    autoSelected: false,
  });

const idsOf = (records: readonly ElementRecord[]) => records.map(({ id }) => id!);

/** One copy of the template for each row, all at the template's own place. */
export async function importCurrentDisplays(request: {
  canvas: QCanvas;
  varList: unknown;
  originDisplays: readonly ElementRecord[];
}): Promise<{ newVarList: Rows; currentCanvasDisplaysIds: string[][]; displaysJSON: ElementRecord[] }> {
  const newVarList: Rows = {};
  const currentCanvasDisplaysIds: string[][] = [];
  const displaysJSON: ElementRecord[] = [];
  for (const [rowId, row] of Object.entries(request.varList as Rows)) {
    const copies = addCopy(request.canvas, request.originDisplays);
    newVarList[rowId] = pointAtCopy(row, copies);
    currentCanvasDisplaysIds.push(idsOf(copies));
    displaysJSON.push(...copies);
  }
  return { newVarList, currentCanvasDisplaysIds, displaysJSON };
}

/** The same with elements of its own for each row, which are in their places already. */
export async function importSmartDisplays(request: {
  canvas: QCanvas;
  varList: unknown;
  customDisplays: unknown;
}): Promise<{
  newVarList: Rows;
  newDisplaysIds: Record<string, string[]>;
  addShapeResult: Record<string, ElementRecord[]>;
}> {
  const customDisplays = request.customDisplays as Record<string, { data: ElementRecord[] }>;
  const newVarList: Rows = {};
  const addShapeResult: Record<string, ElementRecord[]> = {};
  for (const [rowId, row] of Object.entries(request.varList as Rows)) {
    const copies = addCopy(request.canvas, customDisplays[rowId]?.data ?? []);
    newVarList[rowId] = pointAtCopy(row, copies);
    addShapeResult[rowId] = copies;
  }
  const newDisplaysIds = Object.fromEntries(Object.entries(addShapeResult).map(([id, copies]) => [id, idsOf(copies)]));
  return { newVarList, newDisplaysIds, addShapeResult };
}

/** Fills the copies; answers the ids of the elements that make up each now. */
export async function replaceDisplays(request: {
  canvas: QCanvas;
  newVarList: unknown;
  currentCanvasDisplaysIds: string[][];
}): Promise<string[][]> {
  const replaced: Replacements = {};
  for (const { data } of Object.values(request.newVarList as Rows))
    Object.assign(replaced, await applyRow(data, request.canvas));
  return request.currentCanvasDisplaysIds.map(ids => ids.flatMap(id => replaced[id] ?? id));
}

/**
 * The piece that a row makes, at the template's own place; answers its elements. One that has to be `isWhole` fails when
 * anything of the row is missing or can't be shown: nobody looks at it before it is made.
 */
export async function addPiece(
  canvas: QCanvas,
  row: ResolvedTable,
  originDisplays: readonly ElementRecord[],
  isWhole = false,
): Promise<string[]> {
  const imported = await importCurrentDisplays({ canvas, varList: row, originDisplays });
  const [{ data } = { data: [] }] = Object.values(imported.newVarList);
  if (isWhole && (await loadFonts(data, canvas)).some(text => fontManager().hasStandIns(text)))
    throw new Error('The font of a text can’t be read.');
  const replaced = await applyRow(data, canvas);
  if (isWhole && Object.values(replaced).some(ids => !ids.length)) throw new Error('A part of the row can’t be shown.');
  return imported.currentCanvasDisplaysIds.flat().flatMap(id => replaced[id] ?? id);
}

export async function replaceSmartDisplays(request: { canvas: QCanvas; newVarList: unknown }): Promise<Replacements[]> {
  const answers: Replacements[] = [];
  for (const { data } of Object.values(request.newVarList as Rows)) answers.push(await applyRow(data, request.canvas));
  return answers;
}
