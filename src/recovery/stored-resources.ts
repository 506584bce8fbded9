import type { SentResource } from '@/protocol/services';
import { CacheProjectManager } from './copy-folders';

/** Where the storage has a resource. It counts only for the content that was sent. */
export interface CloudCopy {
  url: string;
  hash?: string;
}

export interface SentCopy extends CloudCopy, Pick<SentResource, 'size' | 'contentType'> {}

/** A large text that was given to the recovery folder. */
export interface StoredText {
  /** Or the file whose text it is: it would fill the page's memory. */
  text: string | Blob;
  projectId: string;
  /** Its file; nothing when it couldn't be written. */
  reference: Promise<string | undefined>;
  /** The same, once it is known. */
  file?: string;
  /** Where the file is to lie, known before it is written. */
  place?: Promise<string>;
  /** What the storage has of this very text. */
  sent?: SentCopy;
  /** An address from before: the file's hash has to tell whether it still holds. */
  known?: CloudCopy;
}

/** The texts that were last stored, by element or table cell: unchanged ones are neither written nor sent again. */
const stored = new Map<string, StoredText>();
const storedFiles = new WeakMap<Blob, StoredText>();

export function findStoredFile(file: Blob, projectId: string): StoredText | undefined {
  const entry = storedFiles.get(file);
  return entry?.projectId === projectId ? entry : undefined;
}

async function write(projectId: string, id: string, text: string | Blob, member?: string): Promise<string | undefined> {
  // Cells that show the same file share it.
  const known = typeof text !== 'string' && (await findStoredFile(text, projectId)?.reference);
  if (known) return known;
  return CacheProjectManager.writeResource(projectId, id, member ? { [member]: text as string } : text);
}

/** `member` names the text in its file; the text of a table cell stands there alone. */
export function storeText(projectId: string, id: string, text: string | Blob, member?: string): StoredText {
  const before = stored.get(id);
  if (before?.text === text && before.projectId === projectId) return before;
  const shared = typeof text === 'string' ? undefined : findStoredFile(text, projectId)?.place;
  const place = shared ?? CacheProjectManager.placeOf(projectId, id);
  const entry: StoredText = { text, projectId, reference: write(projectId, id, text, member), place };
  noteStored(id, entry);
  return entry;
}

/** The text is on its way into its file, or was read from there or from the storage. */
export function noteStored(id: string, entry: StoredText): void {
  stored.set(id, entry);
  if (typeof entry.text !== 'string') storedFiles.set(entry.text, entry);
  void entry.reference.then(file => {
    entry.file = file;
    if (!file && stored.get(id) === entry) stored.delete(id);
  });
}

/** Where the storage has the colour channels of pictures, by the hash of their text. */
export const extraChannelsMap = new Map<string, string>();

/** What the storage has of a project, by file. */
export function sentFiles(projectId: string): Record<string, SentCopy> {
  const files: Record<string, SentCopy> = {};
  for (const { file, sent, projectId: owner } of stored.values())
    if (file && sent && owner === projectId) files[file] = sent;
  return files;
}

/** The storage keeps each user's copies below their id. */
export const isBelow = (uid: string, url = ''): boolean => url.includes(`/${uid}/`);

/** Copies of another user may go from the storage at any time; without a user, all count as gone. */
export function forgetCopies(keptOf?: string): void {
  const isOwn = (copy?: CloudCopy) => keptOf !== undefined && isBelow(keptOf, copy?.url);
  for (const entry of stored.values()) {
    if (!isOwn(entry.sent)) entry.sent = undefined;
    if (!isOwn(entry.known)) entry.known = undefined;
  }
}

export const findStored = (id: string): StoredText | undefined => stored.get(id);

/** The texts of a whole project would stay in the page's memory as long as it lives. */
export function forgetProject(projectId: string): void {
  for (const [id, entry] of stored) if (entry.projectId === projectId) stored.delete(id);
}

export function forgetStored(ids: Iterable<string>): void {
  for (const id of ids) stored.delete(id);
}
