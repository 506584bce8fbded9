import { logger } from '@/platform/logger';
import { UploaderService } from '@/platform/services/uploader';
import { useNetwork } from '@/platform/use-network';
import type { StorageConfig } from '@/protocol/services';

interface Callbacks {
  onProgress?: (percent: number) => void;
  onAbort?: (abort: () => void, key: string) => void;
}

const isNetworkFailure = (error: unknown) => /timeout|Network Error/.test(String(error));

/** Puts the parts of a cloud project into the storage, below its user. */
export class CloudStaticUploader {
  readonly uploader = UploaderService;
  private readonly progressCallback: Callbacks['onProgress'];
  private readonly abortCallback: Callbacks['onAbort'];

  constructor(
    readonly userId: string,
    readonly storageKey = 'kvx-cloud-storage',
    { onProgress, onAbort }: Callbacks = {},
  ) {
    this.progressCallback = onProgress;
    this.abortCallback = onAbort;
  }

  /** Empty without a login, without a network and when it can't be had. */
  async getUploadConfig(base: string, token: string): Promise<StorageConfig | Record<string, never>> {
    if (!token || !useNetwork().isOnline.value) return {};
    try {
      return await this.uploader.getToken(base, token, this.storageKey);
    } catch (error) {
      logger.error('=> getUploadConfig', error);
      return {};
    }
  }

  uploadFile(config: object, file: Blob, name: string, abortKey: string, showsProgress = false): Promise<string> {
    return new Promise((resolve, reject) => {
      const callback = {
        onSuccess: resolve,
        onError: (error: unknown) => reject(isNetworkFailure(error) ? { code: 'ERR_NETWORK', message: error } : error),
        onProgress: (percent: number) => void (showsProgress && this.progressCallback?.(percent)),
        AbortController: (abort: () => void) => this.abortCallback?.(abort, abortKey),
      };
      const options = { contentType: file.type || 'image/png', callback };
      this.uploader.uploadWithConfig(config, file, `${this.userId}/${name}`, options).catch(callback.onError);
    });
  }

  generateFile(text: string, extension: string, name = CloudStaticUploader.generateFileName()): File {
    return new File([text], `${name}.${extension}`, { type: 'application/octet-stream' });
  }

  static generateFileName(): string {
    return `${Date.now()}${crypto.randomUUID().slice(0, 8)}`;
  }

  static base64ToFile(dataUrl: string, { fileType = '', fileName = '' } = {}): File {
    const comma = dataUrl.indexOf(',');
    const content = comma < 0 ? '' : atob(dataUrl.slice(comma + 1));
    const type = fileType || /^data:(.*?);base64/.exec(dataUrl)?.[1] || 'image/png';
    return new File([Uint8Array.from(content, sign => sign.charCodeAt(0))], fileName || 'cover.png', { type });
  }

  static async uploadImage(
    dataUrl: string,
    { config, fileName, userId }: { config: object; fileName: string; userId: string },
  ): Promise<{ path: string; size: number; contentType: string }> {
    const file = CloudStaticUploader.base64ToFile(dataUrl);
    const path = await new CloudStaticUploader(userId).uploadFile(config, file, fileName, 'imageAbort');
    return { path, size: file.size, contentType: file.type };
  }
}
