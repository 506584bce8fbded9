/*
 * Uploads files to object storage by way of the host. Credentials, either a user token or a token
 * got for an application key, are first exchanged for a storage configuration; the file's bytes
 * then go to the host with that configuration, and the host's answer holds the address. A caller
 * may also fetch the configuration once and use it for several uploads. Resources that the host
 * already has take the same last step without their bytes.
 */
import {
  CANCEL_UPLOAD,
  UPLOAD_OBJECT,
  type SentResource,
  type StorageConfig,
  type StoredResource,
  type UploadRequest,
} from '@/protocol/services';
import { createPromiseHandler } from '../async';
import { pageGlobals } from '../get-bridge';
import { getKVXStorage } from './environment';
import { sendHttp } from './http';
import { noticeLogout } from './request';

/** Of a user, or of the application for those who aren't signed in. */
type Credentials = { utoken: string } | { authToken: string };

export interface UploadOptions {
  /** Milliseconds. */
  timeout?: number;
  signal?: AbortSignal;
}

/**
 * Limits the requests for tokens and configurations. The upload itself has just the time-out that
 * the caller gives.
 */
const LONGEST_WAIT = 60_000;
const REFUSAL = 'auth error';

/** The host speaks to either kind of storage. */
async function send(request: Omit<UploadRequest, 'id'>, signal?: AbortSignal) {
  const rpc = pageGlobals.$rpcClient;
  if (!rpc) throw new Error('Network Error');
  // An already aborted signal throws its reason before anything is sent; its `abort` event
  // wouldn't come again.
  signal?.throwIfAborted();
  const id = crypto.randomUUID();
  const cancelled = createPromiseHandler<never>();
  const cancel = () => {
    void rpc.invoke(CANCEL_UPLOAD, id);
    cancelled.reject(signal!.reason);
  };
  signal?.addEventListener('abort', cancel);
  try {
    // The race frees the caller on abort with the signal's reason, even if the host takes long to
    // answer.
    const answer = await Promise.race([rpc.invoke(UPLOAD_OBJECT, { ...request, id }), cancelled.promise]);
    // The failure's fields are copied onto the error, so that callers can read its `code`.
    if ('failure' in answer) throw Object.assign(new Error(answer.failure.message), answer.failure);
    return answer;
  } finally {
    // Otherwise a later abort of a signal that several uploads share would also send a cancel for
    // this finished one.
    signal?.removeEventListener('abort', cancel);
  }
}

/** Puts files into the maker's object storage, with access that lasts for a short time. Uploads give the address. */
class Uploader {
  /**
   * A function, not a fixed address: the base is worked out for each request and so follows a
   * change of area or environment.
   */
  constructor(private readonly getBase: () => string) {}

  getToken(utoken: string, configName: string): Promise<StorageConfig> {
    return this.getConfigWithAuth(configName, { utoken });
  }

  private async getConfigWithAuth(name: string, credentials: Credentials): Promise<StorageConfig> {
    const url = `${this.getBase()}/v1/storage/config`;
    // The credential's key becomes the header name. The logout check looks for `utoken`, so a
    // refused `authToken` doesn't log anybody out.
    const request = { url, params: { name }, headers: { ...credentials }, timeout: LONGEST_WAIT };
    const { data: answer } = await sendHttp(request);
    noticeLogout(answer, request);
    // An answer without a code is refused too, with an undefined `code` on the error.
    if (answer?.code !== 0) throw Object.assign(new Error(REFUSAL), { code: answer?.code as unknown });
    // Lifts the nested settings to the top level, where they win over equal names: `{a: 1,
    // ossConfig: {b: 2}}` gives `{a: 1, b: 2}`.
    const { ossConfig, ...access } = answer.data;
    return { ...access, ...ossConfig };
  }

  upload(utoken: string, configName: string, file: Blob, objectKey: string, options?: UploadOptions): Promise<string> {
    return this.uploadWithAuth(configName, file, objectKey, { utoken }, options);
  }

  /** For who isn't signed in. */
  async uploadWithAppKey(
    configName: string,
    file: Blob,
    objectKey: string,
    appKey: string,
    options?: UploadOptions,
  ): Promise<string> {
    const url = `${this.getBase()}/v1/storage/token`;
    const { data: answer } = await sendHttp({ url, method: 'post', data: { appKey }, timeout: LONGEST_WAIT });
    if (answer?.code !== 0) throw new Error(REFUSAL);
    return this.uploadWithAuth(configName, file, objectKey, { authToken: answer.data.token }, options);
  }

  private async uploadWithAuth(
    configName: string,
    file: Blob,
    objectKey: string,
    credentials: Credentials,
    options?: UploadOptions,
  ): Promise<string> {
    return this.uploadWithConfig(await this.getConfigWithAuth(configName, credentials), file, objectKey, options);
  }

  async uploadWithConfig(
    config: StorageConfig,
    file: Blob,
    objectKey: string,
    { timeout, signal }: UploadOptions = {},
  ): Promise<string> {
    // The whole file is held in memory as bytes for its way to the host.
    const data = new Uint8Array(await file.arrayBuffer());
    return (await send({ config, objectKey, data, contentType: file.type, timeout }, signal)).url;
  }
}

export const UploaderService = new Uploader(getKVXStorage);

/** Sends what the recovery folder has: a project's pictures needn't pass through the page. */
export async function uploadResource(
  config: StorageConfig,
  objectKey: string,
  resource: StoredResource,
): Promise<SentResource & { url: string }> {
  const { url, resource: sent } = await send({ config, objectKey, resource });
  return { url, ...sent! };
}
