/*
 * Runs picture jobs at the AI task service. A commit gives a task id, and the other calls use that
 * id to ask for the status, cancel, take the credits or store cutout details. The caller passes
 * the login token each time; it isn't read from page storage here.
 */
import { getDomain } from './environment';
import { requestOnce } from './request';

const send = <Result>(token: string, path: string, data: unknown, method = 'post') =>
  requestOnce<Result>({
    url: `${getDomain().domain.commonApi}/ai/v3/mindloom/task/${path}`,
    method,
    headers: { utoken: token },
    data,
  });

export interface ImageTask {
  /** 1 waiting in line, 2 processing, 3 done, 4 failed. */
  status: 1 | 2 | 3 | 4;
  /** In seconds. */
  estimated_duration: number;
  result?: { image_url: string }[];
}

/** Commits a picture to one of the service's tools, for example `{scene: "Upscaler", upscale_image}`. */
export async function imageEnhance(
  body: { scene: string; [field: string]: unknown },
  token: string,
): Promise<{ task_id: string }> {
  try {
    // `samples` is 1 unless the body brings its own. Without `await` a rejection would pass by the
    // `catch` and go unlogged.
    return await send<{ task_id: string }>(token, 'commit', { samples: 1, ...body });
  } catch (error) {
    console.error('imageEnhance error', error);
    throw error;
  }
}

export const getImageEnhanceProcessingStatus = (data: { task_ids: string[] }, token: string) =>
  send<ImageTask[]>(token, 'status', data);

export const cancelImageEnhance = (data: { task_id: string }, token: string) => send<void>(token, 'cancel', data);

/** Takes the credits of a finished task. */
export const applyImageDeduct = ({ task_id }: { task_id: string }, token: string) =>
  send<void>(token, 'apply', { task_id, samples: 1 });

/**
 * Left-out fields are sent as an empty mask address and 0, not omitted.
 */
export const updateCutoutInfo = (
  { task_id, mask_url = '', is_edit = 0 }: { task_id: string; mask_url?: string; is_edit?: number },
  token: string,
) => send<void>(token, 'cutout', { task_id, mask_url, is_edit }, 'put');
