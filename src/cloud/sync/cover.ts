import { base64ToFile } from '@/platform/files/address-to-file';
import { takeCover } from '@/project/document/live-document';
import { neighbours } from '@/project/neighbours';
import { logStorage } from '@/recovery/copy-database';
import { projectSource, type Account } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { CloudStaticUploader } from './cloud-static-uploader';

/** So long the user has to rest before the page may draw a cover by itself. */
const REST = 4000;
let usedAt = -Infinity;
for (const kind of ['pointermove', 'pointerdown', 'wheel', 'keydown'])
  globalThis.addEventListener?.(kind, () => void (usedAt = performance.now()), { capture: true, passive: true });

/** A large drawing's cover stops the page for a moment: nobody may be at work with it then, and no machine. */
export const isCoverWelcome = (): boolean => performance.now() - usedAt > REST && !neighbours.device.hasProcessing;

/** The cloud has changes that its cover doesn't show. */
let isOld = false;
export const isCoverOld = (): boolean => isOld;
export function noteOldCover(): void {
  isOld = true;
}

/** Takes a picture of the canvas that is shown, for the lists of projects. */
export async function handleUpdateProjectCoverImage(account: Account): Promise<void> {
  isOld = false;
  const shot = await takeCover();
  if (!shot) logStorage('error', 'Failed to retrieve project cover image');
  const { projectId: id } = projectSource();
  const file = shot ? base64ToFile(shot, 'cover.png') : undefined;
  const coverImage = shot && file ? await sendCover(file, account, id).catch(() => shot) : '';
  await useProjectStorage().handleUpdateProject({ id, coverImage, coverImageSize: file?.size ?? 0 });
}

async function sendCover(file: File, account: Account, name: string): Promise<string> {
  const uploader = new CloudStaticUploader(account);
  return uploader.uploadFile(await uploader.getUploadConfig(), file, name);
}
