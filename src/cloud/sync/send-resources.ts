import { uploadResource } from '@/platform/services/object-storage';
import type { StorageConfig } from '@/protocol/services';
import { toFileName } from '@/recovery/copy-folders';
import { inParallel } from '@/recovery/in-parallel';
import type { Account } from '@/recovery/project-source';
import { extraChannelsMap, findStored, forgetCopies, isBelow, type SentCopy } from '@/recovery/stored-resources';
import { CloudStaticUploader, UploadFailure } from './cloud-static-uploader';
import type { NeededFile, NeededChannels } from './pack-project';

const MOST_AT_ONCE = 10;

const nameOf = async (id: string) => `${await toFileName(id)}_${Date.now()}.akvx`;

/** The storage's copy of a file. It is remembered for the text that was in the file. */
async function sendFile({ id, file, member }: NeededFile, access: StorageConfig, uid: string): Promise<SentCopy> {
  const known = findStored(id);
  // Another version of the project, which is uploaded beside this one, has elements with the same ids.
  const entry = known && file.startsWith(`${known.projectId}/`) ? known : undefined;
  // An entry whose file is still being written: what lies there may be the picture before.
  await entry?.reference;
  if (entry?.sent) return entry.sent;
  const key = `${uid}/${await nameOf(id)}`;
  const copy = await uploadResource(access, key, { file, member, known: entry?.known as Required<SentCopy> });
  if (entry && findStored(id) === entry) entry.sent = copy;
  return copy;
}

/** Puts files into the storage, a few at a time. Rejects when one can't be sent: nothing may name it then. */
export async function sendFiles(
  files: readonly NeededFile[],
  { account, isCancelled = () => false }: { account: Account; isCancelled?: () => boolean },
): Promise<Record<string, SentCopy>> {
  if (!files.length) return {};
  const uploader = new CloudStaticUploader(account);
  let access = await uploader.getUploadConfig();
  const sent = await inParallel(files, MOST_AT_ONCE, async file => {
    if (isCancelled()) throw new UploadFailure('cancelled');
    try {
      return [file.file, await sendFile(file, access, account.uid)] as const;
    } catch {
      // Access lasts a short time only, and a line may fail once.
      access = await uploader.getUploadConfig();
      return [file.file, await sendFile(file, access, account.uid)] as const;
    }
  });
  return Object.fromEntries(sent);
}

/** What was sent for another user is sent anew. */
export function keepOwnCopies({ uid }: Account): void {
  forgetCopies(uid);
  for (const [hash, url] of extraChannelsMap) if (!isBelow(uid, url)) extraChannelsMap.delete(hash);
}

/** A project that was deleted in My Space may take its files along: the next one needs its own. */
export function forgetSentFiles(): void {
  forgetCopies();
  extraChannelsMap.clear();
}

export async function uploadExtraChannels(channels: readonly NeededChannels[], account: Account): Promise<void> {
  if (!channels.length) return;
  const uploader = new CloudStaticUploader(account);
  const access = await uploader.getUploadConfig();
  await inParallel(channels, MOST_AT_ONCE, async ({ id, hash, text }) => {
    if (extraChannelsMap.has(hash)) return;
    const file = new File([text], 'text', { type: 'text/plain' });
    extraChannelsMap.set(hash, await uploader.uploadFile(access, file, await nameOf(id)));
  });
}
