import { pageGlobals } from '@/platform/get-bridge';
import { sendHttp } from '@/platform/services/http';
import { noticeLogout } from '@/platform/services/request';
import type { UploadCallbacks, UploadOptions, Uploader as UploaderContract } from '@/platform/services/uploader';
import {
  CANCEL_UPLOAD,
  UPLOAD_OBJECT,
  UPLOAD_PROGRESS,
  type StorageConfig,
  type UploadRequest,
} from '@/protocol/services';

export type Credentials = { utoken: string } | { authToken: string };
type Details = Pick<UploadRequest, 'contentType' | 'contentDisposition' | 'contentEncoding'>;

/** Puts files into the maker's object storage with access that lasts for one upload. */
export class Uploader implements UploaderContract {
  constructor(private readonly base: string) {}

  getToken(base: string, utoken: string, configName: string): Promise<StorageConfig> {
    return this.getConfigWithAuth(base, configName, { utoken });
  }

  async getConfigWithAuth(base: string, name: string, credentials: Credentials): Promise<StorageConfig> {
    const url = `${base}/v1/storage/config`;
    const request = { url, params: { name }, headers: { ...credentials }, timeout: 60000 };
    const { data: answer } = await sendHttp(request);
    noticeLogout(answer, request);
    if (answer?.code !== 0) throw Object.assign(new Error('auth error'), { code: answer?.code as unknown });
    const { ossConfig, ...access } = answer.data;
    return { ...access, ...ossConfig };
  }

  upload(utoken: string, configName: string, file: Blob, objectKey: string, options?: UploadOptions): Promise<void> {
    return this.uploadWithAuth(configName, file, objectKey, { utoken }, options);
  }

  uploadWithAuth(
    configName: string,
    file: Blob,
    objectKey: string,
    credentials: Credentials,
    options: UploadOptions = {},
  ): Promise<void> {
    return reportFailure(options.callback, async () =>
      this.uploadWithConfig(await this.getConfigWithAuth(this.base, configName, credentials), file, objectKey, options),
    );
  }

  /** For who isn't signed in. */
  uploadWithAppKey(
    configName: string,
    file: Blob,
    objectKey: string,
    appKey: string,
    callback: UploadCallbacks,
    options: UploadOptions = {},
  ): Promise<void> {
    return reportFailure(callback, async () => {
      const request = { url: `${this.base}/v1/storage/token`, method: 'post', data: { appKey }, timeout: 60000 };
      const { data: answer } = await sendHttp(request);
      if (answer?.code !== 0) throw new Error('auth error');
      const credentials = { authToken: answer.data.token };
      await this.uploadWithAuth(configName, file, objectKey, credentials, { ...options, callback });
    });
  }

  /** The host speaks to either kind of storage. */
  uploadWithConfig(config: StorageConfig, file: Blob, objectKey: string, options: UploadOptions = {}): Promise<void> {
    const { callback = {}, timeout, ...details } = options;
    return reportFailure(callback, async () => {
      const rpc = pageGlobals.$rpcClient;
      if (!rpc) throw new Error('Network Error');
      const id = crypto.randomUUID();
      const { contentType = file.type, contentDisposition, contentEncoding } = details as Details;
      const data = new Uint8Array(await file.arrayBuffer());
      const listen = (_: unknown, of: string, percent: number) => {
        if (of === id) callback.onProgress?.(percent);
      };
      rpc.on(UPLOAD_PROGRESS, listen);
      try {
        callback.AbortController?.(() => void rpc.invoke(CANCEL_UPLOAD, id));
        const request: UploadRequest = {
          id,
          config,
          objectKey,
          data,
          timeout,
          contentType,
          contentDisposition,
          contentEncoding,
        };
        const answer = await rpc.invoke(UPLOAD_OBJECT, request);
        if ('failure' in answer) throw Object.assign(new Error(answer.failure.message), answer.failure);
        callback.onSuccess?.(answer.url);
      } finally {
        rpc.off(UPLOAD_PROGRESS, listen);
      }
    });
  }

  uploadToAliyun(config: StorageConfig, file: Blob, objectKey: string, options?: UploadOptions): Promise<void> {
    return this.uploadWithConfig({ ...config, ossType: 0 }, file, objectKey, options);
  }

  uploadToAzure(config: StorageConfig, file: Blob, objectKey: string, options?: UploadOptions): Promise<void> {
    return this.uploadWithConfig({ ...config, ossType: 2 }, file, objectKey, options);
  }
}

async function reportFailure(callback: UploadCallbacks | undefined, upload: () => Promise<void>): Promise<void> {
  try {
    await upload();
  } catch (error) {
    callback?.onError?.(error);
  }
}
