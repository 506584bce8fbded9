import { fs } from '@/platform/bridge';
import type { TextKey } from '@/texts';
import { SilentAddress } from './fetch-file';
import type { OpenedFile } from './read-project';

export interface OpenFailure {
  /** A path, or an address. */
  place: string;
  reason: TextKey;
}

async function findReason(place: string, error: unknown): Promise<TextKey> {
  if (error instanceof SilentAddress) return 'editor.project.unreadable.silent';
  if (/^[a-z]+:\/\//i.test(place)) return 'editor.project.unreadable.damaged';
  const status = fs.isExists(place) && (await fs.stat(place));
  if (!status) return 'editor.project.unreadable.missing';
  if (status.isDirectory()) return 'editor.project.unreadable.folder';
  if (status.size === 0) return 'editor.project.unreadable.empty';
  return 'editor.project.unreadable.damaged';
}

/** Which file can't be read, and why; nothing for what the user doesn't know as a file. */
export async function whyNotOpened({ file, path }: OpenedFile, error: unknown): Promise<OpenFailure | undefined> {
  const place = typeof file === 'string' && file ? file : path;
  return place ? { place, reason: await findReason(place, error) } : undefined;
}
