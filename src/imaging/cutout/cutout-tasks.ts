import { checkLogin } from '@/platform/check-login';
import { addressToFile } from '@/platform/files/address-to-file';
import { logger } from '@/platform/logger';
import { getLocalUToken } from '@/platform/services/environment';
import {
  cancelImageEnhance,
  getImageEnhanceProcessingStatus,
  imageEnhance,
  updateCutoutInfo,
} from '@/platform/services/image-tasks';
import { UploaderService } from '@/platform/services/object-storage';
import { useNetwork } from '@/platform/use-network';

const BUCKET = 'kvx-storage';
const INTERVAL = 2000;
/** As many tasks as a user may have are under way. */
const TOO_MANY_TASKS = 80110;
const STATUS: Record<number, 'queued' | 'processing' | 'done' | 'error' | undefined> = {
  1: 'queued',
  2: 'processing',
  4: 'error',
  6: 'done',
};

export type CutoutStatus = 'queued' | 'processing' | 'done' | 'error' | 'no network';

/** Gives the picture's address in the user's storage; nothing when nobody is signed in. */
export async function uploadImage(address: string, ending = 'png'): Promise<{ url?: string; error?: unknown }> {
  if (!getLocalUToken()) return {};
  try {
    const { userInfo, ut } = await checkLogin();
    if (!userInfo?.uid) return {};
    const key = `upload/${userInfo.uid}/images/${crypto.randomUUID()}.${ending}`;
    const file = await addressToFile(address, `test.${ending}`);
    return { url: await UploaderService.upload(ut, BUCKET, file, key) };
  } catch (error) {
    return { error };
  }
}

/** The same for a picture that may lie there already, or that there may not be. */
export const uploadOnce = async (
  url: string | undefined,
  address: string | undefined,
  ending?: string,
): ReturnType<typeof uploadImage> => (url || !address ? { url } : uploadImage(address, ending));

/** Tells what lies in the user's storage. A project's file may name any address: none but these may be asked. */
export async function findOwnPictures(): Promise<(address: unknown) => address is string> {
  const { host } = await UploaderService.getToken(getLocalUToken(), BUCKET);
  const own = new URL(`https://${host}`).host;
  return (address): address is string =>
    typeof address === 'string' && URL.canParse(address) && new URL(address).host === own;
}

/** Rejects with the key of a text. */
export async function createAutoCutoutTask(url: string): Promise<string> {
  try {
    const { task_id: taskId } = await imageEnhance({ scene: 'AICutout', cutout_url: url }, getLocalUToken());
    return taskId;
  } catch (error) {
    const isFull = (error as { code?: number } | undefined)?.code === TOO_MANY_TASKS;
    throw new Error(isFull ? 'editor.v1_0.enhance_maxnum_images' : 'createAutoCutoutTask error');
  }
}

/** Asks for a task's state until it has ended. What is answered after a cancel is ignored. */
export function checkAutoCutoutStatus({
  taskId,
  callback,
  interval = INTERVAL,
}: {
  taskId: string;
  interval?: number;
  callback(status: CutoutStatus, maskUrl?: string): void;
}) {
  const { isOnline } = useNetwork();
  const token = getLocalUToken();
  let isStopped = false;
  let wake = () => {};

  function end(status: CutoutStatus, maskUrl?: string): void {
    isStopped = true;
    callback(status, maskUrl);
  }

  async function ask(): Promise<void> {
    try {
      const [task] = await getImageEnhanceProcessingStatus({ task_ids: [taskId] }, token);
      if (isStopped) return;
      const status = STATUS[task?.status as number];
      if (status === 'done') end('done', task.result?.[0]?.image_url);
      else if (status === 'error') end(isOnline.value ? 'error' : 'no network');
      else if (status) callback(status);
      else console.warn('Unknown status: ', task?.status);
    } catch {
      if (!isStopped) end(isOnline.value ? 'error' : 'no network');
    }
  }

  async function start(): Promise<void> {
    while (!isStopped) {
      if (isOnline.value) await ask();
      else end('no network');
      if (isStopped) return;
      await new Promise<void>(resolve => {
        const timer = setTimeout(resolve, interval);
        wake = () => {
          clearTimeout(timer);
          resolve();
        };
      });
    }
  }

  async function cancel(): Promise<void> {
    if (isStopped) return;
    isStopped = true;
    wake();
    await cancelImageEnhance({ task_id: taskId }, token).catch(error => logger.warn('=> cutout: cancel', error));
  }

  return { start, cancel };
}

/** Tells the service which mask was kept. Nobody waits for it. */
export async function updateImageInfo(taskId: string, maskUrl: string | undefined, isEdited: boolean): Promise<void> {
  try {
    if (!maskUrl) return;
    await updateCutoutInfo({ task_id: taskId, mask_url: maskUrl, is_edit: Number(isEdited) }, getLocalUToken());
  } catch (error) {
    logger.warn('=> cutout: mask', error);
  }
}
