import { logger } from '@/platform/logger';
import { BatchTemplateService } from '../batch-template-service';
import type { BatchTemplateData } from '../data/batch-template-data';
import { measureContent, readDrawing } from '../data/contents';
import { takeLargePicture } from '../data/pictures';
import { isShownAlready, type ResolvedCell } from '../data/resolve-table';
import { findExchanged, isAsSeen, type BatchCell, type SourceData } from '../data/table';
import { LastWish } from '../last-wish';
import { varSourceType } from '../names';

/** As it is on the screen: a photo has far more pixels than that. */
async function readContent({ type, value, currentFile, orgWidth, orgHeight }: BatchCell): Promise<SourceData | null> {
  if (type === varSourceType.TEXT) return value ? { text: value } : null;
  if (!value || !currentFile) return null;
  if (type === varSourceType.VECTOR) {
    const { source, contentWidth, contentHeight } = await readDrawing(currentFile);
    const imgSize = { width: contentWidth, height: contentHeight };
    return { svg: source, imgSize, isAsSeen: isAsSeen({ orgWidth, orgHeight }) };
  }
  const imgSize = orgWidth && orgHeight ? { width: orgWidth, height: orgHeight } : await measureContent(currentFile);
  return { base64: await takeLargePicture(currentFile), imgSize };
}

const readSource = (cell: BatchCell): Promise<SourceData | null> =>
  readContent(cell).catch((error: unknown) => {
    logger.warn('=> batch design: preview', cell.name, error);
    return null;
  });

/** Decoded, and kept by the browser for whoever shows the same picture next. */
async function decodePhoto({ type, value, currentFile }: BatchCell): Promise<HTMLImageElement | undefined> {
  if (type !== varSourceType.BITMAP || !value || !currentFile) return undefined;
  const image = new Image();
  image.src = await takeLargePicture(currentFile);
  await image.decode();
  return image;
}

/** Shows a row on the template. Only what differs from the row before is touched; of many rows the last one counts. */
export function createRowPreview(data: BatchTemplateData) {
  const wishes = new LastWish();
  const shown = new Map<string, unknown>();

  async function draw(cells: readonly BatchCell[]): Promise<void> {
    const entries: ResolvedCell[] = [];
    const exchanged = findExchanged(data.tableData.top ?? new Map());
    for (const cell of cells) {
      const variable = data.varList.find(({ id }) => id === cell.varID);
      if (!variable) continue;
      const isReplace = exchanged.has(variable.id) && !(await isShownAlready(cell, variable));
      const content = isReplace ? cell.value && (cell.currentFile ?? cell.value) : undefined;
      if (shown.get(cell.varID) === content) continue;
      shown.set(cell.varID, content);
      const sourceData = isReplace ? await readSource(cell) : null;
      const { id, name, type, attr, originAttr } = variable;
      entries.push({ id, varID: id, name, type, attr, originAttr, sourceData, isReplace });
    }
    if (entries.length) await BatchTemplateService.previewVarDisplay(entries);
  }

  /** Of the row that comes next: from there the user will go on. */
  const ahead: (HTMLImageElement | undefined)[] = [];
  return {
    async show(cells: readonly BatchCell[], next: readonly BatchCell[] = []): Promise<void> {
      await wishes.push(() => draw(cells));
      const photos = await Promise.all(next.map(cell => decodePhoto(cell).catch(() => undefined)));
      ahead.splice(0, Infinity, ...photos);
    },
  };
}
