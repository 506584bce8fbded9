import { delay } from '@/platform/async';
import { stringifyObject } from '@/platform/files/map-json';
import { logger } from '@/platform/logger';

export const COPY_CONTENT_TYPE = { TEXT: 'text', IMAGE: 'image' } as const;
export type COPY_CONTENT_TYPE = (typeof COPY_CONTENT_TYPE)[keyof typeof COPY_CONTENT_TYPE];

const KVX_CONTENT_ID = 'fromKvx';
const KVX_CONTENT_DATA_SET = 'metadata';
/** Stands in front of what was copied inside a text. */
export const KVX_EDITOR_TEXT_EDIT = 'KVX-EDITOR-TEXT-EDIT';

/** One paragraph that carries our own content. */
export function generateKVXHtmlString(content: string): string {
  const paragraph = document.createElement('p');
  paragraph.id = KVX_CONTENT_ID;
  paragraph.dataset[KVX_CONTENT_DATA_SET] = content;
  return new XMLSerializer().serializeToString(paragraph);
}

/** What copied drawings come as; browsers give them to nobody but who asks for the clipboard. */
export const DRAWING_TYPE = 'image/svg+xml';
const isPicture = (type: string) => type.startsWith('image/');

/**
 * Whether somebody has copied these words, and no picture: some browsers say where a picture comes from, and file managers
 * where files lie. A cell of a table may hold an address, too.
 */
export function areWords(text: string, html: string): boolean {
  const isAddress = (word: string) => /^(?:[a-z][\w+.-]*:\/\/|data:)/i.test(word);
  return text.trim() !== '' && (/<table/i.test(html) || !text.trim().split(/\s+/).every(isAddress));
}

/**
 * Programs offer one thing in several forms: cells of a table also as a picture, drawings also as pixels. Both would lie on
 * each other, and burn twice.
 */
async function typesToPaste(item: ClipboardItem): Promise<readonly string[]> {
  const { types } = item;
  if (!types.some(isPicture)) return types;
  const read = async (type: string) => (await item.getType(type)).text();
  const nothing = () => '';
  const text = await read('text/plain').catch(nothing);
  if (areWords(text, await read('text/html').catch(nothing))) return types.filter(type => !isPicture(type));
  const hasDrawing = types.includes(DRAWING_TYPE);
  return types.filter(type => type !== 'text/plain' && (type === DRAWING_TYPE || !hasDrawing || !isPicture(type)));
}

/** Nothing for what can't be pasted. */
async function readContent(blob: Blob, type: string): Promise<[COPY_CONTENT_TYPE, string | File] | undefined> {
  if (type === 'text/plain' || type === 'text/html') return [COPY_CONTENT_TYPE.TEXT, await blob.text()];
  if (isPicture(type)) return [COPY_CONTENT_TYPE.IMAGE, new File([blob], `clipboard.${type.slice(6)}`, { type })];
  logger.info('=> clipboard type skipped', type);
  return undefined;
}

type PasteCallback = (kind: COPY_CONTENT_TYPE, content: any, type: string) => unknown;

const isDenied = async (name: string): Promise<boolean> => {
  try {
    return (await navigator.permissions.query({ name: name as PermissionName })).state === 'denied';
  } catch {
    // Not every browser knows the permission; the clipboard itself then says no.
    return false;
  }
};

/** In milliseconds. */
const LONGEST_WAY = 1000;

/** While tabs come and go, a page gets keys a moment before the browser lets it touch the clipboard. */
async function getFocus(): Promise<void> {
  for (let end = performance.now() + LONGEST_WAY; !document.hasFocus() && performance.now() < end;) await delay(20);
}

/** The system clipboard. Own content travels as HTML. */
export class QClipboard {
  /** Whether the clipboard has taken it. */
  static async copyContent(content: unknown, type = 'text/html', plainText?: string): Promise<boolean> {
    try {
      if (await isDenied('clipboard-write')) throw new Error('Not allowed to write clipboard.');
      const text = typeof content === 'string' ? content : stringifyObject(content);
      await getFocus();
      if (type === 'text/plain') await navigator.clipboard.writeText(text);
      else {
        const parts: Record<string, Blob> = { [type]: new Blob([generateKVXHtmlString(text)], { type }) };
        if (plainText) parts['text/plain'] = new Blob([plainText], { type: 'text/plain' });
        await navigator.clipboard.write([new ClipboardItem(parts)]);
      }
      return true;
    } catch (error) {
      logger.error('=> copy', error);
      return false;
    }
  }

  /** Settles when the callback has done with everything. */
  static async pasteContent(callback: PasteCallback): Promise<void> {
    const tasks: unknown[] = [];
    try {
      if (await isDenied('clipboard-read')) throw new Error('Not allowed to read clipboard.');
      await getFocus();
      for (const item of await navigator.clipboard.read())
        for (const type of await typesToPaste(item))
          try {
            const content = await readContent(await item.getType(type), type);
            if (content) tasks.push(callback(...content, type));
          } catch (error) {
            logger.error('=> clipboard', type, error);
          }
    } catch (error) {
      logger.error('=> paste', error);
    }
    for (const task of await Promise.allSettled(tasks))
      if (task.status === 'rejected') logger.error('=> paste', task.reason);
  }

  /** What the paragraph of ours carries; nothing in the HTML of other programs. */
  static parseKVXContent(html: string): string {
    const paragraph = new DOMParser().parseFromString(html, 'text/html').getElementById(KVX_CONTENT_ID);
    return paragraph?.dataset[KVX_CONTENT_DATA_SET] ?? '';
  }
}
