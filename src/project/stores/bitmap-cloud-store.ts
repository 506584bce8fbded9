import { defineStore } from 'pinia';
import { shallowReactive } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import { checkLogin } from '@/platform/check-login';
import { addressToFile, generateFileName } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { UploaderService } from '@/platform/services/uploader';
import { QCanvasManager } from '../canvases/registry';

export interface UploadState {
  state: 'idle' | 'uploading' | 'uploaded';
  promise?: Promise<string>;
  abort?: () => void;
}

const BUCKET = 'kvx-storage';

/** Copies of pictures in the object storage, whose addresses the AI tools send instead of the pictures. */
export const useBitmapCloudStore = defineStore('bitmapCloud', () => {
  const displayStates = shallowReactive(new Map<string, UploadState>());

  function getDisplayState(id: string): UploadState {
    const known = displayStates.get(id) ?? shallowReactive<UploadState>({ state: 'idle' });
    displayStates.set(id, known);
    return known;
  }

  function getDisplayJSON(id: string, { texture = false } = {}): ElementRecord | null {
    return QCanvasManager.canvas?.getMultiDisplayJSON([id], { texture })[0] ?? null;
  }

  const isUploading = (id: string): boolean => getDisplayState(id).state === 'uploading';

  async function upload(id: string, base64: string, state: UploadState): Promise<string> {
    const { userInfo, ut } = await checkLogin();
    if (!userInfo?.uid) return '';
    let file: File;
    try {
      file = await addressToFile(base64, generateFileName());
    } catch (error) {
      logger.error('base64ToFile error:', error);
      return '';
    }
    const url = await new Promise<string>((resolve, reject) => {
      const callback = {
        onSuccess: resolve,
        onError: reject,
        AbortController: (abort: () => void) =>
          (state.abort = () => {
            abort();
            resolve('');
          }),
      };
      const key = `${userInfo.uid}/${file.name}.png`;
      UploaderService.upload(ut, BUCKET, file, key, { callback }).catch(reject);
    });
    if (url)
      QCanvasManager.canvas?.updateDisplayObjectsAttributes(
        { currentUrl: url },
        { displayObjectsQuery: [id], needRecordOperationLog: false },
      );
    return url;
  }

  /** Gives the address, or an empty text when nothing was uploaded. */
  function uploadManual(id: string, { forceUpload = true } = {}): Promise<string> {
    const state = getDisplayState(id);
    if (state.promise) {
      if (!forceUpload) return state.promise;
      state.abort?.();
    }
    const record = getDisplayJSON(id, { texture: true });
    if (!record) return Promise.reject(new Error(`The canvas has no element ${id}.`));
    state.state = 'uploading';
    const promise: Promise<string> = upload(id, record.base64 as string, state)
      .catch((error: unknown) => {
        logger.error('===> upload error', error);
        return '';
      })
      .then(url => {
        // A newer upload has taken over the state.
        if (state.promise !== promise) return url;
        state.state = url ? 'uploaded' : 'idle';
        state.promise = undefined;
        state.abort = undefined;
        return url;
      });
    state.promise = promise;
    return promise;
  }

  async function getCloudUrl(id: string): Promise<string> {
    const url: unknown = getDisplayJSON(id)?.currentUrl;
    return typeof url === 'string' && url && !isUploading(id) ? url : uploadManual(id, { forceUpload: false });
  }

  return { displayStates, getDisplayState, getDisplayJSON, isUploading, getCloudUrl, uploadManual };
});
