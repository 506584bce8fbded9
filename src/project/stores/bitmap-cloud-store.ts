import { defineStore } from 'pinia';
import { shallowReactive } from 'vue';
import type { BitmapElement } from '@/canvas/model/bitmap';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { checkLogin } from '@/platform/check-login';
import { addressToFile } from '@/platform/files/address-to-file';
import { generateFileName } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { UploaderService } from '@/platform/services/object-storage';
import { QCanvasManager } from '../canvases/registry';

export interface UploadState {
  state: 'idle' | 'uploading' | 'uploaded';
  /** What is being uploaded. The element may show another one by the time it has an address. */
  picture?: string;
  promise?: Promise<string>;
  running?: AbortController;
}

const BUCKET = 'kvx-storage';

/** What an element shows, or is about to: after an undo, the former picture may still be on its way. */
function pictureOf(canvas: QCanvas | undefined, id: string): string | undefined {
  const element = canvas?.getElementById(id) as Partial<BitmapElement> | undefined;
  return element?.awaitedPicture ?? element?.originBase64;
}

/** Copies of pictures in the object storage, whose addresses the AI tools send instead of the pictures. */
export const useBitmapCloudStore = defineStore('bitmapCloud', () => {
  const displayStates = shallowReactive(new Map<string, UploadState>());

  function getDisplayState(id: string): UploadState {
    const known = displayStates.get(id) ?? shallowReactive<UploadState>({ state: 'idle' });
    displayStates.set(id, known);
    return known;
  }

  function getDisplayJSON(id: string, { texture = false } = {}): ElementRecord | null {
    const { canvas } = QCanvasManager;
    const record = canvas?.getMultiDisplayJSON([id])[0];
    if (!record) return null;
    return texture ? { ...record, base64: pictureOf(canvas, id) } : record;
  }

  const isUploading = (id: string): boolean => getDisplayState(id).state === 'uploading';

  async function upload(id: string, base64: string, signal: AbortSignal): Promise<string> {
    const { canvas } = QCanvasManager;
    const { userInfo, ut } = await checkLogin();
    if (!userInfo?.uid) return '';
    let file: File;
    try {
      file = await addressToFile(base64, generateFileName());
    } catch (error) {
      logger.error('base64ToFile error:', error);
      return '';
    }
    const key = `${userInfo.uid}/${file.name}.png`;
    const url = await UploaderService.upload(ut, BUCKET, file, key, { signal });
    // The element may have got another picture meanwhile, by an undo for example.
    if (url && pictureOf(canvas, id) === base64)
      canvas?.updateDisplayObjectsAttributes(
        { currentUrl: url },
        { displayObjectsQuery: [id], needRecordOperationLog: false },
      );
    return url;
  }

  /** Gives the address, or an empty text when nothing was uploaded. */
  function uploadManual(id: string, { forceUpload = true } = {}): Promise<string> {
    const state = getDisplayState(id);
    const picture = pictureOf(QCanvasManager.canvas, id);
    if (state.promise) {
      if (!forceUpload && state.picture === picture) return state.promise;
      state.running?.abort();
    }
    if (!picture) return Promise.reject(new Error(`The canvas has no picture ${id}.`));
    const running = new AbortController();
    Object.assign(state, { state: 'uploading', picture, running });
    const promise: Promise<string> = upload(id, picture, running.signal)
      .catch((error: unknown) => {
        if (!running.signal.aborted) logger.error('===> upload error', error);
        return '';
      })
      .then(url => {
        // A newer upload has taken over the state.
        if (state.promise !== promise) return url;
        state.state = url ? 'uploaded' : 'idle';
        state.promise = state.running = state.picture = undefined;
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
