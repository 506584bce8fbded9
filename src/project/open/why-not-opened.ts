import { findFile } from '@/platform/files/find-file';
import { isSilence } from '@/protocol/silent-drives';
import { FileType } from '@/protocol/view-events';
import type { TextKey } from '@/texts';
import { SilentAddress } from './fetch-file';
import type { RenderRequest } from './read-project';

export interface OpenFailure {
  /** A path, an address, or a name where the user knows no more of it. */
  place: string;
  reason: TextKey;
}

async function findReason(place: string, error: unknown): Promise<TextKey> {
  if (error instanceof SilentAddress) return 'editor.project.unreadable.silent';
  if (/^[a-z]+:\/\//i.test(place)) return 'editor.project.unreadable.damaged';
  if (isSilence(error)) return 'drive.no_answer';
  const status = await findFile(place).catch(() => 'silent' as const);
  if (status === 'silent') return 'drive.no_answer';
  if (!status) return 'editor.project.unreadable.missing';
  if (status.isDirectory()) return 'editor.project.unreadable.folder';
  if (status.size === 0) return 'editor.project.unreadable.empty';
  return 'editor.project.unreadable.damaged';
}

/** Which file can't be read, and why; nothing for what the user doesn't know as a file. */
export async function whyNotOpened(
  { type, openedFile: { file, name, path } }: Pick<RenderRequest, 'openedFile' | 'type'>,
  error: unknown,
): Promise<OpenFailure | undefined> {
  // Read from a copy, since the page where it was dropped couldn't tell its place.
  if (type === FileType.LOCAL_URL)
    return {
      place: name,
      reason: `editor.project.unreadable.${error instanceof SilentAddress ? 'missing' : 'damaged'}`,
    };
  const place = typeof file === 'string' && file ? file : path;
  return place ? { place, reason: await findReason(place, error) } : undefined;
}
