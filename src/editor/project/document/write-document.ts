import { writeInParts } from '@/cloud/write-in-parts';
import { isInBrowser, type SavedContent } from '@/pages/shared';
import { encodeDocument } from './encode-document';
import type { ProjectDocument } from './project-document';

/** What is to be written: the bytes, or for a large project the file that already holds them. */
export interface DocumentContent {
  content?: SavedContent;
  contentFile?: string;
  size: number;
}

/** A small document stays in memory; a large one goes to the disk part by part. */
export async function prepareDocument(document: ProjectDocument): Promise<DocumentContent> {
  const parts = encodeDocument(document);
  const first = (await parts.next()).value as Uint8Array<ArrayBuffer>;
  const second = await parts.next();
  if (second.done) return { content: first, size: first.length };
  if (isInBrowser) {
    const all: BlobPart[] = [first, second.value];
    for await (const part of parts) all.push(part);
    const content = await new Blob(all).arrayBuffer();
    return { content, size: content.byteLength };
  }
  const { file, size } = await writeInParts(
    (async function* () {
      yield first;
      yield second.value;
      yield* parts;
    })(),
  );
  return { contentFile: file, size };
}
