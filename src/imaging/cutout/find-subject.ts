import { loadPicture } from '@/canvas/model/bitmap/image-loading';
import { blobToDataURL } from '@/canvas/model/data-addresses';
import { fetchBlob } from '@/platform/files/fetch-blob';
import { checkAutoCutoutStatus, createAutoCutoutTask, uploadOnce } from './cutout-tasks';
import type { CutoutSessionRecord } from './session-record';

/** Follows a task to its end, and gives the address of the mask. */
function followTask(taskId: string, signal: AbortSignal, tellBegun: (hasBegun: boolean) => void): Promise<string> {
  return new Promise((resolve, reject) => {
    const task = checkAutoCutoutStatus({
      taskId,
      callback(status, maskUrl) {
        if (status === 'done' && maskUrl) resolve(maskUrl);
        else if (status === 'queued' || status === 'processing') tellBegun(status === 'processing');
        else reject(new Error(status));
      },
    });
    const cancel = () => void task.cancel();
    // It may have been called off while the picture was on its way.
    if (signal.aborted) return cancel();
    signal.addEventListener('abort', cancel);
    void task.start();
  });
}

/** Has the service find the subject of a picture. The record gets what it takes to go on with the mask. */
export async function findSubject(
  record: CutoutSessionRecord,
  { signal, tellBegun }: { signal: AbortSignal; tellBegun: (hasBegun: boolean) => void },
): Promise<HTMLImageElement> {
  const { url, error } = await uploadOnce(record.urls?.oUrl, record.oBase64);
  if (!url) throw error ?? new Error('The picture could not be uploaded');
  record.urls = { oUrl: url };
  const taskId = await createAutoCutoutTask(url);
  const maskUrl = await followTask(taskId, signal, tellBegun);
  const aiMaskBase64 = await blobToDataURL(await fetchBlob(maskUrl));
  const mask = await loadPicture(aiMaskBase64);
  Object.assign(record, { taskId, aiMaskBase64, isAutoSet: false, isRequest: false });
  return mask;
}
