import { CloudStaticUploader } from '@/cloud/storage/cloud-static-uploader';
import { getKVXStorage } from '@/platform/services/environment';
import { takeCover } from '@/project/document/live-document';
import { logCloud } from '@/recovery/cloud-database';
import { projectSource } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';

/** Takes a picture of the canvas that is shown, for the lists of projects. */
export async function handleUpdateProjectCoverImage(): Promise<void> {
  const shot = await takeCover();
  if (!shot) logCloud('error', 'Failed to retrieve project cover image');
  const { projectId: id, account } = projectSource();
  const file = shot ? CloudStaticUploader.base64ToFile(shot) : undefined;
  const coverImage = shot && file ? await sendCover(file, account, id).catch(() => shot) : '';
  await useProjectStorage().handleUpdateProject({ id, coverImage, coverImageSize: file?.size ?? 0 }, false);
}

async function sendCover(file: File, { uid, token }: { uid: string; token: string }, name: string): Promise<string> {
  const uploader = new CloudStaticUploader(uid);
  const access = await uploader.getUploadConfig(getKVXStorage(), token);
  return uploader.uploadFile(access, file, name, 'coverAbort');
}
