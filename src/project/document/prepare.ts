import { isInBrowser } from '@/platform/bridge';
import { type SavedContent } from '@/platform/files/save-file';
import { logger } from '@/platform/logger';
import { writeInParts, type StoredPart } from '@/recovery/write-in-parts';
import { encodeDocument } from './encode';
import type { ProjectDocument } from './project-document';

/** What is to be written: the bytes, or for a large project the file that already holds them. */
export interface DocumentContent {
  content?: SavedContent;
  contentFile?: string;
  size: number;
}

const MOST_IN_MEMORY = 1 << 19;

function join(parts: readonly Uint8Array[], size: number): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(size);
  let offset = 0;
  for (const part of parts) {
    all.set(part, offset);
    offset += part.length;
  }
  return all;
}

async function prepare(
  document: ProjectDocument,
  { useStored = false, most = MOST_IN_MEMORY } = {},
): Promise<DocumentContent> {
  const parts = encodeDocument(document, useStored);
  const first: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  let stored: StoredPart | undefined;
  while (!stored && size < most) {
    const { done, value } = await parts.next();
    if (done) return { content: join(first, size), size };
    if (typeof value === 'function') stored = value;
    else {
      first.push(value);
      size += value.length;
    }
  }
  const { file: contentFile, size: fileSize } = await writeInParts(
    (async function* () {
      yield* first;
      if (stored) yield stored;
      yield* parts;
    })(),
  );
  return { contentFile, size: fileSize };
}

/**
 * A small document stays in memory; a large one goes to the disk part by part. Where the application has no room for
 * that, the project's own disk may still have some.
 */
export async function prepareDocument(document: ProjectDocument): Promise<DocumentContent> {
  const ways = isInBrowser ? [] : [{ useStored: true }, {}];
  for (const way of ways)
    try {
      return await prepare(document, way);
    } catch (error) {
      logger.warn('=> save: parts', error);
    }
  return prepare(document, { most: Infinity });
}
