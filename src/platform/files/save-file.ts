import type { DialogOptions } from '@/bridge/types';
import { fileHelper, isInBrowser } from '../bridge';
import { logger } from '../logger';

export type SavedContent = string | ArrayBuffer | Uint8Array<ArrayBuffer>;

/** Writes whole files only. Gives the written path; a cancelled dialog rejects with "CANCEL". */
export async function saveFile(
  file: string,
  content: SavedContent,
  saveAs = false,
  dialogOptions: DialogOptions = {},
  keepsNewer = false,
): Promise<string | undefined> {
  if (isInBrowser) {
    downloadFile(file || 'image.png', content);
    return undefined;
  }
  const data = content instanceof ArrayBuffer ? new Uint8Array(content) : content;
  const save = { defaultPath: file, ...dialogOptions };
  return fileHelper.save(file, data, { write: 'utf8', save, saveAs, keepsNewer });
}

export function saveSVGFile(text: string, name = 'Untitled.svg'): Promise<string | undefined> {
  return saveFile(name, text, true, { filters: [{ name: 'SVG document', extensions: ['svg'] }] });
}

/** Offers content as a download of the browser. */
export function downloadFile(name: string, content: unknown): void {
  if (typeof content !== 'string' && !(content instanceof ArrayBuffer) && !ArrayBuffer.isView(content)) {
    logger.warn('=> not support save file content', typeof content);
    return;
  }
  const url = URL.createObjectURL(new Blob([content as BlobPart]));
  const link = Object.assign(document.createElement('a'), { href: url, download: name });
  link.click();
  // The browser reads the address only after this turn.
  setTimeout(() => URL.revokeObjectURL(url), 1000);
}
